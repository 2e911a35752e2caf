/*
 * Leaves the joined maps unchanged, as its catalog is empty.
 */
import type { Texts } from './texts.ts';

export const library: Texts = {};
