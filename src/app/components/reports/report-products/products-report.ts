/*
 * Merges sales listed by product and price into one row for each name, and keeps those rows sorted
 * and charted for the screen and the printed page. groupProducts runs first; its rows go into
 * OnRefresh as part of a graph, and the list and both charts are replaced together. Until then the
 * list is empty and the charts are null.
 */
import type { ChartConfiguration } from 'chart.js';
import type { languageService } from '../../../modules/common/language-service';
import { toCents } from '../../../modules/model/values/price-parts';
import type { ProductSales } from '../../../modules/report-service';
import { rankingChart } from '../common/charts';
import { briefMoney } from '../../common/money-texts';

const TOP = 30;

/** What was sold under one name: a product whose price was changed has one entry for each price. */
export interface GraphProduct {
    readonly objid: readonly string[];
    readonly name: string;
    /** The lowest and the highest price. */
    readonly range: readonly [number, number];
    readonly amount: number;
    readonly inoffer: number;
    readonly income: number;
}

export interface ProductsGraph {
    readonly ini: Date;
    readonly end: Date;
    readonly products: readonly GraphProduct[];
}

/** One row for each name, in the order in which the names first appear. */
export function groupProducts(sales: readonly ProductSales[]): GraphProduct[] {
    const groups = new Map<string, ProductSales[]>();
    for (const product of sales) {
        const name = product.name ?? '';
        // A Map keeps the order of first insertion, which gives the rows their order. Products
        // without a name share one row.
        groups.set(name, [...(groups.get(name) ?? []), product]);
    }
    // Caña with 4 units at 2.50 and 6 at 3.00 becomes one row with the range [2.5, 3], the amount
    // 10 and the income 4 × 2.50 + 6 × 3.00 = 28. Income adds what each unit was charged, so it
    // can differ from price times amount.
    return [...groups].map(([name, entries]) => {
        // A missing price counts as 0 and can become the low end of the range. A group has at
        // least one entry, so the minimum and maximum are finite.
        const prices = entries.map(({ price }) => price ?? 0);
        const items = entries.flatMap(entry => entry.items);
        return {
            name,
            objid: entries.map(({ objid }) => objid),
            range: [Math.min(...prices), Math.max(...prices)],
            amount: items.length,
            inoffer: items.filter(({ inoffer }) => inoffer).length,
            income: items.reduce((sum, { charge }) => sum + charge, 0),
        };
    });
}

/** "2.50€", or "2.50€ - 3.00€" */
export function priceRange({ range: [lowest, highest] }: GraphProduct, currency: string): string {
    const text = (price: number) => briefMoney(price) + currency;
    return lowest === highest ? text(lowest) : `${text(lowest)} - ${text(highest)}`;
}

/** What the products report shows, on the screen and on paper. */
export class ProductsReport {
    graph: ProductsGraph | null = null;
    IncomeChart: ChartConfiguration | null = null;
    AmountChart: ChartConfiguration | null = null;

    constructor(private readonly _lang: Pick<languageService, 'tr'>) {}

    /** Most units first; among equals the one that brought more. */
    get ProductsList(): readonly GraphProduct[] {
        return this.graph?.products ?? [];
    }

    get Top(): number {
        return Math.min(TOP, this.ProductsList.length);
    }

    OnRefresh(graph: ProductsGraph): void {
        const byIncome = [...graph.products].sort((one, other) => other.income - one.income);
        // Sorting is stable, so products with equal amounts keep their order by income. Both sorts
        // work on copies and leave the caller's array as it was.
        const byAmount = [...byIncome].sort((one, other) => other.amount - one.amount);
        const [income, amount] = ['income', 'amount'].map(name => `@place_reports_products_${name}_per_product_legend`);
        this.graph = { ...graph, products: byAmount };
        // Income is charted in cents, 28.00 as 2800, but amounts as plain units.
        this.IncomeChart = this._chart(income, byIncome, product => toCents(product.income));
        this.AmountChart = this._chart(amount, byAmount, product => product.amount);
    }

    private _chart(key: string, products: readonly GraphProduct[], valueOf: (product: GraphProduct) => number) {
        // Cutting to the first 30 presumes that the products arrive sorted by the charted value.
        const bars = products.slice(0, TOP).map(product => ({ label: product.name, value: valueOf(product) }));
        return rankingChart(this._lang.tr(key), bars);
    }
}
