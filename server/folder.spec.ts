/*
 * Makes the last step of a write fail, and checks that the root of the data folder lists the same
 * names as before.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DataFolder } from './folder';

it('leaves nothing behind of a file that could not be stored', () => {
    const root = mkdtempSync(join(tmpdir(), 'zentabo-folder-'));
    const folder = new DataFolder(root);
    const before = readdirSync(root);
    // A folder under the file's own name makes the rename fail.
    mkdirSync(folder.path('spool', 'slip.txt'));
    expect(() => folder.write('spool', 'slip.txt', 'Dos cafés')).toThrow();
    expect(readdirSync(root)).toEqual(before);
    rmSync(root, { recursive: true });
});
