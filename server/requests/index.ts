import { account, anyone, session, visitor, type Request } from '../answer';
import { online } from './base/online';
import { upload } from './common/upload';
import { version } from './common/version';
import { getTicket, newTicket, previousTicket } from './device/tickets';
import { getUuid, setUuid } from './device/uuid';
import * as files from './files';
import { access } from './guest/access';
import * as accounts from './login/account';
import { login, logout, password, stored } from './login/session';
import * as connection from './model/conn/connection';
import { objidrequest } from './model/objidrequest';
import { synchronize } from './model/synchronize';
import * as maintenance from './update/maintenance';

/** Every request by its path below the server's root, with who may ask it. `:name` stands for a file's name. */
export const requests: Readonly<Record<string, Request>> = {
    'base/online.php': anyone(online),
    'common/version.php': anyone(version),
    'common/upload.php': anyone(upload),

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
    'model/synchronize.php': session(synchronize),
    'model/objidrequest.php': session(objidrequest),

    'device/getuuid.php': anyone(getUuid),
    'device/setuuid.php': anyone(setUuid),
    'device/getticket.php': visitor(getTicket),
    'device/newticket.php': visitor(newTicket),
    'device/prvticket.php': visitor(previousTicket),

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

    'upload/:name': anyone(files.upload),
    'qrcode/:name': anyone(files.qrcode),
};
