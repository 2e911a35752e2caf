/*
 * Adds no entries to the joined maps, since its catalog is empty.
 */
import type { Texts } from './texts.ts';

export const graphics: Texts = {};
