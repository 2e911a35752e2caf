import type { Texts } from './texts.ts';

export const stage: Texts = {};
