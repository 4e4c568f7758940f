import type { ServerResponse } from 'node:http';

/**
 * What one sender's requests may hold in memory at once, in bytes: bodies that are still arriving, and answers that nobody
 * has taken yet.
 */
const MOST = 256 * 1024 * 1024;
const SMALL = 64 * 1024;

const held = new Map<string, number>();

/** Counts memory until the answer is done with. False when its sender holds too much already. */
export function hold(sender: string, bytes: number, answer: ServerResponse): boolean {
    // Nothing ends the counting for somebody who has gone already.
    if (bytes <= SMALL || answer.destroyed) return true;
    const sum = (held.get(sender) ?? 0) + bytes;
    if (sum > MOST) return false;
    held.set(sender, sum);
    answer.once('close', () => {
        const left = held.get(sender)! - bytes;
        if (left > 0) held.set(sender, left);
        else held.delete(sender);
    });
    return true;
}
