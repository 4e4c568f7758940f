/*
 * Sends good, wrong and malformed logins to a running server and compares the error codes.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { serve } from './testing/serve';

let server: Awaited<ReturnType<typeof serve>>;
beforeAll(async () => void (server = await serve()));
afterAll(() => server.close());

it('logs in with the right password only', async () => {
    const device = server.device();
    expect((await device.login('owner@zentabo.example', 'wrong')).errorcode).toBe(2);
    expect((await device.login('OWNER@zentabo.example')).errorcode).toBe(0);
    expect(device.session).toMatch(/^[0-9a-f]{32}$/);
});

// `"{"` is valid JSON whose text is broken JSON; `[]` and `null` parse well, yet they get the same
// code.
it.each(['{', '[]', '"{"', '{"username":["a"],"password":{}}', 'null'])(
    'answers the broken body %s with a code',
    async body => {
        expect((await server.device().ask('login/login.php', {}, body)).errorcode).toBe(5);
    },
);
