import type { languageSupport } from '../../../modules/common/language-support';
import type { QrCode } from '../../../modules/model/qr-code';

type Texts = Pick<languageSupport, 'tr'>;

/** What stands before a table's number: its own prefix, or what tables are called. */
export function tableLabel(screen: Texts, { prefix }: QrCode): string {
    return prefix?.trim() ? `${prefix}: ` : screen.tr('@place_table_number', ['']);
}

export function tableName(screen: Texts, table: QrCode): string {
    return tableLabel(screen, table) + table.number;
}
