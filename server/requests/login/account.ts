import { bare, redirect, type Handler } from '../../answer';
import { Limit } from '../../accounts/limits';
import { record, text } from '../../input';

const registrations = new Limit(20, 3600);
/** The form asks at each key, so this only stops those who try out long lists of names. */
const lookups = new Limit(600, 600);

export const register: Handler = async ({ json, query, from, sessions, accounts }) => {
    const body = record(json());
    registrations.take(from);
    const lang = query.lang === 'EN' ? 'EN' : 'ES';
    const user = await accounts.register(text(body.username, 200).trim(), text(body.password), lang);
    return { session: sessions.open(query.device ?? '', { user }) };
};

/** Says the same for every name, so that it tells nobody who has an account. */
export const recover: Handler = ({ query, accounts }) => {
    const username = text(query.username, 200);
    if (accounts.mails.allows(username.toLowerCase())) accounts.sendRecovery(username);
    return {};
};

export const resend: Handler = async ({ query, accounts }) => {
    const username = text(query.username, 200);
    if (accounts.mails.allows(username.toLowerCase())) await accounts.resend(username);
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
export const confirm: Handler = async ({ query, accounts, site }) => {
    const letter = await accounts.redeem(text(query.value));
    const page = RESULT_PAGES[letter?.kind ?? query.for ?? ''] ?? 'on-activate';
    if (!letter) return redirect(site.page(page, { result: 'ERROR' }));
    return redirect(site.page(page, { lang: letter.lang.toLowerCase(), result: 'SUCCESS' }));
};
