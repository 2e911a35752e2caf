/**
 * An element that people type styled words into. The words live in rich-text.ts, and every edit is made there: the browser
 * only says what it would do. Input methods alone write into the element themselves, and are read back.
 */

import { letterKey } from '#core/base/letter-key.ts';
import { RUN_STYLE_KEYS } from '#core/graphics/text/text.ts';
import type { RangePatch } from '#core/graphics/text/text-edit.ts';
import type { RunStyle, TextAlign, TextRecord } from '#core/records/graphics.ts';
import { canvasLineShift } from '../../draw/canvas-text.ts';
import { faceOf } from '../../draw/text-canvas.ts';
import { windowOf } from '../../kit/elements.ts';
import { createRichText, type Paragraph, type RichText, type Selection, type Words } from './rich-text.ts';
import { gapBefore } from './typed-lines.ts';

export interface RichTextBox {
  readonly text: Pick<RichText, 'words' | 'selection' | 'typingStyle' | 'typingAlign'>;
  style(patch: RangePatch, options?: { wholeIfCollapsed?: boolean }): void;
  align(value: TextAlign): void;
  /** Gives it the focus back, with the characters selected that were. */
  returnFocus(): void;
  /** Shows the letters in the text's present style. */
  restyle(text: TextRecord): void;
  /** Takes over words that came from elsewhere. */
  replace(words: Words): void;
  /** Gives it the focus, with all characters selected or the caret at the end. */
  focus(all?: boolean): void;
  /** Ends what it does outside of the element. */
  dispose(): void;
}

export interface RichTextBoxOptions {
  /** The words with their base style. Lengths are pixels of the element. */
  text: TextRecord;
  onChange(words: Words): void;
  onSelection(): void;
}

/** What of a text decides how its letters look and stand. */
const LETTER_KEYS = [...RUN_STYLE_KEYS, 'align', 'letterSpacing', 'lineHeight'] as const;

export function createRichTextBox(
  element: HTMLElement,
  { text: initial, onChange, onSelection }: RichTextBoxOptions,
): RichTextBox {
  let base = initial;
  const text = createRichText(base, base);
  const page = element.ownerDocument;
  let isComposing = false;
  /** The selection was made from its end on, and the keys that change it go on there. */
  let isBackward = false;

  const hasFocus = () => page.activeElement === element;

  function show({ focus = false } = {}): void {
    const wanted = text.paragraphs().map((paragraph, index) => paragraphElement(paragraph, index, base));
    if (!focus && !hasFocus()) markSelection(wanted, text.selection);
    // The browser keeps its caret and its input method in what stays.
    for (const [index, paragraph] of wanted.entries()) {
      const shown = element.childNodes[index];
      if (!shown) element.append(paragraph);
      else if (!shown.isEqualNode(paragraph)) shown.replaceWith(paragraph);
    }
    while (element.childNodes.length > wanted.length) element.lastChild!.remove();
    if (focus || hasFocus()) select(text.selection);
  }

  /** An input method would lose its place in other elements. */
  function restyleShown(): void {
    const pieces = element.querySelectorAll('span');
    const wanted = text.paragraphs().flatMap((paragraph, index) => {
      return [...paragraphElement(paragraph, index, base).querySelectorAll('span')];
    });
    for (const [index, { style }] of wanted.entries()) pieces[index]?.setAttribute('style', style.cssText);
  }

  function edit(change: () => void, options?: { focus: boolean }): void {
    const before = JSON.stringify(text.words);
    change();
    show(options);
    if (JSON.stringify(text.words) !== before) {
      onChange(text.words);
      // The browser tells nobody of an edit that was taken over, and autosaves wait to be told.
      element.dispatchEvent(new InputEvent('input', { bubbles: true }));
    }
    onSelection();
  }

  function select({ start, end }: Selection): void {
    if (!hasFocus()) element.focus({ preventScroll: true });
    const from = placeAt(element, start);
    const to = start === end ? from : placeAt(element, end);
    const [base, extent] = isBackward ? [to, from] : [from, to];
    windowOf(element).getSelection()?.setBaseAndExtent(base.node, base.offset, extent.node, extent.offset);
  }

  function readSelection(): void {
    const selection = windowOf(element).getSelection();
    if (isComposing || !selection?.rangeCount) return;
    const range = selection.getRangeAt(0);
    if (!element.contains(range.startContainer) || !element.contains(range.endContainer)) return;
    isBackward = selection.focusNode === range.startContainer && selection.focusOffset === range.startOffset;
    const next = rangeOffsets(element, range);
    if (next.start === text.selection.start && next.end === text.selection.end) return;
    text.selection = next;
    onSelection();
  }

  function followSelection(): void {
    if (hasFocus()) readSelection();
  }

  element.addEventListener('beforeinput', (event) => {
    // An input method's changes can't be taken over, only followed.
    if (isComposing || event.inputType === 'insertCompositionText') return;
    event.preventDefault();
    readSelection();
    if (event.inputType === 'historyUndo') edit(text.undo);
    else if (event.inputType === 'historyRedo') edit(text.redo);
    else if (/^(insert|delete)/.test(event.inputType)) {
      const words = insertedText(event);
      // A picture has none to put in the place of those that are selected.
      if (!words && event.inputType.startsWith('insertFrom')) return;
      edit(() => text.insert(words, editedPlace(event, element, text)));
    }
  });

  element.addEventListener('compositionstart', () => {
    readSelection();
    isComposing = true;
    text.compose();
    const { start, end } = text.selection;
    const { content } = text.words;
    if (!content.slice(start, end).includes('\n')) return;
    // Over several lines the browser would lose its place, and write every step beside the last.
    text.composed(content.slice(0, start) + content.slice(end));
    show();
  });
  element.addEventListener('input', () => {
    const content = readWords(element);
    if (isComposing) {
      text.composed(content);
      onChange(text.words);
    } else if (content !== text.words.content) {
      // Extensions of the browser, such as those that take dictation, write without asking first.
      text.compose();
      edit(() => text.endComposition(content));
    }
  });
  element.addEventListener('compositionend', endComposition);

  function endComposition(): void {
    if (!isComposing) return;
    isComposing = false;
    edit(() => text.endComposition(readWords(element)));
  }

  element.addEventListener('keydown', (event) => {
    if (event.isComposing || !(event.ctrlKey || event.metaKey) || event.altKey) return;
    const key = letterKey(event);
    if (key !== 'b' && key !== 'z') return;
    event.preventDefault();
    readSelection();
    if (key === 'b') edit(() => text.toggleBold());
    else edit(event.shiftKey ? text.redo : text.undo);
  });
  for (const name of ['dragover', 'drop'] as const) {
    element.addEventListener(name, (event) => event.preventDefault());
  }
  element.addEventListener('click', ({ detail }) => {
    if (detail < 3) return;
    readSelection();
    const { start, end } = text.selection;
    if (end === start || text.words.content[end - 1] !== '\n') return;
    // A third click takes the end of the line along, without which the next line would join what is typed.
    text.selection = { start, end: end - 1 };
    select(text.selection);
    onSelection();
  });
  // The page tells of a selection late. By then the focus may be in the panel, whose fields style what was selected.
  element.addEventListener('blur', () => {
    readSelection();
    show();
  });
  page.addEventListener('selectionchange', followSelection);
  show();

  return {
    text,
    style: (patch, options) => edit(() => text.style(patch, options)),
    align: (value) => edit(() => text.align(value)),
    returnFocus() {
      // An element that was moved in the page hears nothing more of what an input method was at.
      endComposition();
      select(text.selection);
    },
    restyle(next) {
      if (LETTER_KEYS.every((key) => base[key] === next[key])) return;
      base = next;
      text.base = next;
      if (isComposing) restyleShown();
      else show();
    },
    replace(words) {
      const isAtEnd = text.selection.start === text.words.content.length;
      text.words = words;
      const end = words.content.length;
      if (isAtEnd) text.selection = { start: end, end };
      show();
    },
    focus(all = false) {
      const end = text.words.content.length;
      text.selection = { start: all ? 0 : end, end };
      isBackward = false;
      select(text.selection);
      onSelection();
    },
    dispose: () => page.removeEventListener('selectionchange', followSelection),
  };
}

/** Office programs break lines within a paragraph by characters of their own. */
const LINE_BREAKS = /\r\n?|[\v\f\u0085\u2028\u2029]/g;

/** Plain words only, whatever a paste brings. A canvas draws a tab as a blank. */
function insertedText({ inputType, data, dataTransfer }: InputEvent): string {
  if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') return '\n';
  if (!inputType.startsWith('insert')) return '';
  return (data ?? dataTransfer?.getData('text/plain') ?? '').replace(LINE_BREAKS, '\n').replaceAll('\t', ' ');
}

/** What an edit replaces: the selection, or around a caret what the browser would delete. */
function editedPlace(event: InputEvent, element: HTMLElement, { selection, words }: RichText): Selection {
  const { start, end } = selection;
  if (start !== end) return selection;
  // At the edge of a line the browser names a word of the next one too, but then only joins the two.
  const { content } = words;
  if (/^delete.*Backward$/.test(event.inputType) && content[start - 1] === '\n')
    return { start: start - 1, end };
  if (/^delete.*Forward$/.test(event.inputType) && content[end] === '\n') return { start, end: end + 1 };
  const [range] = event.getTargetRanges();
  return range ? rangeOffsets(element, range) : selection;
}

function paragraphElement(pieces: Paragraph, index: number, base: TextRecord): HTMLElement {
  const paragraph = document.createElement('div');
  if (!pieces.length) {
    const height = lineHeight(base, base);
    Object.assign(paragraph.style, { fontSize: `${base.fontSize}px`, lineHeight: height });
    // An empty line has a place for the caret.
    paragraph.append(document.createElement('br'));
  }
  for (const [at, { text, style }] of pieces.entries()) {
    const piece = document.createElement('span');
    piece.textContent = text;
    Object.assign(piece.style, pieceStyle(style, base), { marginLeft: `var(${gapBefore(index, at)})` });
    paragraph.append(piece);
  }
  return paragraph;
}

/**
 * Marks the selected letters for as long as a field of the panel has the focus. Unlike the browser's own selection this
 * leaves them their colour and outline, which the field may be about.
 */
function markSelection(paragraphs: readonly HTMLElement[], { start, end }: Selection): void {
  let offset = 0;
  for (const paragraph of paragraphs) {
    for (const piece of paragraph.querySelectorAll('span')) {
      const letters = piece.textContent;
      const [from, to] = [start, end].map((at) => Math.max(0, Math.min(letters.length, at - offset)));
      offset += letters.length;
      if (from === to) continue;
      const mark = document.createElement('mark');
      mark.textContent = letters.slice(from, to);
      piece.replaceChildren(letters.slice(0, from), mark, letters.slice(to));
    }
    offset += 1;
  }
}

/** A line is as tall as its largest letters need, and no less than the text's own. */
function lineHeight({ fontSize }: RunStyle, base: TextRecord): string {
  return `${Math.ceil(base.lineHeight * Math.max(fontSize, base.fontSize))}px`;
}

/** The letters stand where the canvas draws them. */
function pieceStyle(style: RunStyle, base: TextRecord): Partial<CSSStyleDeclaration> {
  const face = faceOf(style, base.letterSpacing);
  return {
    fontFamily: face.fontFamily,
    fontSize: `${face.fontSize}px`,
    fontWeight: String(face.fontWeight),
    fontStyle: face.italic ? 'italic' : 'normal',
    letterSpacing: `${face.letterSpacing}px`,
    lineHeight: lineHeight(style, base),
    top: `${canvasLineShift(face).toFixed(4)}em`,
    color: style.color,
    webkitTextStroke: `${2 * style.outlineWidth}px ${style.outlineColor}`,
  };
}

/** The words that the element shows. Input methods may have put some beside the paragraphs. */
function readWords(element: HTMLElement): string {
  return Array.from(element.childNodes, (paragraph) => paragraph.textContent ?? '').join('\n');
}

type Place = { readonly node: Node; readonly offset: number };

function rangeOffsets(element: HTMLElement, range: AbstractRange): Selection {
  return {
    start: offsetAt(element, { node: range.startContainer, offset: range.startOffset }),
    end: offsetAt(element, { node: range.endContainer, offset: range.endOffset }),
  };
}

function offsetAt(element: HTMLElement, { node, offset }: Place): number {
  const paragraphs = [...element.childNodes];
  const lengthOf = (parts: readonly Node[]) =>
    parts.reduce((sum, part) => sum + (part.textContent?.length ?? 0) + 1, 0);
  if (node === element) {
    const all = lengthOf(paragraphs) - 1;
    return Math.max(0, Math.min(all, lengthOf(paragraphs.slice(0, offset))));
  }
  const index = paragraphs.findIndex((paragraph) => paragraph.contains(node));
  const before = element.ownerDocument.createRange();
  before.setStart(paragraphs[index]!, 0);
  before.setEnd(node, offset);
  return lengthOf(paragraphs.slice(0, index)) + before.toString().length;
}

function placeAt(element: HTMLElement, offset: number): Place {
  let left = offset;
  for (const paragraph of element.childNodes) {
    const { length } = paragraph.textContent ?? '';
    if (left <= length || paragraph === element.lastChild)
      return placeInside(paragraph, Math.min(left, length));
    left -= length + 1;
  }
  return { node: element, offset: 0 };
}

function placeInside(paragraph: Node, offset: number): Place {
  const texts = paragraph.ownerDocument!.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
  let left = offset;
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const { length } = node.textContent!;
    if (left <= length) return { node, offset: left };
    left -= length;
  }
  return { node: paragraph, offset: 0 };
}
