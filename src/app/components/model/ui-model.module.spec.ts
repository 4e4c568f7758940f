/*
 * Renders a small host that imports nothing but UiModel, with one ticket for a product sold at
 * 2.5. If the module stopped exporting one of the two screens used here, its tag would stay
 * unknown and the test would fail.
 */
import { Component, Input } from '@angular/core';
import { expect, it } from 'vitest';
import { openScreen } from '../../../testing/screen';
import type { Place } from '../../modules/model/place';
import { openBar } from '../../modules/model/testing/test-bar';
import type { Ticket } from '../../modules/model/ticket';
import { UiModel } from './ui-model.module';

@Component({
    selector: 'ui-test-host',
    imports: [UiModel],
    template: `<ui-ticket-thumbnail [place]="place" [ticket]="ticket" /><ui-ticket-print [ticket]="ticket" />`,
})
class TestHost {
    @Input({ required: true }) place!: Place;
    @Input({ required: true }) ticket!: Ticket;
}

it('offers the screens of orders to whoever imports it', async () => {
    const { data, place, order, sell } = openBar();
    const { element } = await openScreen(TestHost, { data, inputs: { place, ticket: order(sell(2.5)) } });
    // The same 2.5 is written with a comma in the thumbnail and with a point in the print.
    expect(element.querySelector('ui-ticket-thumbnail')!.textContent).toContain('2,50€');
    expect(element.querySelector('ui-ticket-print')!.textContent).toContain('2.50€');
});
