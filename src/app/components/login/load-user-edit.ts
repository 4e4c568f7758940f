/** The editor of the own account, which the venue chooser and the venue show beside themselves. */
export const loadUserEdit = () => import('../model/ui-user-edit/ui-user-edit').then(file => file.UiUserEdit);
