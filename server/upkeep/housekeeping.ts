import type { Sessions } from '../accounts/sessions';

const HOUR = 3600_000;

/** Ends forgotten sessions from time to time. The result ends that. */
export function keepHouse(sessions: Sessions): () => void {
    const tidy = (): void => {
        try {
            sessions.endIdle();
        } catch (error) {
            console.error('[SERVER] housekeeping', error);
        }
    };
    tidy();
    const timer = setInterval(tidy, HOUR);
    return () => clearInterval(timer);
}
