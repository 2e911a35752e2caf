/** The part of each page's head that search engines and link previews read. */
import { ORIGIN } from '#core/base/origin.ts';
import { defaultLocale, fallbackLocale, localeInfo } from '#core/language/locales.ts';
import { langTag, languages, pageUrl, sections } from '../addresses.ts';
import { languageScript } from '../frame/language-redirect.ts';
import { escapeText } from '../markup.ts';
import { manifestPath } from '../offline/manifest.ts';
import { settings } from '../settings.ts';
import {
  downloadInfo,
  editInfo,
  entryFor,
  guideInfo,
  type PageInfo,
  pageInfo,
  seoText,
} from './page-info.ts';

/**
 * seoHead and editHead both put START first and END last, so the generated block can be told from
 * the rest of the head. New tags belong between the two.
 */
const START = '<!--seo:start-->';
const END = '<!--seo:end-->';
/**
 * Link previews are read away from the site, so the address carries the origin. With an empty
 * ORIGIN it shrinks to a path from the root.
 */
const PICTURE = `${ORIGIN}/image-effects/assets/brand/editor-social.png`;
/**
 * The web manifest writes the same color out for itself, so a change here has to be made there
 * too.
 */
export const THEME_COLOR = '#18978d';

/**
 * Only the content is escaped, because the names are literals in this module. Pass plain text:
 * "&amp;" would come out as "&amp;amp;".
 */
const meta = (name: string, content: string) => `<meta name="${name}" content="${escapeText(content)}">`;
/**
 * Open Graph tags are named by `property`, where ordinary meta tags use `name`.
 */
const property = (name: string, content: string) =>
  `<meta property="${name}" content="${escapeText(content)}">`;
const title = (text: string) => `<title>${escapeText(text)}</title>`;
const agentGuide = `<link rel="alternate" type="text/markdown" href="${ORIGIN}/agents.md" title="Guide for AI agents">`;

/** `page` is "home", "download", "guide" or "edit"; any other name means the home page. */
export function seoHead(language: string, page = 'home'): string {
  if (page === 'edit') return editHead(language);
  // Narrows any string to a key that both `sections` and the tables below have: "about" becomes
  // "home" and gets the home page's texts and address.
  const name = page === 'download' || page === 'guide' ? page : 'home';
  const section = sections[name];
  const info = { home: pageInfo, download: downloadInfo, guide: guideInfo }[name];
  const texts: PageInfo = entryFor(info, language);
  const url = pageUrl(language, section);
  // Names one locale besides the page's own: the fallback for a page in the default locale, the
  // default for the others. Comparing the infos instead of the codes also covers a code that
  // shares the default's info.
  const other = localeInfo(language) === localeInfo(defaultLocale) ? fallbackLocale : defaultLocale;
  const data = JSON.stringify(structuredData(language, name, texts)).replaceAll('<', '\\u003c');
  return [
    START,
    title(texts.title),
    meta('description', texts.description),
    meta('robots', 'index,follow,max-image-preview:large'),
    `<link rel="canonical" href="${url}">`,
    ...languages.map(
      (code) => `<link rel="alternate" hreflang="${langTag(code)}" href="${pageUrl(code, section)}">`,
    ),
    `<link rel="alternate" hreflang="x-default" href="${pageUrl(defaultLocale, section)}">`,
    agentGuide,
    property('og:type', 'website'),
    property('og:site_name', 'VIMBREL'),
    property('og:title', texts.title),
    property('og:description', texts.description),
    property('og:url', url),
    property('og:locale', localeInfo(language).og),
    property('og:locale:alternate', localeInfo(other).og),
    property('og:image', PICTURE),
    property('og:image:width', '1200'),
    property('og:image:height', '630'),
    property('og:image:alt', 'VIMBREL Video Editor'),
    meta('twitter:card', 'summary_large_image'),
    meta('twitter:title', texts.title),
    meta('twitter:description', texts.description),
    meta('twitter:image', PICTURE),
    meta('theme-color', THEME_COLOR),
    `<script type="application/ld+json">${data}</script>`,
    END,
  ].join('\n');
}

/** The editor is a tool's screen: search engines list the home page in its place. */
export function editHead(language: string): string {
  // The description, `og:title` and `og:url` are the home page's, so a shared editor link previews
  // as the home page. The title and the canonical address are the editor's own.
  const { title: name, description } = entryFor(pageInfo, language);
  return [
    START,
    title(entryFor(editInfo, language).title),
    meta('description', description),
    meta('robots', 'noindex,follow'),
    `<link rel="canonical" href="${pageUrl(language, sections.edit)}">`,
    agentGuide,
    property('og:title', name),
    property('og:url', pageUrl(language)),
    property('og:image', PICTURE),
    meta('theme-color', THEME_COLOR),
    `<link rel="manifest" href="${manifestPath(language)}">`,
    '<link rel="apple-touch-icon" href="/image-effects/assets/brand/favicon.png">',
    languageScript(language, sections.edit),
    END,
  ].join('\n');
}

/**
 * The home page is described as the application itself. The download and guide pages are each a
 * WebPage that is about an application.
 */
function structuredData(language: string, page: 'home' | 'download' | 'guide', texts: PageInfo): object {
  const inLanguage = langTag(language);
  const { name, features } = entryFor(pageInfo, language);
  const { browser, desktop } = entryFor(seoText, language);
  // Spreading a falsy setting adds no key, so without a maker the publisher has no `url` at all
  // instead of an empty one.
  const publisher = {
    '@type': 'Organization',
    name: 'VIMBREL',
    ...(settings.maker && { url: settings.maker }),
  };
  // Wraps an application in the description of the current page. The outer name, description and
  // address are the page's; those of the application come from the argument.
  const about = (application: object) => ({
    '@context': 'https://schema.org',
    '@type': 'WebPage',
    name: texts.title,
    description: texts.description,
    url: pageUrl(language, sections[page]),
    inLanguage,
    isPartOf: { '@type': 'WebSite', name: 'VIMBREL Video Editor', url: ORIGIN || '/' },
    about: { '@type': 'SoftwareApplication', ...application },
  });
  if (page === 'guide') return about({ name, url: pageUrl(language) });
  if (page === 'download') {
    return about({
      name: desktop,
      url: pageUrl(language, sections.download),
      description: texts.description,
      applicationCategory: 'MultimediaApplication',
      operatingSystem: 'macOS, Windows',
      inLanguage,
      featureList: entryFor(downloadInfo, language).features,
      isAccessibleForFree: true,
      publisher,
    });
  }
  return {
    '@context': 'https://schema.org',
    '@type': 'SoftwareApplication',
    name,
    url: pageUrl(language),
    description: texts.description,
    applicationCategory: 'MultimediaApplication',
    operatingSystem: 'Web',
    inLanguage,
    browserRequirements: browser,
    featureList: features,
    isAccessibleForFree: true,
    publisher,
  };
}
