/*
 * Checks that Back skips an entry which was closed in code and reaches the one opened before it.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { backService } from '../../modules/common/back-service';

it('Back right after something has closed by itself leaves what lay under it', async () => {
    const back = TestBed.inject(backService);
    const [menu, question] = [vi.fn(), vi.fn()];
    const closeMenu = back.Open(menu);
    back.Open(question)();
    // The browser goes back asynchronously, hence the waiting below.
    history.back();
    await vi.waitFor(() => expect(menu).toHaveBeenCalledOnce());
    expect(question).not.toHaveBeenCalled();
    closeMenu();
});
