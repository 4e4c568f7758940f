/*
 * Checks that the press directive tells a tap from a hold. A host records both outputs in one
 * list, so the cases can compare what was heard as well as its order. Most cases are rows of a
 * table: a script of events and waiting times is played on the button under fake timers. The last
 * test follows a hold whose host is gone before the finger lifts.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UiPress } from './ui-press';

@Component({
    imports: [UiPress],
    template: `<button uiPress (onTap)="heard.push('tap')" (onHold)="heard.push('hold')"></button>`,
})
class Host {
    /**
     * Both outputs are bound in the template, and onHold has to be: the directive starts no timer
     * while nobody observes it.
     */
    heard: string[] = [];
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const at = (type: string, clientX = 0) => new PointerEvent(type, { button: 0, clientX, bubbles: true });
const click = () => new Event('click', { bubbles: true });

// A number in a script moves the clock by that many milliseconds, and an event is dispatched on
// the button. A hold is due at 1000, so 100 is too short for one. The pointer starts at x = 0 and
// may slip 10 pixels: a move to 4 keeps the hold, one to 20 ends it. In the third row the second
// pointerdown lifts the block on the next click, which therefore counts as a tap.
it.each<[string, (Event | number)[], string[]]>([
    ['a tap', [at('pointerdown'), 100, at('pointerup'), click()], ['tap']],
    ['a press, whose click is no tap', [at('pointerdown'), 1_000, at('pointerup'), click()], ['hold']],
    ['a press, and then a tap', [at('pointerdown'), 1_000, at('pointerdown'), click()], ['hold', 'tap']],
    ['a finger that trembles', [at('pointerdown'), at('pointermove', 4), 1_000], ['hold']],
    ['a finger that scrolls', [at('pointerdown'), at('pointermove', 20), 1_000], []],
    ['a finger that leaves', [at('pointerdown'), at('pointerleave'), 1_000], []],
])('%s', (_what, events, heard) => {
    const fixture = TestBed.createComponent(Host);
    fixture.detectChanges();
    const button = (fixture.nativeElement as HTMLElement).querySelector('button')!;
    for (const event of events) {
        if (typeof event === 'number') vi.advanceTimersByTime(event);
        else button.dispatchEvent(event);
    }
    expect(fixture.componentInstance.heard).toEqual(heard);
});

it('a press that opens something under the finger does not tap on that', () => {
    const fixture = TestBed.createComponent(Host);
    fixture.detectChanges();
    document.body.append(fixture.nativeElement);
    const opened = document.body.appendChild(document.createElement('button'));
    const tapped = vi.fn();
    opened.addEventListener('click', tapped);
    (fixture.nativeElement as HTMLElement).querySelector('button')!.dispatchEvent(at('pointerdown'));
    vi.advanceTimersByTime(1_000);
    // Destroying the host removes the directive's own listeners, but the one that swallows the
    // click sits on the window and outlives it.
    fixture.destroy();
    opened.dispatchEvent(click());
    expect(tapped).not.toHaveBeenCalled();
    // Only one click is swallowed; the second reaches the button.
    opened.dispatchEvent(click());
    expect(tapped).toHaveBeenCalledOnce();
    opened.remove();
});
