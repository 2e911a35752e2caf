import type { Texts } from './texts.ts';

export const exporting: Texts = {};
