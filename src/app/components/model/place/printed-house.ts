/*
 * Prints the issuer's name first and the address last, with the business name, phone and tax
 * number between them where they are filled in, each on its own line, the latter two behind labels
 * translated by the base class.
 */
import type { Issuer } from '@wire/issuer';
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';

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
        <br />{{ house.address }}
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PrintedHouse extends languageSupport {
    @Input({ required: true }) house!: Issuer;
}
