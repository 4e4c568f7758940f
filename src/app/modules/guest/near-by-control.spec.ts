/*
 * Checks when the guest's position is watched and how a pending question ends, with a hand-made
 * geocode service in place of the real one. NearBy keeps a question open in answers until a test
 * settles the oldest with answer, and isWatching holds whether the last call had a place or null.
 * The control is made anew before each test, while OnPositionChanged is one subject for them all.
 */
import { Injector } from '@angular/core';
import { Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { geocodeService } from '../common/geocode-service';
import type { Place } from '../model/place';
import { nearByControl } from './near-by-control';

const place = { address: { latitude: 40, longitude: -3 } } as Place;
let answers: ((near: boolean) => void)[];
let isWatching: boolean;
let near: boolean;
let control: nearByControl;
const OnPositionChanged = new Subject<void>();

beforeEach(() => {
    answers = [];
    isWatching = false;
    near = true;
    const geocode = {
        OnPositionChanged,
        NearBy: (center: unknown) => {
            isWatching = center !== null;
            // Switching it off lets all who wait go on.
            if (!center) answers.splice(0).forEach(answer => answer(true));
            return center ? new Promise<boolean>(answer => answers.push(answer)) : Promise.resolve(true);
        },
        WaitForNear: async () => near,
    };
    const providers = [nearByControl, { provide: geocodeService, useValue: geocode }];
    control = Injector.create({ providers }).get(nearByControl);
});

const answer = (value: boolean) => answers.shift()!(value);

it('watches the guest for one check, and for as long as a waiter is on the way', async () => {
    const check = control.Check(place);
    expect(isWatching).toBe(true);
    answer(true);
    expect([await check, isWatching]).toEqual([true, false]);

    const call = control.Enable(place);
    answer(true);
    expect([await call, isWatching]).toEqual([true, true]);
    const order = control.Check(place);
    answer(true);
    await order;
    expect(isWatching).toBe(true);
    control.Disable();
    expect(isWatching).toBe(false);
});

it('nobody orders from afar because the waiter has come meanwhile, or the screen has gone', async () => {
    const call = control.Enable(place);
    answer(true);
    await call;
    const order = control.Check(place);
    // One check is still running, so the watch stays on and the order gets its real answer, false.
    control.Disable();
    answer(false);
    expect(await order).toBe(false);
    const late = control.Check(place);
    // Ending settles the open question with true, yet Check returns false because _ended has moved
    // on since it began.
    control.End();
    expect(await late).toBe(false);
});

it('tells once that the guest has left and does not come back', async () => {
    const left = vi.fn();
    control.OnLeft.subscribe(left);
    const call = control.Enable(place);
    answer(true);
    await call;
    OnPositionChanged.next();
    // Lets the check that the move began run to its end; until then a further move would be
    // ignored.
    await new Promise(resolve => setTimeout(resolve));
    expect(left).not.toHaveBeenCalled();
    near = false;
    OnPositionChanged.next();
    // Comes while the first check still waits, so it starts no second one and OnLeft fires once.
    OnPositionChanged.next();
    await vi.waitFor(() => expect(left).toHaveBeenCalledTimes(1));
    expect([control.IsOn, isWatching]).toEqual([false, false]);
});
