/** Tells an agent in plain records what the editor shows: the document, the playhead and the selection. */
import {
  type AgentState,
  CLIP_SETTINGS,
  type ClipState,
  type RangeState,
  type TrackState,
} from '#core/agent/types.ts';
import { clone } from '#core/base/clone.ts';
import { clipEnd, clipStart, clipTrackId, trackKind } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { isGroup } from '#core/document/group-model.ts';
import { sceneOwner } from '#core/document/scene-model.ts';
import { chosenValue } from '#core/merge/kept-clips.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { bridge } from '../link/bridge.ts';
import { bridgeRevisions } from '../link/disk-changes.ts';
import { selectedClipIds } from '../session/commands/commands.ts';
import { dirty } from '../session/history/history.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { outputRange } from '../session/output-range.ts';
import { sceneSeconds, session } from '../session/session.ts';
import { previewMediaReady } from '../stage/playback/first-picture.ts';

/**
 * How many entries from the end of the resolved conflicts are reported.
 */
const RESOLVED = 10;

/**
 * Rounds seconds for the report: 1/3 becomes 0.333.
 */
const thousandths = (seconds: number) => Math.round(seconds * 1000) / 1000;

/**
 * Gathers the whole answer without awaiting anything, so its parts describe the same moment.
 * `duration` is worked out once and handed on, because clips and ranges without an end of their
 * own need it.
 */
export function agentState(): AgentState {
  const { state, frame, playing, projectName } = session;
  const { width, height, fps, scenes } = state;
  const duration = sceneSeconds();
  // Without a bridge both lists are empty, and loadedProjectId below is null.
  const { conflicts = [], resolved = [] } = bridge ?? {};
  return {
    ...bridgeRevisions(),
    mediaReady: previewMediaReady(),
    loadedProjectId: bridge?.version ? bridge.info.projectId : null,
    project: projectName,
    ...{ width, height, fps, duration },
    scenes: clone(scenes ?? []),
    output: outputRange(),
    playhead: { time: frame / fps, frame },
    playing,
    unsaved: dirty(),
    conflicts: conflicts.map(({ path, mine, theirs, source }) => ({
      ...{ path, mine, source },
      proposed: chosenValue(path, theirs),
    })),
    resolvedConflicts: resolved
      .slice(-RESOLVED)
      .map(({ path, choice, theirs }) => ({ path, choice, proposed: chosenValue(path, theirs) })),
    clips: withProjectIndex(() => clipStates(state, duration)),
    tracks: (state.tracks ?? []).map(
      (track): TrackState => ({
        id: track.id,
        name: track.name,
        kind: trackKind(track, state.layers),
        ...(track.groupId && { groupId: track.groupId }),
        visible: track.visible !== false,
      }),
    ),
    selection: selectionState(duration),
  };
}

function selectionState(duration: number): AgentState['selection'] {
  // Filtering the layers by this set gives the clips in the project's order, not in the order of
  // picking, and drops ids that no layer has. Times in the selection are not rounded, unlike those
  // in clipStates().
  const picked = new Set(selectedClipIds());
  const range = selectedSegment();
  return {
    clips: session.state.layers
      .filter((clip) => picked.has(clip.id))
      .map((clip) => ({
        id: clip.id,
        name: clip.name,
        start: clipStart(clip),
        end: clipEnd(clip, duration),
        ...(clip.text && { text: clip.text.content }),
      })),
    effect: range && {
      id: range.id,
      ...(range.clipId && { clipId: range.clipId }),
      preset: range.effect.preset,
      start: range.start,
      end: range.end ?? duration,
    },
  };
}

/**
 * Effect ranges are stored in the tracks and group members point to their group, so both relations
 * are first turned round into maps. Each clip then finds its ranges and children by id.
 */
function clipStates(project: Project, duration: number): ClipState[] {
  const ranges = rangesByClip(project);
  // Every group starts with an empty list, so one without members reports no children instead of
  // lacking the field. A groupId that names no group is skipped in the next step.
  const members = new Map<string, string[]>(project.layers.filter(isGroup).map(({ id }) => [id, []]));
  for (const { id, groupId } of project.layers) if (groupId) members.get(groupId)?.push(id);
  return project.layers.map((clip) => {
    const { id, name, groupId, placement, corners, shadow, visible, text, video, dimensions } = clip;
    // Kept unrounded for rangeStates(), which subtracts before it rounds. A clip at 1/3 s and a
    // range at 2/3 s give 0.333 for `at`; subtracting the rounded values would give 0.334.
    const [start, end] = [clipStart(clip), clipEnd(clip, duration)];
    // The owner may be another clip, from which this one takes its scene; sceneInherited tells the
    // two cases apart.
    const owner = sceneOwner(project, clip);
    // Optional fields are added only when they apply, so a missing one has a meaning: no `hidden`
    // means that the clip is not switched off.
    return {
      id,
      name,
      kind: kindOf(clip),
      ...(owner && {
        sceneId: owner.sceneId!,
        sceneOverflow: owner.sceneOverflow === true,
        sceneInherited: owner !== clip,
      }),
      ...(groupId && { groupId }),
      ...(isGroup(clip) && {
        children: members.get(id)!,
        speed: clip.groupSpeed ?? 1,
        audioMuted: clip.audioMuted === true,
      }),
      track: clipTrackId(clip),
      placement: { ...placement },
      ...(corners && { corners }),
      ...(shadow && { shadow }),
      start: thousandths(start),
      end: thousandths(end),
      ...(visible === false && { hidden: true }),
      ...(text && { text: text.content }),
      ...(video && { speed: video.speed ?? 1, sound: soundState(video), video: playedPart(video) }),
      ...(dimensions && { size: [dimensions.width, dimensions.height] }),
      ...settingsOf(clip),
      effects: rangeStates(clip, ranges.get(id) ?? [], { start, end }),
    };
  });
}

/**
 * The order decides. A clip with an audio source can carry video settings as well, and counts as
 * audio because that test comes before the last one. What matches nothing is an image.
 */
function kindOf(clip: Layer): ClipState['kind'] {
  if (clip.focus) return 'focus';
  if (isGroup(clip)) return 'group';
  if (clip.text) return 'text';
  if (isAudioSource(clip.src)) return 'audio';
  return clip.video ? 'video' : 'image';
}

/**
 * `freeze` is compared with undefined because 0 is a value to report; `loop` and `reverse` are
 * left out when false.
 */
function playedPart({ start, end, duration, loop, reverse, freeze }: VideoSettings): ClipState['video'] {
  return {
    ...{ start, end, duration },
    ...(loop && { loop }),
    ...(reverse && { reverse }),
    ...(freeze !== undefined && { freeze }),
  };
}

/**
 * Tests for undefined, so a setting of 0 or false is still reported. With none given, the
 * `settings` key is missing altogether. The clone keeps nested values from being shared with the
 * project.
 */
function settingsOf(clip: Layer): Pick<ClipState, 'settings'> {
  const given = CLIP_SETTINGS.filter((key) => clip[key] !== undefined);
  return given.length ? { settings: clone(Object.fromEntries(given.map((key) => [key, clip[key]]))) } : {};
}

/** Settings that a sound may lack. */
const SOUND = ['fadeIn', 'fadeOut', 'volumeKeys', 'pitch', 'pitchKeys'] as const;

/**
 * Leaves out whatever is falsy: a fade or pitch of 0 is treated like one that was not set.
 */
export function soundSettings(video: VideoSettings): Partial<Pick<VideoSettings, (typeof SOUND)[number]>> {
  return Object.fromEntries(SOUND.filter((key) => video[key]).map((key) => [key, video[key]]));
}

/**
 * For a muted clip, volume and fades are not reported. A missing volume counts as 1.
 */
function soundState(video: VideoSettings): NonNullable<ClipState['sound']> {
  return video.muted ? 'muted' : { volume: video.volume ?? 1, ...soundSettings(video) };
}

/**
 * A range before it is measured against its clip. A null `end` stands for the end of the clip, and
 * `trackId` is kept to find out later whether the lane belongs to another track.
 */
type PlacedRange = Omit<RangeState, 'at' | 'duration' | 'end' | 'laneTrack'> & {
  end: number | null;
  trackId: string;
};

function rangesByClip({ tracks = [] }: Project): Map<string, PlacedRange[]> {
  const found = new Map<string, PlacedRange[]>();
  for (const track of tracks) {
    for (const lane of track.effectTracks ?? []) {
      for (const { id, clipId, start, end, effect, enabled, motion } of lane.effects) {
        // Ranges tied to no clip do not appear in any clip's effects.
        if (!clipId) continue;
        // Either reason makes the range inactive. When both hold, `inactive` names the hidden
        // lane, while `enabled: false` still shows the other.
        const isHidden = lane.visible === false;
        const isOff = enabled === false;
        const range: PlacedRange = {
          ...{ id, preset: effect.preset, start, end, lane: lane.id, trackId: track.id },
          ...(isOff && { enabled: false }),
          ...(motion && { motion }),
          ...((isHidden || isOff) && {
            active: false,
            inactive: isHidden ? 'lane hidden' : 'range disabled',
          }),
        };
        const known = found.get(clipId);
        if (known) known.push(range);
        else found.set(clipId, [range]);
      }
    }
  }
  return found;
}

function rangeStates(
  clip: Layer,
  ranges: readonly PlacedRange[],
  span: { start: number; end: number },
): RangeState[] {
  // toSorted leaves the list in the map as it was, and ranges with the same start keep the order
  // of tracks and lanes.
  return ranges
    .toSorted((a, b) => a.start - b.start)
    .map(({ id, preset, start, end, lane, trackId, ...more }) => {
      // For a clip from 2 to 10 s, a range that starts at 3 with no end gets end 10, at 1 and
      // duration 7.
      const last = end ?? span.end;
      return {
        ...{ id, preset, start: thousandths(start), end: thousandths(last) },
        ...{ at: thousandths(start - span.start), duration: thousandths(last - start), lane },
        ...(trackId !== clipTrackId(clip) && { laneTrack: trackId }),
        ...more,
      };
    });
}
