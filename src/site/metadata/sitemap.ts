/** What tells search engines which pages there are. */
import { ORIGIN } from '#core/base/origin.ts';
import { defaultLocale } from '#core/language/locales.ts';
import { langTag, languages, pageUrl, sections } from '../addresses.ts';

export function sitemap(): string {
  const alternate = (tag: string, url: string) =>
    `<xhtml:link rel="alternate" hreflang="${tag}" href="${url}"/>`;
  // The editor is no page to find.
  const lines = [sections.home, sections.download, sections.guide].flatMap((section) => {
    const alternates = languages.map((code) => alternate(langTag(code), pageUrl(code, section)));
    // For readers whose language matches none of the others. The finished list is the same for all
    // languages of a section.
    alternates.push(alternate('x-default', pageUrl(defaultLocale, section)));
    // Each address repeats the whole list, itself included, because search engines expect
    // alternates to point back at each other. Three languages make three entries for a section,
    // with four links each.
    return languages.map((code) => `  <url><loc>${pageUrl(code, section)}</loc>${alternates.join('')}</url>`);
  });
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9" xmlns:xhtml="http://www.w3.org/1999/xhtml">',
    ...lines,
    '</urlset>',
    '',
  ].join('\n');
}

export const robots = `User-agent: *\nAllow: /\n\nSitemap: ${ORIGIN}/sitemap.xml\n`;
