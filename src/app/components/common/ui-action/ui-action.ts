import {
    ChangeDetectionStrategy,
    Component,
    EventEmitter,
    Input,
    OnInit,
    Output,
    booleanAttribute,
    inject,
} from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';
import { IonMenuButton } from '../../../modules/common/toolkit';
import { viewService } from '../../../modules/view-service';
import { IonIcon } from '../icons';

/** A row with a title and an action at its end: the head of a section, or a line of a list. */
@Component({
    selector: 'ui-action',
    imports: [IonIcon, IonMenuButton],
    templateUrl: './ui-action.html',
    styleUrl: './ui-action.css',
    host: { '[attr.title]': 'null' },
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAction extends languageSupport implements OnInit {
    /** Read once, when the row starts. */
    @Input({ alias: 'display' }) kind: 'header' | 'inline' = 'header';
    @Input({ transform: booleanAttribute }) menu = false;
    @Input() title = '';
    @Input() icon = 'chevron-forward';
    @Input() color = 'default';
    @Input() lines: 'full' | 'inset' | 'none' = 'full';

    @Output() readonly onClick = new EventEmitter<void>();

    protected readonly view = inject(viewService);
    protected display = this.kind;

    constructor() {
        super();
        this.Follow(this.view.OnTheme);
    }

    get tint(): string {
        return this.color === 'default' ? '' : `ion-color-${this.color}`;
    }

    ngOnInit(): void {
        this.display = this.kind;
    }
}
