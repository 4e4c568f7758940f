/*
 * Tests the alert dialog by its page: a test opens it with options, finds its parts by their
 * data-id and checks what the handlers of its buttons receive. The helpers share the page and the
 * redraw function of the dialog opened last, so open has to come before them.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import { AlertData, AlertOptions } from '../../../modules/common/alert-service';
import { modalAlert } from './modal-alert';

let page: HTMLElement;
let redraw: () => void;

// Requests fail at once, so the tests depend on no language tables from a server.
beforeEach(() => vi.stubGlobal('fetch', () => Promise.reject(new Error('no tables here'))));

function open(options: AlertOptions): modalAlert {
    const fixture = TestBed.createComponent(modalAlert);
    // The options must be there before the first drawing, which builds the dialog from them.
    fixture.componentInstance.options = options;
    fixture.detectChanges();
    page = fixture.nativeElement;
    redraw = () => fixture.detectChanges();
    return fixture.componentInstance;
}

const part = <T extends HTMLElement = HTMLButtonElement>(id: string) => page.querySelector<T>(`[data-id="${id}"]`)!;

function type(text: string): void {
    const field = part<HTMLInputElement>('modal-alert-content').querySelector('input')!;
    field.value = text;
    // Setting the value in code fires no event, so the dialog would not notice the text without
    // this one.
    field.dispatchEvent(new Event('input'));
    redraw();
}

it('shows texts as they were typed, but for line breaks', () => {
    open({ header: 'A & <b>B</b>', message: 'one<br/><img src=x onerror=alert(1)>two' });
    expect(page.querySelector('h3')!.textContent.trim()).toBe('A & <b>B</b>');
    const lines = [...page.querySelectorAll('p span')].map(line => line.textContent);
    // Only the line break splits the message. The image tag has to come out as readable text and
    // not as an element.
    expect(lines).toEqual(['one', '<img src=x onerror=alert(1)>two']);
    expect(part('modal-alert-close-button')).toBeTruthy();
    open({ header: 'A', backdropDismiss: false });
    expect(part('modal-alert-close-button')).toBeNull();
});

it('lets a button rest until the value will do', () => {
    const handler = vi.fn();
    open({
        inputs: [{ type: 'number', name: 'amount' }],
        buttons: [{ text: 'Sí, más', check: data => Number(data['amount']) > 0, handler }, { text: 'No' }],
    });
    // The id comes from the button's text: "Sí, más" becomes "si,_mas", in lower case, without
    // accents and with an underscore for the blank.
    const yes = part('modal-alert-button-si,_mas');
    expect(yes.disabled).toBe(true);
    type('abc');
    expect(yes.disabled).toBe(true);
    // A decimal comma is accepted and reaches the handler as a point, so "2,5" arrives as "2.5".
    type('2,5');
    expect(yes.disabled).toBe(false);
    yes.click();
    expect(handler).toHaveBeenCalledWith({ amount: '2.5' });
});

it('starts in its field, from which Enter gives the first answer once that will do', async () => {
    const handler = vi.fn();
    const inputs = [{ type: 'number', name: 'tables', value: 5 }];
    const check = ({ tables }: AlertData) => Number(tables) > 9;
    const dialog = open({ inputs, buttons: [{ text: 'OK', check, handler }, { text: 'No' }] });
    // An element can take the focus only while it is part of the document.
    document.body.append(page);
    // Called by hand, since the fixture creates the dialog without an overlay that would announce
    // its entry.
    dialog.ionViewDidEnter();
    const field = page.querySelector('input')!;
    await vi.waitFor(() => expect([document.activeElement, field.selectionEnd]).toEqual([field, field.value.length]));
    const enter = () => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    // The field still holds 5, which is not above 9, so Enter must do nothing. With 12 it gives
    // the first answer.
    enter();
    expect(handler).not.toHaveBeenCalled();
    type('12');
    enter();
    expect(handler).toHaveBeenCalledWith({ tables: '12' });
});

it('collects boxes and choices', () => {
    const handler = vi.fn();
    open({
        inputs: [
            { type: 'checkbox', name: 'sure', label: 'Sure' },
            { type: 'radiogroup', name: 'size', value: 'S' },
            { type: 'radiobutton', name: 'size', label: 'Small', value: 'S' },
            { type: 'radiobutton', name: 'size', label: 'Large', value: 'L' },
            { type: 'radiobutton', name: 'other', label: 'Lost', value: 'X' },
        ],
        buttons: [{ text: 'OK', handler: data => handler({ ...data }) }],
    });
    expect(part('modal-alert-radio-lost')).toBeNull();
    expect(part<HTMLInputElement>('modal-alert-radio-small').checked).toBe(true);
    part('modal-alert-button-ok').click();
    part('modal-alert-check-sure').click();
    part('modal-alert-radio-large').click();
    part('modal-alert-button-ok').click();
    // A box that was never ticked gives null, not false, and the size starts with the value of its
    // group.
    expect(handler.mock.calls).toEqual([[{ sure: null, size: 'S' }], [{ sure: true, size: 'L' }]]);
});
