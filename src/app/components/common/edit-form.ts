import { Directive, inject } from '@angular/core';
import { AbstractControl, FormGroup } from '@angular/forms';
import { askToLose } from './ask-to-lose';
import { alertService } from '../../modules/common/alert-service';
import { languageSupport } from '../../modules/common/language-support';
import { OneAtATime } from '../../modules/common/one-at-a-time';
import { viewService } from '../../modules/view-service';

function fieldsOf(control: AbstractControl): readonly AbstractControl[] {
    return control instanceof FormGroup ? Object.values(control.controls).flatMap(fieldsOf) : [control];
}

/** Fields give back texts, also of nothing, and amounts with as many decimals as they need. */
function isEcho(value: unknown, written: unknown): boolean {
    if (value === written) return true;
    if ([value, written].some(one => one && typeof one === 'object')) return false;
    const [text, other] = [String(value ?? ''), String(written ?? '')];
    return text === other || Number(text) === Number(other);
}

/**
 * Base class of every screen that edits an object in a form. A screen says how the form is filled and how it is saved;
 * this class knows whether somebody changed it, and that nobody loses what they typed. It takes no input while it saves,
 * or what is typed then would count as saved.
 */
@Directive({ host: { '[inert]': 'busy()' } })
export abstract class EditForm extends languageSupport {
    protected readonly _alert = inject(alertService);
    protected readonly view = inject(viewService);
    protected readonly _saves = new OneAtATime();
    /** A save is under way. */
    protected readonly busy = this._saves.isBusy;

    protected abstract readonly _form: FormGroup;
    /** Writes into the form what the object holds. Amounts go in as texts: their fields give back texts. */
    protected abstract _Fill(): void;
    /** Writes the form into the object and commits it; false when that was refused. */
    protected abstract _Save(): Promise<boolean>;

    get IsChanged(): boolean {
        return this._form.dirty;
    }

    /** What has changed beside the fields, such as a list that was chosen in a picker. */
    MarkChanged(): void {
        this._form.markAsDirty();
        this.Redraw();
    }

    /** Shows the object as it is now, and forgets what was typed. */
    Reset(): void {
        this._Fill();
        this.MarkUnchanged();
    }

    /** Takes what others have changed, while nobody edits. */
    Refill(): void {
        if (!this.IsChanged && !this.busy()) this.Reset();
    }

    /**
     * The fields report what the form wrote into them, some of them only after they are drawn. What a person changes
     * until then counts: it would stand in the form and never be saved.
     */
    MarkUnchanged(form = this._form): void {
        const forget = (control: AbstractControl) => {
            control.markAsPristine();
            control.markAsUntouched();
        };
        forget(form);
        const written = fieldsOf(form).map(field => [field, field.value] as const);
        this.Later(0, () => {
            for (const [field, value] of written) if (isEcho(field.value, value)) forget(field);
        });
    }

    /** Saves once at a time. After a refusal the form keeps its changes, for another try. */
    async Save(): Promise<boolean> {
        const isSaved = await this._saves.Do(async () => {
            const isTaken = await this._Save();
            if (isTaken) this.MarkUnchanged();
            return isTaken;
        });
        return isSaved ?? false;
    }

    /** Whether the editor may close: asks first when changes would be lost, and then forgets them. */
    async MayClose(): Promise<boolean> {
        if (!this.IsChanged) return true;
        if (!(await askToLose(this._alert, this))) return false;
        this.Reset();
        return true;
    }

    /** From now on the venue asks this editor before it changes panel, mode or tab. */
    protected _JoinVote(): void {
        this.Follow(this.view.OnCloseRequest, async () => this.view.OnCloseResponse(await this.MayClose()));
    }
}
