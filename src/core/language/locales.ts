/** The languages that the editor, the desktop application and the website can show. */

export type LanguageCode = 'ko' | 'en' | 'ja';

export interface LocaleInfo {
  /** The site path under which the language's pages live. */
  readonly path: string;
  /** The value of a page's `lang` attribute. */
  readonly tag: string;
  /** The locale that formats times, dates and numbers. */
  readonly date: string;
  readonly og: string;
  /** The language's name in itself. */
  readonly name: string;
}

export const locales: Readonly<Record<LanguageCode, LocaleInfo>> = {
  ko: { path: '/', tag: 'ko', date: 'ko-KR', og: 'ko_KR', name: '한국어' },
  en: { path: '/en/', tag: 'en', date: 'en-US', og: 'en_US', name: 'English' },
  ja: { path: '/ja/', tag: 'ja', date: 'ja-JP', og: 'ja_JP', name: '日本語' },
};

export const localeCodes = Object.keys(locales) as LanguageCode[];
export const defaultLocale: LanguageCode = 'ko';
export const fallbackLocale: LanguageCode = 'en';

export function isLanguage(value: unknown): value is LanguageCode {
  return typeof value === 'string' && Object.hasOwn(locales, value);
}

export function localeInfo(language: unknown): LocaleInfo {
  return locales[isLanguage(language) ? language : defaultLocale];
}

/** Maps a language tag of a system or browser to a language we have, or null. */
export function normalizeLocale(value: unknown): LanguageCode | null {
  const tag = String(value ?? '')
    .trim()
    .toLowerCase()
    .replaceAll('_', '-');
  const parts = tag.split('-');
  if (parts[0] === 'zh') {
    const traditional = parts.some((part) => ['hant', 'tw', 'hk', 'mo'].includes(part));
    const scripts = traditional ? ['zh-Hant', 'zh-Hans'] : ['zh-Hans', 'zh-Hant'];
    return scripts.find(isLanguage) ?? null;
  }
  return [tag, parts[0]].find(isLanguage) ?? null;
}

/** The first of the preferred tags that we have a language for. */
export function pickLocale(tags: readonly unknown[] = []): LanguageCode {
  for (const tag of tags) {
    const language = normalizeLocale(tag);
    if (language) return language;
  }
  return fallbackLocale;
}
