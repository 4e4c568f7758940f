/*
 * Follows one waiter from the invitation to the removal, with the owner on a tablet and the waiter
 * on a phone, both signed in at once. What the owner changes on the tablet must reach the phone
 * without a reload there. A follower of the bar's data confirms that the order is stored under the
 * waiter's account.
 */
import { expect, it } from 'vitest';
import { mailTo } from '../server/testing/mails';
import { LoginScreen } from './screens/login';
import { OrderMenu } from './screens/order-menu';
import { Settings } from './screens/settings';
import { TablesTab } from './screens/tables-tab';
import { Venue } from './screens/venue';
import { VenueChooser } from './screens/venue-chooser';
import { OWNER, PHONE, TABLET, journey } from './support/journey';
import { followBar, freeTables } from './support/tables';

const bar = journey();

it('a waiter is invited, takes orders, may no longer put them on account, and is removed', async () => {
    const email = 'leire@zentabo.example';
    const owner = await bar.enter(OWNER, TABLET);
    const { page } = owner;
    await owner.choose('placewaiters');
    await page.getByTestId('tabwaiters-waiter-thumb').last().click();
    await page.getByTestId('waiteredit-email-text').getByRole('textbox').fill(email);
    await page.getByTestId('waiteredit-submit-button').click();
    await page.getByText(`Se ha enviado un correo a '${email}'`).waitFor();
    await page.getByTestId('modal-alert-button-ok').click();

    const invitation = await mailTo(bar.dataDir, email);
    // The password is known only from the mail, so the pattern depends on its Spanish wording and
    // on a line break right after the password.
    const password = /contraseña es:\s+(\S+)\n/.exec(invitation.text)![1];
    const phone = await bar.open('', PHONE);
    await phone.goto(invitation.link);
    await phone.getByTestId('activate-login-button').click();
    await (await new LoginScreen(phone).shown()).login(email, password);
    const chooser = await new VenueChooser(phone).shown();
    await expect.poll(() => chooser.names()).toEqual(['Bar La Esquina']);
    await chooser.venue('bar_la_esquina').click();
    const waiter = await new Venue(phone).shown();

    const staff = await followBar(bar.url);
    const [table] = freeTables(staff);
    await new TablesTab(phone).card(table).click();
    const menu = await new OrderMenu(phone).shown();
    await menu.tap('gilda');
    await menu.finish('prepare');
    const account = staff.all('USER').find(row => row.email === email)!;
    const orders = async () => {
        await staff.catchUp();
        // A ticket names its session and not its user, so the waiter's sessions are found first
        // and then the tickets that belong to them.
        const own = staff.all('SESSION').filter(({ user }) => user === account.objid);
        return staff.all('TICKET').filter(({ session }) => own.some(({ objid }) => objid === session)).length;
    };
    await expect.poll(orders).toBe(1);

    await waiter.openMenu();
    // The menu stays open on the phone from here on, so that the entry can be seen to disappear
    // once the owner has saved.
    await expect.poll(() => waiter.entries()).toContain('placeaccounts');
    await owner.choose('editplace');
    const settings = await new Settings(page).shown();
    await settings.tap('editinfo-acceptaccount-check');
    await settings.accept();
    await expect.poll(() => waiter.entries()).not.toContain('placeaccounts');

    await owner.choose('placewaiters');
    // The card is found by the address and not by its place in the list, where the last card was
    // the one for inviting.
    const card = page.getByTestId('tabwaiters-waiter-thumb').filter({ hasText: email });
    await card.click();
    await settings.tap('waiteredit-remove-button', 'modal-alert-button-si');
    // The phone is told of the removal and has to confirm it before the login form is back.
    await phone.getByTestId('modal-alert-button-ok').click();
    // The account outlives the removal: the same password still signs in, but the list of venues
    // is empty.
    await (await new LoginScreen(phone).shown()).login(email, password);
    await chooser.shown();
    await expect.poll(() => chooser.names()).toEqual([]);
    await card.waitFor({ state: 'detached' });
    for (const { page } of [owner, waiter]) await page.context().close();
});
