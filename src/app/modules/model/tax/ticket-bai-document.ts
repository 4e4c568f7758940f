/*
 * Builds the unsigned XML of an invoice or of its cancellation as one string, without an XML
 * library. The change gives numbers, client and amounts, while its ticket gives the lines, the
 * time zone and the venue with its issuer. Small helpers write single elements, private methods
 * join them into blocks, and two public methods wrap those blocks in a root element. Parts stand
 * in the document in the order in which they are passed. The caller hands in the invoice to chain
 * to, and signs the text afterwards.
 */
import { CRC32 } from '@wire/crc32';
import { APPLICATION_VERSION, baiRegistration, type BaiProvince } from '@wire/ticketbai';
import { officialTaxId } from '@wire/tax-id';
import type { CartItem } from '../orders/cart-items';
import { issueTime } from '../values/local-time';
import { sumCents, toCents } from '../values/price-parts';
import type { LastInvoice } from '../base/surroundings';
import type { Ticket } from '../ticket';
import type { TicketChange } from '../ticket-change';
import type { TicketProduct } from '../ticket-product';

const VERSION = '1.2';
/**
 * Completed in _root by "emision" or "anulacion".
 */
const NAMESPACE = 'urn:ticketbai:';
/**
 * Quotes need no entry: values from outside are written only between tags, not into attributes.
 */
const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** What makes a change a rectification of the invoice before it. */
const RECTIFICATIONS: Readonly<Record<string, string>> = {
    P: 'Cambios en importe',
    D: 'Cambios en destinatario',
    I: 'Emisión de factura',
};

/** The tax offices take no line without a description. */
const NAMELESS = 'Varios';

/**
 * Amounts as the customer pays them, tax included; the tax is taken out of the unit price only
 * when the line is written.
 */
interface Line {
    readonly name: string;
    readonly count: number;
    readonly price: number;
    readonly discount: number;
    readonly total: number;
}

/**
 * Escapes nothing, since its content is mostly finished XML. Free text has to go through text()
 * instead.
 */
const tag = (name: string, ...content: string[]) => `<${name}>${content.join('')}</${name}>`;
/**
 * A missing amount is written as 0.00.
 */
const money = (name: string, amount: number | null) => tag(name, toCents(amount ?? 0).toFixed(2));

/** A text of at most so many characters. XML knows no control characters, nor halves such as a cut leaves of an emoji. */
function text(name: string, value: string | null | undefined, limit = 250): string {
    // A run of blanks, line breaks and control characters becomes one space, so words on separate
    // lines don't grow together.
    const plain = (value ?? '').replace(/[\s\x00-\x1f\x7f-\x9f\ufffe\uffff]+/g, ' ').trim();
    // The order matters: cutting may halve an emoji, so lone halves are removed after it, while
    // whole pairs stay. Escaping comes last, so that the limit counts the characters of the plain
    // text and can't cut an entity in two.
    return tag(
        name,
        plain
            .slice(0, limit)
            .replace(/\p{Surrogate}/gu, '')
            .replace(/[&<>]/g, sign => ESCAPES[sign]),
    );
}

/** The document of a change of a ticket: of an invoice, or of its cancellation. It is not signed yet. */
export class BaiDocument {
    private readonly _ticket: Ticket;

    constructor(
        private readonly _change: TicketChange,
        private readonly _province: BaiProvince,
    ) {
        // The change must belong to a ticket with a venue. TicketBaiCalc ensures that, as it finds
        // no province without one.
        this._ticket = _change.ticket!;
    }

    /**
     * Needs the change before it: the day written is that of the cancelled invoice, not of the
     * cancellation. Unlike an invoice, it names no predecessor in the chain.
     */
    Cancellation(): string {
        const { series, invoice, prev } = this._change;
        const invoiced = tag(
            'IDFactura',
            this._issuer(),
            tag('CabeceraFactura', ...this._number('', series, invoice), tag('FechaExpedicionFactura', dayOf(prev!))),
        );
        return this._root('AnulaTicketBai', 'anulacion', invoiced, tag('HuellaTBAI', this._software()));
    }

    /**
     * Without a last invoice the chaining element is left out altogether, not written empty.
     */
    Invoice(last: LastInvoice | null): string {
        const chained = last
            ? tag(
                  'EncadenamientoFacturaAnterior',
                  ...this._number('Anterior', last.series, last.invoice),
                  tag('FechaExpedicionFacturaAnterior', last.created),
                  text('SignatureValueFirmaFacturaAnterior', last.tbai),
              )
            : '';
        return this._root(
            'TicketBai',
            'emision',
            tag('Sujetos', this._issuer(), this._recipient()),
            tag('Factura', this._header(), this._data(), this._taxes()),
            tag('HuellaTBAI', chained, this._software()),
        );
    }

    /**
     * Only the root carries the prefix. Its closing tag has to remain the last one in the text,
     * because signXades inserts the signature right before it.
     */
    private _root(name: string, space: string, ...content: string[]): string {
        const head = tag('Cabecera', tag('IDVersionTBAI', VERSION));
        const declared = `<T:${name} xmlns:T="${NAMESPACE}${space}">`;
        return `<?xml version="1.0" encoding="UTF-8"?>${declared}${head}${content.join('')}</T:${name}>`;
    }

    private _number(which: string, series: string | null, invoice: string | null): string[] {
        return [text(`SerieFactura${which}`, series), text(`NumFactura${which}`, invoice)];
    }

    /**
     * Uses the same issuer lookup as the identifier in TicketBaiCalc, so both carry the same tax
     * number.
     */
    private _issuer(): string {
        const { taxid, business, name } = this._ticket.place!.IssuerOn(this._change.IssuedOn);
        return tag(
            'Emisor',
            text('NIF', officialTaxId(taxid)),
            text('ApellidosNombreRazonSocial', business || name, 120),
        );
    }

    /**
     * Without a client the result is an empty string, which vanishes when joined; the header then
     * marks the invoice as simplified.
     */
    private _recipient(): string {
        const { client } = this._change;
        if (!client) return '';
        const recipient = tag(
            'IDDestinatario',
            text('NIF', officialTaxId(client.taxid)),
            text('ApellidosNombreRazonSocial', client.name, 120),
            text('CodigoPostal', client.postalcode || '000000', 20),
            client.address ? text('Direccion', client.address) : '',
        );
        return [
            tag('Destinatarios', recipient),
            tag('VariosDestinatarios', 'N'),
            tag('EmitidaPorTercerosODestinatario', 'N'),
        ].join('');
    }

    /**
     * Null for any other reason, and also when no earlier change exists; the invoice is then
     * written without a rectification.
     */
    private get _rectified(): TicketChange | null {
        return this._change.reason! in RECTIFICATIONS ? this._change.prev : null;
    }

    private _header(): string {
        const { series, invoice, client, reason, base, taxes } = this._change;
        // The identifier takes its day from the same call, so the two agree.
        const [day, time] = issueTime(this._change.created, this._ticket.timezone);
        const rectified = this._rectified;
        // New minus old: a base that falls from 100 to 80 gives -20.00.
        const amounts = rectified && [
            money('BaseRectificada', (base ?? 0) - (rectified.base ?? 0)),
            money('CuotaRectificada', (taxes ?? 0) - (rectified.taxes ?? 0)),
        ];
        // Having a client decides two values together: "N" with R4, or "S" with R5.
        return tag(
            'CabeceraFactura',
            ...this._number('', series, invoice),
            tag('FechaExpedicionFactura', day),
            tag('HoraExpedicionFactura', time),
            tag('FacturaSimplificada', client ? 'N' : 'S'),
            tag('FacturaEmitidaSustitucionSimplificada', reason === 'I' ? 'S' : 'N'),
            ...(rectified
                ? [
                      tag(
                          'FacturaRectificativa',
                          tag('Codigo', client ? 'R4' : 'R5'),
                          tag('Tipo', 'S'),
                          tag('ImporteRectificacionSustitutiva', ...amounts!),
                      ),
                      tag(
                          'FacturasRectificadasSustituidas',
                          tag(
                              'IDFacturaRectificadaSustituida',
                              ...this._number('', rectified.series, rectified.invoice),
                              tag('FechaExpedicionFactura', dayOf(rectified)),
                          ),
                      ),
                  ]
                : []),
        );
    }

    private _data(): string {
        const { reason, total } = this._change;
        // A rectified change implies that its reason is in the table, so the lookup finds a text.
        const description = this._rectified ? RECTIFICATIONS[reason!] : `Ticket ${this._ticket.place!.name}`;
        // The unit price is written without tax, discount and total with it: 12.10 at a rate of 21
        // becomes 10.00.
        const lines = this._lines().map(line =>
            tag(
                'IDDetalleFactura',
                text('DescripcionDetalle', line.name.trim() || NAMELESS),
                tag('Cantidad', String(line.count)),
                money('ImporteUnitario', line.price / (1 + (this._change.rate ?? 0) / 100)),
                money('Descuento', line.discount),
                money('ImporteTotal', line.total),
            ),
        );
        return tag(
            'DatosFactura',
            text('DescripcionFactura', description),
            tag('DetallesFactura', ...lines),
            money('ImporteTotalFactura', total),
            tag('Claves', tag('IDClave', tag('ClaveRegimenIvaOpTrascendencia', '01'))),
        );
    }

    private _taxes(): string {
        const { base, rate, taxes } = this._change;
        // One rate covers the whole change, so there is a single tax detail.
        const detail = tag(
            'DetalleIVA',
            money('BaseImponible', base),
            money('TipoImpositivo', rate),
            money('CuotaImpuesto', taxes),
        );
        const liable = tag('DetalleNoExenta', tag('TipoNoExenta', 'S1'), tag('DesgloseIVA', detail));
        return tag('TipoDesglose', tag('DesgloseFactura', tag('Sujeta', tag('NoExenta', liable))));
    }

    /** The lines as they stand on the ticket, or one for all of it when the ticket has changed since. */
    private _lines(): Line[] {
        const { ProductsToPrepare, ProductsDelivered, ProductsToRefund, ExtrasToPrepare } = this._ticket;
        // An item without a product counts as no units.
        const units = ({ product }: CartItem) => product?.requested ?? [];
        // What is to be given back is charged until then, but for units of offers.
        const owed = ProductsToRefund.map(item => units(item).filter(({ offer }) => !offer?.IsValid));
        const groups = [...[...ProductsToPrepare, ...ProductsDelivered].map(units), ...owed];
        const extras = ExtrasToPrepare.map(({ extra, ChargePrice: price }) => {
            return { name: extra?.name ?? '', count: 1, price, discount: 0, total: price };
        });
        // Empty groups must go first, as lineOf reads the first unit of each.
        const lines = [...groups.filter(({ length }) => length).map(lineOf), ...extras];
        const total = this._change.total ?? 0;
        // The lines come from the ticket as it is now, the total from the change. If the ticket
        // now adds up to 25 but the change says 20, one line of 20 replaces them all, so that
        // lines and total agree.
        if (lines.length && sumCents(lines, line => line.total) === total) return lines;
        return [{ name: `Ticket ${this._ticket.place!.name}`, count: 1, price: total, discount: 0, total }];
    }

    private _software(): string {
        const { license, nif, appname } = baiRegistration(this._province);
        const { device } = this._change.data;
        // Two neighbouring elements, not one. The device appears only as a checksum in
        // hexadecimal.
        return (
            tag(
                'Software',
                text('LicenciaTBAI', license),
                tag('EntidadDesarrolladora', text('NIF', nif)),
                text('Nombre', appname),
                text('Version', APPLICATION_VERSION),
            ) + tag('NumSerieDispositivo', CRC32(device).toString(16))
        );
    }
}

/**
 * Takes at least one unit, and the price of the first stands for all. Three units of 4, one of
 * them charged at 0, give count 3, price 4, total 8 and discount 4.
 */
function lineOf(units: readonly TicketProduct[]): Line {
    const [{ product, TotalPrice: price }] = units;
    const total = sumCents(units, unit => unit.ChargePrice);
    const discount = toCents(sumCents(units, unit => unit.TotalPrice) - total);
    return { name: product?.name ?? '', count: units.length, price, discount, total };
}

/** The day on an issued invoice. The server may have heard of it only days later, but its identifier holds the day. */
function dayOf(change: TicketChange): string {
    // The digits 050327 in an identifier give 05-03-2027. Without a document, or with an
    // identifier of another form, the day comes from the creation time in the ticket's time zone.
    const [, day, month, year] = /^TBAI-[^-]+-(\d\d)(\d\d)(\d\d)-/.exec(change.ticketbai?.id ?? '') ?? [];
    return day ? `${day}-${month}-20${year}` : issueTime(change.created, change.ticket?.timezone)[0];
}
