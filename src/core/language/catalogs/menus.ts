/*
 * Exports a table of the shared shape that has no entries.
 */
import type { Texts } from './texts.ts';

export const menus: Texts = {};
