import { Directive, EventEmitter, Input, Output } from '@angular/core';
import type { Place } from '../../modules/model/place';
import type { User } from '../../modules/model/user';
import type { PanelRequest } from '../../modules/view-service';
import { closePanel } from './close-panel';
import { EditForm } from './edit-form';

/** Base class of the editors that the venue shows in its second column. */
@Directive()
export abstract class PanelForm extends EditForm {
    @Input() user: User | null = null;
    @Input({ required: true }) place!: Place;

    @Output() readonly onPanel = new EventEmitter<PanelRequest>();

    constructor() {
        super();
        this._JoinVote();
    }

    /** The cross and the cancel button. */
    async OnClose(): Promise<void> {
        if (await this.MayClose()) this.ClosePanel();
    }

    /** Closes the panel, unless the venue has another editor that keeps its changes. */
    ClosePanel(): void {
        closePanel(this, this.view, this.onPanel);
    }
}
