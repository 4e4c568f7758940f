import { ErrorCode } from '@wire/errors';
import { Refusal, type Handler } from '../../http/answer';

/** Files come with the records that name them. Nobody may leave any here, for nothing tells who sends them. */
export const upload: Handler = () => {
    throw new Refusal(ErrorCode.NotAuthorized);
};
