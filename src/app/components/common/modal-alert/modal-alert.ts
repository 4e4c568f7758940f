import { ChangeDetectionStrategy, Component, Input, OnInit, ViewChild } from '@angular/core';
import { AlertButton, AlertData, AlertInput, AlertOptions } from '../../../modules/common/alert-service';
import { GenericUtils } from '../../../modules/common/generic-utils';
import { DialogScreen } from '../../../modules/common/dialog-screen';
import { IonIcon } from '../icons';
import { KbInput } from '../ui-keyboard/kb-input';

/** The dialog of `alertService`: a title, a message, fields and a row of buttons. */
@Component({
    selector: 'modal-alert',
    imports: [IonIcon, KbInput],
    templateUrl: './modal-alert.html',
    styleUrl: './modal-alert.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class modalAlert extends DialogScreen implements OnInit {
    @Input() options: AlertOptions = {};

    @ViewChild(KbInput) private readonly _field?: KbInput;
    protected data: AlertData = {};
    protected header: string[] = [];
    protected message: string[] = [];
    protected inputs: AlertInput[] = [];
    /** The first one stands last, where the thumb is. */
    protected answers: NonNullable<AlertOptions['buttons']> = [];
    protected readonly normalize = GenericUtils.Normalize;

    ngOnInit(): void {
        const { header, message, inputs = [], buttons = [] } = this.options;
        this.answers = [...buttons].reverse();
        this.header = lines(header);
        this.message = lines(message);
        this.inputs = inputs.filter(({ type }) => type !== 'radiobutton');
        this.data = Object.fromEntries(this.inputs.map(({ name = '', value }) => [name, value || null]));
    }

    /** The toolkit calls this once the dialog stands there. */
    ionViewDidEnter(): void {
        this._field?.SetFocus();
    }

    /** The first button is the answer. */
    protected OnEnter(): void {
        const answer = this.options.buttons?.[0];
        if (answer && !this.rests(answer)) answer.handler?.(this.data);
    }

    protected choices(group: AlertInput): AlertInput[] {
        return (this.options.inputs ?? []).filter(({ type, name }) => type === 'radiobutton' && name === group.name);
    }

    protected rests(button: AlertButton): boolean {
        return !!button.check && !button.check(this.data);
    }

    protected text({ value = '' }: AlertInput): string | number | null {
        return typeof value === 'boolean' ? null : value;
    }

    protected close(): void {
        void this.modal?.dismiss();
    }
}

/** Texts may hold a line break; everything else in them is shown as it was typed. */
function lines(text: string | undefined): string[] {
    return text ? text.split(/<br\s*\/?>/i) : [];
}
