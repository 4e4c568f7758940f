import { BadValue } from '../store/values';
import type { Rules } from './rules';

/** Accounts are never taken over: who is invited keeps what is there, and a new address counts once it is proved. */
export const userRules: Rules = {
    same: ({ email }, { accounts, sessions, store }) => {
        return accounts.isFree(email ?? '') ? null : store.get('USER', sessions.logins.account(email!)!.user);
    },
    keepsSame: true,
    prepare(values, before, _change, { accounts, after, caller }) {
        const { email, ...rest } = values;
        if (!before || !email || email === before.email) return before ? rest : values;
        if (before.objid === caller.user) {
            after.push(() => accounts.changeEmail(before.objid, email));
            return rest;
        }
        if (!accounts.correctEmail(before.objid, email)) throw new BadValue('the address cannot be used');
        after.push(() => accounts.sendPassword(before.objid, 'invited'));
        return { email };
    },
    insert(values, uuid, { accounts, after, caller }) {
        const user = accounts.invite(values.email ?? '', values, { uuid, maker: caller.session });
        if (!user) throw new BadValue('no e-mail address');
        after.push(() => accounts.sendPassword(user.objid, 'invited'));
        return user;
    },
};
