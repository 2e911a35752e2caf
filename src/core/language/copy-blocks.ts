/**
 * Whole paragraphs of the editor's page, translated as units: emphasised words and keys stand where each
 * language's sentence needs them. The Korean page holds its own between `<!--copy:key-->` and `<!--/copy-->`.
 */
import { fallbackLocale } from './locales.ts';

const en: ReadonlyMap<string, string> = new Map([]);
const ja: ReadonlyMap<string, string> = new Map([]);

export const copyBlocks: Readonly<Record<string, ReadonlyMap<string, string>>> = { en, ja };

export function copyBlocksFor(language: string): ReadonlyMap<string, string> | null {
  return (Object.hasOwn(copyBlocks, language) ? copyBlocks[language] : copyBlocks[fallbackLocale]) ?? null;
}
