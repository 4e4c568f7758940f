import { expect, it } from 'vitest';
import { journey } from './support/journey';

const bar = journey();

it('opens the staff entry at the bare address', async () => {
    const page = await bar.open();
    await page.getByTestId('index-page').waitFor();
    expect(new URL(page.url()).pathname).toBe('/index');
});
