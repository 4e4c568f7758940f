import {
    EnvironmentInjector,
    Injectable,
    InjectionToken,
    Injector,
    Type,
    createEnvironmentInjector,
    inject,
} from '@angular/core';
import type { LoadingOptions, ModalOptions, OverlayEventDetail, ToastOptions } from '@ionic/core/components';
import { announceService } from './announce-service';
import { ANSWERED, AnswerOf, DialogLoader, DialogScreen } from './dialog-screen';
import { insist } from './insist';
import { languageService } from './language-service';

/** Dialogs that services open by their name, because no service may know a screen. */
export type DialogName = 'modal-alert' | 'modal-away' | 'modal-update';
export type DialogLoaders = Partial<Record<DialogName, () => Promise<Type<unknown>>>>;
export const DIALOGS = new InjectionToken<DialogLoaders>('dialogs', { providedIn: 'root', factory: () => ({}) });

export interface Overlay {
    present(): Promise<void>;
    dismiss(data?: unknown, role?: string): Promise<boolean>;
    onDidDismiss(): Promise<OverlayEventDetail>;
}

const loadToolkit = () => import('./toolkit');
type Toolkit = Awaited<ReturnType<typeof loadToolkit>>;

/** So long a person waits for a dialog that was never opened before. */
const PATIENCE_MS = 5_000;
const TOLD_MS = 5_000;

/** What asked has drawn itself anew by then. */
const ANSWERED_MS = 100;

export type DialogOptions = Omit<ModalOptions, 'component' | 'delegate'>;

/** What is shown where there is no page: it closes at once, without an answer. */
const NOWHERE: Overlay = {
    present: () => Promise.resolve(),
    dismiss: () => Promise.resolve(false),
    onDidDismiss: () => Promise.resolve({}),
};

/** Everything that lies over the screens. The toolkit's parts for it load when the first one is shown. */
@Injectable({ providedIn: 'root' })
export class overlayService {
    private readonly _injector = inject(Injector);
    private readonly _dialogs = inject(DIALOGS);
    private readonly _lang = inject(languageService);
    private readonly _announcer = inject(announceService);
    private readonly _parts: Partial<Record<DialogName, Promise<Type<unknown>>>> = {};
    private _toolkit: EnvironmentInjector | null = null;
    /** The button of the page that asked, until it has the keyboard again: one dialog may follow from another's answer. */
    private _asked: HTMLButtonElement | null = null;

    async Toast(options: ToastOptions): Promise<Overlay> {
        if (!globalThis.document) return NOWHERE;
        return (await this._part(toolkit => toolkit.ToastController)).create(options);
    }

    async Loading(options: LoadingOptions): Promise<Overlay & { message?: unknown }> {
        if (!globalThis.document) return { ...NOWHERE };
        const loading = await this._part(toolkit => toolkit.LoadingController);
        return uncoverAfter(await loading.create(options));
    }

    async Dialog(dialog: DialogName | Type<unknown>, options: DialogOptions = {}): Promise<Overlay> {
        if (!globalThis.document) return NOWHERE;
        const asking = document.activeElement;
        const component = typeof dialog === 'string' ? await this._load(dialog) : dialog;
        const modals = await this._part(toolkit => toolkit.ModalController);
        const modal = await modals.create({ ...options, component });
        modal.addEventListener('ionModalWillPresent', () => nameByHeading(modal), { once: true });
        if (asking instanceof HTMLButtonElement && !asking.closest('ion-modal')) this._asked = asking;
        this._giveBackAfter(modal, asking);
        return uncoverAfter(modal);
    }

    /**
     * Opens a dialog with what its inputs take, and resolves when it has closed: with its answer, or with undefined when
     * the person left it without one, or when it can't be had now, of which the person has been told.
     */
    async Ask<Dialog extends DialogScreen<never>>(
        load: DialogLoader<Dialog>,
        inputs: Partial<Dialog> = {},
        options: DialogOptions = {},
    ): Promise<AnswerOf<Dialog> | undefined> {
        const screen = await this._inTime(insist(load));
        if (!screen) return undefined;
        const dialog = await this.Dialog(screen, { ...options, componentProps: inputs });
        const closed = dialog.onDidDismiss();
        await dialog.present();
        const { data, role } = await closed;
        return role === ANSWERED ? (data as AnswerOf<Dialog>) : undefined;
    }

    /** Loads what questions and short messages need, and these dialogs, before the network is away. */
    async LoadAhead(...names: DialogName[]): Promise<void> {
        await Promise.all([insist(loadToolkit), ...['modal-alert' as const, ...names].map(name => this._load(name))]);
    }

    /** Whether questions can be asked now; otherwise the person has been told why nothing happens. */
    async CanAsk(): Promise<boolean> {
        return !globalThis.document || (await this._inTime(this._load('modal-alert'))) !== null;
    }

    /**
     * The toolkit gives the keyboard back at once, which a button can't take that rests until it has its answer. Where the
     * answer has removed the button, the one beside it takes the keyboard.
     */
    private _giveBackAfter(overlay: Overlay, asking: Element | null): void {
        const beside = asking?.parentElement;
        const giveBack = () => {
            const isGone = !asking?.isConnected;
            for (const button of [asking, this._asked, isGone && beside?.querySelector('button')]) {
                if (!this._announcer.IsFree) break;
                if (button instanceof HTMLButtonElement) button.focus({ preventScroll: true });
            }
            if (document.activeElement === this._asked || !this._asked?.isConnected) this._asked = null;
        };
        void overlay.onDidDismiss().then(() => setTimeout(giveBack, ANSWERED_MS));
    }

    /** The part, or null when it is late. It still comes, and is there for the next tap. */
    private async _inTime<T>(part: Promise<T>): Promise<T | null> {
        let timer;
        const late = new Promise<null>(resolve => (timer = setTimeout(() => resolve(null), PATIENCE_MS)));
        const first = await Promise.race([part, late]);
        clearTimeout(timer);
        if (first === null) void this._tellLate();
        return first;
    }

    private async _tellLate(): Promise<void> {
        const message = this._lang.tr('@dialog_late');
        const toast = await this.Toast({ color: 'danger', message, duration: TOLD_MS, cssClass: 'short-message' });
        await toast.present();
    }

    private async _part<T>(pick: (toolkit: Toolkit) => Type<T>): Promise<T> {
        const toolkit = await insist(loadToolkit);
        this._toolkit ??= createEnvironmentInjector([toolkit.TOOLKIT], this._injector.get(EnvironmentInjector));
        return this._toolkit.get(pick(toolkit));
    }

    private _load(name: DialogName): Promise<Type<unknown>> {
        const load = this._dialogs[name];
        if (!load) throw new Error(`No such dialog: ${name}`);
        // What is there opens at once: a button that rests meanwhile would lose the keyboard, and not get it back.
        return (this._parts[name] ??= insist(load).catch(error => {
            delete this._parts[name];
            throw error;
        }));
    }
}

/**
 * While something lies over the page, the toolkit hides the page from screen readers. Two that close at the same time
 * each take the other for one that stays, and would leave it hidden.
 */
function uncoverAfter<Shown extends Overlay>(overlay: Shown): Shown {
    void overlay.onDidDismiss().then(() =>
        setTimeout(() => {
            if (document.querySelector('ion-modal, ion-loading')) return;
            document.querySelector('#ion-view-container-root')?.removeAttribute('aria-hidden');
            document.body.classList.remove('backdrop-no-scroll');
        }),
    );
    return overlay;
}

/** Whoever can't see a dialog hears what its heading says, unless its opener has named it. */
function nameByHeading(modal: HTMLElement): void {
    const frame = modal.shadowRoot?.querySelector('[role=dialog]');
    const heading = modal.querySelector('h1, h2, h3')?.textContent.trim();
    if (frame && heading && !frame.hasAttribute('aria-label')) frame.setAttribute('aria-label', heading);
}
