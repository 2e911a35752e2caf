import type { Texts } from './texts.ts';

export const audio: Texts = {};
