/*
 * Drives the login screen in a TestBed, with plain stub objects in place of the view and data
 * services, and checks what a person would see and which requests go out. Before each test the
 * shared stubs return to their defaults: every request is refused, except that addresses are free.
 * A test first sets other answers, then calls open(), because the screen begins to resume a
 * session in its constructor. Later steps act on the screen or its elements and call settle()
 * before they read the page.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { languageService } from '../../../modules/common/language-service';
import { dataService } from '../../../modules/data-service';
import { viewService } from '../../../modules/view-service';
import { LoginScreen } from './login-screen';

/**
 * Marks a row's answer as lost. The loop in the test turns it into a rejection with status 0,
 * while true and false become ordinary answers.
 */
const LOST = Symbol('no answer');

/**
 * One object serves all tests and the screen writes View and Kiosk into it, so beforeEach has to
 * restore both.
 */
const view = { View: 'LOGIN', Kiosk: true, Desktop: true, Scrollbar: false, IsOnline: true };
const events = { OnViewChanged: new Subject<void>(), OnKiosk: new Subject<void>() };
/**
 * There is no `place` or `user` here, so StartView falls through to 'LOGIN' whatever the requests
 * answer.
 */
const data = {
    DoToken: vi.fn(),
    DoStored: vi.fn(),
    DoLogin: vi.fn(),
    DoRecover: vi.fn(),
    DoRegister: vi.fn(),
    Available: vi.fn(),
};
/**
 * Each open() replaces both variables, so the helpers below work on the screen opened last and
 * need one to exist.
 */
let fixture: ComponentFixture<LoginScreen>;
let screen: LoginScreen;

const find = (id: string) => fixture.nativeElement.querySelector(`[data-id="${id}"]`) as HTMLElement | null;
/**
 * Gives undefined, not an empty text, while the error element isn't drawn; the tests use that as
 * "no error".
 */
const error = () => find('login-error-info')?.textContent?.trim();

async function open(): Promise<void> {
    fixture = TestBed.createComponent(LoginScreen);
    screen = fixture.componentInstance;
    // IsVisible turns true in StartView, which runs only after the attempt to resume has ended.
    await vi.waitFor(() => expect(screen.IsVisible).toBe(true));
    await settle();
}

/** The fields report after they are drawn, and their page redraws again. */
async function settle(): Promise<void> {
    await new Promise(resolve => setTimeout(resolve, 5));
    await fixture.whenStable();
}

beforeEach(async () => {
    Object.assign(view, { View: 'LOGIN', Kiosk: true, IsOnline: true });
    // The reset also drops call counts and unused one-time answers, which would otherwise leak
    // into the next test.
    Object.values(data).forEach(request => request.mockReset().mockResolvedValue(false));
    // Has to follow the loop, which sets this request to false as well; false would mark each
    // address as taken.
    data.Available.mockResolvedValue(true);
    TestBed.configureTestingModule({
        providers: [
            { provide: viewService, useValue: Object.assign(view, events) },
            { provide: dataService, useValue: data },
        ],
    });
    await TestBed.inject(languageService).LoadModule('main');
});

// The address outlives a test: a token left in it would change how the next screen resumes.
afterEach(() => history.replaceState(null, '', '/'));

describe('resuming', () => {
    it('tries the session of the address, then the one that the device keeps', async () => {
        history.replaceState(null, '', '/?token=_1');
        await open();
        expect([data.DoToken.mock.calls, data.DoStored.mock.calls.length]).toEqual([[['_1']], 1]);
        // Kiosk began as true and the constructor switched it off. A refused session shows no
        // error while the device is online.
        expect([error(), view.Kiosk]).toEqual([undefined, false]);
        data.DoToken.mockResolvedValue(true);
        await open();
        expect(data.DoStored).toHaveBeenCalledTimes(1);
    });

    it('shows the form and why when there is no network', async () => {
        view.IsOnline = false;
        data.DoStored.mockRejectedValue(new Error('no rows'));
        await open();
        // The screen reports this error from a timer that starts after a render, so the text can
        // come later than open() returns.
        await vi.waitFor(() => expect(error()).toBe('Error de conexión con el servidor'));
    });
});

describe('a login', () => {
    // Each row holds a name, the answers in order and the expected message. The number of answers
    // is also the expected number of requests: [false, true] means two, [LOST] only one, because a
    // rejection leaves _attempt before its second form.
    it.each([
        ['refused in both forms says that the data are wrong', [false, false], 'Los datos de acceso no son válidos.'],
        ['without an answer says that the server is out of reach', [LOST], 'Error de conexión con el servidor'],
        ['whose second answer is lost says the same', [false, LOST], 'Error de conexión con el servidor'],
        ['of an older account gets in by the second form', [false, true], undefined],
    ])('%s', async (_name, answers, message) => {
        await open();
        for (const answer of answers) {
            if (answer === LOST) data.DoLogin.mockRejectedValueOnce({ status: 0 });
            else data.DoLogin.mockResolvedValueOnce(answer);
        }
        await screen.doLogin();
        await settle();
        expect([error(), data.DoLogin.mock.calls.length]).toEqual([message, answers.length]);
        // No message stands for success, after which OnLogin sets the view to 'USER'.
        expect(view.View).toBe(message ? 'LOGIN' : 'USER');
    });

    it('runs once, however often it is asked for', async () => {
        await open();
        let answer!: (done: boolean) => void;
        // The answer is held back, so the first login is still running when the second key press
        // and the direct call arrive.
        data.DoLogin.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
        const native = find('login-password-text')!.querySelector('input')!;
        const press = () => native.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
        press();
        press();
        void screen.doLogin();
        answer(true);
        await settle();
        expect(data.DoLogin).toHaveBeenCalledTimes(1);
    });
});

it('keeps the session open exactly when the box says so, also after a look at another view', async () => {
    await open();
    // Looks the box up at each call, as the element may be drawn anew after the other view.
    const box = () => find('login-remember-check') as HTMLInputElement;
    box().click();
    screen.OpenRecover();
    await settle();
    screen.CloseView(screen.RecoverForm);
    await settle();
    expect(box().checked).toBe(true);
    await screen.doLogin();
    // The arguments are name, password, remember and the older form. The refusal leads to a second
    // call with true at the end; this check needs just one call that matches.
    expect(data.DoLogin).toHaveBeenCalledWith('', '', true, false);
});

describe('the registration', () => {
    const form = () => screen.RegisterForm;

    beforeEach(async () => {
        await open();
        screen.OpenRegister();
        await settle();
        form().setValue({ username: 'new@bar.example', password: 'long-enough', confirm: null, licence: true });
    });

    it('wants the same password twice, whichever is corrected', () => {
        form().controls.confirm.setValue('long-enouhg');
        expect(form().controls.confirm.errors).toEqual({ nomatch: true });
        // Only the password changes here, yet the error of the other field has to go:
        // 'long-enouhg' now stands in both.
        form().controls.password.setValue('long-enouhg');
        expect(form().controls.confirm.errors).toBeNull();
        form().controls.password.setValue('short');
        form().controls.confirm.setValue('short');
        expect(Object.keys(form().controls.confirm.errors!)).toEqual(['minlength']);
    });

    it('blames only the address that was asked about, and none that could not be asked about', async () => {
        let late!: (free: boolean | null) => void;
        data.Available.mockReturnValueOnce(new Promise(resolve => (late = resolve)));
        form().controls.username.setValue('taken@bar.example');
        form().controls.username.setValue('free@bar.example');
        // This refusal belongs to the first address, which has been replaced by then, so the
        // second one must stay without error.
        late(false);
        await settle();
        expect(form().controls.username.errors).toBeNull();
        // null means that the question got no answer, and must not count as taken the way false
        // does.
        data.Available.mockResolvedValueOnce(null);
        form().controls.username.setValue('other@bar.example');
        await settle();
        expect(form().controls.username.errors).toBeNull();
        data.Available.mockResolvedValueOnce(false);
        form().controls.username.setValue('taken@bar.example');
        await settle();
        expect(find('register-username-text')?.textContent).toContain('Este usuario ya está registrado');
        expect((find('register-submit-button') as HTMLButtonElement).disabled).toBe(true);
    });
});

it('says when the mail that recovers a password was not sent, until the address changes', async () => {
    await open();
    screen.OpenRecover();
    await settle();
    screen.RecoverForm.setValue({ usermail: 'me@bar.example' });
    await screen.doRecover();
    await settle();
    // DoRecover still has its default answer, false.
    expect(find('recover-error-info')).not.toBeNull();
    screen.RecoverForm.setValue({ usermail: 'me2@bar.example' });
    await settle();
    expect(find('recover-error-info')).toBeNull();
});
