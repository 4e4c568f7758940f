import { DOCUMENT, inject, type StaticProvider } from '@angular/core';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { httpService } from '../../common/http-service';
import type { Printer } from '../../model/paper/printed-page';
import { printService } from '../../print-service';
import { syncService } from '../../sync-service';

const HEADERS = { Accept: 'text/html', 'Content-Type': 'application/json' };

/** Hands slips to the venue's print service as `printService` does, which needs a browser to measure its pages. */
class PrintHead implements Pick<printService, 'SendChange'> {
    private readonly _sync = inject(syncService);

    async SendChange(
        _source: string,
        { place, orderno }: Parameters<printService['SendChange']>[1],
        { device, type }: Printer,
        page: Element | null,
    ): Promise<boolean> {
        const params = { place: place?.objid, printer: device, height: 100, target: type };
        const html = `<title>${orderno}</title>${page!.innerHTML}`;
        const { utf8 } = httpService.serializer;
        const answer = this._sync.DoRequest('printer/service/doprint.php', params, html, false, HEADERS, 'json', utf8);
        return answer.then(
            ({ errorcode }) => errorcode === 0,
            () => false,
        );
    }
}

export const PRINTING: readonly StaticProvider[] = [
    { provide: DOCUMENT, useValue: { createElement: () => ({ innerHTML: '' }) } },
    { provide: printService, useFactory: () => new PrintHead() },
];

const ITEM =
    /class="ticket-item">(\d+) x (<span class="strike">)?.*?<\/div><\/td><\/tr>(?:<tr><td[^>]*class="italic">([^<]*)<)?/g;

/** The spool's name for the server, which prints what guests have ordered. */
const SERVER = createHash('sha256').update('server').digest('hex').slice(0, 12);

export interface SlipUnit {
    readonly unit: string;
    /** The device that told it; none for the server. */
    readonly by: string | null;
    readonly order: string;
}

/** What a printer was told to prepare, and what to leave, by the names that stand on the slips. */
export function readSlips(dataDir: string, printer: string): { readonly made: SlipUnit[]; readonly left: string[] } {
    const folder = join(dataDir, 'spool', printer);
    const made: SlipUnit[] = [];
    const left: string[] = [];
    for (const name of readdirSync(folder)) {
        const sheet = readFileSync(join(folder, name), 'utf8');
        const page = sheet.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"');
        const device = name.split('-')[2];
        const by = device === SERVER ? null : device;
        const order = /<title>([^<]*)/.exec(page)?.[1] ?? '';
        for (const [, count, strike, unit] of page.matchAll(ITEM)) {
            for (let at = 0; at < Number(count); at++) {
                if (strike) left.push(unit);
                else made.push({ unit, by, order });
            }
        }
    }
    return { made, left };
}
