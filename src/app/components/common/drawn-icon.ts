import { Directive, ElementRef, Input, inject } from '@angular/core';

const art = new Map<string, string>();
const drawings = new Map<string, Element>();

/** Makes icons known, under the names by which their package exports them. */
export function addDrawings(icons: Readonly<Record<string, string>>): void {
    for (const [name, text] of Object.entries(icons)) art.set(name, text.slice(text.indexOf('<svg')));
}

function drawingOf(name: string): Element {
    const known = drawings.get(name);
    if (known) return known;
    const text = art.get(name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase()));
    if (!text) throw new Error(`No such icon: ${name}`);
    const { documentElement } = new DOMParser().parseFromString(text, 'image/svg+xml');
    const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'g');
    drawing.append(...documentElement.children);
    for (const line of drawing.querySelectorAll('.ionicon-fill-none')) line.setAttribute('fill', 'none');
    for (const line of drawing.querySelectorAll('.ionicon-stroke-width')) line.setAttribute('stroke-width', '32');
    drawings.set(name, drawing);
    return drawing;
}

/** An icon where it has to be there quickly: `ion-icon` takes as long to draw as a whole card. */
@Directive({
    selector: 'svg[uiIcon]',
    host: { class: 'zb-icon', role: 'img', viewBox: '0 0 512 512', stroke: 'currentColor' },
})
export class UiDrawnIcon {
    private readonly _host = inject<ElementRef<SVGElement>>(ElementRef).nativeElement;

    @Input({ required: true }) set uiIcon(name: string) {
        this._host.replaceChildren(drawingOf(name).cloneNode(true));
    }
}
