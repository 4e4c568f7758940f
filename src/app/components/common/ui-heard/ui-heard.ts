import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import { announceService } from '../../../modules/common/announce-service';

/**
 * A heading that is read out when it comes into view, also with a part of the page that was hidden: by taking the focus
 * where nothing else has it, else by its words.
 */
@Directive({ selector: '[uiHeard]' })
export class UiHeard {
    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly _announcer = inject(announceService);

    constructor() {
        let wasSeen = false;
        const sizes = new ResizeObserver(() => {
            const isSeen = this._element.getClientRects().length > 0;
            if (isSeen && !wasSeen) this._tell();
            wasSeen = isSeen;
        });
        sizes.observe(this._element);
        inject(DestroyRef).onDestroy(() => sizes.disconnect());
    }

    private _tell(): void {
        // A dialog gets the focus from the toolkit, and its name is read with it.
        if (this._element.closest('ion-modal') || this._announcer.TakeFocus(this._element)) return;
        // Of the panels that come together one is enough.
        if (!document.activeElement!.hasAttribute('uiHeard')) this._announcer.Say(this._element.textContent.trim());
    }
}
