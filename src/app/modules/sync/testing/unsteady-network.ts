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

/** Nothing comes until whoever waits gives up. */
const silence = (left: AbortSignal | null | undefined) =>
    new Promise<never>((_, reject) => left?.addEventListener('abort', () => reject(left.reason as Error)));

/** The way between one device and the server, which a test can cut, delay and repeat. */
export class UnsteadyNetwork {
    faults = STEADY;
    private _isCut = false;
    private _isFrozen = false;
    private _cell = 0;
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

    /**
     * What is under way dies without a word, as on a phone that sleeps or changes its cell, and so does all that is sent
     * until `Mend`.
     */
    Freeze(): void {
        this._isFrozen = true;
        this._cell++;
    }

    Mend(): void {
        this._isFrozen = false;
        this._isCut = false;
        this._cut = new AbortController();
    }

    readonly Transport: Transport = async (input, init) => {
        const { lostRequest, lostAnswer, repeated, delay } = this.faults;
        const lost = () => new TypeError('the network is down');
        const cut = this._cut.signal;
        if (this._isCut) throw lost();
        if (this._isFrozen) return silence(init?.signal);
        const cell = this._cell;
        if (delay) await wait(this._dice.Below(delay));
        if (cut.aborted || this._dice.Chance(lostRequest)) throw lost();
        const signals = [cut, init?.signal].filter(signal => !!signal);
        const send = () => this._server(input, { ...init, signal: AbortSignal.any(signals) });
        if (this._dice.Chance(repeated)) void send().catch(() => undefined);
        const answer = await send();
        if (cell !== this._cell) return silence(init?.signal);
        if (delay) await wait(this._dice.Below(delay));
        if (cut.aborted || this._dice.Chance(lostAnswer)) throw lost();
        return answer;
    };
}
