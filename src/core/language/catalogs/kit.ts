import type { Texts } from './texts.ts';

export const kit: Texts = {};
