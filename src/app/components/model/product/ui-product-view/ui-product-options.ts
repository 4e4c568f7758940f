import { LONGEST_TEXT } from '@wire/records';
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    Output,
    SimpleChanges,
    inject,
    signal,
} from '@angular/core';
import { FormsModule, ReactiveFormsModule } from '@angular/forms';
import { languageSupport } from '../../../../modules/common/language-support';
import { presentOf } from '../../../../modules/model/catalogue/product-links';
import type { ProductCategory } from '../../../../modules/model/product-category';
import type { ProductOption } from '../../../../modules/model/product-option';
import type { Ticket } from '../../../../modules/model/ticket';
import { viewService } from '../../../../modules/view-service';
import { IonIcon } from '../../../common/icons';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { KbTextArea } from '../../../common/ui-keyboard/kb-text-area';
import type { ProductDraft } from './product-draft';
import { UiAdder } from './ui-adder';

const LONG_NAME = 24;
const LONG_WORD = 10;

/** How a product of the menu is wanted: its options, its price or weight where they vary, and notes. */
@Component({
    selector: 'ui-product-options',
    imports: [FormsModule, IonIcon, KbTextArea, ReactiveFormsModule, UiAdder, UiAmount, UiImage, UiInput],
    templateUrl: './ui-product-options.html',
    styleUrls: ['./product-panel.css', './ui-product-options.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductOptions extends languageSupport implements OnChanges {
    @Input({ required: true }) draft!: ProductDraft;
    @Input({ required: true }) ticket!: Ticket;
    @Input() amount = 1;
    @Input() canadd = true;

    @Output() readonly onDone = new EventEmitter<void>();

    private readonly _view = inject(viewService);
    protected readonly longest = LONGEST_TEXT;
    protected readonly count = signal(1);
    /** The options whose descriptions are open. */
    protected readonly told = new Set<ProductOption>();

    constructor() {
        super();
        // An option may run out while somebody is choosing.
        this.FollowHeld(
            () => this.draft.product,
            product => product.OnRefresh,
        );
    }

    ngOnChanges({ amount }: SimpleChanges): void {
        if (amount) this.count.set(this.amount);
    }

    protected get isGuest(): boolean {
        return this._view.Access !== 'LOGIN';
    }

    /** A price that only the staff know. */
    protected get isUnpriced(): boolean {
        return this.isGuest && this.draft.product.MarketPrice;
    }

    /** A dish of an order has not run out because the menu has it at another price; guests order from the menu alone. */
    protected get isOnSale(): boolean {
        const { product } = this.draft;
        return (this.isGuest ? product : presentOf(product))?.IsOnSale ?? false;
    }

    /** Staff may sell what is marked as sold out: they see what is left. */
    protected get canAdd(): boolean {
        if (!this.canadd || this.isUnpriced) return false;
        return !this.isGuest || this.isOnSale;
    }

    /**
     * Names that are long to read, or that would break within a word, take a row each, and the short ones beside them too,
     * so that all boxes stay in line.
     */
    protected isLong(category: ProductCategory): boolean {
        const names = this.draft.choice.OptionsOf(category).map(({ name }) => name ?? '');
        return names.some(name => name.length > LONG_NAME || name.split(' ').some(word => word.length > LONG_WORD));
    }

    protected OnDescription(option: ProductOption): void {
        if (!this.told.delete(option)) this.told.add(option);
    }

    protected OnInsert(): void {
        const { draft, ticket } = this;
        ticket.CartAdd(...Array.from({ length: this.count() }, () => draft.ToCart(ticket)));
        this.onDone.emit();
    }

    protected OnUpdate(): void {
        this.draft.Replace(this.ticket);
        this.onDone.emit();
    }
}
