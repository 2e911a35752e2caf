/*
 * Exports an empty catalog, which Texts allows since it requires no particular key.
 */
import type { Texts } from './texts.ts';

export const timeline: Texts = {};
