import type { Texts } from './texts.ts';

export const formats: Texts = {};
