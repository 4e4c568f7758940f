import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The path of a program, by any of its names. */
export function findProgram(...names: string[]): string | null {
    const folders = (process.env.PATH ?? '').split(delimiter);
    const paths = folders.flatMap(folder => names.map(name => join(folder, name)));
    return paths.find(path => existsSync(path)) ?? null;
}
