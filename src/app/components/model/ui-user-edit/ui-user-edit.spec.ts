/*
 * Checks the account editor and the password form against a test data service whose user 1 is
 * Carmen, with Spanish as her language. The alert service and two server requests are mocks, and
 * what the editor stores is read from the committed entries. beforeEach builds a new user and new
 * surroundings, so no test sees the commits of another.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, expect, it, vi } from 'vitest';
import { alertService } from '../../../modules/common/alert-service';
import { languageService } from '../../../modules/common/language-service';
import { dataService } from '../../../modules/data-service';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import type { User } from '../../../modules/model/user';
import { UiPasswordEdit } from './ui-password-edit';
import { UiUserEdit } from './ui-user-edit';

const alert = { Tell: vi.fn(), Ask: vi.fn() };
const requests = { Available: vi.fn(), DoPassword: vi.fn() };
let data: TestSurroundings;
let user: User;

beforeEach(() => {
    // By default everything succeeds: an address is available, a password is accepted and a
    // question is answered with yes. Tests override only the answers they need to differ.
    Object.values({ ...alert, ...requests }).forEach(mock => mock.mockReset().mockResolvedValue(true));
    // Places the two request mocks on the instance itself; the rest of TestSurroundings works as
    // it is.
    data = Object.assign(new TestSurroundings(), requests);
    data.Apply({ table: 'USER', objid: '1', firstname: 'Carmen', email: 'carmen@bar.example', lang: 'ES' });
    user = data.Get<User>('USER', '1');
    TestBed.configureTestingModule({
        providers: [
            { provide: dataService, useValue: data },
            { provide: alertService, useValue: alert },
        ],
    });
});

/**
 * Opens the editor for the shared user and waits until its first values have settled, so that
 * later checks start from a filled form.
 */
async function open() {
    const fixture = TestBed.createComponent(UiUserEdit);
    fixture.componentRef.setInput('user', user);
    const closed = vi.fn();
    fixture.componentInstance.closed.subscribe(closed);
    const settle = async () => {
        await new Promise(resolve => setTimeout(resolve, 5));
        await fixture.whenStable();
    };
    await settle();
    return { fixture, editor: fixture.componentInstance, form: fixture.componentInstance.UserForm, closed, settle };
}

const sent = () => data.committed.map(({ entrynfo }) => entrynfo);

it('begins a change of password at the current one, however far down its button was', async () => {
    const { fixture, editor, settle } = await open();
    editor.UpdatePasword();
    await settle();
    const first = fixture.nativeElement.querySelector('[data-id="user-edit-previous-password"] input');
    expect(document.activeElement).toBe(first);
});

it('stores a language only when it was chosen', async () => {
    const lang = TestBed.inject(languageService);
    lang.SetLanguage('EN');
    const { form, settle } = await open();
    // The page is in English and the account in Spanish: the form shows EN, yet it counts as
    // unchanged and nothing is stored.
    expect([form.value.language?.value, form.dirty, user.lang, sent()]).toEqual(['EN', false, 'ES', []]);
    // Spanish is already the language of the account, so this choice commits nothing. It makes the
    // following EN a real choice, because EN was also what the form had shown by itself.
    form.controls.language.setValue({ text: 'Spanish', value: 'ES' });
    await settle();
    form.controls.language.setValue({ text: 'Inglés', value: 'EN' });
    await settle();
    expect(sent()).toMatchObject([{ lang: 'EN' }]);
});

it('takes what others change while nobody edits, and keeps what is being typed', async () => {
    const { form, settle } = await open();
    // Plays a change that comes from elsewhere: the entry is applied to the data and not typed
    // into the form.
    const arrive = async (firstname: string, updated: string) => {
        data.Apply({ table: 'USER', objid: '1', firstname, email: 'carmen@bar.example', lang: 'ES', updated });
        data.Tick();
        await settle();
    };
    await arrive('Karmele', '2027-01-01 12:00:01');
    expect([form.value.firstname, form.dirty]).toEqual(['Karmele', false]);
    form.controls.lastname.setValue('Olmedo');
    await arrive('Carmen', '2027-01-01 12:00:02');
    // The account is called Carmen again by now, but the form was being edited and so still shows
    // Karmele next to the typed last name.
    expect([form.value.firstname, form.value.lastname, form.dirty]).toEqual(['Karmele', 'Olmedo', true]);
});

it('announces the mail to a new address once the change is on its way, and not for a refused one', async () => {
    const { editor, form, closed } = await open();
    form.controls.email.setValue('new@bar.example');
    // A refused commit must neither announce a mail nor close the editor.
    data.refuses = true;
    await editor.OnChangesAccept();
    expect([alert.Tell.mock.calls.length, closed.mock.calls.length]).toEqual([0, 0]);
    data.refuses = false;
    // The check sits inside the mock so that it runs at the moment of the announcement, when the
    // commit must already be there. If it failed, OnChangesAccept would reject and the test with
    // it.
    alert.Tell.mockImplementation(async () => expect(sent()).toMatchObject([{ email: 'new@bar.example' }]));
    await editor.OnChangesAccept();
    expect(alert.Tell.mock.calls[0][1]).toContain('new@bar.example');
    // The form showed the placeholder picture, which must not be stored as a photo.
    expect([closed.mock.calls.length, user.photo]).toEqual([1, null]);
});

it('asks before changes are lost', async () => {
    const { editor, form, closed } = await open();
    form.controls.firstname.setValue('Ana');
    // Only the first question is answered with no; later ones fall back to the default yes.
    alert.Ask.mockResolvedValueOnce(false);
    await editor.OnChangesCancel();
    expect([closed.mock.calls.length, form.value.firstname]).toEqual([0, 'Ana']);
    await editor.OnChangesCancel();
    expect([closed.mock.calls.length, form.value.firstname, form.dirty]).toEqual([1, 'Carmen', false]);
    await editor.OnChangesCancel();
    // The third cancel finds an unchanged form and closes without asking, which gives two closings
    // and two questions for three calls.
    expect([closed.mock.calls.length, alert.Ask.mock.calls.length]).toEqual([2, 2]);
});

// Each row holds the end of the title, the answers of the server in order and the notice expected.
// A null answer is a request that fails instead of being answered.
it.each([
    ['refused in both forms warns of the old password', [false, false], 'user-edit-invalid-password'],
    ['lost says that the server is out of reach', [null], 'user-edit-unreached'],
    ['accepted in the older form closes the form', [false, true], null],
])('a password change that is %s', async (_name, answers, notice) => {
    for (const answer of answers) {
        if (answer === null) requests.DoPassword.mockRejectedValueOnce({ status: 0 });
        else requests.DoPassword.mockResolvedValueOnce(answer);
    }
    const fixture = TestBed.createComponent(UiPasswordEdit);
    const closed = vi.fn();
    fixture.componentInstance.onClose.subscribe(closed);
    await fixture.whenStable();
    await fixture.componentInstance.OnPasswordAccept();
    await fixture.whenStable();
    const shown = [...fixture.nativeElement.querySelectorAll('.zb-notice')].map(found => found.dataset.id);
    expect([shown, closed.mock.calls.length]).toEqual([notice ? [notice] : [], notice ? 0 : 1]);
    // The number of requests matters too: after a lost one there is no second attempt, after a
    // plain refusal there is exactly one.
    expect(requests.DoPassword).toHaveBeenCalledTimes(answers.length);
});
