import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { Place } from '../../../../../modules/model/place';
import { PlacePrint } from '../../../../../modules/model/place-print';
import { PrintDevice, PrinterType } from '../../../../../modules/model/print-device';
import type { PrintProduct } from '../../../../../modules/model/print-product';
import { successorOf } from '../../../../../modules/model/catalogue/product-links';

/** What only a bar printer can leave to others. */
const DUTIES = ['updates', 'oncash', 'oncard'] as const;
type PrinterFlag = (typeof DUTIES)[number] | 'bold';
/** From each measure to the least that it can be. */
const MEASURES = { width: 1, font: 1, top: 0, right: 0, bottom: 0, left: 0, copies: 1 } as const;
type Measure = keyof typeof MEASURES;
const measures = Object.keys(MEASURES) as Measure[];

/** What the settings say of a printer. */
export interface PrinterValues extends Pick<PrintDevice, 'name' | 'type' | 'device' | PrinterFlag | Measure> {
    readonly products: readonly PrintProduct[];
}

/** A printer in the list of the settings. Its record, if there is one, learns of changes when the settings are saved. */
export interface PrinterEntry {
    readonly printer: PrintDevice | null;
    readonly values: PrinterValues;
}

export const NEW_PRINTER: PrinterEntry = {
    printer: null,
    values: {
        name: null,
        type: 'BAR',
        device: null,
        updates: false,
        oncash: false,
        oncard: false,
        bold: false,
        width: 58,
        font: 12,
        top: 0,
        right: 0,
        bottom: 0,
        left: 0,
        copies: 1,
        products: [],
    },
};

export function entryOf(printer: PrintDevice): PrinterEntry {
    const { name, type, device, updates, oncash, oncard, bold, products } = printer;
    const { width, font, top, right, bottom, left, copies } = printer;
    const sizes = { width, font, top, right, bottom, left, copies };
    return {
        printer,
        values: { name, type, device, updates, oncash, oncard, bold, products: [...products], ...sizes },
    };
}

export function printerForm() {
    const flag = () => new FormControl(false, { nonNullable: true });
    const number = (...validators: (typeof Validators.required)[]) => new FormControl<string | null>(null, validators);
    return new FormGroup({
        name: new FormControl<string | null>(null),
        type: new FormControl<PrinterType>('BAR', { nonNullable: true }),
        device: new FormControl<string | null>(null, [Validators.required, Validators.pattern(/\S/)]),
        updates: flag(),
        oncash: flag(),
        oncard: flag(),
        bold: flag(),
        width: number(Validators.required),
        font: number(Validators.required),
        top: number(),
        right: number(),
        bottom: number(),
        left: number(),
        copies: number(),
        products: new FormControl<readonly PrintProduct[]>([], { nonNullable: true }),
    });
}
export type PrinterForm = ReturnType<typeof printerForm>;

export function fillPrinterForm(form: PrinterForm, values: PrinterValues): void {
    const sizes = measures.map(name => [name, String(values[name])]);
    form.reset({ ...values, type: values.type ?? 'BAR', ...Object.fromEntries(sizes) });
}

/** Fields give texts: a page would be as long as "40" and "3" are one after the other. */
export function readPrinterForm(form: PrinterForm): PrinterValues {
    const { name, device, ...values } = form.getRawValue();
    const size = (measure: Measure) => Math.max(MEASURES[measure], Math.trunc(Number(values[measure])) || 0);
    const sizes = Object.fromEntries(measures.map(measure => [measure, size(measure)])) as Record<Measure, number>;
    return { ...values, ...sizes, name: name?.trim() || null, device: device?.trim() || null };
}

/** The venue's print service, which is made when the venue has none. The caller commits the venue. */
export function printServiceOf(place: Place): PlacePrint {
    if (place.printsvc) return place.printsvc;
    const service = new PlacePrint(null, place.data);
    service.place = place;
    place.printsvc = service;
    return service;
}

/** Writes the printers that were added, changed and removed since the list was `before`. */
export function writePrinters(
    service: PlacePrint,
    before: readonly PrinterEntry[],
    entries: readonly PrinterEntry[],
): void {
    const earlier = ({ printer }: PrinterEntry) => (printer ? before.find(entry => entry.printer === printer) : null);
    for (const entry of entries) if (!before.includes(entry)) writePrinter(service, entry, earlier(entry)?.values);
    for (const { printer } of before) {
        if (printer && !entries.some(entry => entry.printer === printer)) printer.Latest.status = 'DE';
    }
}

/** Writes what differs from `before`, and nothing else: others may have changed the rest meanwhile. */
function writePrinter(service: PlacePrint, { printer: known, values }: PrinterEntry, before?: PrinterValues): void {
    const { products, type, ...rest } = values;
    const printer = known?.Latest ?? new PrintDevice(null, service.data);
    if (!known) Object.assign(printer, { rasppi: service, status: 'AC' });
    const changed = new Set((Object.keys(rest) as (keyof typeof rest)[]).filter(key => rest[key] !== before?.[key]));
    if (type !== before?.type) {
        printer.type = type;
        for (const duty of DUTIES) changed.add(duty);
    }
    for (const key of changed) Object.assign(printer, { [key]: rest[key] });
    const isIn = (links: readonly PrintProduct[] = [], { product }: PrintProduct) =>
        links.some(other => other.product === product);
    for (const link of printer.products) {
        if (isIn(before?.products, link) && !isIn(products, link)) link.status = 'DE';
    }
    for (const link of products) {
        if (isIn(before?.products, link) || isIn(printer.products, link)) continue;
        // Somebody may have saved the product anew since it was chosen.
        if (link.product && !link.product.IsValid) link.product = successorOf(link.product) ?? link.product;
        link.printer = printer;
        printer.AddProduct(link);
    }
    for (const { product } of products) product?.DoRefresh('PRINTERPRODUCT');
    if (!known) service.AddPrinter(printer);
}
