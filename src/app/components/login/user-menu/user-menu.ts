/*
 * Offers the commands of a venue and carries out those that need no other screen: opening and
 * closing bar and kitchen, logging out, leaving the venue, reloading, full screen and the about
 * dialog. Other choices go to the parent as a name through `onMenu`. The place is changed directly
 * on the shared record and then committed, so the menu redraws from the refresh streams of the
 * records and not from new inputs.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    OnInit,
    Output,
    inject,
} from '@angular/core';
import { fromEvent, merge } from 'rxjs';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import { dataService } from '../../../modules/data-service';
import type { Place } from '../../../modules/model/place';
import type { User } from '../../../modules/model/user';
import { storeService } from '../../../modules/store-service';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../../common/staff-icons';
import { UiImage } from '../../common/ui-image/ui-image';
import { confirmedLogout } from '../confirmed-logout';
import { grantedReload } from '../granted-reload';

/** The side menu of the venue: what the person may do there, and the way out. */
@Component({
    selector: 'ui-user-menu',
    imports: [IonIcon, UiImage],
    templateUrl: './user-menu.html',
    styleUrl: './user-menu.css',
    host: {
        '[class.bare]': '!view.Scrollbar',
        '(keydown.tab)': 'OnTab($event, -1, 0)',
        '(keydown.shift.tab)': 'OnTab($event, 0, -1)',
    },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserMenu extends languageSupport implements OnInit {
    @Input({ required: true }) user!: User;
    @Input({ required: true }) place!: Place;

    /** The name of what the venue shall do or show. */
    @Output() readonly onMenu = new EventEmitter<string>();
    @Output() readonly onClose = new EventEmitter<void>();

    private readonly _host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly _data = inject(dataService);
    private readonly _store = inject(storeService);
    private readonly _overlays = inject(overlayService);
    protected readonly view = inject(viewService);
    private readonly _logout = confirmedLogout();
    private readonly _mayReload = grantedReload();

    ngOnInit(): void {
        // OnPush doesn't notice a change inside `place` or `user`, because the references stay the
        // same; hence their own streams. This can't move to the constructor, where the required
        // inputs aren't set yet.
        this.Follow(merge(this.place.OnRefresh, this.user.OnRefresh, this.view.OnViewChanged, this.view.OnTheme));
        // `FullScreen` reads the document and the window, which no input reports. A browser's own
        // full screen mode raises only the resize, so both events are needed.
        this.Follow(merge(fromEvent(document, 'fullscreenchange'), fromEvent(window, 'resize')));
    }

    get IsOwner(): boolean {
        return this.place.IsOwner(this.user);
    }

    OnMenu(action: string): void {
        // Listeners run synchronously, so the parent has dealt with the closing before it hears of
        // the action. The other way round, the closing would follow whatever the action had
        // opened.
        this.onClose.emit();
        this.onMenu.emit(action);
    }

    OnBarOpen(): void {
        // `DoCommit` is given no value, so the flag has to change on the record first.
        this.place.IsBarOpen = !this.place.IsBarOpen;
        void this.place.DoCommit();
    }

    OnKitOpen(): void {
        this.place.IsKitOpen = !this.place.IsKitOpen;
        void this.place.DoCommit();
    }

    DoLogout(event: Event): void {
        event.stopPropagation();
        void this._logout();
    }

    async DoExit(event: Event): Promise<void> {
        event.stopPropagation();
        // Asked before anything is touched: after a refusal the menu is still open and the venue
        // still set.
        if (!(await this.view.GrantViewChange())) return;
        this.onClose.emit();
        // The venue is let go before the view changes, so that the next screen doesn't start with
        // the old one still set.
        await this._data.SetPlace(null);
        this.view.View = 'USER';
    }

    /** Loads the venue from the server again; without a network the rows of this device are all there is. */
    async OnReload(): Promise<void> {
        if (!(await this._mayReload(this.place))) return;
        if (this.view.IsOnline) {
            console.log('[RELOAD] Deleting local databases');
            // Both deletions are awaited, as the reload below ends the page and could cut them
            // short. A venue that was not saved yet has no `objid`, and so no data to clear.
            await this._store.ClearSessionData();
            if (this.place.objid) await this._store.ClearPlaceData(this.place.objid);
        }
        console.log('[RELOAD] Reloading contents..');
        location.reload();
    }

    /** A phone has no window to enlarge. */
    protected get CanResize(): boolean {
        return this.view.Desktop === this.view.Legacy;
    }

    get FullScreen(): boolean {
        // The first test knows only the full screen that a page asked for. The second one finds
        // the browser's own: a window 1080 high on a screen of 1080 counts, one of 950 doesn't.
        return document.fullscreenElement !== null || window.innerHeight === window.screen.height;
    }

    async OnFullScreen(): Promise<void> {
        this.onClose.emit();
        try {
            // If only the heights matched, there is no element to leave, and `exitFullscreen`
            // rejects; the catch turns that into a warning. Browsers grant `requestFullscreen`
            // only upon a user's action, so nothing slow should be awaited before it.
            await (this.FullScreen ? document.exitFullscreen() : document.documentElement.requestFullscreen());
        } catch (error) {
            console.warn('[MENU] the browser keeps its window', error);
        }
    }

    async OnAbout(): Promise<void> {
        const load = () => import('../ui-about-modal/ui-about-modal').then(file => file.UiAboutModal);
        const htmlAttributes = { 'aria-label': this.tr('@menu_about_option') };
        await this._overlays.Ask(load, {}, { cssClass: 'modal-about', htmlAttributes });
    }

    /** After its last entry the keyboard is at the first one again. */
    protected OnTab(event: Event, from: number, to: number): void {
        // Read at each key press, since the template may show other buttons by then. With five
        // entries, Tab on the last (-1) goes to 0, and Shift+Tab on the first goes to the last. On
        // all others the browser moves the focus itself.
        const entries = [...this._host.querySelectorAll('button')];
        if (event.target !== entries.at(from)) return;
        event.preventDefault();
        entries.at(to)!.focus();
    }
}
