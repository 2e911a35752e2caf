/** How text clips come into the project: a text box to type into, and whatever else is made of words. */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { automaticName } from '#core/clips/names.ts';
import { extendTimelineForClips } from '#core/edits/asset-placement.ts';
import { normalizeEffect } from '#core/effects/effects.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { nameOfText } from '#core/graphics/text/text-edit.ts';
import { refuseCutOff } from '#core/graphics/text/text-layout.ts';
import { textPlacement } from '#core/graphics/text/text-placement.ts';
import { t } from '#core/language/i18n.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { NameFields } from '#core/records/names.ts';
import type { Layer, Placement, Track } from '#core/records/project.ts';
import { layoutText } from '../../draw/text-canvas.ts';
import { control } from '../../kit/elements.ts';
import { textPicture } from '../../media/text-pictures.ts';
import { finishCreation } from '../../session/commands/create-clip.ts';
import { playheadTime, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';

/** Seconds that a new text box lasts. */
const NEW_LENGTH = 3;
const SIDE = 64;
const SIZES = { min: 12, max: 48 };

/**
 * Adds a text box at the playhead, on a track of its own, and returns its clip. Its font is the system's, so nothing has to be
 * loaded: whoever types at once types into it.
 */
export function addTextBox(): Layer {
  const { width, height, fps } = session.state;
  const text = normalizeText({
    content: t('텍스트'),
    fontSize: Math.max(SIZES.min, Math.min(SIZES.max, Math.round(height / 15))),
    layoutWidth: width,
    box: {
      width: Math.max(SIDE, Math.round(0.6 * width)),
      height: Math.max(SIDE, Math.round(0.2 * height)),
      padding: 16,
      verticalAlign: 'middle',
    },
  });
  const start = Math.min(MAX_SECONDS - 1 / fps, playheadTime());
  const track = newTrack(automaticName('text'));
  const clip = newTextClip(text, track, { start, end: Math.min(MAX_SECONDS, start + NEW_LENGTH) });
  acceptTexts([clip], [track]);
  status(
    t(
      '텍스트 박스를 추가했습니다. 오른쪽 “텍스트 박스” 패널에서 문구와 서식을 바꾸면 화면에 바로 반영됩니다.',
    ),
  );
  return clip;
}

export function newTrack(name: NameFields): Track {
  return { id: `track-${crypto.randomUUID()}`, ...name, effectTracks: [] };
}

/** Draws a text whose fonts are loaded, in the middle of the canvas unless `place` says otherwise. */
export function newTextClip(
  text: TextRecord,
  { id: trackId }: Track,
  timing: { start: number; end: number },
  place: (dimensions: Layer['dimensions']) => Placement = (size) => textPlacement(size, session.state),
  picture = textPicture,
): Layer {
  refuseCutOff(layoutText(text, session.state.width));
  const { src, dimensions } = picture(text, session.state.width);
  return {
    id: `layer-${crypto.randomUUID()}`,
    trackId,
    name: nameOfText(text),
    text,
    src,
    dimensions,
    placement: { ...place(dimensions), keepAspect: false },
    effect: normalizeEffect({ preset: 'none' }),
    effects: [],
    visible: true,
    timing,
  };
}

/**
 * Takes new clips on new tracks in front of all others into the project, as one undo step, and shows the first one. Throws where
 * the document refuses them.
 */
export function acceptTexts(clips: readonly Layer[], tracks: readonly Track[]): void {
  const { state } = session;
  state.layers.push(...clips);
  state.tracks = [...(state.tracks ?? []), ...tracks];
  extendTimelineForClips(state, clips);
  const [first] = clips;
  if (!first) return;
  const tab = clips.length === 1 && first.text?.role === 'text' ? 'text' : 'timing';
  // The status line has the reason.
  if (!finishCreation(clips, tab)) throw new Error(control('status').textContent);
}
