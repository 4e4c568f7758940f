import { ErrorCode } from '@wire/errors';
import { randomUUID } from 'node:crypto';
import { Limit } from '../../accounts/limits';
import { Refusal, type Handler } from '../../http/answer';
import { text } from '../../http/input';

const newDevices = new Limit(100, 3600);

/** Browsers of one kind calculate the same identifier; shared, it would give two tills one series of invoices. */
const isShared = (device: string): boolean => device.startsWith('BROWSER');

export const getUuid: Handler = ({ query, numbers }) => {
    const device = text(query.device, 200);
    if (isShared(device)) return { uuid: randomUUID() };
    const uuid = numbers.device(device);
    if (!uuid) throw new Refusal(ErrorCode.NotFound);
    return { uuid };
};

/** Keeps what a phone calls itself. The first identifier stays, so nobody can rename another's phone. */
export const setUuid: Handler = ({ query, from, numbers }) => {
    const [device, uuid] = [text(query.calc, 200), text(query.uuid, 200)];
    if (isShared(device) || numbers.device(device)) return {};
    newDevices.take(from);
    numbers.keepDevice(device, uuid);
    return {};
};
