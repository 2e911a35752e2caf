/** Translates the Korean editor page as a text, so that each language has a page of its own. */
import { copyBlocksFor } from './copy-blocks.ts';
import { catalogFor, catalogs } from './i18n.ts';
import { defaultLocale, type LanguageCode } from './locales.ts';

const references: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&quot;': '"',
  '&#39;': "'",
  '&lt;': '<',
  '&gt;': '>',
  // A tooltip's second line.
  '&#10;': '\n',
  '&#8288;': '\u2060',
};

const copyBlock = /<!--copy:([a-z.-]+)-->[\s\S]*?<!--\/copy-->/g;
const languageLink = /(<a\b[^>]*\bdata-language=[^>]*>)([^<]*)(<\/a>)/g;
/** Scripts, styles and comments as a whole, tags, and the texts between them. */
const tokens =
  /<script\b[\s\S]*?<\/script>|<style\b[\s\S]*?<\/style>|<!--[\s\S]*?-->|<(?:"[^"]*"|'[^']*'|[^"'>])*>|[^<]+/g;
const spokenAttribute = /(\s(?:title|aria-label|placeholder|alt)=")([^"]*)(")/g;

/** The page in a language. A text without a translation stays as it is; a missing paragraph is an error. */
export function localizeHtml(html: string, language: LanguageCode): string {
  if (language === defaultLocale) return html;
  const blocks = copyBlocksFor(language);
  const page = html.replace(copyBlock, (_, key: string) => {
    const paragraph = blocks?.get(key);
    if (paragraph === undefined) throw new Error(`Missing ${language} paragraph: ${key}`);
    return paragraph;
  });
  return replaceTexts(page, (key) => catalogFor(language)?.get(key) ?? catalogs.en.get(key));
}

/**
 * Replaces what people read or hear on a page: texts, tooltips, spoken names, placeholders and descriptions.
 * The names of languages stay, each in its own. `replace` answers undefined for a text that stays too.
 */
export function replaceTexts(html: string, replace: (text: string) => string | undefined): string {
  const names: string[] = [];
  const replaceValue = (value: string) => {
    const text = replace(decodeReferences(value));
    return text === undefined ? value : escapeHtml(text);
  };
  return html
    .replace(languageLink, (_, open: string, name: string, close: string) => {
      names.push(name);
      return `${open}\u{e000}${names.length - 1}\u{e000}${close}`;
    })
    .replace(tokens, (token) => {
      if (/^<(?:script|style|!)/.test(token)) return token;
      if (token.startsWith('<')) {
        return token.replace(
          spokenAttribute,
          (_, open: string, value: string, close: string) => open + replaceValue(value) + close,
        );
      }
      const text = token.trim();
      return text ? token.replace(text, () => replaceValue(text)) : token;
    })
    .replace(/\u{e000}(\d+)\u{e000}/gu, (_, index: string) => names[Number(index)] ?? '');
}

function decodeReferences(value: string): string {
  return value.replace(
    /&(?:amp|quot|#39|lt|gt|#10|#8288);/g,
    (reference) => references[reference] ?? reference,
  );
}

export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\n', '&#10;');
}
