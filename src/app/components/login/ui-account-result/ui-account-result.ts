import { ChangeDetectionStrategy, Component, Input, OnInit, inject, signal } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { ActivatedRoute } from '@angular/router';
import { languageSupport } from '../../../modules/common/language-support';
import { UiEntryFrame } from '../../common/ui-entry-frame/ui-entry-frame';

/** Tells how the action behind an e-mail's link ended: the server says it in the address. */
@Component({
    selector: 'ui-account-result',
    imports: [UiEntryFrame],
    templateUrl: './ui-account-result.html',
    styleUrls: ['../../common/ui-entry-frame/outcome.css', './ui-account-result.css'],
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiAccountResult extends languageSupport implements OnInit {
    /** Begins the `data-id` of the outcome. */
    @Input({ required: true }) name = '';
    /** What all keys of the page's texts begin with. */
    @Input({ required: true }) texts = '';
    /** The keys of the lines under the heading of a success. */
    @Input() lines: readonly string[] = ['proceed_l1', 'proceed_l2'];

    protected readonly outcome = signal<'success' | 'failure' | null>(null);
    private readonly _route = inject(ActivatedRoute);
    private readonly _title = inject(Title);

    async ngOnInit(): Promise<void> {
        this._title.setTitle('Zentabo');
        const query = this._route.snapshot.queryParamMap;
        this._lang.SetLanguage(query.get('lang') ?? navigator.language?.slice(0, 2).toUpperCase());
        await this._lang.LoadModule('main');
        this.outcome.set(query.get('result') === 'SUCCESS' ? 'success' : 'failure');
    }

    protected text(name: string): string {
        return this.tr(this.texts + name);
    }
}
