/*
 * Tests the view service with fakes for session, language and connection, but with the real
 * platform service. The first tests follow access, theme, texts and tabs; the group after them
 * drives the vote, in which subscribers of `OnCloseRequest` play the editors and answer through
 * `OnCloseResponse`.
 */
import { Injector, runInInjectionContext } from '@angular/core';
import { Subject } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { httpService } from './common/http-service';
import { languageService } from './common/language-service';
import { platformService } from './common/platform-service';
import { syncService } from './sync-service';
import { viewService } from './view-service';

/**
 * Shared by all tests, so `Access` outlives the test that set it. A new view still reads null,
 * because its own view starts out as null.
 */
const sync = { Access: null as string | null, OnExpired: new Subject<void>() };
let loaded: () => void;
let view: viewService;

beforeEach(() => {
    // The constructor asks for the texts, which sets `loaded`; until a test calls it, no refresh
    // from the texts can disturb the counted changes.
    const language = { LoadModule: () => new Promise<void>(resolve => (loaded = resolve)) };
    const injector = Injector.create({
        providers: [
            { provide: languageService, useValue: language },
            { provide: httpService, useValue: { IsOnline: true, OnOnline: new Subject() } },
            { provide: platformService, useClass: platformService, deps: [] },
            { provide: syncService, useValue: sync },
        ],
    });
    view = runInInjectionContext(injector, () => new viewService());
});

it('follows the access mode and forgets the view when the session expires', () => {
    const changed = vi.fn();
    view.OnViewChanged.subscribe(changed);
    view.Access = 'DEVRY';
    expect([view.View, view.Access]).toEqual(['LOGIN', 'DEVRY']);
    view.Theme = 'light';
    view.Access = 'GUEST';
    // Ignored, since a guest cannot change the theme: 'light' stays.
    view.Theme = 'dark';
    expect([view.View, view.Theme]).toEqual(['PLACE', 'light']);
    view.View = 'PLACE';
    // LOGIN and PLACE make two changes; setting PLACE again announces nothing.
    expect(changed).toHaveBeenCalledTimes(2);
    sync.OnExpired.next();
    // The access mode reads null without a view, though the session service still holds 'GUEST'.
    expect([view.View, view.Access, sync.Access]).toEqual([null, null, 'GUEST']);
});

it('announces the texts of the screens, and every tab that is asked for', async () => {
    const changed = vi.fn();
    const tabs: string[] = [];
    view.OnTabChanged.subscribe(tab => tabs.push(tab));
    view.Tab = 'placetickets';
    view.Tab = 'placetickets';
    expect(tabs).toEqual(['placetickets', 'placetickets']);
    view.OnViewChanged.subscribe(changed);
    loaded();
    await vi.waitFor(() => expect(changed).toHaveBeenCalled());
});

describe('a vote among the open editors', () => {
    // A settled vote wins the race before the timeout can fire, so 'open' means that it is still
    // pending.
    const settled = async (vote: Promise<boolean>) =>
        Promise.race([vote, new Promise<string>(resolve => setTimeout(() => resolve('open')))]);

    it('grants when there is none', async () => {
        expect(await view.GrantViewChange()).toBe(true);
    });

    // One of two editors agrees and leaves, which is one answer of two, so the vote stays open.
    // The undefined answer counts as a refusal and ends it.
    it('waits for every answer, and one refusal is enough', async () => {
        const clean = view.OnCloseRequest.subscribe(() => {
            view.OnCloseResponse(true);
            clean.unsubscribe();
        });
        view.OnCloseRequest.subscribe();
        const vote = view.GrantViewChange();
        expect(await settled(vote)).toBe('open');
        view.OnCloseResponse(undefined);
        expect(await vote).toBe(false);
    });

    it('is one vote for everybody who asks while it is open', async () => {
        const asked = vi.fn();
        view.OnCloseRequest.subscribe(() => view.OnCloseResponse(true));
        view.OnCloseRequest.subscribe(asked);
        // The second call gets the promise of the open vote and asks nobody again.
        const votes = [view.GrantViewChange(), view.GrantViewChange()];
        expect(await settled(Promise.any(votes))).toBe('open');
        expect(asked).toHaveBeenCalledOnce();
        view.OnCloseResponse(false);
        expect(await Promise.all(votes)).toEqual([false, false]);
    });

    it('ends when the editors have gone without an answer', async () => {
        const editor = view.OnCloseRequest.subscribe();
        const vote = view.GrantViewChange();
        editor.unsubscribe();
        // With nobody left and no answers given, no refusal exists, so the change is granted.
        expect(await vote).toBe(true);
        expect(await view.GrantViewChange()).toBe(true);
    });
});
