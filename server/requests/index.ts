import { anyone, type Request } from '../answer';
import { online } from './base/online';
import { version } from './common/version';
import { login } from './login/login';

/** Every request by its path below the server's root, with who may ask it. */
export const requests: Readonly<Record<string, Request>> = {
    'base/online.php': anyone(online),
    'common/version.php': anyone(version),
    'login/login.php': anyone(login),
};
