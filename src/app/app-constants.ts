/*
 * Gathers build settings, shared limits and layout sizes as static members, so that callers read
 * them without an instance. Plain values are taken from the environment once, when the class is
 * evaluated, while the addresses and the checks of the current page are getters, worked out at
 * each read. The three addresses go through one builder and differ in the environment fields they
 * hand to it.
 */
import { DEFAULT_TAX_RATE, INVOICE_MAX_PRICE } from '@wire/taxes';
import { baiRegistration, type BaiProvince } from '@wire/ticketbai';
import { RECENT_MS } from '@wire/time';
import { environment } from '../environments/environment';

/** Where the phone's web view serves the packaged pages. */
const NATIVE_ADDRESS = 'https://localhost/';

export type { BaiProvince };

/**
 * Nothing is put between path, domain and route: the path must bring its own closing dot and the
 * route its own leading slash. Port 8080 adds `:8080`; null and 0 add neither number nor colon.
 */
function rootAddress(prot: string, path: string, domain: string, port: number | null, route: string): string {
    return `${prot}://${path}${domain}${port ? `:${port}` : ''}${route}`;
}

/** Values that more than one part of the application shares and that never change while it runs. */
export class AppConstants {
    /**
     * Where there is no `location`, as in Node, the empty text makes this false. The slash that
     * ends the prefix counts: a page at `localhost:4200` is not native.
     */
    static get isNative(): boolean {
        return (globalThis.location?.href ?? '').startsWith(NATIVE_ADDRESS);
    }

    /** The page was opened with the code of a table. */
    static get isGuest(): boolean {
        // Only the path is compared, so a query after it does not matter. An address that still
        // has an earlier deployment's prefix before `/qr-access` matches too.
        return (globalThis.location?.pathname ?? '').endsWith('/qr-access');
    }

    /**
     * Each read that ends in a refusal writes its line to the console again. The native check
     * comes first, so one reason at most is logged.
     */
    static get SwEnabled(): boolean {
        if (AppConstants.isNative) {
            console.log('[ZENTABO] Running on native environment');
            return false;
        }
        if (AppConstants.isGuest) {
            console.log('[ZENTABO] Do not install on qr-access');
            return false;
        }
        return true;
    }

    static readonly isProduction = environment.production;
    static readonly Version = environment.appVersion;
    /**
     * The part between the first dot and the next: `7.1234` gives `1234`. A build without a dot
     * gives undefined.
     */
    static readonly Build = environment.build.split('.')[1];
    static readonly TicketBaiSandbox = environment.ticketbai_sandbox;
    static readonly TicketSiiSandbox = environment.ticketsii_sandbox;
    static readonly domain = environment.appDomain;

    static get baseURL(): string {
        const { wwwProt, wwwPath, wwwDomain, wwwPort, wwwRoute } = environment;
        return rootAddress(wwwProt, wwwPath, wwwDomain, wwwPort, wwwRoute);
    }

    /** The product's web site, which holds the terms of use. */
    static get homeURL(): string {
        // Host and port are those of `baseURL`; the route alone differs.
        const { wwwProt, wwwPath, wwwDomain, wwwPort, homeRoute } = environment;
        return rootAddress(wwwProt, wwwPath, wwwDomain, wwwPort, homeRoute);
    }

    /**
     * Comes from the build's settings and not from `location`, so it stays the same whichever
     * address the page was opened under.
     */
    static get thisURL(): string {
        const { appProt, appPath, appDomain, appPort, appRoute } = environment;
        return rootAddress(appProt, appPath, appDomain, appPort, appRoute);
    }

    static readonly TaxRate1 = 4;
    static readonly TaxRate2 = 10;
    static readonly TaxRate3 = 21;
    static readonly defaultTaxRate = DEFAULT_TAX_RATE;
    static readonly recentMs = RECENT_MS;
    static readonly InvoiceMaxPrice = INVOICE_MAX_PRICE;
    static readonly defaultPrintWidth = 58;
    static readonly defaultPrintFont = 12;
    static readonly thumbnailWidth = 140;
    static readonly thumbnailColumns = 24;
    static readonly MainRefresh = 500;
    static readonly Appname = 'Zentabo';
    static readonly uploadPath = 'upload/';
    static readonly qrcodePath = 'qrcode/';

    /** Identifiers of outside services; empty where a deployment has none. */
    static readonly googleApiKey: string = '';
    static readonly googleOAuth2Key: string = '';
    static readonly GoogleAnalitics: string = '';
    static readonly fbApiKey: string = '';
    /** The server of the picture that PayPal wants on forms that lead to it. */
    static readonly paypalImages: string = '';

    static TicketBaiAppname(region: BaiProvince): string {
        return baiRegistration(region).appname;
    }

    static TicketBaiLicense(region: BaiProvince): string {
        return baiRegistration(region).license;
    }

    static TicketBaiDeveloper(region: BaiProvince): string {
        return baiRegistration(region).developer;
    }

    static TicketBaiNIF(region: BaiProvince): string {
        return baiRegistration(region).nif;
    }

    /**
     * The version does not depend on the province. The parameter keeps the call in the same form
     * as its neighbours.
     */
    static TicketBaiAppvers(_region: BaiProvince): string {
        return AppConstants.Version;
    }
}
