/*
 * Places the directive on an `aside` in a small host component and follows the focus from the
 * button to the panel and back.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { SidePanel } from './side-panel';

@Component({
    imports: [SidePanel],
    template: `
        <button (click)="open.set(true)"></button>
        <aside [sidePanel]="open()" (onEscape)="open.set(false)"><input /></aside>
    `,
})
class Host {
    readonly open = signal(false);
}

it('takes the keyboard while it is open, and gives it back when Escape closes it', async () => {
    const fixture = TestBed.createComponent(Host);
    const page = fixture.nativeElement as HTMLElement;
    // Elements outside the document cannot take the focus.
    document.body.append(page);
    await fixture.whenStable();
    const [button, panel] = [page.querySelector('button')!, page.querySelector('aside')!];
    // A click from code does not move the focus, so the button takes it first and is what the
    // directive remembers.
    button.focus();
    button.click();
    await fixture.whenStable();
    expect(document.activeElement).toBe(panel);
    // Sent from the field inside, the key has to bubble up to the panel, which listens for it.
    page.querySelector('input')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    await fixture.whenStable();
    expect(panel.classList).not.toContain('open');
    expect(document.activeElement).toBe(button);
});
