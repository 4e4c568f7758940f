import { Injectable, inject } from '@angular/core';
import { Subject, firstValueFrom } from 'rxjs';
import { languageService } from './language-service';
import { Overlay, overlayService } from './overlay-service';

/** A button is seen to be pressed before its dialog closes. */
const PRESSED_MS = 100;

export type AlertValue = string | number | boolean | null;
/** From the name of each input to its value. */
export type AlertData = Record<string, AlertValue>;

export interface AlertInput {
    /** "checkbox", "radiogroup", "radiobutton", or the type of a text field. */
    type: string;
    name?: string;
    value?: AlertValue;
    label?: string;
    placeholder?: string;
}

export interface AlertButton {
    text: string;
    /** The dialog stays open; the handler closes it. */
    handler?: (data: AlertData) => unknown;
    /** The button rests while this gives false. */
    check?: (data: AlertData) => unknown;
}

export interface AlertChoice<T> extends Pick<AlertButton, 'text' | 'check'> {
    readonly answer: (data: AlertData) => T;
}

export interface AlertOptions {
    header?: string;
    message?: string;
    /** Ends the message, in bold on a line of its own. */
    strong?: string;
    inputs?: AlertInput[];
    buttons?: AlertButton[];
    /** By default a tap outside closes the dialog, and so does the cross in its corner. */
    backdropDismiss?: boolean;
}

export interface AlertDetail<T = unknown> {
    /** What `dismiss` was given; nothing when the dialog was closed by its cross or from outside. */
    data?: T;
    role?: string;
}

/** One dialog: build it, ask for `onDidDismiss`, then present it. */
export class AlertModalController {
    private readonly _closed = new Subject<AlertDetail>();
    private _dialog: Promise<Overlay> | null = null;

    constructor(
        private readonly _overlays: overlayService,
        readonly options: AlertOptions,
    ) {}

    /** A dialog that can't be shown counts as closed without an answer, so that nobody waits for it. */
    async present(): Promise<void> {
        try {
            this._dialog = this._create();
            const dialog = await this._dialog;
            void dialog.onDidDismiss().then(detail => this._closed.next(detail));
            await dialog.present();
        } catch (error) {
            console.error('[DIALOG] could not be shown', error);
            this._closed.next({});
        }
    }

    async dismiss(data?: unknown): Promise<void> {
        await (await this._dialog)?.dismiss(data);
    }

    // What a dialog answers is known to the one who wrote its buttons.
    // eslint-disable-next-line @typescript-eslint/no-explicit-any
    onDidDismiss<T = any>(): Promise<AlertDetail<T>> {
        return firstValueFrom(this._closed) as Promise<AlertDetail<T>>;
    }

    private _create(): Promise<Overlay> {
        const { backdropDismiss = true, header } = this.options;
        return this._overlays.Dialog('modal-alert', {
            componentProps: { options: this.options },
            cssClass: 'modal-alert',
            htmlAttributes: header ? { 'aria-label': header.replace(/<br\s*\/?>/gi, ' ') } : {},
            backdropDismiss,
        });
    }
}

@Injectable({ providedIn: 'root' })
export class alertService {
    private readonly _overlays = inject(overlayService);
    private readonly _lang = inject(languageService);

    alert(options: AlertOptions): AlertModalController {
        return new AlertModalController(this._overlays, options);
    }

    /** A question that wants a yes or a no. */
    async Ask(header: string, message: string, strong = ''): Promise<boolean> {
        if (!(await this._overlays.CanAsk())) return false;
        const options = { header, message, strong, backdropDismiss: false };
        return (await this._show(options, { '@yes': true, '@no': false })) === true;
    }

    /** Resolves once the person has read the message and closed it. */
    async Tell(header: string, message: string, backdropDismiss = false, strong = ''): Promise<void> {
        await this._show({ header, message, strong, backdropDismiss }, { '@ok': true });
    }

    /** What the button gives that a person has pressed; null when the dialog was closed without one. */
    async Choose<T>(options: Omit<AlertOptions, 'buttons'>, choices: readonly AlertChoice<T>[]): Promise<T | null> {
        const buttons = choices.map(({ text, check, answer }) => ({
            text,
            check,
            handler: (data: AlertData) => setTimeout(() => void dialog.dismiss(answer(data)), PRESSED_MS),
        }));
        const dialog = this.alert({ ...options, buttons });
        const closed = dialog.onDidDismiss<T>();
        await dialog.present();
        return (await closed).data ?? null;
    }

    private _show(options: AlertOptions, answers: Record<string, boolean>): Promise<boolean | null> {
        const choices = Object.entries(answers);
        return this.Choose(
            options,
            choices.map(([key, answer]) => ({ text: this._lang.tr(key), answer: () => answer })),
        );
    }
}
