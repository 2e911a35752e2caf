import type { Texts } from './texts.ts';

export const session: Texts = {};
