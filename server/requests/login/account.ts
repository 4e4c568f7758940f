import { bare, redirect, type Handler, type Raw } from '../../http/answer';
import { Limit } from '../../accounts/limits';
import { passwordCode } from '../../accounts/passwords';
import { record, text } from '../../http/input';
import { plainPage } from '../../http/plain-page';

const registrations = new Limit(20, 3600);
/** The form asks at each key, so this only stops those who try out long lists of names. */
const lookups = new Limit(600, 600);

export const register: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    registrations.take(from);
    const lang = query.lang === 'EN' ? 'EN' : 'ES';
    const device = query.device ?? '';
    const user = await accounts.register(text(body.username, 200).trim(), text(body.password), lang, device);
    return { session: sessions.open(device, { user }) };
};

/** Says the same for every name, so that it tells nobody who has an account. */
export const recover: Handler = ({ query, accounts }) => {
    const username = text(query.username, 200);
    if (accounts.mayMail(username)) accounts.sendRecovery(username);
    return {};
};

export const resend: Handler = async ({ query, accounts }) => {
    const username = text(query.username, 200);
    if (accounts.mayMail(username)) await accounts.resend(username);
    return {};
};

export const available: Handler = ({ query, from, accounts }) => {
    lookups.take(from);
    return accounts.isFree(text(query.username, 200)) ? {} : bare(false);
};

const RESULT_PAGES: Readonly<Record<string, string>> = {
    activate: 'on-activate',
    email: 'on-mailchng',
    password: 'on-password',
};

/** Where the links of all mails lead. The application then tells the person what came of it. */
export const confirm: Handler = async ({ query, raw, accounts, store, site }) => {
    const secret = text(query.value);
    const user = accounts.guarded(secret);
    const typed = new URLSearchParams(raw.toString('utf8')).get('password');
    if (user && !(typed && (await accounts.proves(user, passwordCode(typed))))) {
        return passwordPage(store.get('USER', user)?.lang === 'EN', typed !== null);
    }
    const letter = await accounts.redeem(secret);
    const page = RESULT_PAGES[letter?.kind ?? query.for ?? ''] ?? 'on-activate';
    if (!letter) return redirect(site.page(page, { result: 'ERROR' }));
    return redirect(site.page(page, { lang: letter.lang.toLowerCase(), result: 'SUCCESS' }));
};

/** Who reads the mails of a new address has still to show that the account is theirs. The form leads back to its link. */
function passwordPage(isEnglish: boolean, isWrong: boolean): Raw {
    const [title, note, wrong, confirm] = isEnglish
        ? ['Confirm your address', 'Your Zentabo password:', 'This is not the password.', 'Confirm']
        : ['Confirma tu dirección', 'Tu contraseña de Zentabo:', 'La contraseña no es correcta.', 'Confirmar'];
    const form = `${isWrong ? `<p role="alert">${wrong}</p>` : ''}<form method="post"><label for="password">${note}</label>
<input id="password" name="password" type="password" autocomplete="current-password" autofocus required>
<button>${confirm}</button></form>`;
    return plainPage(title, isEnglish, `<h1>${title}</h1>${form}`);
}
