export interface ReportInfo {
    readonly type: 'INCOME' | 'PRODUCTS' | 'MONTHLY' | 'CLIENTS' | 'ACTIVITY';
    /** How the report's texts end. */
    readonly name: string;
    /** The style sheet of its printed page. */
    readonly style?: string;
    readonly hasData?: boolean;
}

const style = (name: string) => `assets/styles/report-${name}.css`;

/** The reports, in the order in which they are offered. */
export const REPORTS: readonly ReportInfo[] = [
    { type: 'INCOME', name: 'income', style: style('income') },
    { type: 'PRODUCTS', name: 'products', style: style('product') },
    { type: 'MONTHLY', name: 'monthly', style: style('monthly'), hasData: true },
    { type: 'CLIENTS', name: 'clients', style: style('clients'), hasData: true },
    { type: 'ACTIVITY', name: 'activity', hasData: true },
];
