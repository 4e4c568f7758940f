import { addIcons } from 'ionicons';
import { addDrawings } from './drawn-icon';
import * as names from './icon-names';

addIcons({ ...names });
addDrawings(names);

/** A screen takes its icons from here, by their names; one that is missing joins the list in `icon-names.ts`. */
export { IonIcon } from '@ionic/angular/ion-icon';
