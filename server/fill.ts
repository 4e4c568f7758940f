/*
 * Creates two demo accounts with one common password in a store that has no users yet. The
 * password comes from the settings, or is made up and then printed, as it could not be learned
 * otherwise.
 */
import { hashCode, passwordCode, randomPassword } from './accounts/passwords';
import type { Services } from './answer';
import { DEMO_OWNER } from './settings';
import { plant, type Seed } from './store/seed';

const DEMO_WAITER = 'waiter@zentabo.example';

/** Fills an empty data folder, so that the first person who opens the application finds a venue at work. */
export async function fillWithDemo({ store, site, sessions }: Services): Promise<void> {
    // A single user is enough to leave the store alone, so a restart changes no password.
    if (store.find('USER', {}).length > 0) return;
    const seed: Seed = {
        USER: [
            { id: 1, status: 'AC', email: DEMO_OWNER, firstname: 'Olivia', lastname: 'Vega', lang: 'ES', license: '1' },
            {
                id: 2,
                status: 'AC',
                email: DEMO_WAITER,
                firstname: 'Walter',
                lastname: 'Soto',
                lang: 'ES',
                license: '1',
            },
        ],
    };
    const password = site.settings.demoPassword ?? randomPassword();
    // Hashing is awaited before the write begins, because the function given to `store.write` runs
    // without waiting.
    const stored = await hashCode(passwordCode(password));
    store.write(() => {
        plant(store, seed);
        for (const user of store.find('USER', {})) {
            sessions.logins.addAccount(user.objid, user.email as string);
            sessions.logins.setPassword(user.objid, stored);
        }
    });
    if (site.settings.demoPassword) return;
    console.log(`Log in as ${DEMO_OWNER} or ${DEMO_WAITER} with the password ${password}`);
}
