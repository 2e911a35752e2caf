/*
 * Exports a table of the shared shape, empty like the one for menus.
 */
import type { Texts } from './texts.ts';

export const scene: Texts = {};
