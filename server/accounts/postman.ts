import { createTransport, type Transporter } from 'nodemailer';
import { readdirSync, readFileSync, renameSync, unlinkSync } from 'node:fs';
import { LINK_DAYS } from './accounts';
import type { Mail, Site } from '../site';

interface SMTPError extends Error {
    readonly code?: string;
    readonly command?: string;
    readonly responseCode?: number;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const TIMEOUTS = { connectionTimeout: 20_000, greetingTimeout: 20_000, socketTimeout: 60_000 };

/** A mail server that refuses its own address or login would refuse every mail: those wait until that is mended. */
function refusesMail(error: unknown): boolean {
    const { code, command, responseCode } = error as SMTPError;
    const isAboutMail = code === 'EMESSAGE' || (code === 'EENVELOPE' && command !== 'MAIL FROM');
    return isAboutMail && responseCode !== undefined && responseCode >= 500;
}

/**
 * Sends what lies in the outbox, and tries again each minute. Nothing stays there longer than its link is good for: there
 * are passwords in it.
 */
export class Postman {
    private readonly _transport: Transporter | null;
    private readonly _timer: NodeJS.Timeout;
    private _round: Promise<void> = Promise.resolve();
    private _fault = '';

    constructor(private readonly _site: Site) {
        const { mailServer } = _site.settings;
        this._transport = mailServer ? createTransport({ url: mailServer, ...TIMEOUTS }) : null;
        _site.onMail = () => void this.go();
        this._timer = setInterval(() => void this.go(), MINUTE);
        void this.go();
    }

    /** One round after the other: no mail goes out twice. */
    go(): Promise<void> {
        const round = this._round.then(() => this._deliver());
        return (this._round = round.catch(error => console.error('[MAIL] the outbox could not be read', error)));
    }

    async close(): Promise<void> {
        clearInterval(this._timer);
        await this._round;
        this._transport?.close();
    }

    private async _deliver(): Promise<void> {
        for (const name of readdirSync(this._site.folder.path('outbox'))) {
            if (!/\.(json|refused)$/.test(name)) continue;
            const path = this._site.folder.path('outbox', name);
            const mail = JSON.parse(readFileSync(path, 'utf8')) as Mail;
            if (Date.now() - Date.parse(mail.date) > LINK_DAYS * DAY) unlinkSync(path);
            else if (this._transport && name.endsWith('.json') && !(await this._send(mail, path))) return;
        }
    }

    /** False when there is no sense in going on with the next one. */
    private async _send({ to, subject, text, link }: Mail, path: string): Promise<boolean> {
        const from = this._site.settings.mailFrom!;
        try {
            await this._transport!.sendMail({ from, to, subject, text: link ? `${text}\n\n${link}\n` : `${text}\n` });
            unlinkSync(path);
            this._fault = '';
        } catch (error) {
            if (refusesMail(error)) {
                renameSync(path, path.replace(/json$/, 'refused'));
                console.error(`[MAIL] the mail server refused ${path} (${(error as SMTPError).responseCode})`);
                return true;
            }
            this._tell((error as Error).message);
            // One mail that has to wait, as for a full mailbox, keeps no others back.
            return (error as SMTPError).code === 'EENVELOPE';
        }
        return true;
    }

    /** Once, not each minute. */
    private _tell(fault: string): void {
        if (fault !== this._fault) console.error(`[MAIL] mails wait in the outbox: ${fault}`);
        this._fault = fault;
    }
}
