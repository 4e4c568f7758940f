import { ChangeDetectionStrategy, Component } from '@angular/core';

@Component({ selector: 'ui-order', template: '', changeDetection: ChangeDetectionStrategy.OnPush })
export class UiOrder {}
