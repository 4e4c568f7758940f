import { ApplicationRef, EnvironmentInjector, Injectable, createComponent, inject } from '@angular/core';
import { languageService } from '../../../modules/common/language-service';
import { toastService } from '../../../modules/common/toast-service';
import type { Place } from '../../../modules/model/place';
import type { PrintDevice } from '../../../modules/model/print-device';
import type { Printer } from '../../../modules/model/paper/printed-page';
import type { Ticket } from '../../../modules/model/ticket';
import { printService } from '../../../modules/print-service';
import { slipService } from '../../../modules/slip-service';
import { UiTicketPrint } from './ui-ticket-print/ui-ticket-print';

const SOURCE = 'tickets';

/**
 * All that a venue's tickets print, wherever staff work on them: the screen on which somebody takes the money is gone
 * when the ticket has its number.
 */
@Injectable({ providedIn: 'root' })
export class ticketPrinting {
    private readonly _application = inject(ApplicationRef);
    private readonly _injector = inject(EnvironmentInjector);
    private readonly _print = inject(printService);
    private readonly _slips = inject(slipService);
    private readonly _toast = inject(toastService);
    private readonly _lang = inject(languageService);
    private readonly _places = new WeakSet<Place>();

    /** From now on, also for what was sent just before somebody left the venue. */
    Follow(place: Place): void {
        this._slips.Follow(place);
        if (this._places.has(place)) return;
        this._places.add(place);
        place.OnTicket.subscribe(({ ticket, event, isauto }) => {
            if (event === 'OnPrint') this._receipt(ticket, isauto);
            if (event === 'OnDrawer') this._drawer(place);
        });
    }

    /** Each printer says after which payments it prints; what a person asks for, and an invoice, every one prints. */
    private _receipt(ticket: Ticket, isauto: boolean): void {
        const { payment, invoice } = ticket;
        const isWanted = ({ oncash, oncard }: Partial<PrintDevice>) =>
            !isauto || invoice || (oncash && payment === 'PAYCASH') || (oncard && payment === 'PAYCARD');
        const isOld = ticket.place!.printsvc?.IsOldVersion;
        const all = this._receiptPrinters(ticket.place!);
        // Or whoever asked would wait for the paper.
        if (!isauto && !all.length) this._toast.ShowAlert('danger', this._lang.tr('@no_receipt_printer'));
        const printers = all.filter(printer => isOld || isWanted(printer as PrintDevice));
        if (!printers.length) return;
        const page = this._draw(ticket);
        for (const printer of printers) void this._print.SendTicket(SOURCE, ticket, printer, page);
    }

    private _drawer(place: Place): void {
        for (const printer of this._receiptPrinters(place)) void this._print.OpenDrawer(SOURCE, place, printer);
    }

    private _receiptPrinters(place: Place): readonly Printer[] {
        return place.printsvc?.ActivePrinters.filter(({ type }) => type === 'BAR') ?? [];
    }

    /** As the ticket is at this moment: its number stands on it, and the next change does not. */
    private _draw(ticket: Ticket): Element {
        const receipt = createComponent(UiTicketPrint, { environmentInjector: this._injector });
        receipt.setInput('ticket', ticket);
        this._application.attachView(receipt.hostView);
        receipt.changeDetectorRef.detectChanges();
        const page = receipt.instance.PrintableElem.cloneNode(true) as Element;
        receipt.destroy();
        return page;
    }
}
