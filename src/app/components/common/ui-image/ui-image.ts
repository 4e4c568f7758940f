/*
 * Shows a picture and, as a form control, lets a person replace it. A picked file is read upright,
 * decoded and handed to the crop dialog; what comes back goes through the value setter, which
 * tells the form and whoever listens. Signals hold what the template needs to know about loading,
 * failure, network and cache. A copy in Base64 is drawn on demand.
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
    booleanAttribute,
    inject,
    signal,
} from '@angular/core';
import { ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { AppConstants } from '../../../app-constants';
import { httpService } from '../../../modules/common/http-service';
import { languageSupport } from '../../../modules/common/language-support';
import { overlayService } from '../../../modules/common/overlay-service';
import { preloadService } from '../../../modules/common/preload-service';
import { toastService } from '../../../modules/common/toast-service';
import { IonIcon } from '../icons';
import { isPictureCached } from './picture-cache';
import { decodePicture, readUpright } from './upright-picture';

/** A picture, or the field in which a person picks and crops one. It never uploads: its form takes the value. */
@Component({
    selector: 'ui-image',
    imports: [IonIcon],
    templateUrl: './ui-image.html',
    styleUrl: './ui-image.css',
    providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: UiImage, multi: true }],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiImage extends languageSupport implements ControlValueAccessor, OnChanges, OnInit {
    @Input({ transform: booleanAttribute }) readonly = true;
    @Input() src: string | null | undefined = null;
    /** Stands there while there is no picture, and faintly for one that can't be had. */
    @Input() spare: string | null = null;
    /**
     * Attributes may give these as text; _crop turns them into numbers for the dialog.
     */
    @Input() crheight: string | number = '0';
    @Input() crwidth: string | number = '0';

    @Output() readonly onChange = new EventEmitter<void>();

    protected readonly _loaded = signal(false);
    protected readonly _failed = signal(false);
    protected readonly _online = signal(true);
    protected readonly _cached = signal(false);
    protected readonly _loading = signal<'lazy' | 'eager'>('lazy');
    private readonly _http = inject(httpService);
    private readonly _preload = inject(preloadService);
    private readonly _overlays = inject(overlayService);
    private readonly _toast = inject(toastService);
    /**
     * Keeps the promise and not the text, so that readers who ask while it is being drawn share
     * one drawing.
     */
    private _base64: Promise<string> | null = null;
    private _report: (value: string | null) => void = () => undefined;
    private _touch: () => void = () => undefined;

    get value(): string | null {
        return this.src ?? null;
    }
    set value(value: string | null) {
        // Setting the same picture again reports nothing, and null and undefined count as the
        // same.
        if (value === this.value) return;
        this.src = value;
        // The failure belonged to the former picture; the new one gets its own chance.
        this._failed.set(false);
        this._report(value);
        this._touch();
        this.Redraw();
        this.onChange.emit();
    }

    get crossOrigin(): string | null {
        // Pictures from the application's own address are requested with CORS. For others the
        // attribute is left out, because a server that doesn't allow it would make the picture
        // fail.
        return this.src?.startsWith(AppConstants.baseURL) ? 'anonymous' : null;
    }

    /** The picture as PNG in Base64, for a page that shall hold it. */
    get Base64(): Promise<string> {
        this._base64 ??= this._draw();
        return this._base64;
    }

    ngOnChanges({ src }: SimpleChanges): void {
        // A change of any input drops the drawn copy; the next reader of Base64 draws it again.
        this._base64 = null;
        if (src) this._failed.set(false);
        // Loading starts lazy and turns eager when the preload queue calls back. Without a picture
        // there is nothing to wait for, so it counts as loaded.
        if (this.src) this._preload.Enqueue(this.src, () => this._loading.set('eager'));
        else this._loaded.set(true);
    }

    ngOnInit(): void {
        this._online.set(this._http.IsOnline);
        this.Follow(this._http.OnOnline, online => {
            this._online.set(online);
            // A picture that failed may have done so for want of a network, so it is tried again.
            if (online) this._failed.set(false);
        });
        // Asked once, for the picture there at the start. If the cache can't be read, the picture
        // counts as not cached.
        isPictureCached(this.value).then(
            cached => this._cached.set(cached),
            error => console.warn('[IMAGE] cache', error),
        );
    }

    writeValue(value: string | null): void {
        this.value = value ?? null;
    }
    registerOnChange(report: (value: string | null) => void): void {
        this._report = report;
    }
    registerOnTouched(touch: () => void): void {
        this._touch = touch;
    }

    OnLoaded(): void {
        this._loaded.set(true);
    }

    OnFailed(): void {
        this._failed.set(true);
    }

    /** Takes the file that a person picked. True once the crop dialog has closed, false when it is no picture. */
    async OnChange(event: Event): Promise<boolean> {
        const input = event.target as HTMLInputElement;
        const file = input.files?.[0];
        // The file is taken out before the input is emptied, which clears its list. The reading is
        // awaited inside the try below, so its failure ends in the alert.
        const reading = file ? readUpright(file) : null;
        // The same file can be picked again.
        input.value = '';
        // Tells of the pick itself, before it is known whether the file can be used; the value
        // setter emits again when a crop is kept.
        this.onChange.emit();
        try {
            if (!reading) return false;
            const cropped = await this._crop(await reading);
            // Closing the dialog without a result keeps the former picture, and the method still
            // returns true.
            if (cropped) this.value = cropped;
            return true;
        } catch (error) {
            // Some phones take photos that other browsers can't show.
            console.error('[IMAGE]', error);
            this._toast.ShowAlert('danger', this.tr('@place_import_unreadable'));
            return false;
        }
    }

    private async _crop(source: string): Promise<string | null> {
        // Decoding comes before the dialog, so a file that can't be shown fails here and no dialog
        // opens.
        const image = await decodePicture(source);
        const cropped = await this._overlays.Ask(
            () => import('./ui-modal-crop').then(file => file.UiModalCrop),
            { image, height: Number(this.crheight), width: Number(this.crwidth) },
            { cssClass: 'modal-crop' },
        );
        return cropped ?? null;
    }

    private async _draw(): Promise<string> {
        // A canvas refuses to give out a picture from another origin that was loaded without CORS:
        // toDataURL would throw.
        const picture = await decodePicture(this.src ?? '', 'anonymous');
        const canvas = document.createElement('canvas');
        // The picture's own size, not the one it has on the page, so no detail is lost.
        canvas.width = picture.naturalWidth;
        canvas.height = picture.naturalHeight;
        canvas.getContext('2d')!.drawImage(picture, 0, 0);
        // Keeps what follows the comma: "data:image/png;base64,AAAA" becomes "AAAA".
        return canvas.toDataURL('image/png').split(',')[1];
    }
}
