import type { Texts } from './texts.ts';

export const importing: Texts = {};
