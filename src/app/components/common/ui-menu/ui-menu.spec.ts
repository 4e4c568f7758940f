/*
 * Checks where the keyboard focus goes when a `UiMenu` opens and closes. The host has one button
 * that opens the menu and another that lies outside it; `openMenu` brings the page to the state
 * with the first entry focused, and each test goes on from there.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { UiMenu } from './ui-menu';

@Component({
    imports: [UiMenu],
    template: `
        <button class="opener" (click)="open.set(true)"></button>
        <ui-menu title="Menu" [open]="open()" (onClose)="open.set(false)"><button class="zb-row"></button></ui-menu>
        <button class="under"></button>
    `,
})
class Host {
    readonly open = signal(false);
}

async function openMenu() {
    const fixture = TestBed.createComponent(Host);
    const page = fixture.nativeElement as HTMLElement;
    document.body.append(page);
    await fixture.whenStable();
    const at = (name: string) => page.querySelector<HTMLElement>(`.${name}`);
    // A click made in code does not move the focus, and the menu remembers the focused element as
    // the place to return to.
    at('opener')!.focus();
    at('opener')!.click();
    // The menu focuses its entry from a timer, hence the polling. The null check keeps a missing
    // entry from counting as equal to a missing focus.
    await expect.poll(() => document.activeElement).toSatisfy(active => active !== null && active === at('zb-row'));
    return { at, host: fixture.componentInstance, isShut: () => expect.poll(() => at('zb-row')).toBeNull() };
}

it.each([
    [
        'Escape',
        (entry: HTMLElement) => entry.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    ],
    ['a choice', (entry: HTMLElement) => entry.click()],
])('gives the keyboard back to its button after %s', async (_name, end) => {
    const { at, isShut } = await openMenu();
    end(at('zb-row')!);
    await isShut();
    expect(document.activeElement).toBe(at('opener'));
});

it('closes when the keyboard leaves it for what it covers', async () => {
    const { at, isShut } = await openMenu();
    at('under')!.focus();
    await isShut();
    expect(document.activeElement).toBe(at('under'));
});

it('stays when it is opened again right after a choice', async () => {
    const { at, host, isShut } = await openMenu();
    at('zb-row')!.click();
    host.open.set(false);
    await isShut();
    host.open.set(true);
    // Outlasts the 100 ms the menu waits after a choice, so a close that was still pending would
    // have shown by now.
    await new Promise(resolve => setTimeout(resolve, 200));
    expect(at('zb-row')).not.toBeNull();
});
