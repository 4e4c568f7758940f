import { ChangeDetectionStrategy, Component } from '@angular/core';
import { languageSupport } from '../../../modules/common/language-support';

/** One flag for each language; a tap switches every text. */
@Component({
    selector: 'ui-language-chooser',
    template: `
        @for (entry of _lang.GetLanguages(); track entry.lang) {
            <button
                type="button"
                data-id="change-language-icon"
                [attr.aria-label]="tr('@language_' + entry.lang)"
                (click)="_lang.SetLanguage(entry.lang)"
            >
                <span class="circle"><span class="fi fi-{{ entry.flag.toLowerCase() }} fis"></span></span>
            </button>
        }
    `,
    styleUrl: './ui-language.css',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UiLanguage extends languageSupport {}
