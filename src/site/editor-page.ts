/** The editor's page in a language, as the site serves it. */
import { defaultLocale, type LanguageCode } from '#core/language/locales.ts';
import { localizeHtml } from '#core/language/localize-page.ts';
import { langTag, pagePath, sections } from './addresses.ts';
import { editHead } from './metadata/head.ts';

/** From the Korean page, which is the source of the others. */
export function renderPage(html: string, language: LanguageCode): string {
  const head = html.includes('<!--seo:start-->')
    ? /<!--seo:start-->[\s\S]*?<!--seo:end-->/
    : /<title>[\s\S]*?<\/title>/;
  const page = localizeHtml(html, language)
    .replace(/<html\b[^>]*>/, `<html lang="${langTag(language)}">`)
    .replace(head, () => editHead(language))
    .replaceAll(`data-language="${language}"`, `data-language="${language}" aria-current="page"`);
  if (language === defaultLocale) return page;
  return page
    .replace(
      'class="guide-link" href="/guide/"',
      `class="guide-link" href="${pagePath(language, sections.guide)}"`,
    )
    .replace('class="brand" href="/"', `class="brand" href="${pagePath(language)}"`);
}
