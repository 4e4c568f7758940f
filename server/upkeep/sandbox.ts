import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DataFolder } from '../folder';

/** What the stand-ins of the outside services refuse. A person changes it in `sandbox.json` while the server runs. */
export interface Sandbox {
    /** Invoice numbers, alone or after their series, that the tax services refuse. */
    readonly refusedInvoices: readonly string[];
    /** E-mail addresses that PayPal does not know. */
    readonly unknownPayPal: readonly string[];
}

const NOTHING: Sandbox = { refusedInvoices: [], unknownPayPal: [] };

export function readSandbox({ root }: DataFolder): Sandbox {
    const path = join(root, 'sandbox.json');
    try {
        if (!existsSync(path)) writeFileSync(path, JSON.stringify(NOTHING, null, 4) + '\n');
        const found = JSON.parse(readFileSync(path, 'utf8')) as Partial<Sandbox>;
        const list = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : []);
        return { refusedInvoices: list(found.refusedInvoices), unknownPayPal: list(found.unknownPayPal) };
    } catch (error) {
        if (!(error instanceof SyntaxError)) throw error;
        console.warn('[SANDBOX] sandbox.json is no JSON; nothing is refused');
        return NOTHING;
    }
}
