import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';

export interface House {
    readonly name: string | null;
    readonly business: string | null;
    readonly phone: string | null;
    readonly taxid: string | null;
}

/** The head of a printed page: whose it is. */
@Component({
    selector: 'printed-house',
    template: `
        <b>{{ house.name }}</b>
        @if (house.business) {
            <br />{{ house.business }}
        }
        @if (house.phone) {
            <br />{{ tr('@place_print_ticket_phone') }}: {{ house.phone }}
        }
        @if (house.taxid) {
            <br />{{ tr('@place_print_ticket_taxid') }}: {{ house.taxid }}
        }
        <br />{{ address }}
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PrintedHouse extends languageSupport {
    @Input({ required: true }) house!: House;
    @Input() address: string | null = null;
}
