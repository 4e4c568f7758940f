import { NgTemplateOutlet } from '@angular/common';
import {
    ChangeDetectionStrategy,
    ChangeDetectorRef,
    Component,
    ElementRef,
    Input,
    OnInit,
    inject,
    viewChild,
} from '@angular/core';
import type { Observable } from 'rxjs';
import type { CashChange } from '../../../../modules/model/cash-change';
import type { Place } from '../../../../modules/model/place';
import { printService } from '../../../../modules/print-service';
import { timeText } from '../../../common/date-texts';
import { briefMoney, movedMoney } from '../../../common/money-texts';
import { PrintedHouse } from '../../place/printed-house';
import { ClosingView } from '../closing-view';

/** The cash count report of a closing, which prints itself when `print` says so. */
@Component({
    selector: 'print-audit',
    imports: [NgTemplateOutlet, PrintedHouse],
    templateUrl: './ui-audit-print.html',
    // One look for both: the same sheet goes with the markup to the printers.
    styleUrls: ['../../../../../../public/assets/styles/ticket-print.css', './ui-audit-print.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAuditPrint extends ClosingView implements OnInit {
    @Input({ required: true }) place!: Place;
    @Input() print: Observable<void> | null = null;

    private readonly _print = inject(printService);
    private readonly _sheet = inject(ChangeDetectorRef);
    private readonly _page = viewChild.required<ElementRef<HTMLElement>>('page');

    ngOnInit(): void {
        if (this.print) this.Follow(this.print, () => void this.PrintAudit());
    }

    protected CashDoneBy({ session }: CashChange): string | null {
        return session?.user?.fullname ?? null;
    }

    protected CashAmount({ amount }: CashChange): string {
        return movedMoney(amount) + this.tr('@currency');
    }

    protected readonly time = timeText;

    protected money(amount: number | null | undefined): string {
        return briefMoney(amount ?? 0) + this.tr('@currency');
    }

    /** What was not taken stands on the report as a loss. */
    protected lost(amount: number | null | undefined): string {
        return this.money(-(amount ?? 0) || 0);
    }

    async PrintAudit(): Promise<void> {
        // Without a network the answer comes after the panel was left, and what is hidden isn't redrawn.
        this._sheet.detectChanges();
        const page = this._page().nativeElement.cloneNode(true) as HTMLElement;
        await this._print.PrintAudit(this.place, this.place.printsvc?.MainPrinter ?? null, page);
    }
}
