/** Edits of a text: styles of a range or of the whole, new words that keep their styles, shared style groups. */

import { clone } from '../../base/clone.ts';
import { textStart } from '../../base/text-start.ts';
import { t } from '../../language/i18n.ts';
import type {
  RunStyle,
  TextAlign,
  TextCounter,
  TextLabel,
  TextRecord,
  TextRun,
} from '../../records/graphics.ts';
import type { Layer } from '../../records/project.ts';
import { graphemes } from './graphemes.ts';
import {
  normalizeParagraphAligns,
  normalizeText,
  normalizeTextRuns,
  RUN_STYLE_KEYS,
  TEXT_APPEARANCE_KEYS,
} from './text.ts';
import { countToWords, wordCount } from './text-reveal.ts';
import { STYLE_GROUPS, type StyleGroup } from './text-style.ts';

/** `clear` removes the characters' own styles. */
export type RangePatch = Partial<RunStyle> & { clear?: boolean };
export type StylePatch = Partial<Omit<TextRecord, 'label' | 'count'>> & {
  /** Null takes the name tag or the counter away. */
  label?: TextLabel | null;
  count?: TextCounter | null;
  clear?: boolean;
};

/** The keys of the whole text that `patchTextStyle` takes over, beside those of the characters. */
const WHOLE_TEXT_KEYS = [
  ...TEXT_APPEARANCE_KEYS,
  'label',
  'background',
  'backgroundOpacity',
  'box',
  'reveal',
  'revealTiming',
  'revealDuration',
  'count',
  'role',
  'letterSpacing',
  'lineHeight',
  'italic',
  'colorTo',
  'gradientAngle',
  'outerOutlineColor',
  'outerOutlineWidth',
  'extrudeColor',
  'extrudeDepth',
  'extrudeAngle',
  'glowColor',
  'glowRadius',
  'shadowColor',
  'shadowBlur',
  'shadowOffsetX',
  'shadowOffsetY',
  'texture',
  'textureOpacity',
  'textureAngle',
  'textureScale',
  'textureColor',
  'warp',
  'warpBend',
] as const satisfies readonly (keyof TextRecord)[];

type Part<K extends string> = { [key in K]?: unknown };

function copyKeys<K extends string>(target: Part<K>, source: Part<K>, keys: readonly K[]): void {
  for (const key of keys) if (source[key] !== undefined) target[key] = source[key];
}

function isStyled(run: TextRun): boolean {
  return RUN_STYLE_KEYS.some((key) => run[key] !== undefined);
}

/** Drops the styles named by `keys` from every run, and the runs that have none left. */
function withoutRunStyles(runs: readonly TextRun[], keys: readonly (keyof RunStyle)[]): TextRun[] {
  return runs
    .map((run) => {
      const rest = { ...run };
      for (const key of keys) delete rest[key];
      return rest;
    })
    .filter(isStyled);
}

/** Styles the characters from `start` up to `end`, widened to whole graphemes. */
export function applyTextRange(value: unknown, start: number, end: number, patch: RangePatch): TextRecord {
  const text = normalizeText(value);
  const { content, runs } = text;
  if (
    !Number.isInteger(start) ||
    !Number.isInteger(end) ||
    start < 0 ||
    end <= start ||
    end > content.length
  ) {
    throw new Error(t('문구에서 꾸밀 글자를 먼저 선택하세요.'));
  }
  const [from, to] = widenToGraphemes(content, start, end);
  const cuts = [0, content.length, from, to, ...runs.flatMap((run) => [run.start, run.end])];
  const offsets = [...new Set(cuts)].sort((a, b) => a - b);
  const styled: TextRun[] = [];
  let next = 0;
  for (const [index, pieceEnd] of offsets.slice(1).entries()) {
    const piece: TextRun = { start: offsets[index]!, end: pieceEnd };
    while (next < runs.length && runs[next]!.end <= piece.start) next += 1;
    const run = runs[next];
    const inside = piece.start >= from && piece.end <= to;
    if (run && run.start <= piece.start && !(inside && patch.clear)) copyKeys(piece, run, RUN_STYLE_KEYS);
    if (inside) copyKeys(piece, patch, RUN_STYLE_KEYS);
    if (!isStyled(piece)) continue;
    const last = styled.at(-1);
    if (last?.end === piece.start && RUN_STYLE_KEYS.every((key) => last[key] === piece[key])) {
      last.end = piece.end;
    } else {
      styled.push(piece);
    }
  }
  return normalizeText({ ...text, runs: styled });
}

function widenToGraphemes(content: string, start: number, end: number): [from: number, to: number] {
  let from = start;
  let to = end;
  for (const { index, segment } of graphemes(content)) {
    const stop = index + segment.length;
    if (index <= start && start < stop) from = index;
    if (index < end && end <= stop) to = stop;
  }
  return [from, to];
}

type Words = Pick<TextRecord, 'content' | 'runs' | 'paragraphAligns' | 'align'>;

type Rewritten<T> = T & Pick<Words, 'content' | 'runs' | 'paragraphAligns'>;

/**
 * Gives a text new words. Styles outside the changed part stay with their characters; the new part has none.
 * The result isn't checked, since an empty text is fine while somebody types.
 */
export function editTextContent<T extends Partial<Words>>(value: T, content: string): Rewritten<T> {
  const old = value.content ?? '';
  if (typeof content !== 'string') throw new Error(t('텍스트 내용·설정을 확인하세요.'));
  const { prefix, suffix } = sharedEnds(old, content);
  return replaceWords(value, prefix, old.length - suffix, content.slice(prefix, content.length - suffix));
}

/** How many letters two contents have in common at their beginnings, and behind those at their ends. */
function sharedEnds(old: string, content: string): { prefix: number; suffix: number } {
  const shorter = Math.min(old.length, content.length);
  let prefix = 0;
  while (prefix < shorter && old[prefix] === content[prefix]) prefix += 1;
  let suffix = 0;
  while (suffix < shorter - prefix && old.at(-1 - suffix) === content.at(-1 - suffix)) suffix += 1;
  return { prefix, suffix };
}

/** Whether a content says something else, and isn't just corrected: that has as many words, and most letters of before. */
export function isSomethingElse(old: string, content: string): boolean {
  const { prefix, suffix } = sharedEnds(old, content);
  const isShort = prefix + suffix < 0.75 * Math.max(old.length, content.length);
  return old !== content && (isShort || wordCount(old) !== wordCount(content));
}

/** The same for words that take the place of those from `start` up to `end`. */
export function replaceWords<T extends Partial<Words>>(
  value: T,
  start: number,
  end: number,
  words: string,
): Rewritten<T> {
  const old = value.content ?? '';
  const content = old.slice(0, start) + words + old.slice(end);
  const shift = content.length - old.length;
  const aligns = normalizeParagraphAligns(value.paragraphAligns, old, value.align);
  const runs = normalizeTextRuns(value.runs ?? [], old).flatMap((run) => {
    const before = { ...run, end: Math.min(start, run.end) };
    const after = { ...run, start: Math.max(end, run.start) + shift, end: run.end + shift };
    return [before, after].filter((part) => part.end > part.start);
  });
  const paragraphs = paragraphStarts(old);
  // Lines that go with their ends take their alignment along.
  const areLinesGone = !words && end > start && old[end - 1] === '\n';
  const paragraphAligns = paragraphStarts(content).map((offset) => {
    let origin = start;
    if (offset < start || (offset === start && !areLinesGone)) origin = offset;
    else if (offset >= end + shift) origin = offset - shift;
    return aligns[paragraphAt(paragraphs, origin)] ?? value.align ?? 'center';
  });
  return { ...value, content, runs, paragraphAligns };
}

/** Ends lines by line feeds alone, as people type them. Texts from other programs may have carriage returns. */
export function withLineFeeds<T extends Words>(value: T): T {
  const returns = [...value.content.matchAll(/\r(\n?)/g)].reverse();
  return returns.reduce(
    (text, { index, 1: feed }) => replaceWords(text, index, index + 1, feed ? '' : '\n'),
    value,
  );
}

function paragraphStarts(content: string): number[] {
  return [0, ...Array.from(content.matchAll(/\n/g), (match) => match.index + 1)];
}

/** The index of the paragraph that holds an offset. */
function paragraphAt(starts: readonly number[], offset: number): number {
  return starts.findLastIndex((start) => start <= offset);
}

/** Styles a whole text: what the patch sets, no single character keeps to itself. */
export function patchTextStyle(value: TextRecord, patch: StylePatch): TextRecord {
  const text = { ...value };
  copyKeys(text, patch, [...RUN_STYLE_KEYS, ...WHOLE_TEXT_KEYS]);
  const changed = RUN_STYLE_KEYS.filter((key) => patch[key] !== undefined);
  text.runs = patch.clear ? [] : withoutRunStyles(value.runs ?? [], changed);
  if (patch.align !== undefined) {
    text.align = patch.align;
    text.paragraphAligns = text.content.split('\n').map(() => text.align);
  }
  return normalizeText(text);
}

/** The target with the chosen groups of style taken from the source; its words stay its own. */
export function shareTextStyle(
  given: TextRecord,
  target: TextRecord,
  groupIds: readonly string[],
): TextRecord {
  // While somebody types, the style of the whole text is that of each character.
  const source = foldTextRuns(given);
  const text: Partial<TextRecord> = { ...target };
  const shared = STYLE_GROUPS.filter(({ id }) => groupIds.includes(id));
  for (const group of shared) {
    for (const key of group.keys ?? []) Reflect.set(text, key, clone(source[key]));
    if (group.paragraphs) shareParagraphs(source, text);
    if (group.id === 'boxSize' && !source.box) {
      // Without a box the lines end by these.
      const { layoutWidth, maxWidth } = source;
      Object.assign(text, { box: null, layoutWidth, maxWidth });
    } else if (group.box && source.box) text.box = sharedBox(source.box, text.box, group.box);
  }
  const taken = shared.flatMap((group) => group.keys ?? []);
  text.runs = withoutRunStyles(
    target.runs ?? [],
    RUN_STYLE_KEYS.filter((key) => taken.includes(key)),
  );
  return normalizeText(text);
}

function shareParagraphs(source: TextRecord, target: Partial<TextRecord>): void {
  const given = source.paragraphAligns ?? [];
  const aligns: TextAlign[] = given.length ? given : [source.align ?? 'center'];
  const paragraphs = (target.content ?? '').split('\n');
  target.align = aligns[0]!;
  target.paragraphAligns = paragraphs.map((_, index) => aligns[Math.min(index, aligns.length - 1)]!);
}

type Box = NonNullable<TextRecord['box']>;

function sharedBox(source: Box, target: Box | null | undefined, keys: NonNullable<StyleGroup['box']>): Box {
  const box = { ...(target ?? source) };
  copyKeys(box, source, keys);
  // A padding that the new size can't hold would refuse the whole text.
  box.padding = Math.min(box.padding, Math.floor((Math.min(box.width, box.height) - 1) / 2));
  return box;
}

/** Makes a style that every character carries a style of the text itself. */
export function foldTextRuns(value: unknown): TextRecord {
  const text = normalizeText(value);
  const folded = foldedRuns(text);
  return normalizeText({ ...text, ...folded, runs: folded.runs.filter(isStyled) });
}

/** The styles that all characters carry, and the runs without them. */
function foldedRuns(text: Partial<Words>): Partial<RunStyle> & Pick<Words, 'runs'> {
  const { content = '' } = text;
  const runs = normalizeTextRuns(text.runs ?? [], content);
  const gapless = runs.every((run, index) => run.start === (runs[index - 1]?.end ?? 0));
  if (!runs.length || !gapless || runs.at(-1)!.end !== content.length) return { runs };
  const common = RUN_STYLE_KEYS.filter((key) => {
    const style = runs[0]![key];
    return style !== undefined && runs.every((run) => run[key] === style);
  });
  const shared: Partial<RunStyle> = {};
  copyKeys(shared, runs[0]!, common);
  return { ...shared, runs: withoutRunStyles(runs, common) };
}

/**
 * Gives a text new words from elsewhere, as an agent writes them. A style of all the old ones is that of the new ones, and a counter goes on
 * to their number.
 */
export function rewordText<T extends Partial<TextRecord>>(value: T, content: string): Rewritten<T> {
  const text = editTextContent({ ...value, ...foldedRuns(value) }, content);
  return countToWords(text, value.content ?? '');
}

/** Aligns the paragraphs that a range touches; an empty range touches the caret's paragraph. */
export function applyParagraphAlignment<T extends Partial<Words>>(
  value: T,
  start: number,
  end: number,
  align: TextAlign,
): T & Pick<Words, 'paragraphAligns'> {
  const content = value.content ?? '';
  const paragraphAligns = normalizeParagraphAligns(value.paragraphAligns, content, value.align);
  const known = align === 'left' || align === 'center' || align === 'right';
  if (!known || !(start >= 0 && end >= start && end <= content.length)) {
    throw new Error(t('텍스트 설정 오류'));
  }
  const starts = paragraphStarts(content);
  const last = paragraphAt(starts, end > start ? end - 1 : end);
  paragraphAligns.fill(align, paragraphAt(starts, start), last + 1);
  return { ...value, paragraphAligns };
}

/** Clips of texts are called by their words. */
export function nameOfText({ content }: Pick<TextRecord, 'content'>): string {
  return textStart(content.replace(/\s+/g, ' '), 80);
}

/** Whether a clip's name only follows its words, and is nobody's wish. */
export function isCalledByWords({ name, nameCustom, autoName, text }: Layer): boolean {
  if (!name || nameCustom || typeof text?.content !== 'string') return false;
  return Boolean(autoName) || nameOfText(text).startsWith(name);
}
