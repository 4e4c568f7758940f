/*
 * Drives the titled input through real hosts: a reactive form, a page that keeps numbers and a
 * page that keeps whatever it is given. Keys are typed one at a time into the native input, and
 * the checks compare the host's value with what the field shows. The tables cover how amounts and
 * numbers are built up, the rest covers writes from outside, form state and the on-screen
 * keyboard. The hosts' settings are static, so they must be set before a host is created.
 */
import { ChangeDetectionStrategy, Component, Type, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, FormsModule, ReactiveFormsModule, Validators } from '@angular/forms';
import { By } from '@angular/platform-browser';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { platformService } from '../../../modules/common/platform-service';
import { KbInput } from '../ui-keyboard/kb-input';
import { UiInput } from './ui-input';

/**
 * `seen` records the form's value at the moment the field emits, which shows whether the form was
 * updated first; `left` counts the change notices.
 */
@Component({
    imports: [UiInput, ReactiveFormsModule],
    template: `<form [formGroup]="form">
        <ui-input
            formControlName="field"
            placeholder="Precio"
            [type]="type"
            [formgroup]="form"
            [errornfo]="{ required: 'Este campo es obligatorio' }"
            (onChange)="seen.push(form.value.field)"
            (change)="left = left + 1"
        />
    </form>`,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class FormHost {
    static type = '';
    static start: string | number | null = null;
    /**
     * Copied when the instance is made: setting the statics later has no effect on a host already
     * shown.
     */
    type = FormHost.type;
    form = new FormGroup({ field: new FormControl<string | number | null>(FormHost.start, Validators.required) });
    seen: unknown[] = [];
    left = 0;
}

/** Keeps numbers, as a page may. */
@Component({
    imports: [UiInput, KbInput, FormsModule],
    template: `
        <ui-input type="number" [ngModel]="one()" (ngModelChange)="one.set(+$event)" />
        <kb-input type="price" [value]="two()" (onChange)="two.set(+$event!)" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class NumberHost {
    /**
     * Both bindings turn the typed text into a number, so the field gets back something other than
     * what it sent.
     */
    one = signal<number | null>(null);
    two = signal<number | null>(null);
}

/**
 * Has no control name, so values it writes are typed over by the next digit, and `signed` lets a
 * minus be typed.
 */
@Component({
    imports: [UiInput, FormsModule],
    template: `<ui-input type="price" signed [ngModel]="amount()" (ngModelChange)="amount.set($event)" />`,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class PageHost {
    amount = signal<string | number | null>('12.00');
}

async function show<T>(host: Type<T>) {
    const fixture = TestBed.createComponent(host);
    // Also lets the microtasks run in which the field announces its first value.
    await fixture.whenStable();
    const field = fixture.debugElement.query(By.directive(UiInput)).componentInstance as UiInput;
    // Looked up at each call, so a test gets the input that is in the page at that time.
    const native = () => fixture.nativeElement.querySelector('input') as HTMLInputElement;
    return { fixture, host: fixture.componentInstance, field, native };
}

/** Types as a browser reports it: the text changes at its end, then the input notice comes. */
async function type(fixture: ComponentFixture<unknown>, native: HTMLInputElement, keys: string) {
    for (const key of keys) {
        // The sign < stands for a backspace at the end of the text.
        native.value = key === '<' ? native.value.slice(0, -1) : native.value + key;
        native.dispatchEvent(new Event('input'));
        // Lets the host's answer to one key come back before the next key is typed.
        await fixture.whenStable();
    }
}

async function formField(kind: string, start: string | number | null = null) {
    FormHost.type = kind;
    FormHost.start = start;
    const shown = await show(FormHost);
    return { ...shown, control: shown.host.form.controls.field };
}

// Digits enter from the right as cents: 4.5 is continued as "450", the key 5 makes it "4505", and
// that reads as 45.05. Deleting both digits of 35 leaves "0" and not an empty field, because one
// zero of "00" is kept. A backspace in an untouched field changes nothing, so the placeholder
// stays.
describe('an amount', () => {
    it.each([
        ['', '350', '3.5', '3.50'],
        ['', 'a,.3 x5', '0.35', '0.35'],
        ['', '<', '', 'Precio'],
        ['', '35<<', '0', '0.00'],
        ['4.5', '5', '45.05', '45.05'],
        ['12.345', '5', '123.55', '123.55'],
        ['3,5', '1', '35.01', '35.01'],
        ['-3.50', '<', '-0.35', '-0.35'],
    ])('%s and the keys %s make %s', async (start, keys, value, label) => {
        const { fixture, control, native } = await formField('price', start);
        await type(fixture, native(), keys);
        expect(control.value).toBe(value);
        expect(fixture.nativeElement.querySelector('.amount').textContent.trim()).toBe(label);
        // What those hear who don't see it.
        expect(native().value).toBe(value && label);
    });

    it('can be taken out of a till: a minus counts before and after the digits', async () => {
        const { fixture, host, native } = await show(PageHost);
        host.amount.set(null);
        await fixture.whenStable();
        // Each row goes on from the one before: a minus after -5.00 turns it into 5, the next
        // minus turns it back, and the 0 then makes -50.
        for (const [keys, value] of [
            ['-500', '-5'],
            ['-', '5'],
            ['-0', '-50'],
        ]) {
            await type(fixture, native(), keys);
            expect(host.amount()).toBe(value);
        }
    });

    it('is typed over by whoever comes to it, and corrected from its end', async () => {
        const { fixture, control, native } = await formField('price', '15.50');
        // A first digit after focusing replaces the amount, so 1600 gives 16 whatever stood there.
        // A first backspace keeps it: "1600" becomes "160", then "1605". The refused x doesn't use
        // up the replacing, so 7 gives 0.07.
        for (const [keys, value] of [
            ['1600', '16'],
            ['<5', '16.05'],
            ['x7', '0.07'],
        ]) {
            native().focus();
            await type(fixture, native(), keys);
            native().blur();
            expect(control.value).toBe(value);
        }
    });

    it('starts anew after a banknote button, and goes on from what a form wrote', async () => {
        const { fixture, host, field, native } = await show(PageHost);
        await type(fixture, native(), '12');
        expect(host.amount()).toBe('0.12');
        // The setter loads the amount as complete, which is why the 5 below gives 0.05 and not
        // 200.05.
        field.value = '20.00';
        expect(host.amount()).toBe('20.00');
        field.OnKeyPress('5');
        await fixture.whenStable();
        expect(host.amount()).toBe('0.05');
        host.amount.set('8.00');
        await fixture.whenStable();
        await type(fixture, native(), '7');
        expect(host.amount()).toBe('0.07');

        const form = await formField('price', '1');
        // The same kind of write through a named control is continued instead: 3.5 counts as
        // "350", and the 5 makes "3505".
        form.control.setValue(3.5);
        await form.fixture.whenStable();
        form.field.OnKeyPress('5');
        expect(form.control.value).toBe('35.05');
    });
});

it('takes an address without the blank that phones write after it', async () => {
    const { fixture, control, native } = await formField('email');
    await type(fixture, native(), 'ana@bar.es ');
    // The blank has to go from the native input too, not only from the value.
    expect([control.value, native().value]).toEqual(['ana@bar.es', 'ana@bar.es']);
});

// A comma becomes a point, and an edit that would leave no possible number is refused whole: in
// 1,5,.2 the second comma and the point fall away and the 2 still arrives, giving 1.52. A lone
// point may stand in the field but has no value yet, hence the null.
describe('a number', () => {
    it.each([
        ['', '9,50', '9.50'],
        ['', '1,5,.2', '1.52'],
        ['', '12abc', '12'],
        ['', '-5', '5'],
        ['5', '<,', null],
        ['120', '<', '12'],
        ['-3.5', '<<', '-3'],
        ['3,5', '1', '3.51'],
    ])('%s and the keys %s make %s', async (start, keys, value) => {
        const { fixture, control, native } = await formField('number', start);
        await type(fixture, native(), keys);
        expect(control.value).toBe(value);
    });

    it('follows a value written while it is typed, and an edit within the text', async () => {
        const { fixture, control, field, native } = await formField('number');
        await type(fixture, native(), '12');
        control.setValue('350');
        await fixture.whenStable();
        field.OnKeyPress('5');
        expect(control.value).toBe('3505');
        await fixture.whenStable();
        // Replaces the whole text at once, as an edit in its middle would, instead of adding a key
        // at the end.
        native().value = '3,05';
        native().dispatchEvent(new Event('input'));
        expect(control.value).toBe('3.05');
        expect(native().value).toBe('3.05');
    });
});

// After "9," the page holds the number 9 and writes it back. Since 9 equals the held "9." as a
// number, it is taken for an echo and ignored; otherwise the point would be lost and 50 would make
// 950.
it('is typed to its end although the page keeps numbers', async () => {
    const { fixture, host } = await show(NumberHost);
    const [number, price] = fixture.nativeElement.querySelectorAll('input');
    await type(fixture, number, '9,50');
    await type(fixture, price, '950');
    expect([host.one(), host.two(), number.value]).toEqual([9.5, 9.5, '9.50']);
});

describe('its form', () => {
    it('gets a number back as text, as if it had been typed, and a text unchanged', async () => {
        const number = await formField('price', 3.5);
        // The number returns to the form as a typed text would, which marks the control dirty and
        // touched. A starting text needs no such return and leaves it pristine.
        expect([number.control.value, number.control.dirty, number.control.touched]).toEqual(['3.5', true, true]);
        const text = await formField('price', '3.5');
        expect([text.control.value, text.control.dirty]).toEqual(['3.5', false]);
        text.control.setValue('4');
        expect([text.control.value, text.control.dirty, text.control.touched]).toEqual(['4', true, true]);
    });

    it('holds the new value when the page hears of it', async () => {
        const { fixture, host, native } = await formField('text');
        // Showing the field has already announced its first value, which would otherwise stand
        // before the typed ones.
        host.seen.length = 0;
        await type(fixture, native(), 'ab');
        expect(host.seen).toEqual(['a', 'ab']);
    });

    it('shows an error only once the field has been used, and disables the field', async () => {
        const { fixture, control, native } = await formField('text');
        const message = () => fixture.nativeElement.querySelector('.message.shown')?.textContent.trim();
        native().dispatchEvent(new Event('focus'));
        native().dispatchEvent(new Event('blur'));
        await fixture.whenStable();
        // Focus and blur without an edit neither touch the control nor emit a change.
        expect([message(), fixture.componentInstance.left]).toEqual([undefined, 0]);
        native().dispatchEvent(new Event('focus'));
        await type(fixture, native(), 'a<');
        native().dispatchEvent(new Event('blur'));
        // Two edits within one visit give a single change notice, sent at the blur.
        expect([message(), fixture.componentInstance.left]).toEqual(['Este campo es obligatorio', 1]);
        control.disable();
        await fixture.whenStable();
        expect(native().disabled).toBe(true);
    });

    it('shows its title above every value but none, and above a zero', async () => {
        const { fixture, control, field } = await formField('text');
        expect(field.titled).toBe(false);
        control.setValue(0);
        await fixture.whenStable();
        // Zero is a value: it is read as the text "0", so the title shows, and the form gets that
        // text back.
        expect([field.titled, field.value, control.value]).toEqual([true, '0', '0']);
    });
});

describe('on the on-screen keyboard', () => {
    // Set before any field exists, because no change notice is sent here and the field looks at
    // the platform when it is created.
    beforeEach(() => (TestBed.inject(platformService)._isKiosk = true));

    it.each([
        ['price', '350', '3.5'],
        ['number', '1,5', '1.5'],
        ['number', 'abc', null],
        ['text', 'Café', 'Café'],
    ])('a field of type %s takes %s as %s, and nothing when it is emptied', async (kind, text, value) => {
        const { fixture, control, field, native } = await formField(kind);
        // The text arrives whole with one change event, not key by key.
        native().value = text;
        native().dispatchEvent(new Event('change'));
        await fixture.whenStable();
        expect(control.value).toBe(value);
        native().value = '';
        native().dispatchEvent(new Event('input'));
        // An emptied field reads as null for each type, an amount included, and not as zero.
        expect(field.value).toBeNull();
    });

    it("calls the system's keys in the mobile view, which has no others", async () => {
        const platform = TestBed.inject(platformService);
        await platform.ready();
        Object.assign(platform, { _isMobile: true, _isDesktop: false });
        const { native } = await formField('text');
        expect(native().inputMode).not.toBe('none');
        Object.assign(platform, { _isMobile: false, _isDesktop: true });
        // Assigning the properties tells nobody; this notice makes the field look at the platform
        // again.
        platform.OnLayoutChanged.next();
        // The input mode follows only once the view is redrawn, so the check is repeated until it
        // holds.
        await vi.waitFor(() => expect(native().inputMode).toBe('none'));
    });
});
