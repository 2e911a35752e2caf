import type { Texts } from './texts.ts';

export const sound: Texts = {};
