/** What a change of a text, a shape or a sprite sheet means for the rest of its record and its clip, of which agents need not know. */

import { isRecord } from '../base/checks.ts';
import { definedOnly } from '../base/clone.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { motionOfWords } from '../edits/clip-motion.ts';
import { rectClip } from '../edits/reframe.ts';
import { reshaped } from '../edits/reshape-clip.ts';
import { changedSheet, setSprite } from '../edits/sprite-sheet.ts';
import { normalizeShape, patchShape } from '../graphics/shape/shapes.ts';
import { normalizeSprite } from '../graphics/sprite.ts';
import { RUN_STYLE_KEYS } from '../graphics/text/text.ts';
import { isCalledByWords, nameOfText, rewordText } from '../graphics/text/text-edit.ts';
import type { ShapeRecord, Sprite } from '../records/graphics.ts';
import type { Layer, Project } from '../records/project.ts';
import { fail, merge } from './patch-records.ts';

type Written = Readonly<Record<string, unknown>>;
type RectFields = Parameters<typeof rectClip>[1];

/** New words keep the styles of the old ones, a counter goes on to their number, and an alignment holds for every line. */
export function wholeText(text: Layer['text'], written: Written): Written {
  const { content, align } = written;
  return {
    ...(text != null && typeof content === 'string' && followedWords(text, content)),
    ...(align !== undefined && { paragraphAligns: null }),
    ...written,
  };
}

/** What else changes in a text with its words. Short documents leave out what is usual. */
function followedWords(text: NonNullable<Layer['text']>, content: string): Written {
  const reworded = rewordText(text, content);
  const keys = text.runs === undefined ? [] : [...RUN_STYLE_KEYS, 'runs', 'paragraphAligns'];
  const entries = [...keys, 'count'].map((key) => [key, Reflect.get(reworded, key)]);
  return definedOnly(Object.fromEntries(entries));
}

/** A clip that is called by its words is called by the new ones, and so is a copy of it. */
export function nameOfWords(clip: Layer, { content }: Written): Written {
  if (typeof content !== 'string' || !isCalledByWords(clip)) return {};
  return { name: nameOfText({ content }), autoName: null };
}

/** What appears little by little does so anew in a part of a cut text that says something else. */
export function wayOfWords(clip: Layer, written: Written): Written {
  if (!clip.motion || !clip.text || typeof written.content !== 'string') return {};
  return motionOfWords(clip, { ...clip.text, ...written }) ? {} : { motion: null };
}

/** The fields that decide about a shape's corners, points and proportions. */
const FORM_KEYS = ['type', 'sides', 'width', 'height', 'regular'] as const satisfies (keyof ShapeRecord)[];

/** Gives a clip whose shape gets another form the picture and the place that belong to it. Returns what else is written. */
export function takeForm(project: Project, clip: Layer, written: Written): Written {
  const { shape, dimensions, placement } = clip;
  const isForm = ([key]: [string, unknown]) => (FORM_KEYS as readonly string[]).includes(key);
  const form = Object.fromEntries(Object.entries(written).filter(isForm));
  // Short documents leave the size to whoever opens them. Points that are written fit the size that is written.
  const isComplete = isRecord(shape) && shape.width !== undefined && dimensions && placement;
  if (!isComplete || !Object.keys(form).length || written.paths !== undefined) return written;
  Object.assign(clip, reshaped(clip, patchShape(normalizeShape(shape), form), canvasConfig(project)));
  return Object.fromEntries(Object.entries(written).filter((entry) => !isForm(entry)));
}

/** Draws a rectangle anew where `rect` says, in its own colours unless others are written. Returns what else is written. */
export function takeRect(project: Project, clip: Layer, { rect, ...written }: Written): Written {
  if (rect === undefined) return written;
  if (clip.shape?.type !== 'rectangle') {
    fail(`rect draws rectangles, and clip ${clip.id} is none: set its "placement"`);
  }
  const { shape, dimensions, placement } = rectClip(canvasConfig(project), rect as RectFields);
  const { fill, opacity, radius } = rect as Partial<RectFields>;
  merge(clip, {
    dimensions,
    placement: { ...placement, scaleX: null, scaleY: null },
    shape: {
      ...dimensions,
      ...(fill !== undefined && { fill: shape.fill }),
      ...(opacity !== undefined && { fillOpacity: opacity }),
      ...(radius !== undefined && { outerRadius: radius }),
    },
  });
  return written;
}

/** Cuts a clip's picture into the cells of its new sheet. Short documents leave the size to whoever opens them. */
export function takeSheet(clip: Layer, written: unknown): void {
  if (!clip.dimensions) return;
  const known = normalizeSprite(clip.sprite);
  const sheet = known && isRecord(written) ? wholeSheet(known, written) : written;
  setSprite(clip, sheet as Partial<Sprite> | null);
}

/** Numbers and actions that are taken out have their defaults again. */
function wholeSheet(known: Sprite, written: Written): Written {
  const isGone = ([, value]: [string, unknown]) => value === null;
  const entries = Object.entries(written);
  const rest = normalizeSprite({ ...known, ...Object.fromEntries(entries.filter(isGone)) })!;
  const change = Object.fromEntries(entries.filter((entry) => !isGone(entry)));
  const { actions: _, ...numbers } = change;
  return { ...changedSheet(rest, numbers), ...change };
}
