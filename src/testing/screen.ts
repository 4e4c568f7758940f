// Opens one screen in a test: the real component with real objects and texts, and nothing of the world around it.
//
//     const bar = openBar();                                    // or `rows`, as the server sends them
//     const { element, tap, settle, data } = await openScreen(UiTicketView, {
//         data: bar.data,
//         inputs: { place: bar.place, ticket: bar.order(bar.sell(2.5)) },
//     });
//     await tap('ticket-ready-button');                         // by its `data-id`
//     expect(data.committed).toHaveLength(1);
//
// Panels inside the screen stay empty. Services answer nothing, and remember what they were asked as mocks do:
// `TestBed.inject(toastService).ShowAlert`. Give `providers` where a test needs an answer. After a change from elsewhere,
// as by `data.Apply`, call `settle()`. It fails when the screen asks for a text that doesn't exist.
import type { ComponentRef, Provider, Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { NEVER, Subject } from 'rxjs';
import { type Mocked, onTestFinished, vi } from 'vitest';
import { PANELS } from '../app/components/login/place/shell/panels';
import { alertService } from '../app/modules/common/alert-service';
import { httpService } from '../app/modules/common/http-service';
import { languageService } from '../app/modules/common/language-service';
import { platformService } from '../app/modules/common/platform-service';
import { toastService } from '../app/modules/common/toast-service';
import { dataService } from '../app/modules/data-service';
import type { Place } from '../app/modules/model/place';
import { TestSurroundings } from '../app/modules/model/testing/test-surroundings';
import type { User } from '../app/modules/model/user';
import { printService } from '../app/modules/print-service';
import { storeService } from '../app/modules/store-service';
import { syncService } from '../app/modules/sync-service';
import type { LoadProgress } from '../app/modules/sync/update-queue';
import { viewService } from '../app/modules/view-service';

type Rows = Parameters<TestSurroundings['Apply']>;

export interface ScreenOptions<T> {
    readonly data?: TestSurroundings;
    readonly rows?: Rows;
    /** What its parent hands the screen; a function where that stands in the rows. */
    readonly inputs?: Partial<T> | ((data: TestSurroundings) => Partial<T>);
    readonly layout?: 'mobile' | 'desktop';
    readonly providers?: readonly Provider[];
}

export async function openScreen<T>(screen: Type<T>, options: ScreenOptions<T> = {}) {
    const { rows = [], layout = 'desktop', providers = [] } = options;
    const objects = options.data ?? new TestSurroundings();
    objects.Apply(...rows);
    objects.Tick();
    const inputs = typeof options.inputs === 'function' ? options.inputs(objects) : (options.inputs ?? {});
    const data = selected(objects, rows, inputs);
    TestBed.configureTestingModule({ imports: [screen], providers: [...neighbours(data, layout), ...providers] });
    emptyPanels();
    // Parts that are still loading when their test ends would find nothing left to load into.
    onTestFinished(() => vi.dynamicImportSettled());
    await TestBed.compileComponents();
    Object.assign(TestBed.inject(viewService), data.place ? { View: 'PLACE', Mode: 'VIEW' } : { View: 'USER' });
    const unknown = await unknownTexts();

    const fixture = TestBed.createComponent(screen);
    const element = fixture.nativeElement as HTMLElement;
    const settle = async () => {
        data.Tick();
        fixture.changeDetectorRef.markForCheck();
        // Where the time stands still, nobody else draws.
        if (vi.isFakeTimers()) await vi.advanceTimersByTimeAsync(20);
        else await answered(fixture);
        fixture.detectChanges();
        if (unknown.size) throw new Error(`There is no text for ${[...unknown].join(', ')}`);
    };
    const part = <E extends HTMLElement = HTMLElement>(id: string) => element.querySelector<E>(`[data-id="${id}"]`);
    setInputs(fixture.componentRef, inputs);
    await settle();
    return {
        data,
        fixture,
        screen: fixture.componentInstance,
        element,
        part,
        settle,
        set: async (changed: Partial<T>) => {
            setInputs(fixture.componentRef, changed);
            await settle();
        },
        tap: async (id: string) => {
            const found = part(id);
            if (!found) throw new Error(`Nothing shows with the data-id "${id}"`);
            found.click();
            await settle();
        },
        /** So much of the venue's past has come, of 1. */
        load: async (pst: number) => {
            const { LoadPercent, OnRefreshPercent } = TestBed.inject(syncService);
            (OnRefreshPercent as Subject<LoadProgress>).next(Object.assign(LoadPercent, { pst }));
            await settle();
        },
    };
}

/** Resolves when the screen shows also what its services answer at once. */
async function answered(fixture: ComponentFixture<unknown>): Promise<void> {
    await fixture.whenStable();
    await new Promise(resolve => setTimeout(resolve));
    await fixture.whenStable();
}

function setInputs<T>(screen: ComponentRef<T>, inputs: Partial<T>): void {
    for (const [name, value] of Object.entries(inputs)) screen.setInput(name, value);
}

/** The venue and the person at work are those that the screen is handed, or the first person of the rows. */
function selected(objects: TestSurroundings, rows: Rows, inputs: { place?: Place; user?: User }) {
    const person = rows.find(({ table }) => table === 'USER');
    const user = inputs.user ?? (person ? objects.Get<User>('USER', person.objid) : null);
    // Only the tick on which objects tell what changed comes by itself, and what a test gives the clock.
    const still = { OnOneSecondTick: NEVER, OnTenSecondTick: NEVER, OnOneMinuteTick: NEVER };
    Object.assign(objects.Clock, { ...still, ...objects.Clock });
    const known = Object.assign(objects, { user, place: inputs.place ?? objects.place });
    return quiet<Omit<dataService, keyof typeof known>, typeof known>(known);
}

/** The screens of panels have their own tests. */
export function emptyPanels(): void {
    const panels = { ...PANELS };
    for (const name of Object.keys(PANELS)) Object.assign(PANELS, { [name]: () => new Promise(() => undefined) });
    onTestFinished(() => void Object.assign(PANELS, panels));
}

function neighbours(data: { Clock: object }, layout: 'mobile' | 'desktop'): Provider[] {
    const [_isMobile, _isDesktop] = [layout === 'mobile', layout === 'desktop'];
    const layouts = { _isMobile, _isDesktop, LegacyMobile: _isMobile, LegacyDesktop: _isDesktop };
    const platform = { ...layouts, is: () => false, ready: async () => undefined };
    const progress = { LoadPercent: { act: 1, pst: 1 }, OnRefreshPercent: new Subject<LoadProgress>() };
    const { Clock } = data;
    const loaded = { ...progress, Clock, Access: 'LOGIN', IsStageReady: true, LoadStage: 9 };
    const known: [Type<unknown>, object][] = [
        [dataService, data],
        [syncService, quiet(loaded)],
        [platformService, quiet({ ...platform, _theme: 'dark', resize: NEVER })],
        [httpService, quiet({ IsOnline: true, OnOnline: new Subject<boolean>() })],
        [alertService, quiet({ Ask: vi.fn(async () => true) })],
        [toastService, quiet({})],
        [printService, quiet({})],
        [storeService, quiet({})],
    ];
    return known.map(([provide, useValue]) => ({ provide, useValue }));
}

/** Answers nothing that it doesn't know: what is called remembers it, and what is followed stays silent. */
function quiet<S, K extends object = object>(known: K): K & Mocked<S> {
    return new Proxy(known, {
        get(target, name) {
            if (name in target || !/^[A-Z]/.test(String(name))) return Reflect.get(target, name);
            const answer = String(name).startsWith('On') ? NEVER : vi.fn(async () => undefined);
            Reflect.set(target, name, answer);
            return answer;
        },
    }) as K & Mocked<S>;
}

/** Fills with the texts that somebody asks for and no table has. */
async function unknownTexts(): Promise<ReadonlySet<string>> {
    const language = TestBed.inject(languageService);
    for (const name of ['main', 'guest']) await language.LoadModule(name);
    const unknown = new Set<string>();
    const tr = language.tr.bind(language);
    vi.spyOn(language, 'tr').mockImplementation((id, args) => {
        const text = tr(id, args);
        if (text.startsWith(`${id} [`)) unknown.add(id);
        return text;
    });
    return unknown;
}
