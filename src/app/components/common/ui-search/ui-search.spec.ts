/*
 * Runs the search bar inside a host that binds it both as a form control and through its change
 * output. Each report is stored as a pair, the text reported and the text the host holds at that
 * moment, so unequal halves would show that the output fired before the model was updated.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormsModule } from '@angular/forms';
import { expect, it } from 'vitest';
import { UiSearch } from './ui-search';

@Component({
    imports: [UiSearch, FormsModule],
    template: `<ui-searchbar
        [disabled]="off()"
        [ngModel]="text()"
        (ngModelChange)="text.set($event)"
        (onChange)="heard.push([$event, text()])"
    />`,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class Host {
    off = signal(false);
    text = signal('');
    heard: string[][] = [];
}

it('reports each text once the host holds it, and an emptied one', async () => {
    const fixture = TestBed.createComponent(Host);
    await fixture.whenStable();
    const host = fixture.componentInstance;
    const input = fixture.nativeElement.querySelector('input') as HTMLInputElement;
    const clear = fixture.nativeElement.querySelector('[data-id=search-clear]') as HTMLButtonElement;
    expect(host.heard.at(-1)).toEqual(['', '']);
    // Drops the reports made while the bar was set up, so that the next check sees only what the
    // click causes.
    host.heard = [];
    clear.click();
    expect(host.heard).toEqual([]);
    input.value = 'ca';
    input.dispatchEvent(new Event('input'));
    expect(host.heard).toEqual([['ca', 'ca']]);
    clear.click();
    await fixture.whenStable();
    expect([host.heard.at(-1), input.value]).toEqual([['', ''], '']);

    // A disabled bar still takes a text from its host, but its cross no longer empties it.
    host.off.set(true);
    host.text.set('té');
    await fixture.whenStable();
    expect([host.heard.at(-1), input.value]).toEqual([['té', 'té'], 'té']);
    clear.click();
    expect(host.text()).toBe('té');
});
