import { ErrorCode } from '@wire/errors';
import { Refusal } from './answer';

/** Checks of what comes from outside; each refuses the request with "invalid parameters". */
const refuse = (): never => {
    throw new Refusal(ErrorCode.InvalidParameters);
};

export function record(value: unknown): Readonly<Record<string, unknown>> {
    return typeof value === 'object' && value !== null && !Array.isArray(value)
        ? (value as Record<string, unknown>)
        : refuse();
}

export function text(value: unknown, longest = 1000): string {
    return typeof value === 'string' && value.length > 0 && value.length <= longest ? value : refuse();
}

/** An id of a row, which devices write as number or text. */
export function id(value: unknown): string {
    const written = typeof value === 'number' ? String(value) : value;
    return typeof written === 'string' && /^[1-9]\d{0,14}$/.test(written) ? written : refuse();
}
