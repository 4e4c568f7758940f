import type { EventEmitter } from '@angular/core';
import type { languageSupport } from '../../modules/common/language-support';
import type { PanelRequest, viewService } from '../../modules/view-service';

/** The column needs it to slide away before its content may go. */
const SLIDE_MS = 300;

/** Closes a panel of the venue's second column. */
export function closePanel(screen: languageSupport, view: viewService, onPanel: EventEmitter<PanelRequest>): void {
    if (view.RightPanel) return onPanel.emit({ scnd: null, args: null });
    onPanel.emit({ scnd: null });
    screen.Later(SLIDE_MS, () => onPanel.emit({ args: null }));
}
