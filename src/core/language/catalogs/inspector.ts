/*
 * Contributes nothing to the joined maps, because its catalog is empty.
 */
import type { Texts } from './texts.ts';

export const inspector: Texts = {};
