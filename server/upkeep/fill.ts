import { copyFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { demoVenue } from '../../demo/demo-venue';
import { hashCode, passwordCode, randomPassword } from '../accounts/passwords';
import type { Services } from '../http/answer';
import type { DataFolder } from '../folder';
import { fromHome } from '../home';
import { readSandbox } from './sandbox';
import { markDemo } from '../store/demo-venues';
import { plant } from '../store/seed';

/** Fills an empty data folder, so that the first person who opens the application finds a venue at work. */
export async function fillWithDemo({ store, site, sessions, books, numbers }: Services): Promise<void> {
    if (site.settings.demoVenue === null || store.find('USER', {}).length > 0) return;
    const { tables: all, owner, waiter } = demoVenue();
    const accounts = { USER: all.USER.filter(({ objid }) => objid === owner || objid === waiter) };
    const tables = site.settings.demoVenue ? all : accounts;
    const password = site.settings.demoPassword ?? randomPassword();
    const stored = await hashCode(passwordCode(password));
    copyPictures(site.folder);
    // Made now, so that a person finds it.
    readSandbox(site.folder);
    const emails = store.write(() => {
        const idOf = plant(store, tables);
        markDemo(
            store,
            store.find('PLACE', {}).map(({ objid }) => objid),
        );
        for (const { objid, email } of tables.USER) sessions.logins.addAccount(idOf('USER', objid), email as string);
        numbers.noteOrders();
        books.logPast(store.find('TICKET', {}));
        // The other people of the demo are only names: nobody can log in as them.
        return [owner, waiter].map(user => {
            sessions.logins.setPassword(idOf('USER', user), stored);
            return all.USER[user - 1].email;
        });
    });
    if (site.settings.demoPassword) return;
    console.log(`Log in as ${emails.join(' or ')} with the password ${password}`);
}

function copyPictures(folder: DataFolder): void {
    const pictures = fromHome('demo/pictures');
    for (const name of readdirSync(pictures)) copyFileSync(join(pictures, name), folder.path('upload', name));
}
