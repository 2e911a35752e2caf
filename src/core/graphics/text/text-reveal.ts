/** What a text shows at a moment of its clip: how many words or characters, and how far its number has counted. */

import { ease } from '../../base/easing.ts';
import type { TextCounter, TextRecord } from '../../records/graphics.ts';
import { graphemes } from './graphemes.ts';
import { LARGEST_COUNT } from './text.ts';

/** One step of a cumulative reveal, as a UTF-16 range of the content. */
export interface RevealUnit {
  index: number;
  length: number;
}

/** Forgives rounding errors where a time meets a step. */
const EPSILON = 1e-8;

/** The number that a counter replaces. A comma behind it belongs to the sentence, and the digit of an emoji like 1️⃣ to that. */
export const COUNT_NUMBER = /[+-]?\d(?:[\d,]*\d)?(?:\.\d+)?(?!\d|\ufe0f?\u20e3)/;

function words(content: string): RevealUnit[] {
  return Array.from(content.matchAll(/\S+/g), (match) => ({ index: match.index, length: match[0].length }));
}

export function wordCount(content: string): number {
  return words(content).length;
}

/** White space costs no step. */
export function revealUnits(text: Pick<TextRecord, 'content' | 'reveal'>): RevealUnit[] {
  if (text.reveal !== 'chars') return words(text.content);
  return graphemes(text.content)
    .filter(({ segment }) => /\S/.test(segment))
    .map(({ segment, index }) => ({ index, length: segment.length }));
}

/** The UTF-16 offset at which a reveal cuts the text off. */
export function revealLimit(text: Pick<TextRecord, 'content' | 'reveal'>, visibleWords: number): number {
  if (visibleWords <= 0) return 0;
  const units = revealUnits(text);
  const last = visibleWords < units.length ? units[Math.ceil(visibleWords) - 1] : undefined;
  return last ? last.index + last.length : text.content.length;
}

type Revealed = Pick<TextRecord, 'content' | 'reveal' | 'revealTiming' | 'revealDuration'>;

/**
 * How many reveal units show. `elapsed` counts the seconds since the clip's first frame and `duration` is
 * the clip's shown length. The first unit shows from the first frame, the last frame shows everything.
 */
export function revealWords(
  text: Revealed,
  elapsed: number,
  duration = Number.POSITIVE_INFINITY,
  fps = 30,
): number {
  const total = revealUnits(text).length;
  if ((text.reveal !== 'words' && text.reveal !== 'chars') || total < 2) return total;
  const available = Math.max(1 / fps, duration);
  const span = text.revealTiming === 'clip' ? available : Math.min(text.revealDuration, available);
  if (elapsed >= available - 1 / fps - EPSILON) return total;
  return Math.min(total, 1 + Math.floor((Math.max(0, elapsed) / span) * total + EPSILON));
}

/** Where the counter stands, or nothing without one. Times are those of `revealWords`. */
export function countValue(
  text: Pick<TextRecord, 'count'>,
  elapsed: number,
  duration = Number.POSITIVE_INFINITY,
  fps = 30,
): number | undefined {
  const counter = text.count;
  if (!counter) return undefined;
  const last = Math.max(0, Math.max(1 / fps, duration) - 1 / fps);
  const span = counter.timing === 'clip' ? last : Math.min(counter.duration, last);
  const progress = span > 0 ? Math.min(1, Math.max(0, elapsed) / span) : 1;
  const value = counter.from + (counter.to - counter.from) * ease(progress, counter.curve);
  // Adding zero keeps a value just below nothing from showing as "-0".
  return Number(value.toFixed(counter.decimals)) + 0;
}

export function formatCount(value: number, counter: Pick<TextCounter, 'decimals' | 'grouping'>): string {
  return value.toLocaleString('en-US', {
    minimumFractionDigits: counter.decimals,
    maximumFractionDigits: counter.decimals,
    useGrouping: counter.grouping,
  });
}

type Counted = Pick<TextRecord, 'content' | 'runs' | 'count'>;

/** The content with its first number at a counter's value, and where the offsets behind that go. */
function countedContent({ content, count }: Counted, value: number | undefined) {
  const match = COUNT_NUMBER.exec(content);
  if (value === undefined || !count || !match) return null;
  const plus = match[0].startsWith('+') && value > 0 ? '+' : '';
  const number = plus + formatCount(value, count);
  const start = match.index;
  const end = start + match[0].length;
  return {
    content: content.slice(0, start) + number + content.slice(end),
    moved(offset: number): number {
      if (offset <= start) return offset;
      return offset >= end
        ? offset + number.length - match[0].length
        : Math.min(offset, start + number.length);
    },
  };
}

/** The text with its first number at a counter's value; the runs behind it move along. */
export function countedText<T extends Counted>(text: T, value: number | undefined): T {
  const counted = countedContent(text, value);
  if (!counted) return text;
  const { content, moved } = counted;
  return {
    ...text,
    content,
    runs: text.runs
      .map((run) => ({ ...run, start: moved(run.start), end: moved(run.end) }))
      .filter((run) => run.end > run.start),
  };
}

/** How many reveal units of the counted text show when so many of the stored one do: its number may be longer. */
export function countedWords(
  text: Counted & Pick<TextRecord, 'reveal'>,
  value: number | undefined,
  visibleWords: number,
): number {
  const counted = countedContent(text, value);
  if (!counted) return visibleWords;
  const limit = counted.moved(revealLimit(text, visibleWords));
  return revealUnits({ ...text, content: counted.content }).filter(({ index }) => index < limit).length;
}

const MOST_DECIMALS = 3;

/** What a new counter ends on in words without a number. */
export const USUAL_COUNT = 100;

/** What counts to the first number in the words, and writes it as they do. */
export function numberInWords(words: string): (Pick<TextCounter, 'to'> & Partial<TextCounter>) | null {
  const written = COUNT_NUMBER.exec(words)?.[0];
  if (!written) return null;
  const number = written.replaceAll(',', '');
  const to = Number(number);
  return {
    to,
    decimals: Math.min(MOST_DECIMALS, number.split('.')[1]?.length ?? 0),
    // A shorter number doesn't tell.
    ...(Math.abs(to) >= 1000 && { grouping: /,\d/.test(written) }),
  };
}

/**
 * A text whose counter ended on the number that was in its words goes on to the one that is there now, also where there was none. It
 * may be written by its start instead.
 */
export function countToWords<T extends Pick<TextRecord, 'content' | 'count'>>(
  text: T,
  wordsBefore: string,
): T {
  const { count, content } = text;
  const before = numberInWords(wordsBefore);
  if (!count || count.to !== (before?.to ?? USUAL_COUNT)) return text;
  const next = numberInWords(content);
  const isCounted = next && Math.abs(next.to) <= LARGEST_COUNT && next.to !== count.from;
  if (!isCounted) return text;
  // What is written as before may have been chosen otherwise for the counter.
  const news = Object.entries(next).filter(([key, value]) => value !== before?.[key as keyof TextCounter]);
  return { ...text, count: { ...count, ...Object.fromEntries(news) } };
}
