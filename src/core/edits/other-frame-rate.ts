/** What clips and effects become at another frame rate: those that met, or ended together, go on doing so. */
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { nearestFrame, projectSeconds, SAME_TIME, type Span, setSpan } from '../clips/time-span.ts';
import { descendantsByGroup, isGroup } from '../document/group-model.ts';
import { leavesScene } from '../document/scene-model.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { Layer, Project, Scene } from '../records/project.ts';
import { freeSpan, roomInScene } from './scenes/scene-edit.ts';

/**
 * The clips, tracks and scenes of a project that had the frame rate `before`, each effect from the edge of its clip on or up to it as it
 * was.
 */
export function atOtherRate(
  project: Project,
  before: number,
): Pick<Project, 'layers' | 'tracks'> & Partial<Pick<Project, 'scenes'>> {
  const spans = meetingSpans(project, before);
  const isSame = (a: number, b: number) => nearestFrame(a, before) === nearestFrame(b, before);
  const fitted = (range: EffectSegment, clipId = range.clipId): EffectSegment => {
    const span = spans.get(clipId!);
    if (!span || range.end == null) return range;
    const start = isSame(range.start, span.start) ? span.start : range.start;
    const end = isSame(range.end, span.end) ? span.end : range.end;
    const next = { ...range };
    if (start < end) setSpan(next, start, end);
    return next;
  };
  const fittedLane = (lane: EffectTrack) => ({
    ...lane,
    effects: lane.effects.map((range) => fitted(range)),
  });
  const layers = project.layers.map((clip) => {
    const { id, timing, effects } = clip;
    return {
      ...clip,
      ...(spans.has(id) && { timing: { ...timing!, end: spans.get(id)!.end } }),
      ...(effects && { effects: effects.map((range) => fitted(range, id)) }),
    };
  });
  const tracks = project.tracks?.map((track) =>
    track.effectTracks ? { ...track, effectTracks: track.effectTracks.map(fittedLane) } : track,
  );
  const scenes = project.scenes?.map((scene) => lastingAFrame(project, scene));
  return {
    layers: stayInScenes({ ...project, layers, scenes }),
    ...(tracks && { tracks }),
    ...(scenes && { scenes }),
  };
}

/** A scene that would be shorter than a frame goes on up to the next one, or begins earlier. */
function lastingAFrame(project: Project, scene: Scene): Scene {
  const frame = 1 / project.fps;
  if (scene.end - scene.start > frame - SAME_TIME) return scene;
  const room = freeSpan(project, scene);
  const end = Math.min(room.end, projectSeconds(project), scene.start + frame);
  return { ...scene, start: Math.max(room.start, end - frame), end };
}

/**
 * The times of the clips that have an end. A group of another speed ends between two frames. The next clip begins on the nearest one, and
 * what it holds ends there: so does the group, or it would go on beside the next clip, or show an empty frame. What ended with a clip, as
 * the sound of a film does, still ends with it.
 */
function meetingSpans(project: Pick<Project, 'layers'>, fps: number): Map<string, Span> {
  const { layers } = project;
  const placeOf = (clip: Layer, time: number) => `${clipTrackId(clip)} ${nearestFrame(time, fps)}`;
  const starts = new Map(layers.map((clip) => [placeOf(clip, clipStart(clip)), clipStart(clip)]));
  const ending = layers.filter(({ timing }) => timing?.end != null);
  const nextTo = (clip: Layer | undefined) => clip && starts.get(placeOf(clip, clipEnd(clip)));
  const followed = ending.filter((clip) => nextTo(clip) !== undefined);
  const held = descendantsByGroup(project, layers.filter(isGroup));
  return new Map(
    ending.map((clip) => {
      const [start, old] = [clipStart(clip), clipEnd(clip)];
      const filled = (held.get(clip) ?? [])
        .flatMap((member) => (isGroup(member) ? [] : clipEnd(member)))
        .filter((end) => nearestFrame(end, fps) === nearestFrame(old, fps));
      const partner = () => followed.find((other) => Math.abs(clipEnd(other) - old) < SAME_TIME);
      const end = nextTo(clip) ?? nextTo(partner()) ?? (filled.length ? Math.max(...filled) : old);
      return [clip.id, { start, end: end > start ? end : old }];
    }),
  );
}

/** What lay outside of its scene by less than half a frame may do so by a whole one now, and goes on. */
function stayInScenes(project: Project): Layer[] {
  const { layers, scenes } = project;
  if (!scenes?.length) return layers;
  const seconds = projectSeconds(project);
  const isOutside = (clip: Layer) => leavesScene(project, clip, roomInScene(project, clip), seconds);
  return withProjectIndex(() =>
    layers.map((clip) => (isOutside(clip) ? { ...clip, sceneOverflow: true } : clip)),
  );
}
