import type { Texts } from './texts.ts';

export const gpu: Texts = {};
