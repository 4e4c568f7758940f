import { ChangeDetectionStrategy, Component, Input, inject } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { languageSupport } from '../../../../../modules/common/language-support';
import { toastService } from '../../../../../modules/common/toast-service';
import { viewService } from '../../../../../modules/view-service';
import { IonIcon } from '../../../../common/staff-icons';
import { toldDownload } from '../../../../common/told-download';
import type { CertificateHolder } from './certificate-holder';
import type { VenueForm } from './venue-form';
import { VenueFile, chosenFile } from './venue-file';

const PEM = 'application/x-pem-file';

/** The certificate that signs the venue's tax documents: chosen, looked at, fetched and removed. */
@Component({
    selector: 'ui-certificate',
    imports: [IonIcon, ReactiveFormsModule],
    templateUrl: './ui-certificate.html',
    styleUrl: './file-row.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiCertificate extends languageSupport {
    @Input({ required: true }) form!: VenueForm;
    @Input({ required: true }) holder!: CertificateHolder;
    /** The certificate names the business in the form. */
    @Input({ required: true }) matches = false;
    /** The owner may take it although it names somebody else. */
    @Input({ required: true }) canForce = false;

    protected readonly view = inject(viewService);
    private readonly _toast = inject(toastService);
    private readonly _download = toldDownload();

    constructor() {
        super();
        this.Follow(this.view.OnOnline);
        this.FollowHeld(
            () => this.form,
            form => form.events,
        );
    }

    protected get file(): VenueFile | null {
        return this.form.controls.pemcert.value;
    }

    /** Only while online: the file holds a private key, which may not wait on the device for its turn. */
    async OnPemCertUpload(event: Event): Promise<void> {
        const file = await chosenFile(event, '-----BEGIN ');
        if (typeof file === 'string') return this._toast.ShowAlert('danger', this.tr(file));
        if (!file) return;
        void this.holder.Read(file);
        this._set(file);
    }

    async OnPemCertDownload(): Promise<void> {
        const { url, base64 } = this.file!;
        await this._download(url || `data:${PEM};base64,${base64}`, 'zentabo_cert.pem', PEM);
    }

    OnPemCertDelete(): void {
        this._set(null);
    }

    private _set(file: VenueFile | null): void {
        const { pemcert } = this.form.controls;
        pemcert.setValue(file);
        pemcert.markAsDirty();
    }
}
