/*
 * Contributes no entries, only an empty object of the shared type.
 */
import type { Texts } from './texts.ts';

export const effects: Texts = {};
