// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { kioskService } from './kiosk-service';

let kiosk: kioskService;
beforeEach(() => (kiosk = new kioskService()));

/**
 * Sets the value before the selection, since a new value moves the caret. The returned `events`
 * keeps filling as the test goes on.
 */
function focus(text: string, start: number, end: number, tag: 'input' | 'textarea' = 'input') {
    const field = document.createElement(tag);
    field.value = text;
    field.setSelectionRange(start, end);
    kiosk.show(field, 'all');
    const events: string[] = [];
    for (const name of ['keydown', 'input', 'change']) field.addEventListener(name, () => events.push(name));
    return { field, events };
}

// In "jam´n" with the caret at 4, the accent before it and "o" become one letter, written from 3,
// so the caret ends at 4 again. "´" and "x" have no joint letter and stay two. A line break in a
// single-line field only drops the selection here, yet it is announced like a change.
it.each([
    ['backspace', 'abc', 2, 2, 'ac', 1],
    ['backspace', 'abc', 1, 3, 'a', 1],
    ['backspace', 'abc', 0, 0, 'abc', 0],
    ['x', 'abc', 1, 2, 'axc', 2],
    [' ', 'abc', 3, 3, 'abc ', 4],
    ['breakline', 'abc', 1, 2, 'abc', 1],
    ['o', 'jam´n', 4, 4, 'jamón', 4],
    ['E', '`', 1, 1, 'È', 1],
    ['x', '´', 1, 1, '´x', 2],
])('types %j into %j at %i to %i', (key, text, start, end, after, caret) => {
    const { field, events } = focus(text, start, end);
    kiosk.keyPress(key);
    expect([field.value, field.selectionStart, field.selectionEnd]).toEqual([after, caret, caret]);
    expect(kiosk.value).toBe(after);
    expect(events).toEqual(['keydown', 'input', 'change']);
});

it('breaks the line where there are several', () => {
    const { field } = focus('abc', 1, 2, 'textarea');
    kiosk.keyPress('breakline');
    expect([field.value, field.selectionStart]).toEqual(['a\nc', 2]);
});

it('leaves the field alone when the key is refused, the field rests or nothing has the focus', () => {
    const { field, events } = focus('abc', 3, 3);
    const refuse = (event: Event) => event.preventDefault();
    field.addEventListener('keydown', refuse);
    kiosk.keyPress('x');
    field.removeEventListener('keydown', refuse);
    field.disabled = true;
    kiosk.keyPress('x');
    kiosk.ClearInput();
    kiosk.hide();
    // Enabled again, so that only `hide`, which let go of the field, can explain why this key has
    // no effect.
    field.disabled = false;
    kiosk.keyPress('x');
    // The one keydown comes from the refused key; a resting field isn't even asked.
    expect([field.value, events]).toEqual(['abc', ['keydown']]);
    expect(kiosk.value).toBeNull();
});

it('shows no keyboard for a field that rests, and clears the others', () => {
    const shown = vi.fn();
    // Subscribed before `focus`, whose `show` emits at once; a `Subject` does not replay.
    kiosk.OnKeyBoardShow.subscribe(shown);
    const { field, events } = focus('abc', 0, 0);
    expect(shown).toHaveBeenCalledWith('all');
    kiosk.ClearInput();
    expect([field.value, events]).toEqual(['', ['input', 'change']]);
    field.disabled = true;
    kiosk.show(field, 'num');
    expect(shown).toHaveBeenCalledOnce();
});
