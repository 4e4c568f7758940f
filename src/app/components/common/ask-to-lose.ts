import type { alertService } from '../../modules/common/alert-service';
import type { languageSupport } from '../../modules/common/language-support';

/** Asks before something is lost that was changed and not saved. True when the person gives it up. */
export function askToLose(alert: Pick<alertService, 'Ask'>, screen: Pick<languageSupport, 'tr'>): Promise<boolean> {
    return alert.Ask(screen.tr('@changes_lost_confirm_tittle'), screen.tr('@changes_lost_confirm_message'));
}
