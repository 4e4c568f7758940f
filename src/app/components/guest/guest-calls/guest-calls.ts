import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import type { AskWaiter } from '../../../modules/model/ask-waiter';
import type { Ticket } from '../../../modules/model/ticket';
import { UiAmount } from '../../common/ui-amount/ui-amount';

/** The tickets that a guest's calls are about, with what each comes to. */
@Component({
    selector: 'guest-calls',
    imports: [UiAmount],
    templateUrl: './guest-calls.html',
    styleUrl: './guest-calls.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestCalls extends languageSupport {
    @Input({ required: true }) requests: readonly AskWaiter[] = [];
    /** The `data-id` of each row. */
    @Input({ required: true }) name = '';

    @Output() readonly onShow = new EventEmitter<Ticket>();
}
