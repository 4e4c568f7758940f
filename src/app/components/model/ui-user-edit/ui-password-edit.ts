/*
 * Asks for the previous password and twice for the new one, sends the change and emits onClose
 * when it was accepted or cancelled. A refusal and a lost request set two separate signals,
 * isinvalid and unreached, and leave the form open. Requests run through one OneAtATime, whose
 * busy state is exposed as onrequest.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    EventEmitter,
    Output,
    afterNextRender,
    inject,
    signal,
} from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { languageSupport } from '../../../modules/common/language-support';
import { OneAtATime } from '../../../modules/common/one-at-a-time';
import { dataService } from '../../../modules/data-service';
import { PASSWORD_LENGTH, checkConfirmation } from '../../common/account-checks';
import { IonIcon } from '../../common/icons';
import { UiEye } from '../../common/ui-eye/ui-eye';
import { UiInput } from '../../common/ui-input/ui-input';
import { UiNewPassword } from '../../common/ui-new-password/ui-new-password';

/**
 * A function, because each of the three fields needs a control of its own.
 */
const password = () =>
    new FormControl<string | null>(null, [Validators.required, Validators.minLength(PASSWORD_LENGTH)]);

/** Gives the account a new password. The form ends with the change, so that no password stays in it. */
@Component({
    selector: 'ui-password-edit',
    imports: [IonIcon, ReactiveFormsModule, UiEye, UiInput, UiNewPassword],
    templateUrl: './ui-password-edit.html',
    styleUrl: './ui-password-edit.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiPasswordEdit extends languageSupport {
    @Output() readonly onClose = new EventEmitter<void>();

    private readonly _data = inject(dataService);

    /**
     * The validator is passed without its object, so checkConfirmPassword must not use this.
     */
    readonly PasswordForm = new FormGroup(
        { previous: password(), password: password(), confirm: password() },
        this.checkConfirmPassword,
    );
    protected readonly minlength = PASSWORD_LENGTH;
    protected readonly isinvalid = signal(false);
    protected readonly unreached = signal(false);
    /**
     * Has to stand before onrequest, since fields are initialised in the order they are written.
     */
    private readonly _requests = new OneAtATime();
    protected readonly onrequest = this._requests.isBusy;
    protected readonly ShowPassword0 = signal(false);

    constructor() {
        super();
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        // Whoever opened it has scrolled down to its button, and would not see where it begins.
        afterNextRender(() => {
            host.scrollIntoView();
            // The scroll position was just set, so focusing must not move it again.
            host.querySelector('input')?.focus({ preventScroll: true });
        });
    }

    /**
     * Returns null by its type, so the group gets no error of its own from this check.
     */
    checkConfirmPassword(group: AbstractControl): null {
        return checkConfirmation(group);
    }

    /** Only a refusal says that the account may be known by the older form of its password. */
    OnPasswordAccept(): Promise<void> {
        const { previous, password } = this.PasswordForm.value;
        // Both attempts send the same two passwords and differ only in the last argument.
        const attempt = (single: boolean) => this._data.DoPassword(previous ?? '', password ?? '', single);
        return this._requests.Do(async () => {
            this.unreached.set(false);
            try {
                // The second attempt is made only when the first resolves to false. With false
                // then true the form closes; with false twice isinvalid is set and it stays open.
                // A rejected request skips the rest of the block, so isinvalid keeps its earlier
                // value and only unreached is set.
                const isChanged = (await attempt(false)) || (await attempt(true));
                this.isinvalid.set(!isChanged);
                if (isChanged) this.onClose.emit();
            } catch {
                this.unreached.set(true);
            }
        });
    }

    OnPasswordCancel(): void {
        this.onClose.emit();
    }

    /**
     * Takes the refusal notice away again without touching what was typed.
     */
    OnOldPassword(): void {
        this.isinvalid.set(false);
    }

    OnShowPassword0(): void {
        this.ShowPassword0.update(shown => !shown);
    }
}
