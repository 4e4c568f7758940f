/*
 * Tries the update page with two stored logins in turn, in the same browser page: the waiter is
 * refused, the owner gets through to the index. `remember` runs inside the browser through
 * `page.evaluate`, so it can use only its argument and browser globals; that is why the password
 * is encoded beforehand in the test.
 */
import { expect, it } from 'vitest';
import { _passwordEncode } from '../src/app/modules/data/login';
import { DEMO_PASSWORD, journey } from './support/journey';

const bar = journey();

interface Login {
    readonly username: string;
    readonly password: string;
}

/** What stands on a device whose user asked to be remembered. */
async function remember(login: Login): Promise<void> {
    const device = localStorage.getItem('zbo-stored-deviceuuid-v2');
    const address = `zbo-server/login/login.php?device=${device}&session=null&lang=ES`;
    const answer = await fetch(address, { method: 'POST', body: JSON.stringify(login) });
    const { session } = (await answer.json()) as { session: string };
    const record = JSON.stringify({ deviceid: device, session, username: login.username });
    const opened = indexedDB.open('__zbodb');
    // The handler is set in time, since the event can't fire before this code yields.
    await new Promise(done => (opened.onsuccess = done));
    const write = opened.result.transaction('values', 'readwrite');
    write.objectStore('values').put(record, 'zbo-stored-logindata');
    // Waits for the commit, so that the next retry finds the new record.
    await new Promise(done => (write.oncomplete = done));
}

it("checks the server's data for an administrator, and for nobody else", async () => {
    const page = await bar.open('update');
    await page.getByTestId('serviceupdate-retry-button').waitFor();

    const password = _passwordEncode(DEMO_PASSWORD);
    await page.evaluate(remember, { username: 'waiter@zentabo.example', password });
    await page.getByTestId('serviceupdate-retry-button').click();
    await page.getByText('NO AUTORIZADO').last().waitFor();
    // `count` doesn't wait, so zero means something only after the refusal has shown.
    expect(await page.getByTestId('serviceupdate-sanitize-button').count()).toBe(0);

    // Overwrites the waiter's record, which has the same key.
    await page.evaluate(remember, { username: 'owner@zentabo.example', password });
    await page.getByTestId('serviceupdate-retry-button').click();
    await page.getByTestId('serviceupdate-sanitize-button').click();
    await page.locator('update-status b').first().waitFor();
    await page.waitForURL('**/index?lang=ES');
    await page.getByTestId('index-page').waitFor();
});
