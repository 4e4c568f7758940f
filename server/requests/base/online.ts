import type { Handler } from '../../http/answer';

/** The probe of a device that wants to know whether the server can be reached. */
export const online: Handler = () => ({});
