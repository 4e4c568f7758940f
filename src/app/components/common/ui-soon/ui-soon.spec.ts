/*
 * Tests the sharing of drawing time with a clock that moves only when a card is first drawn. Six
 * cards and an end mark compete for turns of 8 ms, and the list changes while some of them still
 * wait.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { UiSoon } from './ui-soon';

const CARD_MS = 3;

@Component({
    imports: [UiSoon],
    template: `
        @for (name of names(); track name) {
            <b *uiSoon>{{ draw(name) }}</b>
        }
        <i *uiSoon>{{ draw('end') }}</i>
    `,
})
class List {
    readonly names = signal(['a', 'b', 'c', 'd', 'e', 'f']);
    readonly drawn = new Set<string>();
    private _time = 0;

    constructor() {
        vi.spyOn(performance, 'now').mockImplementation(() => this._time);
    }

    draw(name: string): string {
        // Only the first drawing costs time, since change detection calls this again for cards
        // already there.
        if (!this.drawn.has(name)) this._time += CARD_MS;
        this.drawn.add(name);
        return name;
    }
}

it('draws what there is time for, lets the page go on, and then draws the others in their order', async () => {
    const fixture = TestBed.createComponent(List);
    const { names, drawn } = fixture.componentInstance;
    const text = () => (fixture.nativeElement as HTMLElement).textContent!.trim();
    fixture.detectChanges();
    // Cards begin at 0, 3 and 6 ms; the fourth would begin at 9, past the limit of 8, and waits.
    expect(text()).toBe('abc');
    names.set(['a', 'b', 'c', 'e', 'd']);
    fixture.detectChanges();
    await fixture.whenStable();
    // The removed card is never drawn, and the others stand in the new order of the list.
    expect([text(), drawn.has('f')]).toEqual(['abcedend', false]);
});
