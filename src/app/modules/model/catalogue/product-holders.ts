import type { RowStatus } from '@wire/statuses';
import type { DataObject } from '../base/data-object';
import type { Place } from '../place';
import type { Product } from '../product';
import { OptionMap, mapOptions } from './product-links';

interface Holder extends DataObject {
    status: RowStatus | null;
}

/**
 * Lets the venue's offers, supplements and printers follow a product to its new record, or leave out one that is removed:
 * `next` is then deleted already, while `old` must still stand. Answers what has to be committed together with the two.
 * The map of the options is to be taken while `next` still is a copy of `old`.
 */
export function followProduct(
    place: Place,
    old: Product,
    next: Product,
    options: OptionMap = mapOptions(old, next),
): readonly DataObject[] {
    const changed: DataObject[] = [];
    const follow = <T extends Holder>(holder: T, successor: T | null, add: (successor: T) => void) => {
        if (successor) {
            holder.status = 'DE';
            add(successor);
            changed.push(holder, successor);
        } else if (holder.GetChildren('products').some(link => link.IsChanged)) changed.push(holder);
    };
    for (const offer of place.offers) {
        follow(offer, offer.SetProduct(old, next, options), successor => place.AddOffer(successor));
    }
    for (const extra of place.extras) {
        follow(extra, extra.SetProduct(old, next), successor => place.AddExtra(successor));
    }
    const service = place.printsvc;
    for (const printer of service?.printers ?? []) {
        follow(printer, printer.SetProduct(old, next), successor => service!.AddPrinter(successor));
    }
    return changed;
}
