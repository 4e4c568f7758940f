import { DialogLoaders } from '../../modules/common/overlay-service';

/** The dialogs that services open; each loads when it is first opened. */
export const dialogs: DialogLoaders = {
    'modal-alert': () => import('./modal-alert/modal-alert').then(file => file.modalAlert),
    'modal-away': () => import('./modal-away/modal-away').then(file => file.modalAway),
    'modal-update': () => import('./modal-update/modal-update').then(file => file.modalUpdate),
};
