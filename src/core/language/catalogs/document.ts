import type { Texts } from './texts.ts';

export const document: Texts = {};
