import { randomBytes } from 'node:crypto';
import {
    accessSync,
    constants,
    createReadStream,
    mkdirSync,
    readFileSync,
    renameSync,
    rmSync,
    statSync,
    writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';

const FOLDERS = ['upload', 'keys', 'outbox', 'spool', 'tax', 'log', 'parts'] as const;

export type FolderName = (typeof FOLDERS)[number];

/** The data folder: everything that the server keeps stands below it. Names of files are always the server's own. */
export class DataFolder {
    constructor(readonly root: string) {
        for (const name of FOLDERS) {
            mkdirSync(join(root, name), { recursive: true, mode: 0o700 });
            // Whoever restores a backup as another user would notice it at the first invoice otherwise.
            accessSync(join(root, name), constants.W_OK);
        }
    }

    path(folder: FolderName, ...names: string[]): string {
        for (const name of names) if (!isFileName(name)) throw new Error('no file name');
        // There are some hundred thousand invoices a year: their names begin with a month, which has a folder of its own.
        const month = folder === 'tax' ? (/^\d{4}-\d\d(?=-)/.exec(names[0] ?? '')?.[0] ?? '') : '';
        return join(this.root, folder, month, ...names);
    }

    /** Stores content under a random name, which nobody can guess, and returns the name. */
    add(folder: FolderName, extension: string, content: string | Uint8Array): string {
        const name = `${randomBytes(16).toString('hex')}.${extension}`;
        this.write(folder, name, content);
        return name;
    }

    /** Stores a file whole or not at all, whenever the server may be killed. */
    write(folder: FolderName, name: string | readonly string[], content: string | Uint8Array): void {
        const part = join(this.root, `${randomBytes(8).toString('hex')}.part`);
        try {
            writeFileSync(part, content, { mode: 0o600, flush: true });
            const path = this.path(folder, ...[name].flat());
            mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
            renameSync(part, path);
        } catch (error) {
            // Each try on a full disk would take more of it.
            rmSync(part, { force: true });
            throw error;
        }
    }

    /** The content of a file, or null when there is none of that name. */
    read(folder: FolderName, name: string): Buffer | null {
        if (!isFileName(name)) return null;
        try {
            return readFileSync(this.path(folder, name));
        } catch (error) {
            if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
            throw error;
        }
    }

    /** A file as it is read, so that nobody who takes it slowly keeps all of it in memory. */
    open(folder: FolderName, name: string): { size: number; content: Readable } | null {
        if (!isFileName(name)) return null;
        const path = this.path(folder, name);
        const size = statSync(path, { throwIfNoEntry: false })?.size;
        return size === undefined ? null : { size, content: createReadStream(path) };
    }
}

export function isFileName(name: string): boolean {
    return /^[\w-][\w.-]{0,120}$/.test(name);
}
