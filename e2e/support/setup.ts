/*
 * Makes getByTestId read data-id instead of Playwright's default, data-testid.
 */
import { selectors } from 'playwright-core';

selectors.setTestIdAttribute('data-id');
