/*
 * Drives ticketPrinting with a hand-made place whose OnTicket is a plain Subject, so the test
 * itself fires the print events. Only the toast is watched; the other services can be bare stubs,
 * because without a printer no receipt is drawn or sent.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { languageService } from '../../../modules/common/language-service';
import { toastService } from '../../../modules/common/toast-service';
import type { Place } from '../../../modules/model/place';
import { printService } from '../../../modules/print-service';
import { slipService } from '../../../modules/slip-service';
import { ticketPrinting } from './ticket-printing';

it('says that there is no printer to whoever asks for a receipt, and not after each payment', () => {
    const ShowAlert = vi.fn();
    TestBed.configureTestingModule({
        providers: [
            { provide: languageService, useValue: { tr: (key: string) => key } },
            { provide: toastService, useValue: { ShowAlert } },
            { provide: printService, useValue: {} },
            { provide: slipService, useValue: { Follow: () => undefined } },
        ],
    });
    // A null printsvc gives an empty list of receipt printers.
    const place = { OnTicket: new Subject(), printsvc: null };
    TestBed.inject(ticketPrinting).Follow(place as unknown as Place);
    const print = (isauto: boolean) => place.OnTicket.next({ ticket: { place }, event: 'OnPrint', isauto });
    // The automatic event goes first, because one mock counts the calls of both.
    print(true);
    expect(ShowAlert).not.toHaveBeenCalled();
    print(false);
    expect(ShowAlert).toHaveBeenCalledExactlyOnceWith('danger', '@no_receipt_printer');
});
