import { Directive, ElementRef, OnDestroy, afterNextRender, inject, output } from '@angular/core';

/** The end of a list that draws its first entries only: it asks for more each time it comes into view. */
@Directive({ selector: '[uiMore]', host: { style: 'min-height: 1px' } })
export class UiMore implements OnDestroy {
    readonly uiMore = output();

    private readonly _element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private _observer?: IntersectionObserver;

    constructor() {
        afterNextRender(() => {
            this._observer = new IntersectionObserver(entries => {
                if (!entries.at(-1)?.isIntersecting) return;
                this.uiMore.emit();
                // It tells again if what came is too short to push the end out of view.
                this._observer!.unobserve(this._element);
                this._observer!.observe(this._element);
            });
            this._observer.observe(this._element);
        });
    }

    ngOnDestroy(): void {
        this._observer?.disconnect();
    }
}
