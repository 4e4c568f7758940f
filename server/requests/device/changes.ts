import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler, type PlaceCall } from '../../http/answer';
import { record, text } from '../../http/input';
import { takeChanges } from '../../sync/take-changes';

/**
 * Takes in what a colleague has left on a device without a network, in the colleague's name. Their session may have ended
 * since: its key shows whose work it is, and opens nothing but this, on the same device.
 */
export const leftChanges: Handler<PlaceCall> = async call => {
    const { caller, sessions } = call;
    const body = record(call.json());
    const author = sessions.author(text(body.session), caller.device);
    if (!author || !Array.isArray(body.changes)) throw new Refusal(ErrorCode.InvalidParameters);
    // Nobody knows what the colleague had heard of when they left.
    const { refused, undecided } = await takeChanges(body.changes, author, call, 0);
    return { refused, undecided };
};
