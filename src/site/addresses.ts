/** Where each page of the site lies. */
import { ORIGIN } from '#core/base/origin.ts';
import { type LanguageCode, localeCodes, localeInfo } from '#core/language/locales.ts';
import { html, type Markup } from './markup.ts';

/** What follows the language's path. */
export const sections = { home: '', download: 'download/', guide: 'guide/', edit: 'edit/' } as const;
export type Section = (typeof sections)[keyof typeof sections];

export const languages: readonly LanguageCode[] = localeCodes;

/** The address on the site itself. */
export function pagePath(language: string, section: string = ''): string {
  return localeInfo(language).path + section;
}

/** The whole address, as other sites and search engines need it. */
export function pageUrl(language: string, section: string = ''): string {
  return ORIGIN + pagePath(language, section);
}

export function langTag(language: string): string {
  return localeInfo(language).tag;
}

/** The links of a page's header to itself in each language. */
export function languageLinks(language: string, section: string = ''): Markup {
  const links = languages.map((code) => {
    const { tag, name } = localeInfo(code);
    const current = code === language && html` aria-current="page"`;
    return html`<a href="${pagePath(code, section)}" data-language="${code}" lang="${tag}" hreflang="${tag}"${current}>${name}</a>`;
  });
  return html`${links}`;
}
