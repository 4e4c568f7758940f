import { Directive, ElementRef, Input, inject } from '@angular/core';
import * as common from './icon-names';
import * as staff from './staff-icon-names';

const ART: Readonly<Record<string, string>> = { ...common, ...staff };
const drawings = new Map<string, Element>();

function drawingOf(name: string): Element {
    const known = drawings.get(name);
    if (known) return known;
    const art = ART[name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())];
    const { documentElement } = new DOMParser().parseFromString(art.slice(art.indexOf('<svg')), 'image/svg+xml');
    const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'g');
    drawing.append(...documentElement.children);
    for (const line of drawing.querySelectorAll('.ionicon-fill-none')) line.setAttribute('fill', 'none');
    for (const line of drawing.querySelectorAll('.ionicon-stroke-width')) line.setAttribute('stroke-width', '32');
    drawings.set(name, drawing);
    return drawing;
}

/** An icon of a card of which there are many: `ion-icon` takes as long to draw as all the rest of it. */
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
