import { request as askPlain } from 'node:http';

/** How long a print server on the same network may take. */
const LONGEST_MS = 10_000;

const [OPERATION, JOB, END] = [1, 2, 3];
const TAGS = { integer: 0x21, name: 0x42, keyword: 0x44, uri: 0x45, charset: 0x47, language: 0x48, type: 0x49 };
type Attribute = readonly [type: keyof typeof TAGS, name: string, value: string | number];

const OPERATIONS = { print: 0x0002, list: 0x000a, ask: 0x000b };
const NOT_FOUND = 0x0406;

/** What a print server takes: a document, or bytes that go to the printer as they are. */
export interface Printout {
    readonly title: string;
    readonly content: Uint8Array;
    readonly type: 'application/pdf' | 'application/vnd.cups-raw';
    readonly copies?: number;
    /** In millimetres. */
    readonly paper?: { readonly width: number; readonly height: number };
}

/** The print server refused something, in its own number; no answer at all is an error of the connection. */
export class PrintRefusal extends Error {
    constructor(readonly status: number) {
        super(`the print server refused with 0x${status.toString(16)}`);
    }

    get isUnknownQueue(): boolean {
        return this.status === NOT_FOUND;
    }
}

/** Speaks to a print server such as CUPS, which has the drivers, the printers and their queues. */
export class PrintServer {
    private readonly _host: string;
    private readonly _port: number;

    constructor(address: string) {
        const { hostname, port } = new URL(`http://${address}`);
        [this._host, this._port] = [hostname.replace(/^\[|\]$/g, ''), Number(port || 631)];
    }

    /** Hands something to a printer's queue. The print server keeps it until the printer is there. */
    async print(queue: string, { title, content, type, copies = 1, paper }: Printout): Promise<void> {
        const job: Attribute[] = [['integer', 'copies', copies]];
        if (paper) job.push(['keyword', 'media', `Custom.${paper.width}x${paper.height}mm`]);
        const operation: Attribute[] = [
            ['name', 'requesting-user-name', 'zentabo'],
            ['name', 'job-name', title],
            ['type', 'document-format', type],
        ];
        await this._ask(OPERATIONS.print, queue, operation, job, content);
    }

    /** Whether there is a queue of this name. */
    async knows(queue: string): Promise<boolean> {
        try {
            await this._ask(OPERATIONS.ask, queue, [['keyword', 'requested-attributes', 'printer-name']]);
            return true;
        } catch (error) {
            if (error instanceof PrintRefusal && error.isUnknownQueue) return false;
            throw error;
        }
    }

    /** For how many seconds the oldest page in a queue has been there; 0 for an empty one. */
    async delay(queue: string): Promise<number> {
        const [now, since] = ['job-printer-up-time', 'time-at-creation'];
        const answer = await this._ask(OPERATIONS.list, queue, [
            ['integer', 'limit', 1],
            ['keyword', 'requested-attributes', now],
            ['keyword', '', since],
        ]);
        return answer.includes(since) ? integer(answer, now) - integer(answer, since) : 0;
    }

    private async _ask(
        operation: number,
        queue: string,
        asked: readonly Attribute[],
        job: readonly Attribute[] = [],
        content: Uint8Array = new Uint8Array(),
    ): Promise<Buffer> {
        const path = `/printers/${encodeURIComponent(queue)}`;
        const head = Buffer.alloc(8);
        head.writeUInt16BE(0x0200, 0);
        head.writeUInt16BE(operation, 2);
        head.writeUInt32BE(1, 4);
        const message = Buffer.concat([
            head,
            group(OPERATION, [
                ['charset', 'attributes-charset', 'utf-8'],
                ['language', 'attributes-natural-language', 'en'],
                ['uri', 'printer-uri', `ipp://localhost${path}`],
                ...asked,
            ]),
            job.length ? group(JOB, job) : Buffer.alloc(0),
            Buffer.of(END),
            content,
        ]);
        const answer = await this._post(path, message);
        const status = answer.length >= 4 ? answer.readUInt16BE(2) : 0xffff;
        if (status >= 0x0100) throw new PrintRefusal(status);
        return answer;
    }

    private _post(path: string, message: Buffer): Promise<Buffer> {
        return new Promise((resolve, reject) => {
            const headers = { 'Content-Type': 'application/ipp', 'Content-Length': message.length };
            const signal = AbortSignal.timeout(LONGEST_MS);
            const options = { host: this._host, port: this._port, path, method: 'POST', headers, signal };
            const request = askPlain(options, answer => {
                const parts: Buffer[] = [];
                answer.on('data', (part: Buffer) => parts.push(part));
                answer.once('error', reject);
                answer.once('end', () => {
                    if (answer.statusCode === 200) resolve(Buffer.concat(parts));
                    else reject(new Error(`the print server answers with status ${answer.statusCode}`));
                });
            });
            request.once('error', reject);
            request.end(message);
        });
    }
}

function group(tag: number, attributes: readonly Attribute[]): Buffer {
    return Buffer.concat([Buffer.of(tag), ...attributes.map(encoded)]);
}

/** A number in an answer: its name, two bytes with its size, and the number itself. */
const integer = (answer: Buffer, name: string): number => answer.readInt32BE(answer.indexOf(name) + name.length + 2);

function encoded([type, name, value]: Attribute): Buffer {
    const content = typeof value === 'string' ? Buffer.from(value) : Buffer.alloc(4);
    if (typeof value === 'number') content.writeInt32BE(value);
    const [key, sizes] = [Buffer.from(name), Buffer.alloc(4)];
    sizes.writeUInt16BE(key.length, 0);
    sizes.writeUInt16BE(content.length, 2);
    return Buffer.concat([Buffer.of(TAGS[type]), sizes.subarray(0, 2), key, sizes.subarray(2), content]);
}
