/** The effect and the placement that are being edited, effect lanes, and which effects suit which clips. */

import { MAX_SCALE, MIN_SCALE } from '#core/base/limits.ts';
import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { automaticName } from '#core/clips/names.ts';
import { axisScales, layerBounds, turn, withinReach } from '#core/clips/placement.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { basePreset, defaultEffect, type EffectId } from '#core/effects/effect-defaults.ts';
import { MAX_LANES } from '#core/effects/effect-tracks.ts';
import { isAudioPreset } from '#core/effects/effects.ts';
import { focusSegment } from '#core/effects/looks/focus-clip.ts';
import { moveStateAt, zoomStateAt } from '#core/effects/motion/motion.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type {
  Effect,
  EffectSegment,
  EffectTrack,
  Point,
  PresetId,
  ZoomState,
} from '#core/records/effects.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import { commit } from './history/history.ts';
import { panels } from './panels.ts';
import { draw, syncControls } from './refresh.ts';
import { deselectRange, firstOnTrack } from './selection.ts';
import { followedClip } from './selection-sets.ts';
import { active, sceneSeconds, seenFrame, session } from './session.ts';
import { status } from './status.ts';

/** The selected effect lane. */
export function effectLane(): EffectTrack | null {
  const track = session.state.tracks?.find(({ id }) => id === session.selectedTrackId);
  return track?.effectTracks?.find(({ id }) => id === session.selectedEffectTrackId) ?? null;
}

/** The selected effect range. */
export function selectedSegment(): EffectSegment | null {
  return effectLane()?.effects.find(({ id }) => id === session.selectedEffectId) ?? null;
}

/** The range that the effect tab edits: the selected one, or a focus clip's own settings as a range. */
export function motionSegment(): EffectSegment | null {
  const range = selectedSegment();
  if (range) return range;
  const clip = active();
  const focus = clip && focusSegment(clip, sceneSeconds());
  return focus ? { ...focus, enabled: true } : null;
}

/** The effect record that every control of the effect tab edits. */
export function editingEffect(): Effect | null {
  return motionSegment()?.effect ?? null;
}

/** Selects a lane. The selected clip stays selected on its own track; elsewhere the track's first one is. */
export function selectEffectTrack(trackId: string, laneId: string): void {
  session.selectedTrackId = trackId;
  session.selectedEffectTrackId = laneId;
  const clip = active();
  if (clip && clipTrackId(clip) === trackId) return;
  session.selectedId = firstOnTrack(trackId);
}

/** What the inspector shows: the selected clip, or that clip with the ranges of the selected lane. */
export function inspectionLayer(): Layer | undefined {
  const clip = active();
  const lane = effectLane();
  if (!lane) return clip;
  const trackId = session.selectedTrackId!;
  const blank: Layer = {
    id: trackId,
    name: lane.name,
    src: '',
    effect: defaultEffect(),
    placement: { x: 0, y: 0, scale: 1 },
    dimensions: { width: 1280, height: 720 },
    timing: { start: 0, end: sceneSeconds() },
    visible: true,
  };
  return { ...(clip ?? blank), name: lane.name, trackId, effects: lane.effects };
}

/** How far zoom and move effects carry a clip away from its stored placement. */
export interface EffectOffsets {
  /** Shifts are fractions of the clip's box. */
  zoom: ZoomState;
  /** Canvas pixels. */
  move: Point;
}

export function effectOffsets(clip: Layer, frame: number = seenFrame()): EffectOffsets | null {
  const { tracks, durationInFrames, fps } = session.state;
  const ranges = effectsForLayer(clip, tracks);
  if (!ranges?.length) return null;
  const zoom = zoomStateAt(ranges, frame, durationInFrames, fps);
  const { x, y } = moveStateAt(ranges, frame, durationInFrames, fps);
  if (zoom.scale === 1 && !zoom.x && !zoom.y && !x && !y) return null;
  return { zoom, move: { x, y } };
}

/** The offset in canvas pixels for a placement, since a zoom's shift turns and mirrors with the clip. */
export function frameOffset(clip: Layer, placement: Placement, { zoom, move }: EffectOffsets): Point {
  const { width, height } = layerBounds(clip, placement, session.state);
  const { cos, sin } = turn(placement);
  const [sx, sy] = axisScales(placement);
  const x = zoom.x * width * sx;
  const y = zoom.y * height * sy;
  return { x: move.x + cos * x - sin * y, y: move.y + sin * x + cos * y };
}

/** Without the GPU preview the boxes show the clips where they are stored; sounds have no place. */
function shownOffsets(clip: Layer): EffectOffsets | null {
  return panels.stage?.hasGpu && !isAudioSource(clip.src) ? effectOffsets(clip) : null;
}

/** Where a clip is seen at the playhead, with its zoom and move effects. Fields and gestures edit this one. */
export function effPlacement(clip: Layer): Placement {
  const followed = followedClip(clip);
  if (followed) return effPlacement(followed);
  const { placement } = clip;
  const offsets = shownOffsets(clip);
  if (!offsets) return placement;
  const { x, y } = frameOffset(clip, placement, offsets);
  return {
    ...placement,
    x: placement.x + x,
    y: placement.y + y,
    scale: placement.scale * offsets.zoom.scale,
  };
}

/** The placement to store, so that the clip is seen at `shown` at the playhead. */
export function basePlacement(clip: Layer, shown: Placement): Placement {
  const offsets = shownOffsets(clip);
  if (!offsets) return shown;
  const { zoom } = offsets;
  const { scale: own } = clip.placement;
  // Multiplied and divided again it would be off by a hair, and an edit that the other picked clips share.
  const isOwn = shown.scale === own * zoom.scale;
  const scale = isOwn ? own : Math.max(MIN_SCALE, Math.min(MAX_SCALE, shown.scale / zoom.scale));
  const offset = frameOffset(clip, { ...shown, scale }, offsets);
  const place = withinReach({ x: shown.x - offset.x, y: shown.y - offset.y }, session.state);
  return { ...shown, ...place, scale };
}

export function addEffectLane(trackId: string): void {
  const track = session.state.tracks?.find(({ id }) => id === trackId);
  if (!track) return;
  track.effectTracks ??= [];
  const lanes = track.effectTracks;
  if (lanes.length >= MAX_LANES) {
    status(t('미디어 트랙당 효과 트랙은 최대 16개입니다.'));
    return;
  }
  const lane: EffectTrack = {
    id: `fxtrack-${crypto.randomUUID()}`,
    ...automaticName('effects', lanes.length + 1),
    effects: [],
  };
  lanes.push(lane);
  selectEffectTrack(trackId, lane.id);
  panels.timeline?.rememberExpanded(trackId);
  deselectRange();
  const stands = commit();
  syncControls();
  panels.inspector?.showTab('effect');
  draw();
  if (!stands) return;
  const advice = t('을 추가했습니다. 클립을 우클릭해 효과를 추가하면 빈 효과 트랙에 들어갑니다.');
  status(lane.name + advice);
}

/** The effects that also suit a clip that follows another one's outline. */
const CONTOUR_PRESETS: ReadonlySet<string> = new Set(['blur', 'trail', 'light', 'shapeStyle']);
/** A focus clip's own area is edited in the effect tab; it can only move and grow. */
const FOCUS_PRESETS: ReadonlySet<string> = new Set(['move', 'zoom']);

/** Whether an effect may go on a clip. If not, the person is told why. */
export function effectFits(clip: Layer, preset: EffectId): boolean {
  const base = basePreset(preset);
  const missing = missingContent(clip, base);
  if (!missing && clip.focus && !FOCUS_PRESETS.has(base)) {
    panels.inspector?.showTab('effect');
    return false;
  }
  const refusal = missing ?? wrongKind(clip, base);
  if (refusal) status(refusal);
  return !refusal;
}

/** The same without a word. */
export function effectSuits(clip: Layer, preset: PresetId): boolean {
  const isForeign = clip.focus && !FOCUS_PRESETS.has(preset);
  return !isForeign && !missingContent(clip, preset) && !wrongKind(clip, preset);
}

function missingContent(clip: Layer, base: PresetId): string | null {
  if (base === 'sprite' && !clip.sprite) return t('먼저 변형 탭에서 클립을 스프라이트 시트로 설정하세요.');
  if (base === 'textStyle' && !clip.text) return t('텍스트 클립을 선택하세요.');
  if (base === 'pin' && !isStaticPng(clip)) return t('퍼펫 핀은 정적 PNG에 적용할 수 있습니다.');
  return null;
}

function wrongKind(clip: Layer, base: PresetId): string | null {
  if (clip.followContour && !CONTOUR_PRESETS.has(base)) {
    return t('원본 연결 해제 후 위치·변형 효과를 추가하세요.');
  }
  const isSound = isAudioSource(clip.src);
  if (isSound === isAudioPreset(base)) return null;
  return isSound
    ? t('음성 클립에는 소리 효과(덕킹 등)만 넣을 수 있습니다.')
    : t('소리 효과는 음성 클립에만 넣을 수 있습니다.');
}
