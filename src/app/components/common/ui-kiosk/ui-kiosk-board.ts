/*
 * Draws the on-screen keyboard and passes its keys to kioskService, whose `value` it shows as the
 * text typed so far. The service's show and hide events set `type`; `type` and `signs` together
 * decide between a pad, the signs and the letters. The letters are loaded at the start and again
 * at each change of language, and the list is empty until the first ones arrive.
 */
import { ChangeDetectionStrategy, Component, ElementRef, effect, inject, signal, viewChild } from '@angular/core';
import { FetchAsset } from '../../../modules/common/fetch-asset';
import { KioskKeyboard, kioskService } from '../../../modules/common/kiosk-service';
import { languageSupport } from '../../../modules/common/language-support';
import { CoverFoot } from '../foot-room';
import { IonIcon } from '../icons';
import { UiKey } from '../ui-keypad/ui-key';
import {
    BACKSPACE,
    BREAK,
    DIGITS,
    KeyRow,
    NUMBER_PAD,
    PRICE_PAD,
    RETURN,
    SIGNED_PAD,
    SIGNS,
    letterFile,
    withBreak,
} from './key-layouts';

/** The keyboard on the screen of a terminal that has no other. */
@Component({
    selector: 'ui-kiosk-board',
    imports: [IonIcon, UiKey],
    templateUrl: './ui-kiosk-board.html',
    styleUrl: './ui-kiosk-board.css',
    host: { '(mousedown)': 'KeepFocus($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiKioskBoard extends languageSupport {
    private readonly _kiosk = inject(kioskService);

    protected readonly names = { BREAK, RETURN, BACKSPACE };
    protected readonly type = signal<KioskKeyboard | null>(null);
    protected caps = false;
    protected signs = false;
    protected compact: 'left' | 'right' | null = null;
    private _letters: KeyRow[] = [];
    private readonly _board = viewChild.required<ElementRef<HTMLElement>>('board');

    constructor() {
        super();
        // What CoverFoot returns is registered as the cleanup: it runs before the effect's next
        // run and when the board is destroyed.
        effect(ended => {
            if (this.type()) ended(CoverFoot(this._board().nativeElement));
        });
        this.Follow(this._kiosk.OnKeyBoardShow, type => this.show(type));
        this.Follow(this._kiosk.OnKeyBoardHide, () => this.hide());
        this.Follow(this._lang.OnSetLanguage, () => void this._load());
        void this._load();
        // A field may have got the focus while the keyboard was on its way.
        const type = this._kiosk.value === null ? null : document.activeElement?.getAttribute('data-kioskboard-type');
        // Null, from a service without a value or a focused element without the attribute, starts
        // the board hidden.
        this.show((type ?? null) as KioskKeyboard | null);
    }

    /**
     * The pads are checked first, so `signs` has no effect on them; it only swaps the letters.
     */
    get keylayout(): readonly KeyRow[] {
        if (this.type() === 'price') return PRICE_PAD;
        if (this.type() === 'signed') return SIGNED_PAD;
        if (this.type() === 'num') return NUMBER_PAD;
        return this.signs ? SIGNS : this._letters;
    }

    protected get rows(): readonly KeyRow[] {
        return this.type() === 'all' && !this.signs ? [DIGITS, ...this.keylayout] : this.keylayout;
    }

    get keywidth(): string {
        // The longest row of letters counts, with its break key: 10 keys give 10% each, less 6px.
        // The 1 avoids a division by zero while no letters are loaded.
        const longest = Math.max(1, ...this._letters.map(row => Object.keys(row).length));
        return `calc(${100 / longest}% - 6px)`;
    }

    get switch(): string {
        return this.signs ? 'abc' : '*+=';
    }

    get inputValue(): string {
        const text = this._kiosk.value ?? '';
        const field = document.activeElement;
        // A password shows one dot for each character; in other fields a line break is made
        // visible as a sign.
        if (field instanceof HTMLInputElement && field.type === 'password') return '•'.repeat(text.length);
        return text.replaceAll('\n', '↵');
    }

    rowkeys(row: KeyRow): string[] {
        // Sorted as text, position 10 would come before 2.
        const keys = Object.keys(row).sort((one, other) => Number(one) - Number(other));
        return keys.map(at => {
            // More than one character means the name of a control key, such as RT; a change of
            // case would make it differ from `names`.
            if (row[at].length > 1) return row[at];
            return this.caps ? row[at].toUpperCase() : row[at].toLowerCase();
        });
    }

    show(type: KioskKeyboard | null): void {
        this.type.set(type);
    }

    hide(): void {
        this.type.set(null);
    }

    onKeyPress(key: string): void {
        // Only these two keys have another name in the service; whatever else comes in is passed
        // on as it is.
        this._kiosk.keyPress(key === BREAK ? 'breakline' : key === BACKSPACE ? 'backspace' : key);
    }

    capsLock(): void {
        this.caps = !this.caps;
    }

    specChar(): void {
        this.signs = !this.signs;
    }

    clear(): void {
        this._kiosk.ClearInput();
    }

    lcompact(): void {
        this.compact = 'left';
    }

    expand(): void {
        this.compact = null;
    }

    rcompact(): void {
        this.compact = 'right';
    }

    close(): void {
        // The blur makes UiKioskInput tell the service to hide; the call below hides the board
        // even if no such field has the focus.
        (document.activeElement as HTMLElement | null)?.blur();
        this.hide();
    }

    /** The field keeps the focus while its keys are pressed. */
    protected KeepFocus(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
    }

    private async _load(): Promise<void> {
        const language = this._lang.GetLanguage();
        const file = letterFile(language);
        // A language without a file keeps the letters that are there.
        if (!file) return;
        try {
            const rows = (await FetchAsset(file)) as KeyRow[];
            // The language may have changed during the wait. A late answer for the old one is
            // dropped, or it would overwrite the newer letters.
            if (language !== this._lang.GetLanguage()) return;
            this._letters = withBreak(rows);
            // `_letters` is a plain field, not a signal, so setting it alone does not refresh an
            // OnPush view.
            this.Redraw();
        } catch (error) {
            // After a failure the letters loaded before stay in use.
            console.error(`[HTTP] ${error instanceof Error ? error.message : 'status = 0'}`);
        }
    }
}
