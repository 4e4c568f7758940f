/*
 * Lets a guest in on start and, if that was refused, again when the device comes online. Each
 * attempt goes from waiting to open or closed, and the state also decides whether another may
 * start.
 */
import { ChangeDetectionStrategy, Component, PendingTasks, inject, signal } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { dataService } from '../../../modules/data-service';
import { viewService } from '../../../modules/view-service';
import { UiDrawnIcon } from '../../common/first-icons';
import { UiEntryFrame } from '../../common/ui-entry-frame/ui-entry-frame';
import { GuestScreen } from '../guest-screen/guest-screen';

/** Lets a guest in with the code of the table, or with the session that this phone still has. */
@Component({
    selector: 'guest-access',
    imports: [GuestScreen, UiDrawnIcon, UiEntryFrame],
    templateUrl: './guest-page.html',
    styleUrl: './guest-page.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GuestPage extends languageSupport {
    protected readonly data = inject(dataService);
    protected readonly view = inject(viewService);
    private readonly _tasks = inject(PendingTasks);
    protected readonly state = signal<'waiting' | 'closed' | 'open'>('waiting');

    constructor() {
        super();
        this.Follow(this.view.OnViewChanged);
        this.Follow(this.view.OnOnline, online => {
            // Only a refused guest is tried again; an attempt under way or a guest already in is
            // left alone.
            if (online && this.state() === 'closed') this.Access();
        });
        this.Access();
    }

    /** What the application does besides waits until the guest is in. */
    Access(): void {
        // A pending task keeps the application from counting as stable until the attempt ends.
        this._tasks.run(() => this._access());
    }

    private async _access(): Promise<void> {
        // Set before the first await, so coming online during the attempt does not start a second
        // one.
        this.state.set('waiting');
        const query = new URLSearchParams(location.search);
        await this._lang.LoadModule('guest');
        // A missing table or validQR becomes an empty text, while a missing token stays null:
        // ?table=5 gives '5', '' and null.
        await this.data.DoAccess(query.get('table') ?? '', query.get('validQR') ?? '', query.get('token'));
        // Whether the guest is in is read from the code the data service holds afterwards, not
        // from a result of the call.
        this.state.set(this.data.qrcode ? 'open' : 'closed');
    }
}
