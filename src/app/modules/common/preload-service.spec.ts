/*
 * Runs the preload queue with a fake Image, so that a test decides when each picture arrives or
 * fails by calling its handlers. The shared `view` and `sync` objects play the connection and the
 * initial load, while `told` collects whose callback has run. After each step a test awaits
 * `turn()`, as the queue moves on in promise callbacks.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { syncService } from '../sync-service';
import { viewService } from '../view-service';
import { preloadService } from './preload-service';

/**
 * Setting `src` loads nothing here, so a fetch stays open until a handler is called, which shows
 * that the next picture waits for it.
 */
class Picture {
    static asked: Picture[] = [];
    onload!: () => void;
    onerror!: () => void;
    src = '';
    constructor() {
        Picture.asked.push(this);
    }
}

const view = { IsOnline: true, OnOnline: new Subject<boolean>() };
const sync = { IsStageReady: false, OnStageReady: new Subject<void>(), OnRefreshStage: new Subject<number>() };
let told: string[];
let preload: preloadService;

function loadEnds(): void {
    sync.IsStageReady = true;
    sync.OnStageReady.next();
}

beforeEach(() => {
    sync.IsStageReady = false;
    vi.stubGlobal('Image', Picture);
    Picture.asked = [];
    told = [];
    const injector = Injector.create({
        providers: [
            { provide: viewService, useValue: view },
            { provide: syncService, useValue: sync },
        ],
    });
    preload = runInInjectionContext(injector, () => new preloadService());
});
afterEach(() => vi.unstubAllGlobals());

const ask = (url: string, who = url) => preload.Enqueue(url, () => told.push(who));
const asked = () => Picture.asked.map(({ src }) => src);
/**
 * A timer fires only after the pending promise callbacks have run.
 */
const turn = () => new Promise(resolve => setTimeout(resolve));

it('fetches one picture after the other once the load is done, broken ones included', async () => {
    ask('a');
    ask('b');
    // `a` is still waiting, so the first callback is kept and 'second' is never told.
    ask('a', 'second');
    await turn();
    expect(asked()).toEqual([]);
    loadEnds();
    await turn();
    expect(asked()).toEqual(['a']);
    Picture.asked[0].onerror();
    await turn();
    expect([asked(), told]).toEqual([['a', 'b'], ['a']]);
    Picture.asked[1].onload();
    await turn();
    // `a` left the queue before it was fetched, so it is queued and fetched anew.
    ask('a', 'again');
    await turn();
    expect([asked(), told]).toEqual([
        ['a', 'b', 'a'],
        ['a', 'b'],
    ]);
});

it('rests while the device is offline', async () => {
    loadEnds();
    view.IsOnline = false;
    ask('a');
    ask('b');
    await turn();
    expect(asked()).toEqual([]);
    view.IsOnline = true;
    view.OnOnline.next(true);
    await turn();
    expect(asked()).toEqual(['a']);
});
