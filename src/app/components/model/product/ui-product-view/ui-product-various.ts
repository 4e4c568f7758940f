/*
 * Takes the type, price and description of an item from a form and turns them into a product made
 * for this order alone. Adding and updating share one path: the product is built, put into the
 * place and committed, and only then is the step run that changes the order. The host hears that
 * it is done after that step, and not at all when the commit is refused.
 */
import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnChanges,
    OnInit,
    Output,
    SimpleChanges,
    signal,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { languageSupport } from '../../../../modules/common/language-support';
import { OneAtATime } from '../../../../modules/common/one-at-a-time';
import type { Place } from '../../../../modules/model/place';
import { Product } from '../../../../modules/model/product';
import type { Ticket } from '../../../../modules/model/ticket';
import { UiAmount } from '../../../common/ui-amount/ui-amount';
import { UiImage } from '../../../common/ui-image/ui-image';
import { UiInput } from '../../../common/ui-input/ui-input';
import { UiTextarea } from '../../../common/ui-textarea/ui-textarea';
import type { ProductDraft } from './product-draft';
import { UiAdder } from './ui-adder';

type Kitchen = 'BAR' | 'KIT';

/** What is on no menu, or there only as a template: where it is made, its price and what it is are typed with the order. */
@Component({
    selector: 'ui-product-various',
    imports: [ReactiveFormsModule, UiAdder, UiAmount, UiImage, UiInput, UiTextarea],
    templateUrl: './ui-product-various.html',
    styleUrls: ['./product-panel.css', './ui-product-various.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiProductVarious extends languageSupport implements OnChanges, OnInit {
    @Input({ required: true }) draft!: ProductDraft;
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;
    @Input() amount = 1;
    @Input() canadd = true;

    @Output() readonly onDone = new EventEmitter<void>();

    protected readonly count = signal(1);
    /**
     * Insert and update both run through this one object, and its busy state is what the template
     * sees.
     */
    private readonly _saves = new OneAtATime();
    protected readonly busy = this._saves.isBusy;
    /**
     * The price is a text, as in the draft, and has to be at least 0.01; the description may stay
     * empty.
     */
    protected readonly form = new FormGroup({
        type: new FormControl<Kitchen | null>(null, Validators.required),
        price: new FormControl<string | null>(null, [Validators.required, Validators.min(0.01)]),
        description: new FormControl<string | null>(null),
    });

    /**
     * Other inputs can change too; the number that somebody has picked is reset only when the
     * amount itself does.
     */
    ngOnChanges({ amount }: SimpleChanges): void {
        if (amount) this.count.set(this.amount);
    }

    /**
     * Runs once, so a draft that is exchanged later does not fill the form again. An unknown type
     * becomes null, which leaves the required field open until somebody chooses; a price of 2.5
     * becomes "2.50".
     */
    ngOnInit(): void {
        const { type, price, description } = this.draft.product;
        this.form.setValue({
            type: type === 'UNK' ? null : type,
            price: price === null ? null : price.toFixed(2),
            description,
        });
    }

    protected get kind(): 'variousview' | 'genericview' {
        return this.draft.product.IsVarious ? 'variousview' : 'genericview';
    }

    protected OnInsert(): Promise<void> {
        return this._save(product => {
            const unit = () => this.ticket.ToCart(product, [], null, product.description);
            // The function is called once for each unit: a count of 3 makes three separate units,
            // which go to the order in one call.
            this.ticket.CartAdd(...Array.from({ length: this.count() }, unit));
        });
    }

    /** A price set by hand stays, and what was served stays served, unless it is something else now. */
    protected OnUpdate(): Promise<void> {
        // Needs a draft that was made from a unit. It is taken before the save starts, so the unit
        // to replace is settled by then.
        const old = this.draft.unit!;
        return this._save(product => {
            // A unit fixed at 4 stays at 4 even if 6 is typed as the price of the product; one
            // fixed at 0 stays free.
            const fixed = old.fixed ? { fixedp: old.charge ?? 0 } : null;
            const unit = this.ticket.ToCart(product, [], fixed, product.description);
            // The products themselves can't be compared, as each save makes a new one. A changed
            // price alone does not count as something else.
            const isSame = old.product?.type === product.type && old.comments === unit.comments;
            if (old.HasEvent('RD') && isSame) unit.AddEvent('RD');
            this.ticket.CartSet(old, unit);
        });
    }

    /** The order can't be sent without its product: that is saved first, and nothing is added when it is refused. */
    private _save(order: (product: Product) => void): Promise<void> {
        return this._saves.Do(async () => {
            const product = this._newProduct();
            // Added before the commit, hence taken out again when that is refused; the form stays
            // open then, as onDone is not emitted.
            this.place.AddProduct(product);
            if (!(await product.DoCommit())) return this.place.DelProduct(product);
            order(product);
            this.onDone.emit();
        });
    }

    /** One of its own for each order: units that were ordered before read the price of theirs. */
    private _newProduct(): Product {
        // Name, photo, parent and ctgref come from the draft's product, which itself is left
        // unchanged.
        const { name, photo, parent, ctgref } = this.draft.product;
        const { type, price, description } = this.form.getRawValue();
        const product = new Product(null, this.place.data);
        Object.assign(product, { place: this.place, name, photo, parent, ctgref, type, price: Number(price) });
        // A description of nothing but spaces counts as none.
        product.description = description?.trim() || null;
        product.status = 'OT';
        return product;
    }
}
