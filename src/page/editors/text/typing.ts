/**
 * Typing right on the picture: an editable element lies in the clip's box, in the pixels of the clip's own picture, and the
 * preview leaves the clip out. Every key changes the live text; the end makes it an undo step.
 */

import { normalizeText } from '#core/graphics/text/text.ts';
import { foldTextRuns } from '#core/graphics/text/text-edit.ts';
import {
  breakLines,
  textContentInsets,
  textLabelIconBox,
  textPadding,
} from '#core/graphics/text/text-layout.ts';
import { countToWords } from '#core/graphics/text/text-reveal.ts';
import { t } from '#core/language/i18n.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { Layer, Rect } from '#core/records/project.ts';
import { canvasImageUrl } from '../../draw/canvas-images.ts';
import { textFontVersion } from '../../draw/fonts.ts';
import { measureRun } from '../../draw/text-canvas.ts';
import { activeElement, isElement, listen, qs } from '../../kit/elements.ts';
import { goesByKeys, isNobody } from '../../kit/keep-focus.ts';
import { isTyping } from '../../kit/typing.ts';
import { showMainWindow } from '../../kit/windows/panel-windows.ts';
import { setInlineEditing } from '../../session/commands/live-edits.ts';
import { keepDrawn } from '../../session/commands/subjects.ts';
import { commitNow } from '../../session/history/history.ts';
import { currentEntry } from '../../session/history/history-list.ts';
import { panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { followCaret, installCaretView, rememberView, returnView } from './caret-view.ts';
import { type Words, wordsOf } from './rich-text.ts';
import { createRichTextBox, type RichTextBox } from './rich-text-box.ts';
import { sharedAlign } from './style-fields.ts';
import { changeTexts, newestText } from './text-changes.ts';
import { lineHolder, placeLines } from './typed-lines.ts';

interface Typing {
  readonly id: string;
  /** Another one after changes from elsewhere. */
  view: StageView;
  /** Lies over the clip's picture, and gives the words their place in it. */
  readonly overlay: HTMLElement;
  readonly element: HTMLElement;
  readonly rich: RichTextBox;
  /** What the clip said before, in the styles that it has been given since. */
  before: Words;
  /** The last ones that became the clip's. */
  live: Words;
  /** What the lines have their places for. */
  placed: string;
}

let typing: Typing | null = null;
let showStyle = () => {};
/** Whether the last press was in the words or in their panel. */
let isPressedAtWork = false;

/** The text that somebody is typing into. */
export function typedText(): Typing | null {
  return typing;
}

/** `onCaret` shows the style at the caret in the panel. */
export function installTyping(onCaret: () => void): void {
  showStyle = onCaret;
  installCaretView();
  // Before any other handler: presses on the stage and the timeline leave the focus where it is.
  listen(window, 'pointerdown', leaveByPress, true);
  listen(window, 'keydown', returnByKey, true);
  listen(document, 'focusout', leaveByFocus);
  const forgetPress = () => {
    isPressedAtWork = false;
  };
  listen(document, 'keydown', forgetPress, true);
  // The caret stays in the text while its panel's buttons are pressed, or comes back from a field, which gives its value.
  qs('[data-panel="text"]')?.addEventListener('mousedown', (event) => {
    const { target } = event;
    if (!typing || !isElement(target)) return;
    if (target.closest('input, select, textarea, label, summary')) return;
    event.preventDefault();
    if (target.closest('button') && activeElement() !== typing.element) typing.rich.returnFocus();
  });
}

export function startTyping(clip: Layer, { selectAll = false } = {}): void {
  void endTyping();
  const view = session.views.get(clip.id);
  if (!view || !clip.text) return;
  const text = normalizeText(newestText(clip));
  const overlay = document.createElement('div');
  overlay.className = 'inline-text';
  // Generic fonts depend on the language, which a canvas doesn't know.
  overlay.lang = '';
  const element = document.createElement('div');
  element.className = 'inline-text-edit';
  element.contentEditable = 'true';
  element.spellcheck = false;
  element.role = 'textbox';
  element.ariaMultiLine = 'true';
  element.ariaLabel = t('문구');
  overlay.append(lineHolder(element));
  view.image.after(overlay);
  const rich = createRichTextBox(element, { text, onChange: takeWords, onSelection: () => showStyle() });
  const { words } = rich.text;
  typing = { id: clip.id, view, overlay, element, rich, before: words, live: words, placed: '' };
  overlay.addEventListener('pointerdown', (event) => event.stopPropagation());
  overlay.addEventListener('mousedown', (event) => {
    if (isElement(event.target) && element.contains(event.target)) return;
    event.preventDefault();
    element.focus({ preventScroll: true });
  });
  element.addEventListener('keydown', (event) => {
    const isEnd = event.key === 'Escape' || (event.key === 'Enter' && (event.ctrlKey || event.metaKey));
    if (!isEnd || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    void endTyping().then(() => {
      if (goesByKeys() && isNobody(element.ownerDocument)) panels.timeline?.focusSelected();
    });
  });
  rememberView();
  setInlineEditing(clip.id);
  syncControls();
  placeBoxes();
  // The text may have been pressed in a panel's own window, whose keys are commands.
  showMainWindow();
  rich.focus(selectAll);
}

/**
 * Gives every clip's box its place now: one that was just made is hidden, and takes no focus before. While the stage changes its
 * size, as it does when the page opens or a banner shows, `draw` alone leaves the boxes as they are.
 */
export function placeBoxes(): void {
  panels.window?.finishResize();
  draw();
}

/** The words on their way. A text is never without any, so blank ones wait for more. */
function takeWords(words: Words): void {
  if (!typing) return;
  if (typing.before.content === words.content) typing.before = words;
  const clip = clipById(typing.id);
  // Now, also while the change waits for a font.
  if (clip) placeWords(typing, clip);
  followCaret(typing.element);
  if (!words.content.trim()) return;
  typing.live = words;
  void changeTexts({
    ids: [typing.id],
    isTyped: true,
    build: (text) => normalizeText({ ...text, ...words }),
  });
}

/**
 * Remembers the words with the styles of single letters, which a field's one value can't bring back. What it returns does, and
 * tells whether it could: what an agent has written since stays.
 */
export function keepTyped({ id, rich, before, live }: Typing): (() => boolean) | null {
  const isLive = () => {
    const clip = clipById(id);
    return clip?.text !== undefined && newestText(clip) === clip.text;
  };
  if (!isLive()) return null;
  const { words } = rich.text;
  const step = currentEntry();
  const bringBack = keepDrawn([id]);
  return () => {
    if (typing?.rich !== rich || step !== currentEntry() || !isLive()) return false;
    Object.assign(typing, { before, live });
    rich.replace(words);
    bringBack();
    return true;
  };
}

/** Settles when the typed words are an undo step. */
export async function endTyping(): Promise<void> {
  if (!typing) return;
  const { id, overlay, rich, before } = typing;
  const { words } = rich.text;
  typing = null;
  rich.dispose();
  overlay.remove();
  returnView();
  setInlineEditing(null);
  const kept = words.content.trim() ? words : before;
  await changeTexts({
    ids: [id],
    isTyped: true,
    build(text) {
      const typed = { ...text, ...kept };
      // A counting number keeps to the side that the whole text names.
      const align = sharedAlign(typed) || text.align;
      return foldTextRuns(countToWords({ ...typed, align }, before.content));
    },
  });
  commitNow();
  syncControls();
  draw();
}

/** Another selection ends the typing. It goes on after an agent's edit. */
export function checkTyping(selected: readonly string[]): void {
  if (!typing) return;
  const { id } = typing;
  const view = session.views.get(id);
  if (!view || selected.length !== 1 || selected[0] !== id) void endTyping();
  else if (view !== typing.view) goOnTyping(view, typing);
}

function goOnTyping(view: StageView, typed: Typing): void {
  const { id, rich } = typed;
  typed.view = view;
  const words = wordsOf(newestText(clipById(id)!));
  if (JSON.stringify(words) !== JSON.stringify(typed.live)) {
    typed.live = words;
    rich.replace(words);
  }
  // Clips that change places move their boxes, which lose the focus.
  if (isAtWork(activeElement())) return;
  placeBoxes();
  rich.returnFocus();
}

function isAtWork(target: EventTarget | null): boolean {
  return isElement(target) && target.closest('.inline-text, [data-panel="text"]') !== null;
}

function leaveByPress({ target }: PointerEvent): void {
  isPressedAtWork = isAtWork(target);
  if (!isPressedAtWork) void endTyping();
}

function leaveByFocus({ target, relatedTarget }: FocusEvent): void {
  if (!typing || !isAtWork(target) || isAtWork(relatedTarget)) return;
  // A window that goes to the back keeps its focus for later.
  if (isElement(target) && target.ownerDocument.activeElement === target) return;
  if (relatedTarget) void endTyping();
  // A press takes the focus from a field before it gives it to the words, and new boxes take it for a moment.
  else if (!isPressedAtWork) queueMicrotask(() => void (isAtWork(activeElement()) || endTyping()));
}

/**
 * Who goes on typing after they have given the words another size or colour means the words: the panel's field takes no letters, and the
 * editor would take them for its shortcuts.
 */
function returnByKey(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey } = event;
  // A press in the panel's own window may leave the focus nowhere.
  const isNowhere = isElement(target) && target === target.ownerDocument.body;
  if (!typing || !(isNowhere || isAtWork(target)) || isTyping(target) || ctrlKey || metaKey) return;
  const isNumber = isElement(target) && target.matches('[type="number"]');
  // A number takes further digits, and buttons and switches a space for a press.
  const isTaken = isNumber ? /^([\d.,+-]|Backspace)$/.test(key) : key === ' ' && !isNowhere;
  if (isTaken || !/^(.|Delete|Backspace)$/u.test(key)) return;
  // What the key writes goes where the focus is by then, but into no other window.
  showMainWindow();
  typing.rich.returnFocus();
  event.stopPropagation();
  if (event.view === window || key.length > 1) return;
  event.preventDefault();
  const letter = { inputType: 'insertText', data: key, bubbles: true, cancelable: true };
  typing.element.dispatchEvent(new InputEvent('beforeinput', letter));
}

/** Lays the words out in the clip's box as the canvas does in its picture. */
export function placeTyping(clip: Layer, { width }: Rect): void {
  if (typing?.id !== clip.id || !clip.text) return;
  const { text, dimensions } = clip;
  const { overlay, rich } = typing;
  rich.restyle(text);
  const { top, right, bottom, left } = textContentInsets(text, textPadding(text));
  Object.assign(overlay.style, {
    width: `${dimensions.width}px`,
    height: `${dimensions.height}px`,
    scale: String(width / dimensions.width),
    padding: `${top}px ${right}px ${bottom}px ${left}px`,
    borderRadius: `${text.label?.radius ?? 0}px`,
    background: text.background ? text.background + alpha(text.backgroundOpacity) : 'none',
  });
  overlay.dataset.vertical = text.box?.verticalAlign ?? 'middle';
  placeWords(typing, clip);
  placeIcon(overlay, text, dimensions);
}

function alpha(opacity: number): string {
  return Math.round(opacity * 255)
    .toString(16)
    .padStart(2, '0');
}

/** Breaks and aligns the typed words as the canvas does. */
function placeWords(typed: Typing, clip: Layer): void {
  const text = { ...clip.text!, ...typed.rich.text.words };
  const canvasWidth = session.state.width;
  const { left, right } = textContentInsets(text, textPadding(text));
  const width = clip.dimensions.width - left - right;
  const placed = JSON.stringify([text, canvasWidth, width, textFontVersion()]);
  if (typed.placed === placed) return;
  typed.placed = placed;
  placeLines(typed.element, breakLines(text, canvasWidth, measureRun), width);
}

function placeIcon(overlay: HTMLElement, text: TextRecord, { width, height }: Layer['dimensions']): void {
  const box = textLabelIconBox(text, width, height, textPadding(text));
  let icon = overlay.querySelector('img');
  if (!box) {
    icon?.remove();
    return;
  }
  if (!icon) {
    icon = document.createElement('img');
    icon.className = 'inline-label-icon';
    icon.alt = '';
    icon.ariaHidden = 'true';
    overlay.append(icon);
  }
  const source = text.label!.icon!;
  const address = canvasImageUrl(source) ?? source;
  if (icon.getAttribute('src') !== address) icon.src = address;
  Object.assign(icon.style, {
    left: `${box.x}px`,
    top: `${box.y}px`,
    width: `${box.width}px`,
    height: `${box.height}px`,
  });
}

/** Whether a clip can be seen, so that somebody can type into it. */
export function isOnStage(clip: Layer): boolean {
  return clipById(clip.id) !== undefined && session.views.get(clip.id)?.box.style.display !== 'none';
}
