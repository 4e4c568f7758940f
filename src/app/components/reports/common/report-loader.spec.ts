/*
 * Checks which answers a ReportLoader shows when loads overlap, repeat or fail. Each load leaves
 * its resolver in a list, so a test can answer by position and in any order.
 */
import { expect, it } from 'vitest';
import { ReportLoader } from './report-loader';

/** A report whose answers come when the test says so. */
function report() {
    const answers: ((data: string | null) => void)[] = [];
    const state = { choice: 'a', shown: [] as string[] };
    const loader = new ReportLoader<string>({
        choice: () => state.choice,
        load: () => new Promise(resolve => answers.push(resolve)),
        show: data => state.shown.push(data),
    });
    // The timer runs after pending promise callbacks, so the loader has dealt with the answer
    // before the test goes on.
    const answer = async (at: number, data: string | null) => {
        answers[at](data);
        await new Promise(resolve => setTimeout(resolve));
    };
    return { state, loader, answers, answer };
}

it('shows what is chosen last, in whatever order the answers come', async () => {
    const { state, loader, answer } = report();
    void loader.Load();
    state.choice = 'b';
    void loader.Load();
    state.choice = 'a';
    void loader.Load();
    // The third load is the newest run, so answers 0 and 1 are dropped, even 'old a' for the same
    // choice.
    await answer(2, 'new a');
    await answer(0, 'old a');
    await answer(1, 'b');
    expect([state.shown, loader.IsLoading()]).toEqual([['new a'], false]);
});

it('asks once for what is under way', async () => {
    const { loader, answers } = report();
    void loader.Load();
    void loader.Load();
    expect(answers).toHaveLength(1);
});

it('keeps good figures when a refresh fails, but not under another choice', async () => {
    const { state, loader, answer } = report();
    void loader.Load();
    await answer(0, 'a');
    void loader.Load();
    // A refresh of what is already shown doesn't count as loading.
    expect(loader.IsLoading()).toBe(false);
    await answer(1, null);
    expect([loader.IsLoaded(), loader.HasFailed()]).toEqual([true, false]);
    // The figures of 'a' must not stand under 'b', so this failure clears them.
    state.choice = 'b';
    void loader.Load();
    await answer(2, null);
    expect([loader.IsLoaded(), loader.HasFailed()]).toEqual([false, true]);
});
