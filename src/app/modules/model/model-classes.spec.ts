/*
 * Reads the model's sources as text and checks the declared fields against the running classes,
 * since the compiler alone would accept a field that no description creates.
 */
import type { TableName } from '@wire/tables';
import { readFileSync, readdirSync } from 'node:fs';
import { expect, it } from 'vitest';
import { MODEL_CLASSES } from './model-classes';

const FOLDER = import.meta.dirname;
const INTERFACE = /^export interface (\w+)(?: extends [^{]+)? \{\n([\s\S]*?)^\}/gm;

/** What the classes say of their fields to the compiler comes to life only by the table's description. */
it('every field that a class declares is one of its table', () => {
    const missing: string[] = [];
    let fields = 0;
    for (const file of readdirSync(FOLDER).filter(name => /(?<!\.spec)\.ts$/.test(name))) {
        const code = readFileSync(`${FOLDER}/${file}`, 'utf8');
        // Pairs each class name with the table named in the describe call that follows it;
        // interfaces without such a class are skipped.
        const tables = new Map(
            [...code.matchAll(/class (\w+)[\s\S]*?describe\(this, '(\w+)'/g)].map(found => found.slice(1)) as [
                string,
                TableName,
            ][],
        );
        for (const [, name, body] of code.matchAll(INTERFACE)) {
            const table = tables.get(name);
            if (!table) continue;
            for (const [, field] of body.matchAll(/^ {4}(?:readonly )?(\w+)\??:/gm)) {
                fields++;
                // The in operator also finds accessors inherited from base classes.
                if (!(field in MODEL_CLASSES[table].prototype)) missing.push(`${name}.${field}`);
            }
        }
    }
    // The count guards the patterns themselves: if they matched nothing, the list would be empty
    // and the test would pass unnoticed.
    expect([missing, fields > 300]).toEqual([[], true]);
});
