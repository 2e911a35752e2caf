/**
 * The words that somebody is typing, with the styles of single characters, the selection, and an undo history of its own.
 * Knows nothing of the page: rich-text-box.ts shows it and reads keys and input methods.
 */
import { clone } from '#core/base/clone.ts';
import { textStart } from '#core/base/text-start.ts';
import { LONGEST_CONTENT, RUN_STYLE_KEYS } from '#core/graphics/text/text.ts';
import {
  applyParagraphAlignment,
  applyTextRange,
  editTextContent,
  type RangePatch,
  replaceWords,
  withLineFeeds,
} from '#core/graphics/text/text-edit.ts';
import type { RunStyle, TextAlign, TextRecord } from '#core/records/graphics.ts';

export type Words = Pick<TextRecord, 'content' | 'runs' | 'paragraphAligns'>;
export type BaseStyle = RunStyle & Pick<TextRecord, 'align'>;

/** UTF-16 offsets into the words; the caret where both are the same. */
export interface Selection {
  readonly start: number;
  readonly end: number;
}

/** A paragraph in stretches of one style. */
export type Paragraph = readonly { readonly text: string; readonly style: RunStyle }[];

export interface RichText {
  /** Setting them is a step like any other. */
  words: Words;
  /** The style of characters that have none of their own. */
  base: Readonly<BaseStyle>;
  selection: Selection;
  /** The style that the next typed character gets. */
  typingStyle(): RunStyle;
  /** The alignment of the paragraph where the selection begins. */
  typingAlign(): TextAlign;
  paragraphs(): Paragraph[];
  /** Puts words in the place of the selection, or of other ones, as far as a text has room for them. */
  insert(text: string, place?: Selection): void;
  /**
   * Styles the selected characters. Without any, the next ones that are typed get the style, or all characters with
   * `wholeIfCollapsed`.
   */
  style(patch: RangePatch, options?: { wholeIfCollapsed?: boolean }): void;
  toggleBold(): void;
  align(value: TextAlign): void;
  /** An input method starts to put characters together at the selection, shows what it has, and is done. */
  compose(): void;
  composed(content: string): void;
  endComposition(content: string): void;
  undo(): void;
  redo(): void;
}

const MOST_STEPS = 100;

interface Step {
  readonly words: Words;
  /** Where the caret was before the edit, and where it left it. */
  readonly from: Selection;
  readonly to: Selection;
  /** What had been chosen for the next letters. */
  readonly pending: Partial<RunStyle>;
}

export function createRichText(initial: Words, initialBase: Readonly<BaseStyle>): RichText {
  let base = initialBase;
  let words = typable(initial);
  let selection: Selection = { start: 0, end: 0 };
  let pending: Partial<RunStyle> = {};
  /** What the last letters were styled with, once there are none. */
  let emptied: Partial<RunStyle> = {};
  let composition: { words: Words; selection: Selection } | null = null;
  let steps: Step[] = [{ words: clone(words), from: selection, to: selection, pending }];
  let step = 0;

  /** A copy in which each line is a paragraph, and as much a blank as the canvas draws one. */
  function typable(given: Words): Words {
    const { content, ...styles } = clone(given);
    return wordsOf(
      withLineFeeds({ ...styles, content: content.replace(/[\t\v\f]/g, ' '), align: base.align }),
    );
  }

  /** The style that characters have of their own at an offset. */
  function ownStyle(offset: number): Partial<RunStyle> {
    const run = words.runs.find(({ start, end }) => start <= offset && offset < end);
    if (!run) return {};
    const { start: _start, end: _end, ...style } = run;
    return style;
  }

  /** Typed characters continue what stands before the caret, and replace what is selected in its style. */
  function continuedStyle({ start, end }: Selection = selection): Partial<RunStyle> {
    const style = words.content ? ownStyle(start === end && start > 0 ? start - 1 : start) : emptied;
    return { ...style, ...pending };
  }

  function restyle({ start, end }: Selection, patch: RangePatch): void {
    if (start === end || !words.content.trim() || !Object.keys(patch).length) return;
    words = { ...words, runs: applyTextRange({ ...words }, start, end, patch).runs };
  }

  function replace(place: Selection, text: string): void {
    const style = continuedStyle(place);
    words = wordsOf(replaceWords({ ...words, align: base.align }, place.start, place.end, text));
    if (!words.content) emptied = style;
    const end = place.start + text.length;
    restyle({ start: place.start, end }, style);
    selection = { start: end, end };
  }

  function record(from: Selection): void {
    if (JSON.stringify(words) === JSON.stringify(steps[step]!.words)) return;
    const made = { words: clone(words), from, to: selection, pending: { ...pending } };
    steps = [...steps.slice(0, step + 1), made].slice(-MOST_STEPS);
    step = steps.length - 1;
  }

  function setWords(next: Words, { start, end }: Selection = selection): void {
    words = typable(next);
    const { length } = words.content;
    selection = { start: Math.min(start, length), end: Math.min(end, length) };
  }

  /** What an input method has made of the words that were there when it started. */
  function compose(content: string): void {
    if (!composition) return;
    const { start, end } = composition.selection;
    words = composition.words;
    const { length } = content;
    const after = words.content.slice(end);
    const isInPlace = content.startsWith(words.content.slice(0, start)) && content.endsWith(after);
    if (isInPlace && length - after.length >= start) {
      replace({ start, end }, content.slice(start, length - after.length));
    } else {
      words = wordsOf(editTextContent({ ...words, align: base.align }, content));
    }
  }

  return {
    get words() {
      return clone(words);
    },
    set words(next) {
      const from = selection;
      setWords(next);
      record(from);
    },
    get base() {
      return base;
    },
    set base(next) {
      base = next;
    },
    get selection() {
      return selection;
    },
    set selection(next) {
      selection = next;
      // What is typed elsewhere looks like what stands there.
      pending = {};
    },
    typingStyle: () => ({ ...styleOf(base), ...continuedStyle() }),
    typingAlign() {
      const paragraph = words.content.slice(0, selection.start).split('\n').length - 1;
      return words.paragraphAligns[paragraph] ?? base.align;
    },
    paragraphs: () => paragraphsOf(words, base),
    insert(text, place = selection) {
      const from = selection;
      const room = LONGEST_CONTENT - words.content.length + place.end - place.start;
      replace(place, textStart(text, room));
      record(from);
    },
    style(patch, { wholeIfCollapsed = false } = {}) {
      const isWhole = selection.start === selection.end;
      if (isWhole && !(wholeIfCollapsed && words.content.trim())) {
        const { clear, ...style } = patch;
        pending = clear ? styleOf(base) : { ...pending, ...style };
        return;
      }
      restyle(isWhole ? { start: 0, end: words.content.length } : selection, patch);
      if (isWhole) {
        const keys = patch.clear ? RUN_STYLE_KEYS : (Object.keys(patch) as (keyof RunStyle)[]);
        for (const key of keys) delete pending[key];
      }
      record(selection);
    },
    toggleBold() {
      const { start } = selection;
      const bold = pending.bold ?? (start === selection.end ? continuedStyle() : ownStyle(start)).bold;
      this.style({ bold: !(bold ?? base.bold) });
    },
    align(value) {
      const { start, end } = selection;
      words = wordsOf(applyParagraphAlignment({ ...words, align: base.align }, start, end, value));
      record(selection);
    },
    compose() {
      composition = { words, selection };
    },
    composed: compose,
    endComposition(content) {
      const from = composition?.selection ?? selection;
      compose(content);
      composition = null;
      record(from);
    },
    undo() {
      if (!step) return;
      const undone = steps[step]!;
      step -= 1;
      setWords(steps[step]!.words, undone.from);
      pending = { ...undone.pending };
    },
    redo() {
      const next = steps[step + 1];
      if (!next) return;
      step += 1;
      setWords(next.words, next.to);
      pending = { ...next.pending };
    },
  };
}

export function wordsOf({ content, runs, paragraphAligns }: Words): Words {
  return { content, runs, paragraphAligns };
}

function styleOf(base: RunStyle): RunStyle {
  return Object.fromEntries(RUN_STYLE_KEYS.map((key) => [key, base[key]])) as unknown as RunStyle;
}

function paragraphsOf({ content, runs }: Words, base: BaseStyle): Paragraph[] {
  const plain = styleOf(base);
  let offset = 0;
  return content.split('\n').map((line) => {
    const from = offset;
    const to = from + line.length;
    offset = to + 1;
    const cuts = [from, to, ...runs.flatMap(({ start, end }) => [start, end])];
    const inside = [...new Set(cuts)].filter((cut) => cut >= from && cut <= to).sort((a, b) => a - b);
    return inside.slice(1).map((end, piece) => {
      const start = inside[piece]!;
      const run = runs.find((other) => other.start <= start && end <= other.end);
      const { start: _start, end: _end, ...style } = run ?? { start, end };
      return { text: content.slice(start, end), style: { ...plain, ...style } };
    });
  });
}
