/** Clips that show the outline of another one: new ones, and those that are to stand on their own. */
import { clone, definedOnly } from '#core/base/clone.ts';
import { alphaPivotEffect } from '#core/clips/alpha-geometry.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { atScale, fitFactor } from '#core/clips/placement.ts';
import { groupParent } from '#core/document/group-model.ts';
import { normalizeProject } from '#core/document/project.ts';
import { copyOnStage } from '#core/edits/groups/group-levels.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { seenOutline } from '#core/graphics/contour-frame.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { FollowContour, Layer, Placement, Rect, Size, Track } from '#core/records/project.ts';
import { finishEdit, recordEdit } from '../../session/commands/commands.ts';
import { keepNewClipsInView } from '../../session/commands/shown-scene.ts';
import { snapshot } from '../../session/history/snapshot.ts';
import { effectSuits } from '../../session/live-clips.ts';
import { rebuild } from '../../session/refresh.ts';
import { selectAlone } from '../../session/selection.ts';
import { clipById, remainingClip } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';

/** A shape drawn along the outline of a clip. */
export interface ContourClip extends Required<Pick<Layer, 'shape' | 'dimensions' | 'src'>> {
  readonly sourceId: string;
  /** Where it follows its source; otherwise where it stands. */
  readonly place: { follow: Omit<FollowContour, 'sourceId'> } | StagePlace;
}

export interface StagePlace {
  readonly rect: Rect;
  /** The size of the stage on which the source stands. */
  readonly stage: Size;
}

/** Puts it right in front of its source. Throws, with nothing changed, when the document can't hold it. */
export function addContourClip({ sourceId, place, ...drawn }: ContourClip): void {
  const source = remainingClip(sourceId);
  const { timing, groupId, sceneId, sceneOverflow } = source;
  const name = { name: t('윤곽 도형'), nameCustom: true } as const;
  const parent = groupId === undefined ? {} : { groupId };
  const track: Track = { id: `track-${crypto.randomUUID()}`, ...name, effectTracks: [], ...parent };
  const clip: Layer = {
    id: `layer-${crypto.randomUUID()}`,
    trackId: track.id,
    ...name,
    ...drawn,
    ...('follow' in place
      ? { placement: clone(source.placement), followContour: { sourceId, ...place.follow } }
      : { placement: placementAt(place, drawn.dimensions) }),
    effect: defaultEffect(),
    effects: [],
    visible: true,
    ...(timing && { timing: { ...timing } }),
    ...definedOnly({ sceneId, sceneOverflow }),
    ...parent,
  };
  const { state } = session;
  const tracks = [...(state.tracks ?? [])];
  tracks.splice(tracks.findIndex(({ id }) => id === clipTrackId(source)) + 1, 0, track);
  const layers = [...state.layers, clip];
  normalizeProject({ ...snapshot(), layers, tracks });
  Object.assign(state, { layers, tracks });
  keepNewClipsInView();
  selectAlone(clip);
  finishEdit(null, { tab: 'shape' });
}

function placementAt({ rect, stage }: StagePlace, dimensions: Size): Placement {
  const [growthX, growthY] = [rect.width / dimensions.width, rect.height / dimensions.height];
  const placement = {
    x: rect.x + rect.width / 2 - stage.width / 2,
    y: rect.y + rect.height / 2 - stage.height / 2,
    scaleX: 1,
    scaleY: growthY / growthX,
    keepAspect: false,
  };
  return atScale(placement, growthX / fitFactor(dimensions, stage));
}

/** What a followed clip's own shape has already, or gets from its own settings. */
const NOT_TAKEN_OVER: ReadonlySet<string> = new Set(['blur', 'trail', 'light']);

/** Lets a linked outline stand and move by itself, as its source does at this time. Throws, with nothing changed, where it can't. */
export function unlinkContour(clip: Layer): void {
  const { state } = session;
  const followed = clipById(clip.followContour?.sourceId);
  // The two may be in different groups.
  const source = followed && copyOnStage(state, followed, groupParent(state, clip));
  const outline = followed && seenOutline(clip, followed);
  if (outline) {
    Object.assign(clip, outline);
    drawLater(clip);
  }
  delete clip.followContour;
  if (source) {
    const { placement, corners, effects = [] } = source;
    clip.placement = placement;
    if (corners) clip.corners = corners;
    else delete clip.corners;
    const taken = effects
      .filter(({ effect: { preset } }) => !NOT_TAKEN_OVER.has(preset) && effectSuits(clip, preset))
      .map((range): EffectSegment => {
        // What is visible of the source has a middle of its own.
        const effect =
          range.effect.preset === 'rotate' ? alphaPivotEffect(range.effect, source) : range.effect;
        return { ...range, effect, id: `effect-${crypto.randomUUID()}`, clipId: clip.id };
      });
    clip.effects = [...taken, ...(clip.effects ?? [])];
    // Every range finds a lane before the step is recorded.
    rebuild();
  }
  // The other picked clips follow nothing, or something else.
  session.bulkEdit = null;
  recordEdit();
}
