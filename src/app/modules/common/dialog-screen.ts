import { Directive, Type } from '@angular/core';
import { languageSupport } from './language-support';
import type { Overlay } from './overlay-service';

/** The role with which a dialog closes when its answer counts. */
export const ANSWERED = 'answered';

/** Base class of every dialog. Whoever leaves it by another way than `Close` gives no answer. */
@Directive()
export abstract class DialogScreen<Answer = void> extends languageSupport {
    /** The toolkit's element around this dialog; the toolkit writes it. */
    modal?: Pick<Overlay, 'dismiss'>;

    Close(answer: Answer): void {
        void this.modal?.dismiss(answer, ANSWERED);
    }

    /** Closes without an answer. */
    Cancel(): void {
        void this.modal?.dismiss();
    }
}

/** Fetches the class of a dialog: `() => import('./modal-cash').then(file => file.ModalCash)`. */
export type DialogLoader<Dialog> = () => Promise<Type<Dialog>>;
export type AnswerOf<Dialog> = Dialog extends DialogScreen<infer Answer> ? Answer : never;
