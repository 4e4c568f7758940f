/*
 * Drives UiDelivery through its page with a stubbed address dialog and checks which entries are
 * committed. One run goes through three answers in turn: none, a first address, and a changed one.
 * The steps build on each other, so their order matters.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { overlayService } from '../../../modules/common/overlay-service';
import { dataService } from '../../../modules/data-service';
import { TestSurroundings } from '../../../modules/model/testing/test-surroundings';
import type { User } from '../../../modules/model/user';
import { newAddress } from '../../common/ui-address/address-value';
import { UiDelivery } from './ui-delivery';

it('adds the address that was found, changes it, and leaves no row behind when none was', async () => {
    const data = new TestSurroundings();
    data.Apply({ table: 'USER', objid: '1', email: 'ana@bar.example' });
    // Returns undefined until told otherwise, which stands for a dialog closed without an address.
    const answers = vi.fn();
    TestBed.configureTestingModule({
        providers: [
            { provide: dataService, useValue: data },
            { provide: overlayService, useValue: { Ask: async () => answers() } },
        ],
    });
    const fixture = TestBed.createComponent(UiDelivery);
    fixture.componentRef.setInput('user', data.Get<User>('USER', '1'));
    const page = fixture.nativeElement as HTMLElement;
    const settle = async () => {
        await new Promise(resolve => setTimeout(resolve, 20));
        data.Tick();
        await fixture.whenStable();
    };
    // Clicks, waits until the dialog has been asked, and then resets the mock. The reset also
    // drops the return value, so each call of enter needs its own answer set beforehand.
    const enter = async (button: string) => {
        page.querySelector<HTMLElement>(button)!.click();
        await vi.waitFor(() => expect(answers).toHaveBeenCalled());
        answers.mockReset();
        await settle();
    };
    await settle();
    await enter('[data-id="user-edit-add-address"]');
    expect([page.querySelectorAll('ui-address').length, data.committed]).toEqual([0, []]);

    answers.mockReturnValue({ ...newAddress(), formatted: 'Calle Mayor 1', latitude: 43.2, longitude: -2.9 });
    await enter('[data-id="user-edit-add-address"]');
    expect(page.querySelector('ui-address')?.textContent).toContain('Calle Mayor 1');
    // splice(0) empties the list while reading it, so each check sees only what was committed
    // since the last one.
    const sent = () => data.committed.splice(0).map(({ entrynfo }) => entrynfo);
    expect(sent()).toMatchObject([
        { table: 'USERADDRESS', status: 'AC' },
        { table: 'ADDRESS', formatted: 'Calle Mayor 1' },
    ]);

    // A change commits the address alone: a second USERADDRESS entry would make the array longer
    // and fail the match.
    answers.mockReturnValue({ ...newAddress(), formatted: 'Calle Mayor 2', latitude: 43.2, longitude: -2.9 });
    await enter('ui-address button');
    expect(sent()).toMatchObject([{ table: 'ADDRESS', formatted: 'Calle Mayor 2' }]);
});
