import type { Texts } from './texts.ts';

export const service: Texts = {};
