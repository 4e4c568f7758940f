/*
 * Collects log lines from devices into one file per campaign. A device first sends INI and gets a
 * token, then sends LOG with that token as often as it likes; END only has its token checked. Both
 * INI and LOG write through the same function, which limits the volume per address, the size of a
 * file and the number of files.
 */
import { ErrorCode } from '@wire/errors';
import { MOST_LOG_LINES } from '@wire/log-lines';
import { createHmac, randomBytes } from 'node:crypto';
import { appendFileSync, existsSync, readdirSync, renameSync, statSync, unlinkSync } from 'node:fs';
import { Limit } from '../../accounts/limits';
import { Refusal, type Handler } from '../../http/answer';
import type { DataFolder } from '../../folder';
import { record, text } from '../../http/input';

const LARGEST = 5 * 1024 * 1024;
/** Anybody may open a campaign, so their number has an end, and the oldest gives way. */
const MOST_FILES = 60;
const campaigns = new Limit(10, 3600);
/** In signs, from one address. */
const written = new Limit(20_000_000, 3600);

/** Tokens name the campaign themselves, so nothing has to be kept for them; a restart ends them all. */
const SECRET = randomBytes(32);
/**
 * The name can be read in the token, but only this process can make the mark that belongs to it.
 */
const signed = (campaign: string): string => createHmac('sha256', SECRET).update(campaign).digest('base64url');

/** Takes the log lines of a device whose campaign a person has started. */
export const writer: Handler = ({ json, query, from, site }) => {
    const body = record(json());
    if (body.command === 'INI') {
        // "till 1.a" becomes "till_1_a". Without dots or slashes the name stays inside the log
        // folder, and the token splits cleanly at its one dot.
        const campaign = text(body.source, 60).replace(/[^\w-]/g, '_');
        // Only a campaign without a file counts against the address, so several devices can join
        // one that is running.
        if (!existsSync(site.folder.path('log', `${campaign}.log`))) campaigns.take(from);
        write(site.folder, campaign, query.device, body.logs ?? [], from);
        return { authtok: `${campaign}.${signed(campaign)}` };
    }
    const [campaign, mark] = text(body.authtok, 200).split('.');
    if (!campaign || mark !== signed(campaign)) throw new Refusal(ErrorCode.Expired);
    if (body.command === 'LOG') write(site.folder, campaign, query.device, body.logs, from);
    else if (body.command !== 'END') throw new Refusal(ErrorCode.InvalidParameters);
    return {};
};

function makeRoom(folder: DataFolder): void {
    const files = readdirSync(folder.path('log')).map(name => folder.path('log', name));
    const newest = files.map(path => ({ path, at: statSync(path).mtimeMs })).sort((one, other) => other.at - one.at);
    // Keeps the 59 newest, so that the file about to be created is the sixtieth.
    for (const { path } of newest.slice(MOST_FILES - 1)) unlinkSync(path);
}

function write(folder: DataFolder, campaign: string, device: string | undefined, logs: unknown, from: string): void {
    if (!Array.isArray(logs) || logs.length > MOST_LOG_LINES) throw new Refusal(ErrorCode.InvalidParameters);
    if (logs.length === 0) return;
    const time = new Date().toISOString();
    const lines = logs.map(entry => {
        const { level, message, extras } = record(entry);
        // JSON escapes line breaks, and the cut comes before the final one is added, so each entry
        // stays on one line.
        return JSON.stringify({ time, device, level, message, extras }).slice(0, 4000) + '\n';
    });
    const text = lines.join('');
    if (!written.allows(from, text.length)) throw new Refusal(ErrorCode.Unapplicable);
    const path = folder.path('log', `${campaign}.log`);
    if (existsSync(path)) {
        // Measured before appending, so a file can pass the limit by one batch. Renaming replaces
        // the older part, which leaves at most two per campaign.
        if (statSync(path).size > LARGEST) renameSync(path, folder.path('log', `${campaign}.1.log`));
    } else makeRoom(folder);
    appendFileSync(path, text, { mode: 0o600 });
}
