import type { Texts } from './texts.ts';

export const panels: Texts = {};
