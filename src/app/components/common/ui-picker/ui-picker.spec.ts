/*
 * Tests the list in its dialog and the form field that opens it, each without the other. The list
 * runs with a fake modal that records what it is closed with. The field sits in a real reactive
 * form, while a fake overlay service answers at once in place of the dialog.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { beforeEach, describe, expect, it } from 'vitest';
import { ANSWERED } from '../../../modules/common/dialog-screen';
import { overlayService } from '../../../modules/common/overlay-service';
import { viewService } from '../../../modules/view-service';
import { PickerOption, PickerValue } from './picker-option';
import { UiModalPicker } from './ui-modal-picker';
import { UiPicker } from './ui-picker';

/**
 * The index is the value: Cava 0, Café 1, Té 2. It is a function because the list writes ticks
 * into the objects, which a shared array would carry from one test to the next.
 */
const options = (): PickerOption[] => ['Cava', 'Café', 'Té'].map((text, value) => ({ text, value }));

beforeEach(() => TestBed.overrideProvider(viewService, { useValue: { Mobile: true } }));

describe('the list', () => {
    async function open(multiple: boolean, value: PickerValue | null, choices = options()) {
        const fixture = TestBed.createComponent(UiModalPicker);
        const answers: unknown[] = [];
        // Collects the arguments one by one, so `answers` holds the value first and `ANSWERED`
        // after it. `push` returns the new length, which makes the promise give true.
        const modal = { dismiss: (...answer: unknown[]) => Promise.resolve(answers.push(...answer) > 0) };
        // Has to come before the first `whenStable`, as `ngOnInit` reads the inputs only once.
        Object.assign(fixture.componentInstance, { multiple, value, options: choices, modal });
        await fixture.whenStable();
        const boxes = () => [...fixture.nativeElement.querySelectorAll('input[type=checkbox]')] as HTMLInputElement[];
        const tap = async (...rows: number[]) => {
            for (const row of rows) {
                boxes()[row].click();
                // Each tap is drawn before the next one, so a second tap on a row meets the
                // updated checkbox.
                await fixture.whenStable();
            }
        };
        const checked = () => boxes().map(box => box.checked);
        return { fixture, list: fixture.componentInstance, answers, tap, checked, boxes };
    }

    // Each case starts with Cava ticked. One tap on row 1 replaces it, a second unticks Café and
    // leaves null, a third on row 2 then ticks Té from nothing. Without a tap the list gives back
    // what it was opened with.
    it.each([
        [[1], { text: 'Café', value: 1 }],
        [[1, 1], null],
        [[1, 1, 2], { text: 'Té', value: 2 }],
        [[], { text: 'Cava', value: 0 }],
    ])('with one choice and the taps %j answers %j', async (taps, answer) => {
        const { list, tap, checked, answers } = await open(false, { text: 'Cava', value: 0 });
        await tap(...taps);
        expect(checked().filter(Boolean).length).toBe(answer ? 1 : 0);
        list.Accept();
        expect(answers).toEqual([answer, ANSWERED]);
    });

    it('with several answers in the order of the taps', async () => {
        const { list, tap, answers } = await open(true, { text: 'Cava, Café', value: [0, 1] });
        // From Cava and Café, the tap on 2 adds Té at the end and the tap on 0 takes Cava away.
        // Café and Té remain, with the values 1 and 2.
        await tap(2, 0);
        list.Accept();
        expect(answers[0]).toEqual({ text: 'Café, Té', value: [1, 2] });
    });

    it('finds by text, keeps what is hidden, and forgets an earlier opening', async () => {
        const choices = options();
        // Plays the tick of an earlier opening. As the value passed is null, the list must clear
        // it.
        choices[2].isChecked = true;
        const { fixture, list, boxes, answers, checked } = await open(true, null, choices);
        expect(checked()).toEqual([false, false, false]);
        // Té is ticked before the search hides it, so the answer shows that the filter does not
        // touch the choice.
        list.Tap(choices[2]);
        const sought = fixture.nativeElement.querySelector('ui-searchbar input') as HTMLInputElement;
        // In capitals, to show that case does not count: it finds Cava and Café but not Té.
        sought.value = 'CA';
        sought.dispatchEvent(new Event('input'));
        await fixture.whenStable();
        expect(boxes().map(box => box.dataset['id'])).toEqual(['picker-cava-option', 'picker-cafe-option']);
        list.Accept();
        expect(answers[0]).toEqual({ text: 'Té', value: [2] });
    });

    it('shows markup without anything that runs', async () => {
        const html = '<b>Cava</b><img src="x" onerror="alert(1)">';
        const { fixture } = await open(false, null, [{ text: 'Cava', html }]);
        const label = fixture.nativeElement.querySelector('.zb-row span') as HTMLElement;
        // Both checks are needed: the bold text must be a real element, so the markup is not just
        // printed as text, and the handler must be gone from what is drawn.
        expect(label.querySelector('b')?.textContent).toBe('Cava');
        expect(label.innerHTML).not.toContain('onerror');
    });
});

describe('the field', () => {
    @Component({
        imports: [UiPicker, ReactiveFormsModule],
        template: `<form [formGroup]="form">
            <ui-picker
                formControlName="drink"
                placeholder="Bebida"
                [options]="options"
                (onChange)="heard = heard + 1"
            />
        </form>`,
        changeDetection: ChangeDetectionStrategy.OnPush,
    })
    class Host {
        options = options();
        heard = 0;
        form = new FormGroup({ drink: new FormControl<PickerValue | null>({ text: 'Cava', value: 0 }) });
    }

    // The columns are the dialog's answer, the value afterwards, whether the control is dirty, and
    // how often `onChange` was heard. `undefined` is no answer at all, while null is an answer
    // that empties the field. An equal choice is announced but leaves the control pristine,
    // although it is another object.
    it.each([
        ['left untouched with the back key', undefined, { text: 'Cava', value: 0 }, false, 0],
        ['closed unchanged', { text: 'Cava', value: 0 }, { text: 'Cava', value: 0 }, false, 1],
        ['closed with another choice', { text: 'Té', value: 2 }, { text: 'Té', value: 2 }, true, 1],
        ['closed without a choice', null, null, true, 1],
    ])('after a list %s holds the right value', async (_how, answer, value, dirty, heard) => {
        TestBed.overrideProvider(overlayService, { useValue: { Ask: async () => answer } });
        const fixture = TestBed.createComponent(Host);
        await fixture.whenStable();
        const host = fixture.componentInstance;
        // The field also emits while it is being set up, so the count starts again here.
        host.heard = 0;
        // The first child is the form, and its first child is the picker.
        const picker = fixture.debugElement.children[0].children[0].componentInstance as UiPicker;
        await picker.ShowPicker();
        await fixture.whenStable();
        const { drink } = host.form.controls;
        expect([drink.value, drink.dirty, host.heard]).toEqual([value, dirty, heard]);
        expect(fixture.nativeElement.querySelector('.text').textContent).toBe(value?.text ?? 'Bebida');
    });

    it('takes what was ticked when the list is left by a tap beside it', async () => {
        // Reports a tick and then returns nothing, as a dialog does that is left without an
        // answer. The picker must fall back on what it heard last.
        const Ask = async (_load: unknown, { onTick }: Pick<UiModalPicker, 'onTick'>) => {
            onTick({ text: 'Té', value: 2 });
        };
        TestBed.overrideProvider(overlayService, { useValue: { Ask } });
        const fixture = TestBed.createComponent(Host);
        await fixture.whenStable();
        await (fixture.debugElement.children[0].children[0].componentInstance as UiPicker).ShowPicker();
        expect(fixture.componentInstance.form.value.drink).toEqual({ text: 'Té', value: 2 });
    });
});
