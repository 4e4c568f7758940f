/*
 * Puts printing through three awkward cases: a printer renamed before its first page, a browser
 * program that never answers, and a browser killed between two pages. The first goes through a
 * whole server, the others use DrawingBrowser directly. The last needs a real browser and Linux's
 * /proc.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { serve } from '../testing/serve';
import { follow, update } from '../testing/venue';
import { DrawingBrowser } from './drawing-browser';

afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
});

it('the queue of a printer that has never printed can be corrected', async () => {
    vi.stubEnv('CHROMIUM', 'none');
    const errors = vi.spyOn(console, 'error').mockReturnValue();
    const server = await serve({ demoVenue: true, printServer: '127.0.0.1:9' });
    const owner = await follow(server, 'owner@zentabo.example');
    owner.target = { place: owner.all('PLACE').find(({ name }) => name === 'Bar La Esquina')!.objid };
    await owner.sync();
    const { objid } = owner.all('PRINTER').find(({ device }) => device === 'barra')!;
    // The old name has no tray folder yet when its jobs are to be moved. That happens after the
    // answer, so a failure would leave errorcode at 0 and show only in the log.
    await owner.sync(update('PRINTER', objid, { device: 'bar' }));
    expect(owner.last.errorcode).toBe(0);
    await server.close();
    expect(errors).not.toHaveBeenCalledWith('[SERVER] after an answer', expect.anything());
});

it('a browser that never answers is given up, with all that it has left', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'zentabo-browser-'));
    // With exec the sleep takes the shell's place, so ending the started process leaves no child
    // behind.
    writeFileSync(join(folder, 'silent'), '#!/bin/sh\nexec sleep 600\n', { mode: 0o700 });
    vi.stubEnv('CHROMIUM', join(folder, 'silent'));
    vi.stubEnv('TMPDIR', folder);
    vi.useFakeTimers();
    // Attached before the clock moves, or the rejection would come while nobody handles it.
    const drawn = expect(new DrawingBrowser().draw('<p>1 x Gilda', { width: 80, height: 80 })).rejects.toThrow();
    await vi.advanceTimersByTimeAsync(30_000);
    await drawn;
    expect(readdirSync(folder)).toEqual(['silent']);
    rmSync(folder, { recursive: true });
});

it('a page is drawn although the system has ended the browser since the last one', async () => {
    const browser = new DrawingBrowser();
    const draw = async () => (await browser.draw('<p>1 x Gilda', { width: 80, height: 80 })).subarray(0, 4).toString();
    expect(await draw()).toBe('%PDF');
    // The list ends with a space, so its last entry is empty, and name hands that back without
    // reading /proc.
    const children = readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, 'utf8').split(' ');
    const name = (pid: string) => pid && readFileSync(`/proc/${pid}/cmdline`, 'utf8');
    process.kill(Number(children.find(pid => name(pid).includes('zentabo-print-'))), 'SIGKILL');
    await new Promise(resolve => setTimeout(resolve, 200));
    expect(await draw()).toBe('%PDF');
    await browser.close();
});
