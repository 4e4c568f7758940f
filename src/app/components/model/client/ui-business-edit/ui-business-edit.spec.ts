/*
 * Types into the client form and checks what reaches the client and which fields are reported as
 * missing. The geocoder is replaced by a table from address to result, in which a promise stands
 * for an answer still under way.
 */
import { expect, it } from 'vitest';
import { openScreen } from '../../../../../testing/screen';
import { geocodeService } from '../../../../modules/common/geocode-service';
import { Business } from '../../../../modules/model/business';
import { openBar } from '../../../../modules/model/testing/test-bar';
import { UiBusinessEdit } from './ui-business-edit';

const FOUND = { postal_code: '48001', area: { level1: 'País Vasco', level2: 'Bizkaia' } };

/** The form of a client with an address, and where each address lies that is asked for. */
async function open(places: Record<string, object | null | Promise<object>>) {
    const { data, place } = openBar();
    const address = { address: 'Calle Mayor 2', postalcode: '28013', region: 'Madrid' };
    const business = Object.assign(new Business(null, data), { name: 'Olmo', taxid: '12345678Z', ...address });
    // An address listed with null is one that the lookup does not find.
    const ResolveAddress = async (address: string) => places[address];
    const providers = [{ provide: geocodeService, useValue: { ResolveAddress } }];
    const { screen, part, settle } = await openScreen(UiBusinessEdit, { data, inputs: { place, business }, providers });
    let isValid = true;
    screen.onChanged.subscribe(valid => (isValid = valid));
    const field = (name: string) => part(`clientedit-${name}-text`)!;
    return {
        settle,
        // The input event changes the form's value; the focusout, which bubbles as a real one
        // does, ends the editing of the field.
        type: async (name: string, text: string) => {
            const input = field(name).querySelector('input')!;
            input.value = text;
            input.dispatchEvent(new Event('input'));
            input.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
            await settle();
        },
        written: () => [business.postalcode, business.region],
        missing: () => ['postalcode', 'region'].filter(name => field(name).querySelector('.message.shown')),
        isValid: () => isValid,
    };
}

it('looks up where a client lies whose address has changed, and leaves what is typed meanwhile', async () => {
    let answer = (_: object): void => undefined;
    const { type, settle, written } = await open({
        'Gran Vía 1': FOUND,
        'Gran Vía 2': new Promise(resolve => (answer = resolve)),
    });
    // The same address as the one loaded must start no lookup, so code and province stay.
    await type('address', 'Calle Mayor 2');
    expect(written()).toEqual(['28013', 'Madrid']);
    await type('address', 'Gran Vía 1');
    expect(written()).toEqual(['48001', 'Bizkaia']);
    await type('address', 'Gran Vía 2');
    // The code is typed while the lookup is still open. The late answer may fill only the empty
    // province, hence 48009 beside 'Bizkaia'.
    await type('postalcode', '48009');
    answer(FOUND);
    await settle();
    expect(written()).toEqual(['48009', 'Bizkaia']);
});

it('asks for postal code and province where an address is not found, and not where there is none', async () => {
    const { type, missing, isValid } = await open({ 'Gran Vía 1': null });
    await type('address', 'Gran Vía 1');
    // The changed address has emptied both fields, and without a result they are required.
    expect([missing(), isValid()]).toEqual([['postalcode', 'region'], false]);
    await type('postalcode', '48001');
    await type('region', 'Bizkaia');
    expect([missing(), isValid()]).toEqual([[], true]);
    // Without an address the two fields are emptied again, but no longer required.
    await type('address', '');
    expect([missing(), isValid()]).toEqual([[], true]);
});
