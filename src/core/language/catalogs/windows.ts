/*
 * Exports a catalog without entries, so it contributes no translations.
 */
import type { Texts } from './texts.ts';

export const windows: Texts = {};
