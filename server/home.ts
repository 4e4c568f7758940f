import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** The folder in which this program stands, above its code and above what is built from it. */
function findHome(): string {
    let folder = import.meta.dirname;
    while (!existsSync(join(folder, 'package.json'))) folder = dirname(folder);
    return folder;
}

const HOME = findHome();

/** A file that comes with the program. Services are started from any folder. */
export const fromHome = (...path: string[]): string => join(HOME, ...path);
