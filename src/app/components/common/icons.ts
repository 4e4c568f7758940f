import { addIcons } from 'ionicons';
import * as names from './icon-names';

addIcons({ ...names });

/** A screen takes its icons from here, by their names; one that is missing joins the list in `icon-names.ts`. */
export { IonIcon } from '@ionic/angular/ion-icon';
