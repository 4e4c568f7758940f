/*
 * Joins each path to the handler that answers it, wrapped in the kind of caller it is meant for.
 * The wrapper has to fit the call that the handler expects: those typed for a place stand under
 * visitor, staff or owner, and the one that changes a password stands under account. Under anyone,
 * a handler that needs proof checks it itself, as the guest's access does with the code of the
 * table and the log writer with its token. Under visitor, the ticket handlers tell staff from
 * others by role. Two handlers are named upload: the one under common refuses every call, the
 * other serves stored files.
 */
import { account, anyone, owner, session, staff, visitor, type Request } from '../http/answer';
import { application } from './android';
import { avatar } from './avatar/avatar';
import { online } from './base/online';
import * as catalog from './catalog/catalog';
import { download } from './common/download';
import { upload } from './common/upload';
import { version } from './common/version';
import { leftChanges } from './device/changes';
import { getTicket, newTicket, previousTicket } from './device/tickets';
import { getUuid, setUuid } from './device/uuid';
import * as files from './files';
import { access } from './guest/access';
import * as accounts from './login/account';
import { login, logout, password, stored } from './login/session';
import { writer } from './logger/writer';
import * as connection from './model/conn/connection';
import { objidrequest } from './model/objidrequest';
import { synchronize } from './model/synchronize';
import * as paypal from './paypal/checkout';
import { lateKnown, lateList } from './place/late';
import { qrcodes } from './place/qrcodes';
import { decideRefused, refusedList } from './place/refused';
import * as reports from './place/reports';
import { localProgram } from './printer/local';
import * as printer from './printer/service';
import { auditBai, auditSii } from './taxes/audit';
import { readcert } from './taxes/readcert';
import * as maintenance from './update/maintenance';

/**
 * Sizes beside a handler are in bytes and have to leave room for what it reads. A catalogue packet
 * may hold 4 MB of base64 with its other fields around it, so its entry has 5 MB; such a packet
 * decodes to 3 MB, and sixty of them make 180 MB, which stays below the 256 MB that the import
 * keeps in memory. Raising one of these numbers means looking at the others. The download handler
 * calls the handlers for uploads, QR codes and the phone package directly, not through this table,
 * so another wrapper on their entries here does not change what a download gives.
 */
const MB = 1024 * 1024;

/** Every request by its path below the server's root, with who may ask it. `:name` stands for a file's name. */
export const requests: Readonly<Record<string, Request>> = {
    'base/online.php': anyone(online),
    'common/version.php': anyone(version),
    'common/upload.php': anyone(upload),
    'common/download.php': anyone(download),

    'update/has_update.php': account(maintenance.hasUpdate),
    'update/run_update.php': account(maintenance.runCheck),
    'update/run_sanitize.php': account(maintenance.runCheck),
    'update/force_previous.php': account(maintenance.forcePrevious),
    'update/get_update.php': account(maintenance.getUpdate),

    'model/conn/create.php': session(connection.create),
    'model/conn/update.php': anyone(connection.update),
    'model/conn/delete.php': session(connection.remove),
    'model/conn/cancel.php': anyone(connection.cancel),
    'model/conn/unload.php': anyone(connection.unload),
    'model/synchronize.php': session(synchronize, 32 * MB),
    'model/objidrequest.php': session(objidrequest),

    'device/getuuid.php': anyone(getUuid),
    'device/setuuid.php': anyone(setUuid),
    'device/getticket.php': visitor(getTicket),
    'device/newticket.php': visitor(newTicket),
    'device/prvticket.php': visitor(previousTicket),
    'device/changes.php': staff(leftChanges, 32 * MB),

    'login/login.php': anyone(login),
    'login/stored.php': anyone(stored),
    'login/register.php': anyone(accounts.register),
    'login/recover.php': anyone(accounts.recover),
    'login/resend.php': anyone(accounts.resend),
    'login/password.php': account(password),
    'login/logout.php': anyone(logout),
    'login/available.php': anyone(accounts.available),
    'login/confirm': anyone(accounts.confirm),
    'guest/access.php': anyone(access),

    'catalog/catalog.php': session(catalog.catalog),
    'catalog/import.php': owner(catalog.importCatalog, 5 * MB),

    'printer/service/doprint.php': staff(printer.doPrint, 4 * MB),
    'printing/raspberry/ticket-print.php': staff(printer.oldPrint, 4 * MB),
    'printer/service/export.php': anyone(printer.exportPdf, MB),
    'printer/service/available.php': account(printer.available),
    'printer/client/check.php': session(printer.check),

    'place/qrcodes.php': owner(qrcodes),
    'place/ticketlst.php': staff(reports.ticketList),
    'place/ticketnfo.php': session(reports.ticketDetails, MB),
    'place/productlst.php': owner(reports.productList),
    'place/productnfo.php': session(reports.productDetails, MB),
    'place/ticketlog.php': owner(reports.activityLog),
    'place/latelst.php': owner(lateList),
    'place/late.php': owner(lateKnown),
    'place/refusedlst.php': owner(refusedList),
    'place/refused.php': owner(decideRefused),

    'taxes/audit-sii.php': session(auditSii),
    'taxes/audit-bai.php': session(auditBai),
    'taxes/readcert.php': account(readcert, MB),

    'paypal/checkout.php': session(paypal.checkout),
    'paypal/payment.php': anyone(paypal.payment),
    'paypal/checkuser.php': account(paypal.checkuser),
    'paypal/sandbox': anyone(paypal.sandbox),
    'paypal/return': anyone(paypal.paymentReturn),

    'logger/writer.php': anyone(writer, 4 * MB),
    'avatar/avatar.php': anyone(avatar),

    'android/:name': anyone(application),
    'catalog/image/:name': anyone(catalog.image),
    'printer/local/:name': anyone(localProgram),
    'upload/:name': anyone(files.upload),
    'qrcode/:name': anyone(files.qrcode),
};
