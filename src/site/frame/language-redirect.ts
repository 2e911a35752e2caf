/**
 * The script in the head of every page that remembers which language a visitor picks, and brings first-time visitors of
 * the Korean pages to the language of their browser.
 */
import { defaultLocale, fallbackLocale } from '#core/language/locales.ts';
import { languages, pagePath } from '../addresses.ts';
import { inlineScript } from '../markup.ts';

interface LanguagePage {
  language: string;
  /** Where this page lies in each language. */
  paths: Record<string, string>;
  storageKey: string;
  fallback: string;
  default: string;
}

export function languageScript(language: string, section: string): string {
  const paths = Object.fromEntries(languages.map((code) => [code, pagePath(code, section)]));
  const page = {
    language,
    paths,
    storageKey: 'vimbrel.lang',
    fallback: fallbackLocale,
    default: defaultLocale,
  };
  return inlineScript(chooseLanguage, page).text;
}

/** Runs in the page, before its body is read. */
export function chooseLanguage(page: LanguagePage): void {
  const isKnown = (code: string) => Object.hasOwn(page.paths, code);
  let saved = '';
  try {
    saved = localStorage.getItem(page.storageKey) ?? '';
  } catch {}
  document.addEventListener(
    'click',
    (event) => {
      const link = (event.target as Element).closest?.<HTMLElement>('a[data-language]');
      const code = link?.dataset.language ?? '';
      if (!isKnown(code)) return;
      try {
        localStorage.setItem(page.storageKey, code);
      } catch {}
    },
    true,
  );
  const isCrawler = /bot|crawl|spider|slurp|preview|lighthouse/i.test(navigator.userAgent);
  const isApplication = matchMedia('(display-mode: standalone)').matches || 'vimbrelDesktop' in window;
  if (isCrawler || isApplication) return;

  /** The first of the browser's languages that the site has. */
  const preferred = () => {
    for (const entry of navigator.languages?.length ? navigator.languages : [navigator.language]) {
      const tag = (entry ?? '').toLowerCase().replaceAll('_', '-');
      const parts = tag.split('-');
      const isTraditional = parts.some((part) => ['hant', 'tw', 'hk', 'mo'].includes(part));
      const chinese = isTraditional ? ['zh-Hant', 'zh-Hans'] : ['zh-Hans', 'zh-Hant'];
      const code = (parts[0] === 'zh' ? chinese : [tag, parts[0]!]).find(isKnown);
      if (code) return code;
    }
    return page.fallback;
  };
  const own = page.language === page.default ? preferred() : page.language;
  const wanted = isKnown(saved) ? saved : own;
  if (wanted !== page.language) location.replace(page.paths[wanted] + location.search + location.hash);
}
