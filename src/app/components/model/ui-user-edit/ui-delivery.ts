import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { dataService } from '../../../modules/data-service';
import { Address } from '../../../modules/model/address';
import type { User } from '../../../modules/model/user';
import { IonIcon } from '../../common/icons';
import { AddressValue, newAddress } from '../../common/ui-address/address-value';
import { UiAddress } from '../../common/ui-address/ui-address';

interface Row {
    readonly address: Address;
    readonly value: AddressValue;
}

/** Where a delivery customer has orders brought. */
@Component({
    selector: 'ui-delivery',
    imports: [FormsModule, IonIcon, UiAddress],
    templateUrl: './ui-delivery.html',
    styleUrl: './ui-delivery.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiDelivery extends languageSupport implements OnInit {
    @Input({ required: true }) user!: User;

    /** A new row, whose dialog is open; it goes again when nothing was entered. */
    protected readonly adding = signal(false);
    protected readonly rows = signal<readonly Row[]>([]);
    private readonly _data = inject(dataService);

    ngOnInit(): void {
        this._list();
        this.Follow(this.user.OnRefresh, () => this._list());
    }

    OnAddAddress(): void {
        this.adding.set(true);
    }

    protected async add(value: AddressValue | null): Promise<void> {
        if (!value) return;
        const address = new Address(null, this._data);
        address.Data = value;
        await this.user.AddDelivery(address);
        this._list();
    }

    /** The field also reports what it was given. */
    protected async change(row: Row, value: AddressValue): Promise<void> {
        if (value === row.value) return;
        row.address.Data = value;
        await row.address.DoCommit();
    }

    /** The fields take a new value only when it is another object. */
    private _list(): void {
        this.rows.set(this.user.delivery.map(address => ({ address, value: { ...newAddress(), ...address.Info } })));
    }
}
