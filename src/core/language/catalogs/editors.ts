/*
 * An empty catalog: it adds no translations.
 */
import type { Texts } from './texts.ts';

export const editors: Texts = {};
