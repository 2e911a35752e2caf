/** New focus clips: round areas that stay sharp while everything below them is blurred. */
import { definedOnly } from '#core/base/clone.ts';
import { MAX_SECONDS } from '#core/base/limits.ts';
import { clipEnd, clipStart, clipTrackId, trackKind } from '#core/clips/clips.ts';
import { trackById } from '#core/clips/project-index.ts';
import { timeRange } from '#core/clips/time-span.ts';
import { groupParent, trackParentId } from '#core/document/group-model.ts';
import { extendTimelineForClips } from '#core/edits/asset-placement.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { defaultFocusFeather, FOCUS_PLACEHOLDER, normalizeFocus } from '#core/effects/looks/focus-clip.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import { removeSegment } from '../../session/commands/clip-commands.ts';
import { finishCreation } from '../../session/commands/create-clip.ts';
import { active, playheadTime, sceneSeconds, session } from '../../session/session.ts';
import { showRefusal, status } from '../../session/status.ts';

/** How long a new focus clip is, in seconds. */
const LENGTH = 3;
/** Its radius, as a share of the canvas's shorter side, and how much it blurs around it. */
const SHARE = 0.25;
const AMOUNT = 10;

/** Adds one at the playhead, in the group of the selected clip. A focus blur that is given becomes one of its time. */
export function addSceneFocus(converted?: EffectSegment): void {
  try {
    const made = madeClip(converted);
    if (!made) {
      status(t('초점 클립을 그룹 표시 구간 안에 놓으세요.'));
      return;
    }
    if (converted) removeSegment(converted);
    const { state } = session;
    const { clip, track } = made;
    state.tracks = withFrontTrack(state, track);
    state.layers.push(clip);
    extendTimelineForClips(state, [clip]);
    if (!finishCreation([clip], 'effect')) return;
    status(t('부분 초점 클립을 추가했습니다. 아래 트랙의 화면에 적용됩니다.'));
  } catch (error) {
    showRefusal(error);
  }
}

/** Null where its group leaves it no time. */
function madeClip(converted: EffectSegment | undefined): { clip: Layer; track: Track } | null {
  const { state, selectedTrackId } = session;
  const { width, height } = state;
  const reference = active();
  const beside = trackById(state.tracks, reference ? clipTrackId(reference) : (selectedTrackId ?? ''));
  const owner = beside && groupParent(state, beside);
  const start = converted?.start ?? Math.max(owner ? clipStart(owner) : 0, playheadTime());
  const end = converted
    ? (converted.end ?? clipEnd(reference ?? {}, sceneSeconds()))
    : Math.min(start + LENGTH, owner ? clipEnd(owner) : MAX_SECONDS);
  if (end <= start) return null;

  const radius = SHARE * Math.min(width, height);
  const name = { name: t('부분 초점'), nameCustom: true } as const;
  const membership = owner && { groupId: owner.id };
  const { sceneId, sceneOverflow } = (converted && reference) || {};
  const track: Track = {
    ...{ id: `track-${crypto.randomUUID()}`, ...name, kind: 'media', effectTracks: [] },
    ...membership,
  };
  const clip: Layer = {
    ...{ id: `layer-${crypto.randomUUID()}`, trackId: track.id, ...name, ...membership },
    src: FOCUS_PLACEHOLDER,
    dimensions: { width, height },
    placement: { x: 0, y: 0, scale: 1 },
    effect: defaultEffect(),
    effects: [],
    visible: true,
    timing: timeRange(start, end),
    ...definedOnly({ sceneId, sceneOverflow }),
    ...(converted?.motion && { motion: converted.motion }),
    focus: normalizeFocus(
      converted?.effect ?? {
        ...{ blurFrom: AMOUNT, blurTo: AMOUNT },
        ...{ focusRadius: radius, focusFeather: defaultFocusFeather(radius, AMOUNT) },
      },
    ),
  };
  return { clip, track };
}

/** The track lies in front of all others of its group that show something. */
function withFrontTrack(project: Project, track: Track): Track[] {
  const { tracks = [], layers } = project;
  const front = tracks.findLastIndex(
    (other) => trackKind(other, layers) === 'media' && trackParentId(project, other) === track.groupId,
  );
  return tracks.toSpliced(front + 1, 0, track);
}
