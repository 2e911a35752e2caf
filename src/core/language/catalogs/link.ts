import type { Texts } from './texts.ts';

export const link: Texts = {};
