import type { TableState } from '../../../modules/floor/table-state';

/** How each state of a table looks: the state of the visual language, and its icon. */
export const TABLE_LOOKS: Readonly<Record<TableState, { readonly state: string; readonly icon: string }>> = {
    free: { state: 'free', icon: 'scan-circle' },
    busy: { state: 'busy', icon: 'people-circle' },
    goto: { state: 'calling', icon: 'hand-right-outline' },
    wait: { state: 'waiting', icon: 'scan-circle' },
};
