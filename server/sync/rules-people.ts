import { BadValue } from '../store/values';
import type { Work } from './apply';
import type { Rules } from './rules';

/** Accounts are never taken over: who is invited keeps what is there, and a new address counts once it is proved. */
export const userRules: Rules = {
    same: ({ email }, { accounts, sessions, store }) => {
        return accounts.isFree(email ?? '') ? null : store.get('USER', sessions.logins.account(email!)!.user);
    },
    meet({ objid, email }, work) {
        // Whoever registered this address may be a stranger, who would read the venue once its owner opens the mail.
        if (work.accounts.isUnproved(objid)) invite(email as string, work, () => work.accounts.handOver(objid));
        else if (work.accounts.mayInvite(work.caller.user, email as string))
            work.after.push(() => work.accounts.welcome(objid));
    },
    prepare(values, before, _change, work) {
        const { accounts, after, caller } = work;
        const { email, ...rest } = values;
        if (!before || !email || email === before.email) return before ? rest : values;
        if (before.objid === caller.user) {
            if (!accounts.mayChange(caller.user, email)) throw new BadValue('too many mails');
            after.push(() => accounts.changeEmail(before.objid, email));
            return rest;
        }
        if (!accounts.correctEmail(before.objid, email)) throw new BadValue('the address cannot be used');
        invite(email, work, () => accounts.sendPassword(before.objid, 'invited'));
        return { email };
    },
    insert(values, uuid, work) {
        const { accounts, caller } = work;
        const user = accounts.invite(values.email ?? '', values, { uuid, maker: caller.session });
        if (!user) throw new BadValue('no e-mail address');
        invite(user.email as string, work, () => accounts.sendPassword(user.objid, 'invited'));
        return user;
    },
};

/** Each invitation takes the server's time and somebody's attention. */
function invite(email: string, { accounts, after, caller }: Work, send: () => Promise<void>): void {
    if (!accounts.mayInvite(caller.user, email)) throw new BadValue('too many mails');
    after.push(send);
}
