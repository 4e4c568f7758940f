import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { ROOM } from './room';

/** The house behind every entry: the floor plan at night, the logo, and a card with what the entry asks for. */
@Component({
    selector: 'ui-entry-frame',
    templateUrl: './ui-entry-frame.html',
    styleUrl: './ui-entry-frame.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiEntryFrame {
    /** A form with a title of its own needs no logo above it. */
    @Input() logo = true;

    protected readonly room = ROOM;
}
