import { AccountInvoice } from './account-invoice';
import { Address } from './address';
import { AskWaiter } from './ask-waiter';
import { Audit } from './audit';
import { AuditInfo } from './audit-info';
import { CashChange } from './cash-change';
import { ProductCategory } from './product-category';
import { ProductDepend } from './product-depend';
import { DrawItem } from './draw-item';
import { Extra } from './extra';
import { ExtraPeriod } from './extra-period';
import { ExtraProduct } from './extra-product';
import { ExtraProductOption } from './extra-product-option';
import { ExtraQrCode } from './extra-qr-code';
import { Business } from './business';
import { Offer } from './offer';
import { OfferPeriod } from './offer-period';
import { OfferProduct } from './offer-product';
import { OfferProductOption } from './offer-product-option';
import { PayAccount } from './pay-account';
import { Payment } from './payment';
import { PaypalInfo } from './paypal-info';
import { Place } from './place';
import { PlaceArea } from './place-area';
import { PlaceLink } from './place-link';
import { PlaceOption } from './place-option';
import { ProductSelect } from './product-select';
import { SelectOption } from './select-option';
import { PrintDevice } from './print-device';
import { PrintProduct } from './print-product';
import { PrintProductOption } from './print-product-option';
import { Product } from './product';
import { ProductOption } from './product-option';
import { QrCode } from './qr-code';
import { PlacePrint } from './place-print';
import { Session } from './session';
import { Waiter } from './waiter';
import { Ticket } from './ticket';
import { TicketBAI } from './ticket-bai';
import { TicketChange } from './ticket-change';
import { TicketExtra } from './ticket-extra';
import { TicketInvoice } from './ticket-invoice';
import { TicketOffer } from './ticket-offer';
import { TicketOption } from './ticket-option';
import { TicketProduct } from './ticket-product';
import { TicketSII } from './ticket-sii';
import { User } from './user';
import { UserAddress } from './user-address';
import type { TableName } from '@wire/tables';
import type { ModelClass } from './base/data-object';

/** The table-name factory: the class whose objects stand for the rows of each table. */
export const MODEL_CLASSES: Readonly<Record<TableName, ModelClass>> = {
    ACCOUNTINVOICE: AccountInvoice,
    ADDRESS: Address,
    ASKWAITER: AskWaiter,
    AUDIT: Audit,
    AUDITINFO: AuditInfo,
    CASHCHANGE: CashChange,
    CATEGORY: ProductCategory,
    CATEGORYDEP: ProductDepend,
    DRAWITEM: DrawItem,
    EXTRA: Extra,
    EXTRAPERIOD: ExtraPeriod,
    EXTRAPRODUCT: ExtraProduct,
    EXTRAPRODUCTOPT: ExtraProductOption,
    EXTRATABLE: ExtraQrCode,
    INVOICEBUSINESS: Business,
    OFFER: Offer,
    OFFERPERIOD: OfferPeriod,
    OFFERPRODUCT: OfferProduct,
    OFFERPRODUCTOPT: OfferProductOption,
    PAYACCOUNT: PayAccount,
    PAYMENT: Payment,
    PAYPAL: PaypalInfo,
    PLACE: Place,
    PLACEAREA: PlaceArea,
    PLACELINK: PlaceLink,
    PLACEOPT: PlaceOption,
    PRESELECT: ProductSelect,
    PRESELECTOPT: SelectOption,
    PRINTER: PrintDevice,
    PRINTERPRODUCT: PrintProduct,
    PRINTERPRODUCTOPT: PrintProductOption,
    PRODUCT: Product,
    PRODUCTOPT: ProductOption,
    QRCODE: QrCode,
    RASPPI: PlacePrint,
    SESSION: Session,
    STAFF: Waiter,
    TICKET: Ticket,
    TICKETBAI: TicketBAI,
    TICKETCHANGE: TicketChange,
    TICKETEXTRA: TicketExtra,
    TICKETINVOICE: TicketInvoice,
    TICKETOFFER: TicketOffer,
    TICKETOPTION: TicketOption,
    TICKETPRODUCT: TicketProduct,
    TICKETSII: TicketSII,
    USER: User,
    USERADDRESS: UserAddress,
};
