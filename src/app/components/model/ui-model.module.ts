/*
 * Bundles the standalone screens for products, offers, extras, tickets, tables, users, waiters,
 * pay accounts and audits, so that a component can import them together. The module class has no
 * code of its own; the one list below serves both as its imports and as its exports. Importing the
 * module therefore makes the tags of all listed screens known to a template.
 */
import { NgModule } from '@angular/core';
import { UiAuditPrint } from './audit/ui-print/ui-audit-print';
import { UiAuditThumbnal } from './audit/ui-thumb/ui-audit-thumb';
import { UiExtraEdit } from './extra/ui-edit/ui-extra-edit';
import { UiExtraThumbnail } from './extra/ui-thumb/ui-extra-thumb';
import { UiOfferEdit } from './offer/ui-edit/ui-offer-edit';
import { UiOfferThumbnail } from './offer/ui-thumb/ui-offer-thumb';
import { UiOfferView } from './offer/ui-view/ui-offer-view';
import { UiPayAccountEdit } from './payacc/ui-edit/ui-payaccount-edit';
import { UiPayAccountThumbnail } from './payacc/ui-thumb/ui-payaccount-thumb';
import { UiProductSelect } from './place/ui-product-select/ui-product-select';
import { UiAmountModal } from './product/ui-amount-modal/ui-amount-modal';
import { UiCartProduct } from './product/ui-cart-product/ui-cart-product';
import { UiProductEdit } from './product/ui-product-edit/ui-product-edit';
import { UiProductThumbnail } from './product/ui-product-thumbnail/ui-product-thumbnail';
import { UiProductView } from './product/ui-product-view/ui-product-view';
import { UiAreaEdit } from './table/ui-area-view/ui-area-view';
import { UiDrawEdit } from './table/ui-area-view/ui-draw-edit';
import { UiTableSelect } from './table/ui-table-select/ui-table-select';
import { UiTableThumbnail } from './table/ui-table-thumbnail/ui-table-thumbnail';
import { UiQrCodeView } from './table/ui-table-view/ui-table-view';
import { UiCartExtra } from './ticket/ui-cart-extra/ui-cart-extra';
import { UiCartOffer } from './ticket/ui-cart-offer/ui-cart-offer';
import { UiTicketCart } from './ticket/ui-ticket-cart/ui-ticket-cart';
import { UiTicketInvoice } from './ticket/ui-ticket-invoice/ui-ticket-invoice';
import { UiTicketModify } from './ticket/ui-ticket-modify/ui-ticket-modify';
import { UiTicketPrint } from './ticket/ui-ticket-print/ui-ticket-print';
import { UiTicketThumbnail } from './ticket/ui-ticket-thumbnail/ui-ticket-thumbnail';
import { UiTicketView } from './ticket/ui-ticket-view/ui-ticket-view';
import { UiUserEdit } from './ui-user-edit/ui-user-edit';
import { UiWaiterEdit } from './waiter/ui-edit/ui-waiter-edit';
import { UiWaiterThumbnail } from './waiter/ui-thumb/ui-waiter-thumb';

/**
 * Angular lets a module export only what it also imports or declares, so both settings share this
 * list and a new screen is added in one place. The names are in alphabetical order. Some classes
 * are named differently from their files: UiAreaEdit comes from ui-area-view and UiQrCodeView from
 * ui-table-view, so look for the class name. UiDelivery and UiPasswordEdit are not listed, because
 * UiUserEdit imports them itself; a template that has only UiModel cannot use their tags directly.
 */
const SCREENS = [
    UiAmountModal,
    UiAreaEdit,
    UiAuditPrint,
    UiAuditThumbnal,
    UiCartExtra,
    UiCartOffer,
    UiCartProduct,
    UiDrawEdit,
    UiExtraEdit,
    UiExtraThumbnail,
    UiOfferEdit,
    UiOfferThumbnail,
    UiOfferView,
    UiPayAccountEdit,
    UiPayAccountThumbnail,
    UiProductEdit,
    UiProductSelect,
    UiProductThumbnail,
    UiProductView,
    UiQrCodeView,
    UiTableSelect,
    UiTableThumbnail,
    UiTicketCart,
    UiTicketInvoice,
    UiTicketModify,
    UiTicketPrint,
    UiTicketThumbnail,
    UiTicketView,
    UiUserEdit,
    UiWaiterEdit,
    UiWaiterThumbnail,
];

/** The screens for one kind of object each, in one import. The venue loads them one by one instead. */
@NgModule({ imports: SCREENS, exports: SCREENS })
export class UiModel {}
