import { addIcons } from 'ionicons';
import { addDrawings } from './drawn-icon';
import * as names from './staff-icon-names';

addIcons({ ...names });
addDrawings(names);

/** As `icons.ts`, with the icons of the venue's own screens. */
export { IonIcon } from './icons';
export { UiDrawnIcon } from './drawn-icon';
