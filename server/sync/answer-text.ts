import type { Applied } from './apply';
import { toServerTime } from '@wire/time';

/** The answer to a synchronisation. Its rows are JSON texts already; a venue has too many of them to make them again. */
export function answerWith(
    rows: readonly string[],
    until: number,
    expired: boolean,
    { refused, undecided }: Pick<Applied, 'refused' | 'undecided'>,
): string {
    const rest = {
        timestamp: toServerTime(until * 1000),
        reference: Math.floor(Date.now() / 1000),
        expired,
        ...(refused.length > 0 ? { refused } : {}),
        ...(undecided ? { undecided } : {}),
    };
    return `{"errorcode":0,"updates":[${rows.join(',')}],${JSON.stringify(rest).slice(1)}`;
}
