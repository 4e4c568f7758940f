/*
 * Types into the form of a period and checks two results side by side: what has reached the
 * record, and what the host was told last. The record takes a window when the whole form is valid
 * and otherwise keeps its earlier values, while the host hears false. The table of cases covers
 * the spelling of times and the order of beginning and end.
 */
import { expect, it, vi } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { OfferPeriod } from '../../../../modules/model/offer-period';
import { TestSurroundings } from '../../../../modules/model/testing/test-surroundings';
import { UiPeriod } from './ui-period';

async function open(values: Partial<OfferPeriod> = {}) {
    const period = Object.assign(new OfferPeriod(null, new TestSurroundings()), values);
    const opened = await openScreen(UiPeriod, { inputs: { period, readonly: false } });
    const changed = vi.fn();
    opened.screen.changed.subscribe(changed);
    // Correcting the text and telling the host both happen in OnTimeChange, so it has to follow
    // setValue.
    const type = (field: 'ini' | 'end', text: string) => {
        const control = opened.screen.PeriodForm.controls[field];
        control.setValue(text);
        opened.screen.OnTimeChange(control);
    };
    const stored = () => [period.ini, period.end, period.weekdays];
    return { ...opened, period, changed, type, stored };
}

it('writes a window once it is whole, and says whether it is', async () => {
    const { type, tap, stored, changed } = await open();
    expect(changed).not.toHaveBeenCalled();
    type('ini', ' 9:30 ');
    type('end', '13:00');
    // Both times are good by now, but without a day the form is invalid, so not even the times are
    // written.
    expect([stored(), changed.mock.lastCall]).toEqual([[null, null, '0000000'], [false]]);
    await tap('period-day0-active');
    expect([stored(), changed.mock.lastCall]).toEqual([['9:30', '13:00', '1000000'], [true]]);
    // Taking away the last day makes the window invalid again: the host hears false, and the
    // record keeps the day.
    await tap('period-day0-active');
    expect([stored(), changed.mock.lastCall]).toEqual([['9:30', '13:00', '1000000'], [false]]);
});

// "2000" is corrected to "20:00", and "2575" to "25:75", which then fails the format. "930" stays
// as typed, because a single digit for the hour needs a separator after it.
it.each([
    ['24:00', '25:00', 'format'],
    ['9:3', '13:00', 'format'],
    ['930', '13:00', 'format'],
    ['10:00', '10:00', 'pastdate'],
    ['22:00', '02:00', 'pastdate'],
    ['9:30', '13:00', null],
    ['09:30', '10:00', null],
    ['2000', '22.30', null],
    ['9.30', '2575', 'format'],
])('a window from %s to %s has the fault %j', async (ini, end, fault) => {
    // Two days are set from the start, so that the times alone can be at fault.
    const { type, screen, settle, part } = await open({ weekdays: '0000011' });
    type('ini', ini);
    type('end', end);
    const { controls } = screen.PeriodForm;
    // The errors of both fields are merged by name, so 24:00 and 25:00 together give one "format".
    expect(Object.keys({ ...controls.ini.errors, ...controls.end.errors })).toEqual(fault ? [fault] : []);
    await settle();
    expect(part('period-midnight-info') !== null, 'says what to do for the small hours').toBe(fault === 'pastdate');
});

it('lets go of its fault when the other field is mended', async () => {
    const { type, stored, changed } = await open({ ini: '22:00:00', end: '23:00', weekdays: '0000011' });
    type('end', '02:00');
    expect([stored()[1], changed.mock.lastCall]).toEqual(['23:00', [false]]);
    // The fault sits on the end, but the beginning is what changes. It clears because OnTimeChange
    // checks the end again: 01:00 is before 02:00.
    type('ini', '01:00');
    expect([stored(), changed.mock.lastCall]).toEqual([['01:00', '02:00', '0000011'], [true]]);
});
