import type { Texts } from './texts.ts';

export const desktop: Texts = {};
