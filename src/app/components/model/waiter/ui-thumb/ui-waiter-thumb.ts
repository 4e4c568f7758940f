/*
 * Draws one card in the list of waiters and reports a click on it to its parent. With a waiter it
 * shows name, picture and a mark for a waiting invitation or for being online; without one it
 * offers to invite somebody. The component changes nothing itself: what it shows comes from the
 * waiter and the account behind it, and the constructor subscribes to both so that the card keeps
 * up with them.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { merge } from 'rxjs';
import { languageSupport } from '../../../../modules/common/language-support';
import { dataService } from '../../../../modules/data-service';
import type { Waiter } from '../../../../modules/model/waiter';
import { IonIcon } from '../../../common/staff-icons';
import { UiImage } from '../../../common/ui-image/ui-image';

/** The card of somebody who works in the venue; without one it is the card that invites. */
@Component({
    selector: 'ui-waiter-thumbnail',
    imports: [IonIcon, UiImage],
    template: `
        @if (waiter) {
            <button type="button" class="zb-product" (click)="OnSelect()">
                <span class="name" data-id="waiterthumb-name-info">
                    <span>
                        {{ waiter.user?.firstname || tr('@place_waiter_anonymous') }}
                        @if (!waiter.user?.firstname) {
                            <small>{{ waiter.email }}</small>
                        }
                    </span>
                </span>
                <span class="picture">
                    <ui-image data-id="waiterthumb-image-photo" [src]="waiter.avatar" spare="assets/image/waiter.png" />
                    @if (!waiter.IsActive) {
                        <span class="mark waiting" data-id="waiterthumb-active-info">
                            <ion-icon class="zb-icon" name="mail-unread-outline" aria-hidden="true" />
                        </span>
                    } @else if (waiter.IsOnline) {
                        <span
                            class="mark"
                            role="img"
                            data-id="waiterthumb-online-info"
                            [attr.aria-label]="tr('@place_waiter_status_online')"
                        >
                            <ion-icon class="zb-icon" name="cloud-done-outline" aria-hidden="true" />
                        </span>
                    }
                </span>
            </button>
        } @else {
            <button type="button" class="zb-product tool" (click)="OnSelect()">
                <span class="picture" data-id="waiterthumb-image-photo">
                    <ion-icon class="zb-icon" name="person-add-outline" aria-hidden="true" />
                </span>
                <span class="name" data-id="waiterthumb-name-info"
                    ><span>{{ tr('@place_waiter_create') }}</span></span
                >
            </button>
        }
    `,
    styles: `
        :host {
            display: grid;
        }
        .mark {
            position: absolute;
            inset: auto 6px 6px auto;
            display: grid;
            place-items: center;
            width: 28px;
            height: 28px;
            border-radius: 50%;
            background: var(--zb-green-soft);
            color: var(--zb-green-ink);
        }
        .waiting {
            background: var(--zb-amber-soft);
            color: var(--zb-amber-ink);
        }
        small {
            display: block;
            overflow: hidden;
            color: var(--zb-text-2);
            font-size: var(--zb-size-note);
            font-weight: var(--zb-weight-text);
            text-overflow: ellipsis;
            white-space: nowrap;
        }
        .mark .zb-icon {
            width: 18px;
            height: 18px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiWaiterThumbnail extends languageSupport {
    /**
     * Null chooses the inviting card in the template, and is also what a click on that card emits.
     */
    @Input() waiter: Waiter | null = null;

    /**
     * Emits the waiter of the card, or null when somebody new is to be invited, so a listener has
     * to handle both.
     */
    @Output() readonly onSelect = new EventEmitter<Waiter | null>();

    /**
     * inject() works only while the component is being built, so the clock is fetched here once
     * and not inside the callbacks below.
     */
    constructor() {
        super();
        // Whether somebody is there goes out by itself, when nothing more is heard.
        const ticks = inject(dataService).Clock.OnTenSecondTick;
        // Two sources are merged: OnRefresh brings changes to the waiter, such as picture or
        // address, and the tick has IsOnline read again every ten seconds. With OnPush, a lapse
        // that sends no event would otherwise leave the online mark standing.
        this.FollowHeld(
            () => this.waiter,
            waiter => merge(waiter.OnRefresh, ticks),
        );
        // The first name belongs to the account, which refreshes apart from the waiter. Without
        // this, an invited person who types a name could stay anonymous on the card. An empty card
        // has no waiter, hence the question mark.
        this.FollowHeld(
            () => this.waiter?.user,
            user => user.OnRefresh,
        );
    }

    /**
     * Both buttons of the template end here, and the input alone decides what is sent.
     */
    OnSelect(): void {
        this.onSelect.emit(this.waiter);
    }
}
