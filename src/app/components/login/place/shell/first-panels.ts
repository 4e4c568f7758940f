/** The panels that every waiter needs first, in this order. Their code comes while the person still logs in. */
export const FIRST_PANELS = {
    'ui-place-view': () => import('../view/place-view-screen').then(file => file.PlaceViewScreen),
    'ui-tab-order': () => import('../view/tab-order/tab-order').then(file => file.TabOrder),
    'ui-ticket-select': () =>
        import('../../../model/cart/ui-ticket-select/ui-ticket-select').then(file => file.UiTicketSelect),
    'ui-ticket-modify': () =>
        import('../../../model/ticket/ui-ticket-modify/ui-ticket-modify').then(file => file.UiTicketModify),
};
