/*
 * Hands out the production settings unchanged, as the same object.
 */
import { BuildSettings, productionSettings } from './settings';

export const environment: BuildSettings = productionSettings;
