/*
 * Checks when UiLate shows its notice: not at once, then with a text for waiting and later one for
 * a bad line, and no more once the screen is there. A quiet place shows none at all.
 */
import { Component, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it, onTestFinished, vi } from 'vitest';
import { UiLate } from './ui-late';

@Component({ template: 'here' })
class Screen {}

it('says that a screen is on its way while its code takes long to load', async () => {
    // Settling the promise from outside lets the test choose when the screen arrives.
    let arrive!: (screen: Type<unknown>) => void;
    const promise = new Promise<Type<unknown>>(resolve => (arrive = resolve));
    const fixture = TestBed.createComponent(UiLate);
    fixture.componentRef.setInput('load', () => promise);
    await fixture.whenStable();
    const page = fixture.nativeElement as HTMLElement;
    const status = () => page.querySelector('[role=status]');
    expect(status()).toBeNull();
    await expect.poll(status).not.toBeNull();
    // This text comes after six seconds of real time, so the poll has to last longer than that.
    await expect.poll(() => status()!.textContent, { timeout: 10_000 }).toContain('La conexión falla');
    arrive(Screen);
    await expect.poll(() => page.parentElement!.textContent).toContain('here');
    expect(status()).toBeNull();
});

it('says nothing of what nobody waits for', async () => {
    const fixture = TestBed.createComponent(UiLate);
    fixture.componentRef.setInput('load', () => new Promise(() => undefined));
    fixture.componentRef.setInput('quiet', '');
    // Has to come before the first change detection, since ngOnInit starts the waiting times.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    fixture.detectChanges();
    await vi.advanceTimersByTimeAsync(5000);
    fixture.detectChanges();
    expect(fixture.nativeElement.querySelector('[role=status]')).toBeNull();
});
