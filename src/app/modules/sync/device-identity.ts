import { ErrorCode } from '@wire/errors';
import type { Answer, RequestServer } from './requests';

export interface DeviceStore {
    GetDevice(): Promise<string | null>;
    SetDevice(device: string): void;
}

/** The phone's own identifier; none in a browser. */
export async function nativeDevice(isNative: boolean): Promise<string | null> {
    if (!isNative) return null;
    const { Device } = await import('@capacitor/device');
    return (await Device.getId()).identifier;
}

/**
 * Works out the identifier under which the server knows this installation. Invoice series are made of it, so two devices
 * must never share one: a browser, which has nothing of its own to be told by, gets a random one.
 */
export async function settleDevice(
    store: DeviceStore,
    request: RequestServer,
    native: string | null,
    random: string,
): Promise<string> {
    const stored = await store.GetDevice();
    let device = stored;
    if (!device && native) {
        const answer = await request<Answer>('device/getuuid.php', { device: native }).catch(() => null);
        // Nobody knows whether the server holds another one: the next start asks again.
        if (!answer) return native;
        if (answer.errorcode === ErrorCode.Success) device = String(answer['uuid']);
        else if (answer.errorcode !== ErrorCode.NotFound)
            console.error(`[DEVICE ID] GET returned errorcode [${answer.errorcode}]`);
    }
    device ??= native ?? random;
    void request<Answer>('device/setuuid.php', { calc: native ?? device, uuid: device }).then(
        ({ errorcode }) => {
            if (errorcode) console.error(`[DEVICE ID] SET (uuid) returned errorcode [${errorcode}]`);
        },
        () => undefined,
    );
    if (!stored) {
        store.SetDevice(device);
        console.log('[DEVICE ID] Device ID stored!');
    }
    return device;
}
