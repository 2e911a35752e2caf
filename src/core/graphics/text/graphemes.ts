/** Text as a reader counts it: extended grapheme clusters, while stored ranges count UTF-16 units. */

export interface Grapheme {
  segment: string;
  /** The UTF-16 offset of its first unit. */
  index: number;
}

let segmenter: Intl.Segmenter | undefined;

export function graphemes(content: string): Grapheme[] {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return Array.from(segmenter.segment(content), ({ segment, index }) => ({ segment, index }));
}
