import type { Texts } from './texts.ts';

export const draw: Texts = {};
