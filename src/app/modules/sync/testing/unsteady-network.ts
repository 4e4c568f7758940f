import type { Transport } from '../../common/transport';
import type { Dice } from './dice';

export interface NetworkFaults {
    /** The request never reaches the server. */
    readonly lostRequest: number;
    /** The server does its work, but nobody hears of it. */
    readonly lostAnswer: number;
    /** The server receives the request a second time. */
    readonly repeated: number;
    /** The longest delay of a request, and of its answer, in milliseconds. */
    readonly delay: number;
}

export const STEADY: NetworkFaults = { lostRequest: 0, lostAnswer: 0, repeated: 0, delay: 0 };

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/** The way between one device and the server, which a test can cut, delay and repeat. */
export class UnsteadyNetwork {
    faults = STEADY;
    private _isCut = false;
    private _cut = new AbortController();

    constructor(
        private readonly _server: Transport,
        private readonly _dice: Dice,
    ) {}

    /** Ends what is under way, and lets nothing through until `Mend`. */
    Cut(): void {
        this._isCut = true;
        this._cut.abort();
    }

    Mend(): void {
        this._isCut = false;
        this._cut = new AbortController();
    }

    readonly Transport: Transport = async (input, init) => {
        const { lostRequest, lostAnswer, repeated, delay } = this.faults;
        const lost = () => new TypeError('the network is down');
        const cut = this._cut.signal;
        if (this._isCut) throw lost();
        if (delay) await wait(this._dice.Below(delay));
        if (cut.aborted || this._dice.Chance(lostRequest)) throw lost();
        const signals = [cut, init?.signal].filter(signal => !!signal);
        const send = () => this._server(input, { ...init, signal: AbortSignal.any(signals) });
        if (this._dice.Chance(repeated)) void send().catch(() => undefined);
        const answer = await send();
        if (delay) await wait(this._dice.Below(delay));
        if (cut.aborted || this._dice.Chance(lostAnswer)) throw lost();
        return answer;
    };
}
