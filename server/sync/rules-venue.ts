import { FORMER_ISSUERS } from '@wire/issuer';
import { randomBytes } from 'node:crypto';
import { storeUpload } from '../files';
import { entriesOf, isPerDevice } from '../rights/device-options';
import { otherTables } from '../store/numbers';
import { BadValue } from '../store/values';
import type { Rules } from './rules';

const first = <T>(list: readonly T[]): T | null => list[0] ?? null;

/** Each new row is compared with all that are there, while everybody waits. */
const MOST = { options: 500, tables: 2000 };

/** One row for each option of a venue, also when two devices set it for the first time at once. */
export const optionRules: Rules = {
    same: ({ place = null, opkey = null }, { store }) => first(store.find('PLACEOPT', { place, opkey })),
    prepare(values, before, _change, { caller: { device }, store }) {
        if ([before?.opkey, values.opkey].includes(FORMER_ISSUERS)) throw new BadValue('what was printed stays');
        if (!before && store.find('PLACEOPT', { place: values.place }).length >= MOST.options) {
            throw new BadValue('too many options');
        }
        if (values.value === undefined || !isPerDevice(before?.opkey ?? values.opkey)) return values;
        // A device sends the whole list as it knows it, and may not have heard of the others' settings.
        const others = entriesOf(before?.value as string | null, device, true);
        return { ...values, value: [...others, ...entriesOf(values.value, device)].join('|') };
    },
};

export const paypalRules: Rules = {
    same: ({ place = null }, { store }) => first(store.find('PAYPAL', { place })),
    prepare: values => values,
};

/** As a browser reads it, which leaves out some signs and completes what begins without "https:". */
function isWebAddress(text: string): boolean {
    const base = 'https://zentabo.example/';
    return URL.canParse(text, base) && ['http:', 'https:'].includes(new URL(text, base).protocol);
}

/** A link to the web, or an uploaded file, which the row then names by its address. */
export const linkRules: Rules = {
    prepare(values, _before, { entry }, { site }) {
        if (typeof entry.b64 === 'string' && entry.b64) {
            const name = storeUpload(site.folder, entry.b64);
            if (!name) throw new BadValue('no file of a known kind');
            return { ...values, url: `${site.root}upload/${name}` };
        }
        if (values.url && !isWebAddress(values.url)) throw new BadValue('no web address');
        return values;
    },
};

/** A group stays where it is rather than go into itself: it would be gone from every list, with all that lies in it. */
export const productRules: Rules = {
    prepare(values, before, _change, { store, overtaken }) {
        if (!before) return overtaken.replaced(values);
        const above = new Set<string | null>();
        for (let id = values.parent ?? null; id && !above.has(id);) {
            above.add(id);
            id = (store.get('PRODUCT', id)?.parent as string | null) ?? null;
        }
        return above.has(before.objid) ? { ...values, parent: before.parent as string | null } : values;
    },
};

/** A table gets its final number and its access code here. */
export const tableRules: Rules = {
    prepare(values, before, _change, { store }) {
        const { authorization: _authorization, ...rest } = values;
        const status = values.status === 'DE' ? 'DE' : ((before?.status as string) ?? 'AC');
        const place = (before?.place ?? values.place) as string;
        const taken = new Set(otherTables(store, place, before?.objid));
        if (!before && taken.size >= MOST.tables) throw new BadValue('too many tables');
        // Guests' devices send their table without its values.
        let number = values.number ?? (before?.number as string | undefined) ?? '1';
        if (number !== before?.number && !/^\d{1,6}$/.test(number)) throw new BadValue('no number of a table');
        while (status !== 'DE' && taken.has(number)) number = String((parseInt(number, 10) || 0) + 1);
        return { ...rest, number, status, ...(before ? {} : { authorization: randomBytes(12).toString('hex') }) };
    },
};

/** Print services are found by their identifier alone, so no two venues may share one. */
export const serviceRules: Rules = {
    same: ({ place = null }, { store }) => first(store.find('RASPPI', { place })),
    prepare(values, before, _change, { store }) {
        const place = before?.place ?? values.place;
        const id = values.id ?? null;
        if (id && id !== '__old__' && store.find('RASPPI', { id }).some(other => other.place !== place)) {
            throw new BadValue('the print service belongs to another venue');
        }
        return values;
    },
};

/** Saving a printer's products replaces the printer by a new row, which keeps the page style of the old one. */
export const printerRules: Rules = {
    same: (values, { overtaken }) => overtaken.firstCopy('PRINTER', values),
    prepare(values, before, _change, { store, overtaken }) {
        if (before) return overtaken.changed(before, values);
        const { rasppi = null, device = null } = values;
        const style = store.find('PRINTER', { rasppi, device }).find(({ style }) => style)?.style as string | undefined;
        return { ...values, style: style ?? null };
    },
};
