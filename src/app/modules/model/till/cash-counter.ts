import { sumCents } from '../values/price-parts';

export interface Coin {
    readonly name: string;
    readonly value: number;
}

/** The notes and coins of a till. */
export const COINS: readonly Coin[] = [
    { name: '200€', value: 200 },
    { name: '100€', value: 100 },
    { name: '50€', value: 50 },
    { name: '20€', value: 20 },
    { name: '10€', value: 10 },
    { name: '5€', value: 5 },
    { name: '2€', value: 2 },
    { name: '1€', value: 1 },
    { name: '50c', value: 0.5 },
    { name: '20c', value: 0.2 },
    { name: '10c', value: 0.1 },
    { name: '5c', value: 0.05 },
    { name: '2c', value: 0.02 },
    { name: '1c', value: 0.01 },
];

/** How many notes and coins go into the till; below zero they are taken out. */
export class CashCounter {
    private readonly _counts = new Map<Coin, number>();

    get Amount(): number {
        return sumCents(this._counts, ([{ value }, count]) => value * count);
    }

    Count(coin: Coin): number {
        return this._counts.get(coin) ?? 0;
    }

    Add(coin: Coin, step: number): void {
        this._counts.set(coin, this.Count(coin) + step);
    }

    Clear(): void {
        this._counts.clear();
    }
}
