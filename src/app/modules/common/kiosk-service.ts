import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

export type KioskField = HTMLInputElement | HTMLTextAreaElement;
export type KioskKeyboard = 'all' | 'num' | 'price' | 'signed';

/** Links the keyboard on the screen with the field that has the focus. */
@Injectable({ providedIn: 'root' })
export class kioskService {
    readonly OnKeyBoardShow = new Subject<KioskKeyboard>();
    readonly OnKeyBoardHide = new Subject<void>();

    private _field: KioskField | null = null;

    show(field: KioskField, keyboard: KioskKeyboard): void {
        this._field = field;
        if (!field.disabled) this.OnKeyBoardShow.next(keyboard);
    }

    hide(): void {
        this.OnKeyBoardHide.next();
        this._field = null;
    }

    get value(): string | null {
        return this._field?.value ?? null;
    }

    /** Types one key into the field: a character, "backspace" or "breakline". */
    keyPress(key: string): void {
        const field = this._enabledField;
        if (!field) return;
        const text = field.value;
        const start = field.selectionStart ?? text.length;
        const end = field.selectionEnd ?? text.length;
        const pressed = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
        if (!field.dispatchEvent(pressed)) return;
        const accented = start === end ? accentedLetter(text[start - 1], key) : null;
        const [from, typed] = accented
            ? [start - 1, accented]
            : typeKey(key, start, end, field instanceof HTMLTextAreaElement);
        const to = typed === null ? from : end;
        field.value = text.slice(0, from) + (typed ?? '') + text.slice(to);
        const caret = from + (typed?.length ?? 0);
        field.setSelectionRange(caret, caret);
        announce(field);
    }

    ClearInput(): void {
        const field = this._enabledField;
        if (!field) return;
        field.value = '';
        announce(field);
    }

    private get _enabledField(): KioskField | null {
        return this._field?.disabled ? null : this._field;
    }
}

/** The accents that have keys, and what joins them with the letter that follows. */
const ACCENTS: Readonly<Record<string, string>> = { '´': '\u0301', '`': '\u0300' };

/** "´" and then "a" are "á", as on any other keyboard. */
function accentedLetter(before: string | undefined, key: string): string | null {
    const accent = ACCENTS[before ?? ''];
    const joined = accent && key.length === 1 ? (key + accent).normalize() : '';
    return joined.length === 1 ? joined : null;
}

/** From where on the text is replaced, and by what; nothing is replaced where there is no text. */
function typeKey(key: string, start: number, end: number, multiline: boolean): [number, string | null] {
    if (key === 'backspace') return [start === end ? Math.max(0, start - 1) : start, ''];
    if (key === 'breakline') return [start, multiline ? '\n' : null];
    return [start, key];
}

function announce(field: KioskField): void {
    field.dispatchEvent(new Event('input'));
    field.dispatchEvent(new Event('change'));
}
