/*
 * Keeps the translations complete and consistent. The first tests compare the entries of all areas
 * with their Korean keys and with each other: placeholders, blanks, quoted names and repeated
 * keys. The later ones go the other way, collecting the Korean texts of the page's markup and of
 * the parsed sources and looking each up in the catalogs. Every test gathers its faults in a list
 * and expects it to be empty, so one run reports them all.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';
import { joinPage } from '../../../tools/page-markup.mjs';
import { areas } from './catalogs/index.ts';
import { copyBlocksFor } from './copy-blocks.ts';
import { catalogs } from './i18n.ts';
import { replaceTexts } from './localize-page.ts';

const source = join(import.meta.dirname, '../..');
const hangul = /[\u3131-\u318e\uac00-\ud7a3]/;
/**
 * Sorted, because another language may need its values in another order. Forms with a singular and
 * a plural, such as {0|frame|frames}, are not counted, so the English may add them to the plain
 * {0} of the key.
 */
const placeholders = (text: string) => (text.match(/\{\d+\}/g) ?? []).sort().join();
const entries = Object.entries(areas).flatMap(([area, texts]) =>
  Object.entries(texts).map(([key, [en, ja]]) => ({ area, key, en, ja })),
);

/** The only texts that are empty, or lose a blank, in another language: what follows them differs there. */
const particles = new Set(['을', '를']);
/**
 * Exempt from the check of the blank at the end only.
 */
const endsAlone = new Set(['당기는 시간(구간 %) ']);

test('every text says the same with the same values and blanks in each language', () => {
  const faults = entries.flatMap(({ area, key, en, ja }) => {
    const found: string[] = [];
    for (const [language, text] of [['English', en] as const, ['Japanese', ja] as const]) {
      if (!text && !particles.has(key)) found.push(`no ${language}`);
      if (hangul.test(text)) found.push(`Korean in the ${language}`);
      if (placeholders(text) !== placeholders(key)) found.push(`other placeholders in the ${language}`);
      // Takes out every well-formed placeholder first; a brace or bar that is left belongs to a
      // broken one. {0|frame} with a single form is caught that way.
      if (text.replace(/\{\d+(?:\|[^{}|]+\|[^{}|]+)?\}/g, '').match(/[{}|]/)) {
        found.push(`broken placeholder in the ${language}`);
      }
      if (/\s$/.test(key) && !/\s$/.test(text) && !endsAlone.has(key)) {
        found.push(`lost blank at the end of the ${language}`);
      }
      // A full-width parenthesis brings its own room.
      if (/^\s/.test(key) && !/^[\s（]/.test(text)) {
        found.push(`lost blank at the start of the ${language}`);
      }
    }
    return found.map((fault) => `${area}: "${key}": ${fault}`);
  });
  expect(faults).toEqual([]);
});

test('a control that a text names in quotes has that name', () => {
  // The name must end where a word ends: “Save” is found in "Save (all)" but not in "Saved".
  const startsWith = (text: string, name: string) =>
    text.startsWith(name) && !/^[\p{L}\p{N}]/u.test(text.slice(name.length));
  // Quotes with braces inside are passed over, since they hold a value and not the name of a
  // control.
  const lost = (['en', 'ja'] as const).flatMap((language) =>
    entries.flatMap((entry) =>
      Array.from(entry[language].matchAll(/[“「]([^“”「」{}]+)[”」]/g), ([, name = '']) => name)
        .filter((name) => !entries.some((other) => startsWith(other[language], name)))
        .map((name) => `${entry.area}: no “${name}” for "${entry[language]}"`),
    ),
  );
  expect(lost).toEqual([]);
});

test('no two areas translate one text differently', () => {
  const first = new Map<string, (typeof entries)[number]>();
  const conflicts = entries.filter((entry) => {
    // The first area with a key sets its translation and later ones are compared with that. Keys
    // within one area are unique already, being keys of an object.
    const other = first.get(entry.key);
    if (!other) first.set(entry.key, entry);
    return other && (other.en !== entry.en || other.ja !== entry.ja);
  });
  expect(conflicts.map(({ area, key }) => `${area} and ${first.get(key)?.area}: "${key}"`)).toEqual([]);
});

test("each Korean text of the page's markup has its translations", async () => {
  const page = await joinPage(join(source, 'page/page.html'), {});
  const missing: string[] = [];
  for (const [, key = ''] of page.matchAll(/<!--copy:([a-z.-]+)-->/g)) {
    for (const language of ['en', 'ja']) {
      if (!copyBlocksFor(language)?.has(key)) missing.push(`paragraph ${key} in ${language}`);
    }
  }
  // The marked paragraphs were checked above by their names, so they are cut out before the other
  // texts are looked up. The call only serves to visit the texts; its result is not used.
  replaceTexts(page.replace(/<!--copy:[\s\S]*?<!--\/copy-->/g, ''), (text) => {
    if (hangul.test(text) && !catalogs.en.has(text)) missing.push(text);
    return undefined;
  });
  expect(missing).toEqual([]);
});

interface SyntaxNode {
  type: string;
  [key: string]: unknown;
}
const isNode = (value: unknown): value is SyntaxNode =>
  typeof value === 'object' && value !== null && typeof (value as SyntaxNode).type === 'string';

/**
 * The Korean texts of a module, in the form in which the catalogs hold them. Texts under a property `ko` belong to a
 * table with its own languages.
 */
function koreanTexts(code: string, file: string): string[] {
  const found: string[] = [];
  // `tagged` is true only for the template that directly follows the tag `t`.
  const visit = (node: SyntaxNode, tagged: boolean): void => {
    if (node.type === 'Property' && (node.key as { name?: string }).name === 'ko') return;
    if (node.type === 'Literal' && typeof node.value === 'string' && hangul.test(node.value)) {
      found.push(node.value);
    }
    if (node.type === 'TemplateLiteral') {
      const pieces = (node.quasis as { value: { cooked: string } }[]).map(({ value }) => value.cooked);
      // Without a starting value the first piece is the start and the index begins at 1, so the
      // first value becomes {0}: `안녕 ${name}!` turns into "안녕 {0}!".
      const key = pieces.reduce((text, piece, index) => `${text}{${index - 1}}${piece}`);
      if (hangul.test(key)) {
        // A template with values but without the tag is already filled when it could be looked up,
        // so no key can match it. The added note keeps it from being found in the catalog, and it
        // is reported even if its pattern has an entry.
        const filled = pieces.length > 1 && !tagged;
        found.push(filled ? `${key} (values are filled in before the text is looked up)` : key);
      }
    }
    const isTag = node.type === 'TaggedTemplateExpression' && (node.tag as { name?: string }).name === 't';
    // Goes on below a template too, so texts inside its values are found. These start untagged
    // again.
    for (const [name, value] of Object.entries(node)) {
      for (const child of Array.isArray(value) ? value : [value]) {
        if (isNode(child)) visit(child, isTag && name === 'quasi');
      }
    }
  };
  visit(parseSync(file, code).program as unknown as SyntaxNode, false);
  return found;
}

test('each Korean text of the sources has its translations', { timeout: 60_000 }, () => {
  // The language folder is left out because its catalogs hold Korean as keys. `join` builds the
  // prefix with the separator of the platform, which the listed paths use as well.
  const modules = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(
    (file) =>
      file.endsWith('.ts') && !/\.(?:test|d)\.ts$/.test(file) && !file.startsWith(join('core', 'language')),
  );
  // Looking in the English catalog is enough, as the first test checks that each entry has both
  // languages.
  const missing = modules.flatMap((file) =>
    koreanTexts(readFileSync(join(source, file), 'utf8'), file)
      .filter((text) => !catalogs.en.has(text))
      .map((text) => `${file}: "${text}"`),
  );
  expect(missing).toEqual([]);
});
