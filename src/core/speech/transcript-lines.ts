/** Recognised speech as lines of text. */
import { isFiniteNumber } from '../base/checks.ts';

/** A piece of speech as the model gives it. Times are seconds; the end may be missing. */
export interface SpeechChunk {
  text: string;
  timestamp: [from: number, to: number | null];
}

/** Times are seconds of the source. */
export interface TranscriptLine {
  from: number;
  to: number;
  text: string;
}

export interface LineOptions {
  maxChars?: number;
  /** Where the sound ends that was listened to. */
  audioEnd?: number;
}

/** How long speech lasts that has no end, in seconds. */
const OPEN_LENGTH = 5;

export function transcriptLines(
  chunks: readonly SpeechChunk[],
  { maxChars = 32, audioEnd = Number.POSITIVE_INFINITY }: LineOptions = {},
): TranscriptLine[] {
  const lines = chunks.flatMap(({ text, timestamp: [from, end] }) => {
    const spoken = text.replace(/\s+/g, ' ').trim();
    if (!spoken || !isFiniteNumber(from)) return [];
    const to = isFiniteNumber(end) && end > from ? end : Math.min(from + OPEN_LENGTH, audioEnd);
    return to > from ? timedPieces(splitText(spoken, maxChars), from, to) : [];
  });
  return lines.sort((a, b) => a.from - b.from);
}

/** Each piece lasts as long as its share of the characters. */
function timedPieces(pieces: readonly string[], start: number, end: number): TranscriptLine[] {
  const perCharacter = (end - start) / pieces.reduce((sum, piece) => sum + piece.length, 0);
  let from = start;
  return pieces.map((text) => {
    const to = from + text.length * perCharacter;
    const line = { from, to, text };
    from = to;
    return line;
  });
}

/**
 * Where a text may part, and how much farther from the middle such a place may lie than a better one. No blank follows the marks
 * of Chinese and Japanese.
 */
const BREAKS = [
  { pattern: /[.!?…](?=\s)|[。！？](?=[^。！？」』）”])/g, length: 1, weight: 0.4 },
  { pattern: /,(?=\s)|[，、](?=.)/g, length: 1, weight: 0.7 },
  { pattern: /\s/g, length: 0, weight: 1 },
  // Japanese words end in hiragana, and mostly begin with another script.
  { pattern: /(?<=\p{sc=Hiragana})(?=[\p{sc=Han}\p{sc=Katakana}])/gu, length: 0, weight: 2 },
] as const;

/** Pieces of about equal length, parted where the text pauses. */
export function splitText(text: string, maxChars: number): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > maxChars) {
    const target = rest.length / Math.ceil(rest.length / maxChars);
    const cut = bestBreak(rest.slice(0, maxChars + 1), target) || hardBreak(rest, maxChars);
    pieces.push(rest.slice(0, cut).trim());
    rest = rest.slice(cut).trim();
  }
  return rest ? [...pieces, rest] : pieces;
}

/** Rare characters have two halves, which stay together. */
const hardBreak = (text: string, maxChars: number) =>
  /[\ud800-\udbff]/.test(text.charAt(maxChars - 1)) ? maxChars - 1 : maxChars;

/** 0 when the text has no pause. */
function bestBreak(text: string, target: number): number {
  let best = { at: 0, score: Number.POSITIVE_INFINITY };
  for (const { pattern, length, weight } of BREAKS) {
    for (const { index } of text.matchAll(pattern)) {
      const at = index + length;
      const score = Math.abs(at - target) * weight;
      if (at > 0 && (score < best.score || (score === best.score && at < best.at))) best = { at, score };
    }
  }
  return best.at;
}
