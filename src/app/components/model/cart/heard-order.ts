/*
 * Puts an order into words for a screen reader. `orderTeller` has to be called where Angular can
 * inject, as it fetches the announcer at once. The function it returns keeps the last order, size
 * and price between calls and compares each call with them.
 */
import { inject } from '@angular/core';
import { announceService } from '../../../modules/common/announce-service';
import type { languageSupport } from '../../../modules/common/language-support';
import type { Ticket } from '../../../modules/model/ticket';
import { moneyText } from '../../common/money-texts';

type Texts = Pick<languageSupport, 'tr'>;

/** What an order is called by who can't see it: "#8, Mesa 7". */
export function nameOfOrder(screen: Texts, { OrderNo, qrcode }: Ticket): string {
    const where = qrcode
        ? `${screen.tr('@place_ticket_table')} ${qrcode.number}`
        : screen.tr('@place_ticket_barticket').toLowerCase();
    return OrderNo ? `#${OrderNo}, ${where}` : where;
}

/** Says what comes into an order, and what the whole of it costs then. */
export function orderTeller(screen: Texts): (order: Ticket) => void {
    const announcer = inject(announceService);
    let known = { order: null as Ticket | null, size: 0, price: 0 };
    return order => {
        // The first call for another order only sets the baseline and stays silent. After that, a
        // growth from 2 to 3 units says the last product and the total, while a removal says the
        // total alone.
        const { order: last, size, price } = known;
        known = { order, size: order.Length, price: order.price ?? 0 };
        if (last !== order || (size === known.size && price === known.price)) return;
        const total = `${screen.tr('@place_print_ticket_total')} ${moneyText(known.price)}${screen.tr('@currency')}`;
        const added = known.size > size && order.products.at(-1)?.product?.name;
        announcer.Say(added ? `${added}. ${total}` : total);
    };
}
