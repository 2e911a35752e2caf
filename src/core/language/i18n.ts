/**
 * Texts for people: looked up by their Korean wording, with `{0}`, `{1}`, … in place of values. Where a language has a
 * word for one thing and another for several, `{0|clip|clips}` chooses by the value.
 */
import { RIGHT_TO_LEFT } from '../base/right-to-left.ts';
import { catalogs } from './catalogs/index.ts';
import { defaultLocale, isLanguage, type LanguageCode, localeInfo, normalizeLocale } from './locales.ts';

export { catalogs };

/** The current language. A live binding: every module sees what the last `setLocale` set. */
export let locale: LanguageCode = languageAtLoad();
/** The locale in which times, dates and numbers are written for people. */
export let dateLocale: string = localeInfo(locale).date;

/** `{0}`, or `{0|one|several}`. */
export const placeholders = /\{(\d+)(?:\|([^{}|]*)\|([^{}|]*))?\}/g;

type Listener = (next: LanguageCode, previous: LanguageCode) => void;

const tables: { target: object; build: () => object }[] = [];
const listeners = new Set<Listener>();

function languageAtLoad(): LanguageCode {
  const page = globalThis as {
    vimbrelDesktop?: { language?: () => unknown };
    document?: { documentElement?: { lang?: string } };
  };
  return (
    normalizeLocale(page.vimbrelDesktop?.language?.()) ??
    normalizeLocale(page.document?.documentElement?.lang) ??
    defaultLocale
  );
}

export function catalogFor(language: string): ReadonlyMap<string, string> | null {
  return language === 'en' || language === 'ja' ? catalogs[language] : null;
}

/**
 * The text of a key in a language. A missing text falls back to English, then to the key itself.
 * Values are inserted as they are, in one pass; a placeholder without a value stays as written.
 */
export function translate(key: string, values: readonly unknown[] = [], language: string = locale): string {
  const source =
    language === defaultLocale ? key : (catalogFor(language)?.get(key) ?? catalogs.en.get(key) ?? key);
  if (!values.length) return source;
  return source.replace(placeholders, (placeholder, digits: string, one?: string, several?: string) => {
    const value = values[Number(digits)];
    if (Number(digits) >= values.length) return placeholder;
    return String(one === undefined ? value : Number(value) === 1 ? one : several);
  });
}

/** `t('키', value)` or, as a template tag, t`키 ${value}`, which looks up "키 {0}". */
export function t(key: string | TemplateStringsArray, ...values: unknown[]): string {
  if (typeof key === 'string') return translate(key, values);
  return translate(
    key.reduce((text, piece, index) => `${text}{${index - 1}}${piece}`),
    values,
  );
}

/** A name within a longer text. One that is read from right to left would draw the numbers after it to its own side. */
export function isolated(name: string): string {
  return RIGHT_TO_LEFT.test(name) ? `\u2066${name}\u2069` : name;
}

export function htmlLang(): string {
  return localeInfo(locale).tag;
}

export function languagePath(language: string): string {
  return localeInfo(language).path;
}

/** Builds a table of labels that keeps its object and follows the language. */
export function localized<T extends object>(build: () => T): T {
  const target = build();
  tables.push({ target, build });
  return target;
}

/** Runs `listener(next, previous)` after each change of language; returns how to stop that. */
export function onLocaleChange(listener: Listener): () => boolean {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function setLocale(next: unknown): boolean {
  if (!isLanguage(next) || next === locale) return false;
  const previous = locale;
  locale = next;
  dateLocale = localeInfo(next).date;
  for (const { target, build } of tables) syncStrings(target, build());
  for (const listener of listeners) listener(next, previous);
  return true;
}

/** Runs something whose errors go to readers of another language. Tables of labels stay as they are. */
export function inLanguage<Result>(language: LanguageCode, run: () => Result): Result {
  const previous = locale;
  locale = language;
  try {
    return run();
  } finally {
    locale = previous;
  }
}

/** Writes the texts of a freshly built table into the one that others hold. */
function syncStrings(target: object, fresh: object): void {
  const old = target as Record<string, unknown>;
  for (const [key, value] of Object.entries(fresh)) {
    if (typeof value === 'string') {
      if (old[key] !== value) Reflect.set(old, key, value);
    } else if (isObject(value) && isObject(old[key])) {
      syncStrings(old[key], value);
    }
  }
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

export interface LanguageTransfer<Handle> {
  record: object;
  /** Where the project file is saved, if it was. */
  handle: Handle | null;
  /** The undo step that was last saved, -1 when none was. */
  index: number;
  write(backup: object): Promise<unknown>;
  remember(token: string): void | Promise<void>;
  token?: string;
}

/** Keeps the whole work in the browser's backup before the page of another language opens. */
export async function prepareLanguageTransfer<Handle>(transfer: LanguageTransfer<Handle>): Promise<string> {
  const { record, handle, index, write, remember, token = crypto.randomUUID() } = transfer;
  const saved = await write({ ...record, transfer: { token, handle, savedIndex: index } });
  if (!saved) throw new Error(t('작업을 보존하지 못했습니다. 프로젝트를 저장한 뒤 언어를 변경하세요.'));
  await remember(token);
  return token;
}
