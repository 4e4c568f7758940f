import { Directive, Input, OnInit, TemplateRef, ViewContainerRef, inject } from '@angular/core';
import { UiPrintHost } from './ui-print-host';

/** Repeats a row of a printed table but in steps: those of a busy quarter would hold up the page. */
@Directive({ selector: '[printRow]' })
export class PrintRow<Row> implements OnInit {
    @Input({ required: true }) printRowOf!: readonly Row[];

    private readonly _template = inject<TemplateRef<{ $implicit: Row }>>(TemplateRef);
    private readonly _container = inject(ViewContainerRef);
    private readonly _host = inject(UiPrintHost, { optional: true });

    static ngTemplateContextGuard<Row>(_row: PrintRow<Row>, _context: unknown): _context is { $implicit: Row } {
        return true;
    }

    ngOnInit(): void {
        const draw = (row: Row) =>
            this._container.createEmbeddedView(this._template, { $implicit: row }).detectChanges();
        if (this._host) void this._host.Draw(this.printRowOf, draw);
        else this.printRowOf.forEach(draw);
    }
}
