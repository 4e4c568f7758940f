import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { MapPoint } from '../../../modules/common/geocode-service';
import { AwayReport, UiAway } from '../ui-away/ui-away';

/** Metres around the venue, whatever range the caller checked. */
const RANGE = 250;

/** Stays open while a guest is too far from the venue. It closes with true when the guest comes near. */
@Component({
    selector: 'modal-away',
    imports: [UiAway],
    template: '<ui-away [center]="center" (onChange)="follow($event)" (onClose)="close(false)" />',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class modalAway {
    @Input() center: MapPoint | null = null;

    /** The toolkit's element around this dialog; the toolkit writes it. */
    modal?: HTMLIonModalElement;

    protected follow({ distance, accuracy }: AwayReport): void {
        if (distance < RANGE + accuracy) this.close(true);
    }

    protected close(near: boolean): void {
        void this.modal?.dismiss(near);
    }
}
