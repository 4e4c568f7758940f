/*
 * Works through the changesets left at the current place, one request at a time. The server's
 * success lets a changeset be forgotten, and whatever it refused among those changes goes to a
 * callback for showing. Any other answer sets that session aside, while a request that throws ends
 * the run.
 */
import { ErrorCode } from '@wire/errors';
import type { ChangeRecord, SynchronizeAnswer } from '@wire/records';
import type { Changeset } from './changeset';
import type { ClientSession } from './client-session';
import { refusedAmong } from './refused';
import type { RequestServer } from './requests';

const CHANGES = 'device/changes.php';

type LeftAnswer = Pick<SynchronizeAnswer, 'errorcode' | 'refused' | 'undecided'>;

/** Sends what colleagues have left on this device without a network, in their names. */
export class ColleaguesWork {
    private _sending = false;
    /** The sessions whose work the server takes from nobody. */
    private readonly _failed = new Set<string>();

    constructor(
        private readonly _session: ClientSession,
        private readonly _changeset: Changeset,
        private readonly _request: RequestServer,
        private readonly _showRefused: (changes: readonly ChangeRecord[], undecided?: boolean) => void,
    ) {}

    async Send(): Promise<void> {
        const place = this._session.place?.objid;
        if (!place || this._sending) return;
        // Set before the first await, so a call that arrives during a run returns at once instead
        // of sending the same work twice.
        this._sending = true;
        try {
            // Each pass must either forget its changeset or add its session to the set passed
            // here, or the same work could come up again without end.
            for (let left; (left = this._changeset.LeftAt(place, this._failed));) {
                const answer = await this._request<LeftAnswer>(CHANGES, { place }, left, false);
                if (answer.errorcode !== ErrorCode.Success) {
                    this._failed.add(left.session);
                    continue;
                }
                await this._changeset.ForgetLeft(left);
                const lost = refusedAmong(left.changes, answer.refused);
                if (lost.length) this._showRefused(lost, answer.undecided);
            }
        } catch {
            // Without an answer it goes out with the next refresh.
        } finally {
            this._sending = false;
        }
    }
}
