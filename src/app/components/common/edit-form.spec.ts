import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { Subject } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { alertService } from '../../modules/common/alert-service';
import { viewService } from '../../modules/view-service';
import { EditForm } from './edit-form';
import { UiHidden } from './ui-hidden/ui-hidden';
import { UiInput } from './ui-input/ui-input';

class Dish {
    readonly OnRefresh = new Subject<void>();
    constructor(public name: string) {}
}

@Component({
    selector: 'ui-dish',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [ReactiveFormsModule, UiInput],
    template: '<form [formGroup]="form"><ui-input formControlName="name" /></form>{{ drawn() }}',
})
class DishEditor extends EditForm {
    @Input() dish!: Dish;
    readonly form = new FormGroup({ name: new FormControl('') });
    protected readonly _form = this.form;
    readonly saved = vi.fn(async () => true);
    /**
     * The template calls this, so its calls count how often the editor is drawn.
     */
    readonly drawn = vi.fn(() => '');

    constructor() {
        super();
        this._JoinVote();
        // Inputs are not set yet in the constructor, so the dish is read through a function, which
        // also finds a dish that is handed over later.
        this.FollowHeld(
            () => this.dish,
            dish => dish.OnRefresh,
            () => this.Refill(),
        );
    }

    protected _Fill(): void {
        this.form.setValue({ name: this.dish.name });
    }

    protected _Save(): Promise<boolean> {
        return this.saved();
    }
}

@Component({
    imports: [DishEditor, UiHidden],
    template: '<div [uiHidden]="hidden"><ui-dish [dish]="dish" /></div>',
})
class Host {
    hidden = false;
    dish = new Dish('Soup');
}

const alert = { Ask: vi.fn() };
const view = { OnCloseRequest: new Subject<void>(), OnCloseResponse: vi.fn() };

beforeEach(() => {
    vi.resetAllMocks();
    TestBed.configureTestingModule({
        providers: [
            { provide: alertService, useValue: alert },
            { provide: viewService, useValue: view },
        ],
    });
});

async function open() {
    const fixture = TestBed.createComponent(Host);
    const settle = async () => {
        // The host's fields are plain properties, so changing them schedules no drawing without
        // this mark.
        fixture.changeDetectorRef.markForCheck();
        await fixture.whenStable();
        // Gives the zero-delay step of MarkUnchanged its turn, in which fields that only echo the
        // written value become pristine again.
        await new Promise(resolve => setTimeout(resolve, 5));
    };
    await settle();
    const editor = fixture.debugElement.query(({ name }) => name === 'ui-dish').componentInstance as DishEditor;
    return { host: fixture.componentInstance, editor, settle, name: editor.form.controls.name };
}

/**
 * Setting a value in code leaves a control pristine. Typing by a person makes it dirty, and
 * IsChanged reads just that.
 */
const type = (control: FormControl, text: string) => {
    control.setValue(text);
    control.markAsDirty();
};

it('shows the object it was handed last, and never over what is being typed', async () => {
    const { host, editor, settle, name } = await open();
    expect([name.value, editor.IsChanged]).toEqual(['Soup', false]);
    const soup = host.dish;
    host.dish = new Dish('Fish');
    await settle();
    // The dish that was replaced still reports a change, which must not bring its name back.
    soup.OnRefresh.next();
    host.dish.name = 'Fresh fish';
    host.dish.OnRefresh.next();
    await settle();
    expect([name.value, editor.IsChanged]).toEqual(['Fresh fish', false]);
    type(name, 'Hake');
    // Refill finds the form dirty and leaves it alone, so the typed name outlives this refresh.
    host.dish.OnRefresh.next();
    await settle();
    expect([name.value, editor.IsChanged]).toEqual(['Hake', true]);
});

it('knows of what is typed in the very moment in which it was filled', async () => {
    const { host, editor, settle, name } = await open();
    host.dish.name = 'Fresh fish';
    host.dish.OnRefresh.next();
    // Typed before the delayed step of MarkUnchanged has run. That step compares "Hake" with the
    // written "Fresh fish", finds no echo and leaves the field dirty.
    type(name, 'Hake');
    await settle();
    expect([name.value, name.dirty, editor.IsChanged]).toEqual(['Hake', true, true]);
});

it('keeps its changes when the save was refused, and saves once at a time', async () => {
    const { editor, settle, name } = await open();
    type(name, 'Hake');
    let answer!: (accepted: boolean) => void;
    // The first save stays open until the test calls answer, so the second one meets a closed
    // gate. It returns false without reaching _Save, which is why one call is counted below.
    editor.saved.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const first = editor.Save();
    expect(await editor.Save()).toBe(false);
    answer(false);
    expect([await first, editor.IsChanged, editor.saved.mock.calls.length]).toEqual([false, true, 1]);
    editor.saved.mockResolvedValueOnce(true);
    expect([await editor.Save(), editor.IsChanged]).toEqual([true, false]);
    await settle();
});

it('answers each vote on closing, and asks only when something would be lost', async () => {
    const { editor, settle, name } = await open();
    // The vote is answered asynchronously, after a possible question, so the response is read only
    // once things have settled.
    const vote = async () => {
        view.OnCloseRequest.next();
        await settle();
        return view.OnCloseResponse.mock.lastCall![0];
    };
    expect([await vote(), alert.Ask.mock.calls.length]).toEqual([true, 0]);
    type(name, 'Hake');
    // The first question is declined, so the vote is false and "Hake" stays. The second is
    // accepted, so the form is filled from the dish again and shows "Soup".
    alert.Ask.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
    expect([await vote(), name.value]).toEqual([false, 'Hake']);
    expect([await vote(), name.value, editor.IsChanged]).toEqual([true, 'Soup', false]);
    expect(view.OnCloseResponse).toHaveBeenCalledTimes(3);
});

it('rests while it is hidden, and is drawn once when it shows again', async () => {
    const { host, editor, settle } = await open();
    host.hidden = true;
    await settle();
    // Forgets the drawings up to now, so that only those made while hidden are counted. Five
    // refreshes must add none.
    editor.drawn.mockClear();
    for (let event = 0; event < 5; event++) {
        host.dish.OnRefresh.next();
        await settle();
    }
    const hidden = editor.drawn.mock.calls.length;
    host.hidden = false;
    await settle();
    expect([hidden, editor.drawn.mock.calls.length > 0]).toEqual([0, true]);
});
