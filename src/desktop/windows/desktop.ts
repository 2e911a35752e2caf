/** What the small windows share: their way to the main process, and their texts. */
import { type DesktopBridge, OPEN_CANCELED } from '#core/desktop/bridge.ts';
import type { LanguageCode } from '#core/language/locales.ts';

/** Every page of the application has it. */
export const desktop = (globalThis as unknown as { vimbrelDesktop: DesktopBridge }).vimbrelDesktop;

/** Somebody who has cancelled an opening needs no message about it. */
export const isCanceled = (error: unknown) => (error as { code?: string }).code === OPEN_CANCELED;

export type Texts<Keys extends string> = Record<LanguageCode, Record<Keys, string>>;

export function textsOf<Keys extends string>(
  table: Texts<Keys>,
  language: LanguageCode,
): Record<Keys, string> {
  return table[language] ?? table.en;
}

export function element<Type extends HTMLElement = HTMLElement>(id: string): Type {
  return document.getElementById(id) as Type;
}

/** A long path has no room in its field, and is read in the tooltip. */
export function showPath(id: string, path: string): void {
  const field = element<HTMLInputElement>(id);
  field.value = path;
  field.title = path;
}

/** Sets what depends on the language before anything is drawn. */
export function markPage(language: LanguageCode): void {
  document.documentElement.lang = language;
}

/** Fills every element that names a text, a placeholder or a label by its key. */
export function fillTexts(texts: Readonly<Record<string, string>>): void {
  for (const part of document.querySelectorAll<HTMLElement>(
    '[data-text], [data-placeholder], [data-label]',
  )) {
    const { text, placeholder, label } = part.dataset;
    if (text) part.textContent = texts[text] ?? '';
    if (placeholder) (part as HTMLInputElement).placeholder = texts[placeholder] ?? '';
    if (label) part.ariaLabel = texts[label] ?? '';
  }
}
