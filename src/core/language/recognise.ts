/** Finds the keys behind a text that is shown, so that it can be said in another language. */
import { catalogFor, catalogs, placeholders, translate } from './i18n.ts';
import { defaultLocale } from './locales.ts';

/** A piece of a text: words that stay as they are, or a key with what stands in its placeholders. */
export type Said = string | { key: string; values: Said[][] };

interface Template {
  key: string;
  pattern: RegExp;
  /** The placeholders' numbers in the order in which they stand in the text. */
  numbers: number[];
  /** Its longest words: a text without them can't match. */
  words: string;
}

interface Suffix {
  key: string;
  text: string;
}

interface Tables {
  exact: ReadonlyMap<string, string>;
  templates: readonly Template[];
  suffixes: readonly Suffix[];
}

const MAX_DEPTH = 3;
const PLACEHOLDER = /\{\d+\}/;
const ANYTHING = '([^]+?)';
const NUMBER = '([\\d.,:\\-−–]+?)';
/** Templates with fewer letters of their own, such as "{0}s", would match half the page. They take numbers only. */
const FEWEST_LETTERS = 3;

const tables = new Map<string, Tables>();

/** What a text in a language or in Korean says, or null when nothing of it is known. */
export function recognise(text: string, language: string): Said[] | null {
  const { exact, templates, suffixes } = tablesOf(language);
  const key = exact.get(text);
  if (key !== undefined) return [{ key, values: [] }];
  const relevant: Tables = {
    exact,
    templates: templates.filter(({ words }) => text.includes(words)),
    suffixes: suffixes.filter((suffix) => text.includes(suffix.text)),
  };
  return parse(text, relevant, 0, new Map());
}

export function say(said: readonly Said[], language: string): string {
  return said
    .map((piece) =>
      typeof piece === 'string'
        ? piece
        : translate(
            piece.key,
            piece.values.map((value) => say(value, language)),
            language,
          ),
    )
    .join('');
}

function parse(
  text: string,
  tables: Tables,
  depth: number,
  known: Map<string, Said[] | null>,
): Said[] | null {
  const id = `${depth}${text}`;
  let said = known.get(id);
  if (said === undefined) {
    said = parseAnew(text, tables, depth, known);
    known.set(id, said);
  }
  return said;
}

function parseAnew(
  text: string,
  tables: Tables,
  depth: number,
  known: Map<string, Said[] | null>,
): Said[] | null {
  const key = tables.exact.get(text);
  if (key !== undefined) return [{ key, values: [] }];
  if (depth > MAX_DEPTH) return null;
  const inner = (part: string) => parse(part, tables, depth + 1, known);

  for (const { key, pattern, numbers } of tables.templates) {
    const found = pattern.exec(text);
    if (!found) continue;
    const values: Said[][] = [];
    for (const [index, number] of numbers.entries()) {
      const value = found[index + 1]!;
      values[number] = inner(value) ?? [value];
    }
    return [{ key, values: Array.from(values, (value) => value ?? []) }];
  }

  const suffix = tables.suffixes.find((end) => text.length > end.text.length && text.endsWith(end.text));
  if (suffix) {
    const head = text.slice(0, -suffix.text.length);
    return [...(inner(head) ?? [head]), { key: suffix.key, values: [] }];
  }

  for (let at = text.indexOf(' '); at > 0; at = text.indexOf(' ', at + 1)) {
    const left = inner(text.slice(0, at));
    const right = left && inner(text.slice(at + 1));
    if (right) return [...left, ' ', ...right];
  }
  return null;
}

function tablesOf(language: string): Tables {
  let found = tables.get(language);
  if (!found) {
    found = buildTables(language);
    tables.set(language, found);
  }
  return found;
}

/** The first key to claim a text keeps it. */
function buildTables(language: string): Tables {
  const own = language === defaultLocale ? null : catalogFor(language);
  const exact = new Map<string, string>();
  const templates: Template[] = [];
  const suffixes: Suffix[] = [];
  for (const [key, english] of catalogs.en) {
    for (const text of new Set([key, own?.get(key) ?? english])) {
      if (PLACEHOLDER.test(text)) {
        const template = templateOf(key, text, countsIn(english));
        if (template) templates.push(template);
        continue;
      }
      if (!exact.has(text)) exact.set(text, key);
      if (/^\s/.test(text)) suffixes.push({ key, text });
    }
  }
  return { exact, templates, suffixes };
}

/** The placeholders on whose value a word depends. */
function countsIn(text: string): ReadonlySet<string> {
  return new Set(Array.from(text.matchAll(/\{(\d+)\|/g), ([, digits]) => digits!));
}

/** Null for a text that has no words of its own. `counts` are the placeholders that take nothing but numbers. */
function templateOf(key: string, text: string, counts: ReadonlySet<string>): Template | null {
  const pieces = text.split(/\{[^{}]*\}/);
  const letters = pieces.join('').replace(/[\s\p{P}\p{S}]/gu, '');
  if (!letters && !text.includes('|')) return null;
  const isShort = letters.length < (/^[\p{Script=Latin}\d]*$/u.test(letters) ? FEWEST_LETTERS : 2);
  const numbers: number[] = [];
  const between = Array.from(text.matchAll(placeholders), ([, digits = '', one, several = '']) => {
    if (one !== undefined) return `(?:${escapePattern(one)}|${escapePattern(several)})`;
    numbers.push(Number(digits));
    return isShort || counts.has(digits) ? NUMBER : ANYTHING;
  });
  return {
    key,
    pattern: new RegExp(
      `^${pieces.map((piece, at) => escapePattern(piece) + (between[at] ?? '')).join('')}$`,
    ),
    numbers,
    words: pieces.reduce((longest, piece) => (piece.length > longest.length ? piece : longest)),
  };
}

function escapePattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
}
