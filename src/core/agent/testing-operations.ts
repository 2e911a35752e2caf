/** For tests: every kind of operation that an agent's patch can hold, each with random arguments. */
import { isGroup } from '../document/group-model.ts';
import type { RandomSource } from '../document/testing.ts';
import { isSceneAsset } from '../library/asset-facts.ts';
import type { Project } from '../records/project.ts';
import type { Operation } from './patch-records.ts';

/**
 * One of each kind. They may name clips, tracks or scenes that the document lacks, as an agent's do. `files` are media in the project,
 * and `meant` is the clip that they change, if any.
 */
export function someOperations(
  { layers, tracks = [], scenes = [], markers = [], assets = [], durationInFrames, fps }: Project,
  random: RandomSource,
  files: readonly string[],
  meant?: string,
): Operation[] {
  // Whole seconds, up to half as long again as the project, so that some moments lie past its end.
  // With 300 frames at 30 fps, a draw of 0.5 gives 7.5, rounded to 8, and one of 0.9 gives 14,
  // four seconds after the last frame.
  const time = () => Math.round((random.next() * 1.5 * durationInFrames) / fps);
  const start = time();
  // The end is counted from the start, which keeps it behind the start: from 6, a draw of 3 gives
  // 6 to 10.
  const timing = { start, end: start + 1 + random.integer(8) };
  // Only this target can be fixed by the caller; the track, the effect and the others stay random.
  // With `meant`, no draw is made here, so the same source of numbers gives the later lines other
  // values than without it. Where the list is empty, the id is undefined and the operation names
  // nothing.
  const clip = meant ?? random.pick(layers)?.id;
  // This may be the same clip as `clip`, so a transition can also lead from a clip to itself.
  const other = random.pick(layers)?.id;
  const track = random.pick(tracks)?.id;
  const scene = random.pick(scenes)?.id;
  const marker = random.pick(markers)?.id;
  const ranges = tracks.flatMap((one) => one.effectTracks ?? []).flatMap((lane) => lane.effects);
  const effect = random.pick(ranges)?.id;
  // Times count from the clip's start, as patches write them. Several operations below hold this
  // same object, so code that changes it in one of them changes it in the others too.
  const range = {
    at: random.integer(3),
    duration: 1,
    effect: { preset: random.pick(['shake', 'fade', 'enter']) },
  };
  // From a single word to a long text, in small and very large type, so that some texts outgrow
  // their box or the canvas.
  const text = { content: 'word '.repeat(1 + random.integer(99)), fontSize: 12 + random.integer(200) };
  const size = { width: 64 + random.integer(2000), height: 64 + random.integer(2000) };
  // One id for the new clips, the track and the scene: whoever applies several of these operations
  // to the same document brings in the same id again.
  const id = random.id('agent');
  // Undefined in a document without groups. The operation that sets `groupId` then draws between
  // undefined and null.
  const groupId = random.pick(layers.filter(isGroup))?.id;
  const src = random.pick(files);
  const rect = { x: 0, y: 0, width: 200, height: 80, fill: '#224466' };
  return [
    { op: 'add', clip: { id, src, timing, effects: [range] } },
    { op: 'add', clip: { id, text, timing, effects: [range] } },
    { op: 'add', clip: { id, text, timing, trackId: track } },
    { op: 'add', clip: { id, rect, timing } },
    { op: 'add', clip: { id, src, timing, effects: [range], groupId } },
    { op: 'add', track: { id, name: id }, after: track },
    { op: 'add', effect: range, to: clip },
    { op: 'add', scene: { id, name: id, ...timing } },
    { op: 'add', marker: { time: start } },
    { op: 'set', clip, value: { timing } },
    { op: 'set', clip: groupId, value: { timing, groupSpeed: random.pick([0.5, 1, 2]) } },
    { op: 'set', clip, value: { groupId: random.pick([groupId, null]) } },
    { op: 'set', clip, value: { text: 'Other words' } },
    { op: 'set', clip, value: { placement: { x: random.integer(900) } } },
    { op: 'set', effect, value: { enabled: false } },
    { op: 'set', track, value: { visible: false } },
    { op: 'set', marker, value: { time: start, name: 'Beat' } },
    { op: 'set', scene, value: { name: 'Other scene' } },
    { op: 'set', project: true, value: random.chance(0.5) ? size : { fps: random.pick([24, 25, 60]) } },
    { op: 'effects', clip, effects: [range] },
    { op: 'move', clip, by: random.integer(9) - 4 },
    { op: 'move', clip, to: start, track },
    { op: 'move', clip, toMarker: marker },
    { op: 'move', scene, to: start },
    { op: 'remove', clip, cascade: true, ripple: random.chance(0.3) },
    { op: 'remove', track, cascade: true },
    { op: 'remove', effect },
    { op: 'remove', marker },
    { op: 'remove', scene },
    { op: 'transition', from: clip, to: other, type: 'dissolve' },
    { op: 'freeze', clip, at: start, duration: 1 },
    { op: 'close-gap', track },
    { op: 'contour', clip, style: random.pick(['outline', 'silhouette']) },
    { op: 'reframe', ...size },
    { op: 'shift', clips: [clip], x: 50 },
    { op: 'register', scene },
    { op: 'store', scene },
    { op: 'transform', scene, value: { x: 0, y: 0, ...size } },
    { op: 'place-scene', asset: random.pick(assets.filter(isSceneAsset))?.id, at: start },
  ];
}
