/*
 * Turns a venue's stored options and links into typed answers, such as its tax rate, the payments
 * it accepts and its issuer data. A getter for an option reads through GetConfigOption or
 * GetConfigList, and these use _option, which looks in a map cached by key and then in the list
 * itself. SetConfigOption and SetLink write to the existing record or first create one that is
 * tied to the venue. The cached map is dropped when the venue's row is updated and after an option
 * is written.
 */
import { FORMER_ISSUERS, type FormerIssuer, type Issuer } from '@wire/issuer';
import type { DeviceOption, SwitchOption, VenueOption } from '@wire/options';
import { DEFAULT_TAX_RATE } from '@wire/taxes';
import { toServerTime } from '@wire/time';
import { basqueProvince } from './tax/basque-province';
import { PlaceData } from './place-data';
import { PlaceLink } from './place-link';
import { PlaceOption } from './place-option';
import type { Row } from './base/surroundings';

type OptionValue = string | number | null;

/** The settings of a venue: one named reader for each of its options and links, with its default. */
export class PlaceSettings extends PlaceData {
    private _options_map: ReadonlyMap<string | null, PlaceOption> | null = null;

    get OptionsMap(): ReadonlyMap<string | null, PlaceOption> {
        // Built at the first reading and kept until it is set to null. If two options share a key,
        // the later one in the list wins.
        return (this._options_map ??= new Map(this.options.map(option => [option.opkey, option])));
    }

    protected override _OnUpdate(row: Row): void {
        super._OnUpdate(row);
        // The row may have changed the list of options, so the next reading builds the map anew.
        this._options_map = null;
    }

    /**
     * A missing option and one without a value both read as null.
     */
    GetConfigList(key: VenueOption): OptionValue {
        return this._option(key)?.value ?? null;
    }

    /** An option without a value is off, whatever the default. */
    GetConfigOption(key: SwitchOption, missing = false): boolean {
        // The text '0' is truthy in JavaScript, so it is compared separately: '1' gives true,
        // while '0', 0, '' and null give false. The default counts only when there is no option
        // record at all.
        const option = this._option(key);
        return option ? Boolean(option.value) && String(option.value) !== '0' : missing;
    }

    /** Nothing is committed: the caller commits the venue. False when the venue is only a name yet. */
    SetConfigOption(key: VenueOption, value: OptionValue | boolean): boolean {
        const known = this.IsLoaded || this.ToCommit;
        // A boolean is stored as '1' or '0', the form that GetConfigOption reads back. Numbers and
        // texts go in unchanged, so a tax rate of 0 stays the number 0.
        if (known) this._writeOption(key, typeof value === 'boolean' ? (value ? '1' : '0') : value);
        else console.error('ERROR: Place is not ready for operation!');
        this.DoRefresh('PLACE');
        return known;
    }

    get IsPOSDevice(): boolean {
        return this._IsDeviceInOption('optionPosTerminal');
    }

    get isKiosk(): boolean {
        return this._IsDeviceInOption('optionVirtualKeyboard');
    }

    _IsDeviceInOption(key: DeviceOption): boolean {
        // Compares whole entries: in 'till|bar' the device bar is found, but a device called ba is
        // not.
        return String(this.GetConfigList(key) ?? '')
            .split('|')
            .includes(this.data.device);
    }

    /** The rate given to new tickets; only an explicit 0 means none. */
    get TaxRate(): number {
        const value = this.GetConfigList('optionTaxRate');
        const rate = Number(value);
        // Number turns both null and '' into 0, so they are tested before the rate is used;
        // otherwise a venue without a rate would charge no tax. '21' gives 21, 0 gives 0, and a
        // text that is no number gives the default.
        return value === null || value === '' || Number.isNaN(rate) ? DEFAULT_TAX_RATE : rate;
    }

    get CardMinimum(): number {
        // A missing option becomes 0 through Number(null), and a text that is no number becomes
        // NaN, which the || turns into 0.
        return Number(this.GetConfigList('amountCreditCard')) || 0;
    }

    get PaypalMinimum(): number {
        return Number(this.GetConfigList('amountPaypal')) || 0;
    }

    /** Guests may order through the QR code of their table. */
    get AcceptQR(): boolean {
        return this.GetConfigOption('optionQrOrders');
    }

    /** Guests pay before their order is sent. */
    get IsPrepay(): boolean {
        return this.GetConfigOption('optionPrePayment');
    }

    /** Orders are not followed through preparation: a paid ticket also counts as ready. */
    get IsDirect(): boolean {
        return !this.GetConfigOption('optionTrackTicket');
    }

    get TableService(): boolean {
        return this.GetConfigOption('optionTableService');
    }

    get ExtendTicket(): boolean {
        return this.GetConfigOption('optionExtendTicket');
    }

    get ExtendOrder(): boolean {
        return this.GetConfigOption('optionExtendChange');
    }

    get CashModal(): boolean {
        return this.GetConfigOption('optionCashModal');
    }

    get OpenOnCash(): boolean {
        return this.GetConfigOption('optionOpenCashpay');
    }

    get OpenOnCard(): boolean {
        return this.GetConfigOption('optionOpenCardpay');
    }

    get AcceptCash(): boolean {
        return true;
    }

    get AcceptCard(): boolean {
        return this.GetConfigOption('optionCreditCard');
    }

    get AcceptPayPal(): boolean {
        return this.GetConfigOption('optionPaypal');
    }

    get AcceptAccount(): boolean {
        // The switch alone is not enough: at least one account must be valid and not blocked.
        const open = this.payaccounts.some(account => account.IsValid && !account.IsBlocked);
        return open && this.GetConfigOption('optionPayAccount');
    }

    get ProductCodes(): boolean {
        return this.GetConfigOption('optionProductCodes');
    }

    get PrintLogo(): boolean {
        return this.GetConfigOption('optionPrintLogo');
    }

    /** What the papers of a day say of the venue, also after its company or address has changed. */
    IssuerOn(day: Date | null | undefined): Issuer {
        const list = JSON.parse(String(this.GetConfigList(FORMER_ISSUERS) ?? '[]')) as FormerIssuer[];
        // The first entry that ends on or after the day wins, so the list must run from the
        // earliest end to the latest: with one entry until March and one until June, a paper of
        // April gets the second. Without a day, or after the last end, the present data is used.
        const former = day && list.find(({ until }) => toServerTime(day) <= until);
        // A former issuer holds the bare file name of its logo, so the upload path is put before
        // it; an empty or null logo stays as it is.
        if (former) return { ...former, logo: former.logo && `${this.data.baseURL}upload/${former.logo}` };
        const { name, business, taxid, phone, address, fiscal, logo } = this;
        return {
            name,
            business,
            taxid,
            phone,
            address: address?.formatted ?? null,
            fiscal: fiscal?.formatted ?? null,
            logo: this.PrintLogo ? logo : null,
        };
    }

    get IsBarOpen(): boolean {
        // The bar's own switch counts only while QR orders are accepted. The setter writes that
        // switch alone, so setting true while QR orders are off still reads as false.
        return this.AcceptQR && this.GetConfigOption('barIsOpen');
    }

    set IsBarOpen(open: boolean) {
        this.SetConfigOption('barIsOpen', open);
    }

    get IsKitOpen(): boolean {
        return this.AcceptQR && this.GetConfigOption('kitIsOpen');
    }

    set IsKitOpen(open: boolean) {
        this.SetConfigOption('kitIsOpen', open);
    }

    get TicketbaiAvailable(): boolean {
        // The fiscal address decides here, not the address at which the venue stands.
        return basqueProvince(this.fiscal?.formatted) !== null;
    }

    get SendBAIEnabled(): boolean {
        return this.TicketbaiAvailable && this.GetConfigOption('optionBaiEnabled');
    }

    get SendSIIEnabled(): boolean {
        return this.GetConfigOption('optionSiiEnabled');
    }

    /**
     * An unknown key gives an empty string, while a known link without a url gives null.
     */
    GetPlaceLink(key: string): string | null {
        const link = this.links.find(({ link }) => link === key);
        return link ? link.url : '';
    }

    /** The certificate that signs the venue's tax documents. */
    get PemCert(): PlaceLink | null {
        return this._file('pemcert');
    }

    get PdfMenu(): PlaceLink | null {
        return this._file('pdfmenu');
    }

    /** Nothing is committed: the caller commits the venue. */
    SetLink(key: string, url: string | null, content: string | null): void {
        // Every link with this key gets the same url and content, so duplicates cannot disagree.
        // Null for both empties a link but leaves it in the list, where the next call finds it
        // again.
        const links = this.links.filter(({ link }) => link === key);
        if (!links.length) links.push(this._newLink(key));
        for (const link of links) {
            link.url = url;
            link.base64 = content;
        }
    }

    /**
     * A file counts as present when it has a url or content still to be stored; an emptied link
     * reads as null, like a missing one.
     */
    private _file(key: string): PlaceLink | null {
        const link = this.links.find(({ link }) => link === key);
        return link && (link.url || link.base64) ? link : null;
    }

    private _newLink(key: string): PlaceLink {
        const link = new PlaceLink(null, this.data);
        link.SetChild('place', this);
        link.link = key;
        this.AddLink(link);
        return link;
    }

    private _option(key: VenueOption): PlaceOption | undefined {
        const option = this.OptionsMap.get(key);
        // An option whose own row came after the venue's is known by its key only now.
        return option ?? this.options.find(({ opkey }) => opkey === key);
    }

    private _writeOption(key: VenueOption, value: OptionValue): void {
        let option = this._option(key);
        if (!option) {
            console.info(`[PLACEOPT] Adding new option '${key}' to place [${this.objid}]`);
            option = new PlaceOption(null, this.data);
            option.SetChild('place', this);
            option.opkey = key;
            this.AddOption(option);
        }
        // The setter also applies the option to this device, for which it needs the venue and the
        // key. Both must be set before the value, or a new option would not take effect here.
        option.value = value;
        // A newly created option is not in the cached map yet.
        this._options_map = null;
    }
}
