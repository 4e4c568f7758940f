/*
 * Hands a venue's stored closing to the tax office for one of two services, once the caller proves
 * to be staff there.
 */
import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler, type SessionCall } from '../../http/answer';
import { id } from '../../http/input';
import { isStaff } from '../../rights/caller';
import type { Outcome, Service } from '../../taxes/tax-office';

function submit({ query, store, caller, taxOffice }: SessionCall, service: Service): Outcome {
    const closing = store.get('AUDIT', id(query.audit));
    if (!closing) throw new Refusal(ErrorCode.NotFound);
    // The venue comes from the stored row, not from the request, so the closing has to be found
    // before rights can be checked.
    if (!isStaff(caller.roleAt(closing.place as string))) throw new Refusal(ErrorCode.NotAuthorized);
    return taxOffice.submitPeriod(closing, service);
}

export const auditSii: Handler<SessionCall> = call => submit(call, 'SII');
export const auditBai: Handler<SessionCall> = call => submit(call, 'BAI');
