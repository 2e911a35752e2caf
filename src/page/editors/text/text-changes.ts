/** Changes of text clips. A burst of them becomes one undo step. */

import { sameJson } from '#core/document/edit-history.ts';
import { motionOfWords } from '#core/edits/clip-motion.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { isCalledByWords, nameOfText } from '#core/graphics/text/text-edit.ts';
import { fontsOf } from '#core/graphics/text/text-fonts.ts';
import { refuseCutOff } from '#core/graphics/text/text-layout.ts';
import { placementForText } from '#core/graphics/text/text-placement.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { Layer, Size } from '#core/records/project.ts';
import { canvasImage, prepareCanvasImages } from '../../draw/canvas-images.ts';
import { loadTextFonts, textFontsComplete } from '../../draw/fonts.ts';
import { layoutText } from '../../draw/text-canvas.ts';
import { nextTask } from '../../kit/next-frame.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { createChangeQueue } from '../../session/commands/change-queue.ts';
import { commitLater } from '../../session/history/history.ts';
import { currentEntry } from '../../session/history/history-list.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { drawLater, drawPictures, hasUndrawn } from '../../session/undrawn-pictures.ts';
import { clearTextError, showTextError } from './text-error.ts';

export interface TextChange {
  readonly ids: readonly string[];
  /** Gives the changed text. What it throws is shown, and nothing changes. */
  build(text: TextRecord, clip: Layer): TextRecord;
  /** More that changes with the text, given the clip as it is by then with its new picture's size. */
  also?(clip: Layer): Partial<Layer>;
  /** Words that somebody types stay, also where their picture has no room for all of them. */
  readonly isTyped?: boolean;
}

interface WaitingChange extends TextChange {
  /** The clips that were there when it was made. */
  readonly known: ReadonlySet<string>;
}

const queue = createChangeQueue<WaitingChange>({
  load(change) {
    const changed = changedTexts(change);
    const texts = changed.map(({ text }) => text);
    if (texts.every(canBeDrawn)) return null;
    const loaded = prepareTexts(texts);
    // A font that a text has already, and that can't be read, must cost nobody their words.
    const needsMore = changed.some(({ clip, text }) => {
      const known = neededBy(clip.text!);
      return neededBy(text).some((need) => !known.includes(need));
    });
    return needsMore ? loaded : loaded.catch(() => {});
  },
  makeLive,
  refuse: showTextError,
  shown: () => showChange(),
});

let showChange = () => {};

/** Runs when a text is another one, or was refused and is the old one. The rest of the page follows with the undo step. */
export function onTextChange(listener: () => void): void {
  showChange = listener;
}

/** Settles when the change is live, or refused: false. */
export function changeTexts(change: TextChange): Promise<boolean> {
  return queue.add({ ...change, known: new Set(session.state.layers.map(({ id }) => id)) });
}

function canBeDrawn(text: TextRecord): boolean {
  return textFontsComplete(text) && graphicSources({ text }).every((source) => canvasImage(source) !== null);
}

/** The fonts and pictures of a text. */
const neededBy = (text: TextRecord) => [...fontsOf(text), ...graphicSources({ text })];

/** Loads everything that texts are drawn with. */
export async function prepareTexts(texts: readonly TextRecord[]): Promise<void> {
  const sources = texts.flatMap((text) => graphicSources({ text }));
  await Promise.all([loadTextFonts(texts), prepareCanvasImages(sources, mediaUrl)]);
}

function changedTexts({ ids, build, known }: WaitingChange): { clip: Layer; text: TextRecord }[] {
  const clips = ids.flatMap((id) => clipById(id) ?? []).filter(({ text }) => text);
  // What was cut off them, or copied, while the change waited for its font.
  const copies = session.state.layers.filter(
    (copy) => copy.text && !known.has(copy.id) && clips.some(({ text }) => sameJson(text, copy.text)),
  );
  return [...clips, ...copies].map((clip) => ({ clip, text: build(clip.text!, clip) }));
}

function makeLive(change: WaitingChange): void {
  const drawn = changedTexts(change).flatMap(({ clip, text }) => {
    const { width, height } = change.isTyped
      ? layoutText(text, session.state.width)
      : pictureSize(clip, text);
    const fresh = { ...clip, ...redrawnText(clip, text, { width, height }) };
    const more = change.also?.(fresh);
    const isSame = !more && JSON.stringify(text) === JSON.stringify(clip.text);
    return isSame ? [] : [{ clip, changed: { ...fresh, ...more } }];
  });
  if (!drawn.length) return;
  for (const { clip, changed } of drawn) drawLater(Object.assign(clip, changed));
  clearTextError();
  commitLater();
  draw();
}

/** How large a clip's picture gets with another text. Throws where that would lose words. */
export function pictureSize(clip: Layer, text: TextRecord): Size {
  const layout = layoutText(text, session.state.width);
  refuseCutOff(layout, () => layoutText(clip.text!, session.state.width));
  const { width, height } = layout;
  return { width, height };
}

/** Whether a part of the words has no room in the text's box or picture, so that nobody sees it. */
export function isCutShort(text: TextRecord): boolean {
  return layoutText(text, session.state.width).overflow === true;
}

/** What changes in a clip with its text. The glyphs stay where and as large as they are on the canvas. */
function redrawnText(clip: Layer, text: TextRecord, dimensions: Size) {
  const placement = { ...placementForText(dimensions, session.state, { position: 'keep', layer: clip }) };
  placement.keepAspect ??= false;
  const before = currentEntry()?.layers.find(({ id }) => id === clip.id);
  // Of who changes a text and changes it back nothing is left: it would be an undo step.
  if (before?.placement.keepAspect === undefined && sameJson(before?.text, text)) delete placement.keepAspect;
  return {
    text,
    dimensions,
    placement,
    ...(text.content !== clip.text!.content && {
      motion: motionOfWords(before ?? clip, text),
      // What the name of a copy was made from is of no more use.
      ...(isCalledByWords(clip) && { name: nameOfText(text), autoName: undefined }),
    }),
  };
}

/** The clip's text with all changes that aren't live yet. */
export function newestText(clip: Layer): TextRecord {
  return queue.waiting
    .filter(({ ids }) => ids.includes(clip.id))
    .reduce((text, { build }) => build(text, clip), clip.text!);
}

/** Settles when every change is live and has its picture. */
export async function flushTexts(): Promise<void> {
  await queue.settled();
  while (hasUndrawn()) {
    drawPictures(10);
    await nextTask();
  }
}
