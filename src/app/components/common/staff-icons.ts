import { addIcons } from 'ionicons';
import * as names from './staff-icon-names';

addIcons({ ...names });

/** As `icons.ts`, with the icons of the venue's own screens. */
export { IonIcon } from './icons';
