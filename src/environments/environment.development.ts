/*
 * Copies the production settings, then overrides three; the spread must come first.
 */
import { BuildSettings, productionSettings } from './settings';

export const environment: BuildSettings = {
    ...productionSettings,
    production: false,
    build: `${productionSettings.build} [debug]`,
    paypal_sandbox: true,
};
