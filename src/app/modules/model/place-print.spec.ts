/*
 * Checks that a print service without an objid is not asked about, and that the 30-second pause
 * does not delay the first question once it has one.
 */
import { expect, it, vi } from 'vitest';
import { PlacePrint } from './place-print';
import { TestSurroundings } from './testing/test-surroundings';

it('asks at once whether a print service can be reached that was new when somebody looked at it', async () => {
    const data = new TestSurroundings();
    const service = Object.assign(new PlacePrint(null, data), { status: 'ONLINE' });
    const ask = vi.spyOn(data, 'DoRequest').mockResolvedValue({ errorcode: 0, online: true } as { errorcode: number });
    // Reading CheckOnline starts the check, which then waits for OnRefreshCompleted, so the read
    // must come before next().
    const look = async () => {
        const isUnknown = service.CheckOnline;
        data.OnRefreshCompleted.next();
        await Promise.resolve();
        await Promise.resolve();
        return isUnknown;
    };
    expect(await look()).toBe(true);
    expect(ask).not.toHaveBeenCalled();
    service.objid = '7';
    await look();
    await vi.waitFor(() => expect(service.IsActive).toBe(true));
    await look();
    expect(ask).toHaveBeenCalledTimes(1);
});
