/** Selecting, adding, ordering and deleting tracks. */
import { clipsByTrack, clipTrackId, trackKind } from '#core/clips/clips.ts';
import { automaticName } from '#core/clips/names.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { trackParentId } from '#core/document/group-model.ts';
import { reorderTrackDefinitions } from '#core/document/track-order.ts';
import { dropTrimmed } from '#core/edits/trimmed-effects.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectTrack } from '#core/records/effects.ts';
import type { Track } from '#core/records/project.ts';
import { panels } from '../panels.ts';
import { draw, syncControls } from '../refresh.ts';
import { deselectLane, selectOnTrack, showTall } from '../selection.ts';
import { clipsOutsideScene, tracksInSight } from '../selection-sets.ts';
import { session } from '../session.ts';
import { status } from '../status.ts';
import { ensureTracks } from '../track-upkeep.ts';
import { finishEdit, recordEdit, removeClips } from './commands.ts';

function trackOf(id: string | null): Track | undefined {
  return session.state.tracks?.find((track) => track.id === id);
}

/**
 * The tracks among which a track can change its place: those of its group and its kind. What the timeline shows passes only what it
 * shows, too.
 */
export function siblingTrackDefinitions(id: string | null): Track[] {
  const { state } = session;
  const track = trackOf(id);
  if (!track) return [];
  return withProjectIndex(() => {
    const seen = new Set(tracksInSight().map((other) => other.id));
    const passes = (other: Track) => seen.has(other.id) || !seen.has(track.id);
    const clips = clipsByTrack(state.layers);
    const kindOf = (other: Track) => trackKind(other, clips.get(other.id));
    const [parent, kind] = [trackParentId(state, track), kindOf(track)];
    return (state.tracks ?? []).filter(
      (other) => passes(other) && trackParentId(state, other) === parent && kindOf(other) === kind,
    );
  });
}

export function sameTrackKind(a: string, b: string): boolean {
  const [first, second] = [trackOf(a), trackOf(b)];
  if (!first || !second) return false;
  const { layers } = session.state;
  return trackKind(first, layers) === trackKind(second, layers);
}

/**
 * Moves a track before another one, or after it, as the timeline shows them: front first. The caller commits. Says why
 * where the tracks belong to different groups, and returns false.
 */
export function reorderProjectTrack(from: string, to: string, after = false): boolean {
  const { state } = session;
  const [moved, target] = [trackOf(from), trackOf(to)];
  const parentOf = (track: Track | undefined) => track && trackParentId(state, track);
  if (parentOf(moved) !== parentOf(target)) {
    status(t('같은 그룹 안에서만 트랙 순서를 바꿀 수 있습니다.'));
    return false;
  }
  const wanted = reorderTrackDefinitions(state.tracks ?? [], from, to, after);
  state.tracks = seenOnTracks([from]).isWhole ? wanted : inPlace(from, wanted);
  ensureTracks();
  return true;
}

/**
 * What is seen in the order that is wanted, but with a track where it is: those that it would pass move past it. Else its clips in other
 * scenes would cover what lies over them there. Where those tracks are needed there too, nothing is gained.
 */
function inPlace(id: string, wanted: Track[]): Track[] {
  const { tracks = [] } = session.state;
  const isInFront = (list: readonly Track[], other: Track) =>
    list.indexOf(other) > list.findIndex((track) => track.id === id);
  const passed = siblingTrackDefinitions(id).filter(
    (other) => isInFront(tracks, other) !== isInFront(wanted, other),
  );
  if (!passed.length || !seenOnTracks(passed.map((track) => track.id)).isWhole) return wanted;
  const rest = tracks.filter((track) => !passed.includes(track));
  const place = rest.findIndex((track) => track.id === id);
  return rest.toSpliced(isInFront(wanted, passed[0]!) ? place + 1 : place, 0, ...passed);
}

export function selectTrack(id: string): void {
  deselectLane();
  selectOnTrack(id);
  showTall(id);
  syncControls();
  draw();
}

export function addMediaTrack(): void {
  const number = (session.state.tracks?.length ?? 0) + 1;
  addTrack(
    { id: `track-${crypto.randomUUID()}`, ...automaticName('track', number) },
    t('빈 트랙을 추가했습니다. 이미지·영상 에셋을 이 트랙에 놓으세요.'),
  );
}

export function addAudioTrack(): void {
  const { tracks = [], layers } = session.state;
  const number = tracks.filter((track) => trackKind(track, layers) === 'audio').length + 1;
  addTrack(
    {
      id: `track-${crypto.randomUUID()}`,
      kind: 'audio',
      ...automaticName('audioTrack', number),
      effectTracks: [],
    },
    t('빈 오디오 트랙을 추가했습니다. 음성 에셋을 이 트랙에 놓으세요.'),
  );
}

function addTrack(track: Track, message: string): void {
  const { state } = session;
  state.tracks = [...(state.tracks ?? []), track];
  deselectLane();
  selectOnTrack(track.id);
  // A scene that the timeline shows alone has no empty tracks.
  panels.sceneLane?.showAll();
  session.demo = false;
  finishEdit(message);
}

/** The ids of the clips on some tracks but for those that a scene shown alone hides, and whether they are all that lie there. */
export function seenOnTracks(ids: readonly string[]): { seen: string[]; isWhole: boolean } {
  const hidden = clipsOutsideScene();
  const clips = session.state.layers.flatMap((clip) => (ids.includes(clipTrackId(clip)) ? [clip.id] : []));
  const seen = clips.filter((id) => !hidden.has(id));
  return { seen, isWhole: seen.length === clips.length };
}

/**
 * Deletes a track with everything on it; groups go with their members. While the timeline shows one scene alone, the track stays for
 * the clips outside of that.
 */
export function deleteMediaTrack(id: string): void {
  const { state } = session;
  if (!trackOf(id)) return;
  const { seen, isWhole } = seenOnTracks([id]);
  removeClips(seen);
  if (isWhole) state.tracks = state.tracks?.filter((track) => track.id !== id);
  // Another Delete must not hit what nobody sees.
  selectOnTrack(tracksInSight().at(-1)?.id ?? null);
  finishEdit(t('삭제했습니다.'));
}

/** Deletes an effect lane. One that has effects of clips outside of the scene that is shown alone stays with those. */
export function deleteLane(track: Track, lane: EffectTrack): void {
  const hidden = clipsOutsideScene();
  const kept = lane.effects.filter(({ clipId = '' }) => hidden.has(clipId));
  for (const clip of session.state.layers) {
    if (clipTrackId(clip) === track.id && !hidden.has(clip.id)) dropTrimmed(clip, lane.id);
  }
  if (kept.length) lane.effects = kept;
  else track.effectTracks = track.effectTracks?.filter((other) => other !== lane);
  if (session.selectedEffectTrackId === lane.id) deselectLane();
  if (!recordEdit()) return;
  status(kept.length ? t('다른 씬의 효과가 있어 효과 트랙을 남겼습니다.') : t('삭제했습니다.'));
}
