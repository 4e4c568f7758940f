import type { Ticket } from '../ticket';

/**
 * Tickets go to the server through their own commit, which numbers them and writes their tax records: whoever lists
 * them sends the changed ones this way, and leaves alone those that are new or on their way.
 */
export async function commitChanged(tickets: readonly Ticket[], force: boolean): Promise<boolean> {
    const changed = tickets.filter(ticket => ticket.ToUpdate && !ticket.IsCommitting);
    const accepted = await Promise.all(changed.map(ticket => ticket.DoCommit(force)));
    return accepted.every(Boolean);
}
