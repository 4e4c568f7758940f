/*
 * Bundles the shared standalone controls with Angular's two forms modules, so that a template gets
 * them all through one import. The module holds no state and provides no services of its own.
 */
import { NgModule } from '@angular/core';
import { FormsModule, ReactiveFormsModule } from '@angular/forms';
import { UiAction } from './ui-action/ui-action';
import { UiAddress } from './ui-address/ui-address';
import { UiAway } from './ui-away/ui-away';
import { UiChart } from './ui-chart/ui-chart';
import { UiImage } from './ui-image/ui-image';
import { UiInput } from './ui-input/ui-input';
import { KbInput } from './ui-keyboard/kb-input';
import { KbTextArea } from './ui-keyboard/kb-text-area';
import { UiKioskBoard } from './ui-kiosk/ui-kiosk-board';
import { UiKioskInput } from './ui-kiosk/ui-kiosk-input';
import { UiLanguage } from './ui-language/ui-language';
import { UiPaypalTicket } from './ui-paypal/ui-paypal';
import { UiPicker } from './ui-picker/ui-picker';
import { UiSearch } from './ui-search/ui-search';
import { UiTextarea } from './ui-textarea/ui-textarea';
import { TouchEvents } from './ui-touch/touch-events';
import { UiVisibleComponent } from './ui-visible/ui-visible-component';

/**
 * One list serves as imports and exports, so the two can't drift apart: a control added here
 * reaches each template that imports UiControls. The forms modules are only exported, which gives
 * them to those templates but not to the controls, as a standalone component has to import what
 * its own template uses.
 */
const CONTROLS = [
    KbInput,
    KbTextArea,
    TouchEvents,
    UiAction,
    UiAddress,
    UiAway,
    UiChart,
    UiImage,
    UiInput,
    UiKioskBoard,
    UiKioskInput,
    UiLanguage,
    UiPaypalTicket,
    UiPicker,
    UiSearch,
    UiTextarea,
    UiVisibleComponent,
];

/** The shared controls in one import. Their dialogs, the charts and the map load when first used. */
@NgModule({ imports: CONTROLS, exports: [...CONTROLS, FormsModule, ReactiveFormsModule] })
export class UiControls {}
