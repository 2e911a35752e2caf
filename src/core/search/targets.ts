/** What the timeline search looks for: scenes, groups and clips, each with the time in which it can be seen or heard. */
import { clipKind, clipTrackId } from '../clips/clips.ts';
import { layerBounds } from '../clips/placement.ts';
import { trackById, withProjectIndex } from '../clips/project-index.ts';
import type { Span } from '../clips/time-span.ts';
import { groupAncestors, groupDescendants, isGroup } from '../document/group-model.ts';
import { sceneMembers } from '../document/scene-model.ts';
import { rangeFrames } from '../effects/time-range.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Layer, Project, Rect, Scene } from '../records/project.ts';

export type TargetKind = 'scene' | 'group' | 'clip';

/** Times are seconds of the main timeline and whole frames. */
export interface TimelineTarget extends Span {
  kind: TargetKind;
  id: string;
  name: string;
  /** What its samples are counted from, so that they stay when everything moves. */
  origin: number;
  /** Where it would begin if no group cut it off. */
  localOrigin: number;
  layers: Layer[];
  /** The part of the canvas that a picture of it shows. Clips are seen in their own files. */
  rect?: Rect;
}

export const isSound = (layer: Layer): boolean => clipKind(layer) === 'audio';

/** Frames in which a clip, a scene or an effect range lies on the timeline. */
export function frameWindow(
  { durationInFrames, fps }: Pick<Project, 'durationInFrames' | 'fps'>,
  range: Partial<TimeRange> | undefined,
): Span {
  const { start, end } = rangeFrames(range, durationInFrames, fps);
  return { start, end };
}

/** The part of a window, in frames, that every group above a clip lets through. */
export function withinGroups(project: Project, clip: Layer, { start, end }: Span): Span {
  const windows = groupAncestors(project, clip).map((group) => frameWindow(project, group.timing));
  return {
    start: Math.max(0, start, ...windows.map((window) => window.start)),
    end: Math.min(end, ...windows.map((window) => window.end)),
  };
}

/** Scenes first, then groups and clips in document order. What never shows is left out. */
export function timelineTargets(project: Project): TimelineTarget[] {
  return withProjectIndex(() => [
    ...project.scenes.flatMap((scene) => sceneTarget(project, scene)),
    ...project.layers.flatMap((layer) => {
      if (isGroup(layer)) return groupTarget(project, layer);
      return isMediaClip(layer) ? clipTarget(project, layer) : [];
    }),
  ]);
}

/** Texts, shapes, lights and focus areas are found only within what surrounds them. */
const isMediaClip = ({ text, shape, focus, lamp }: Layer) => !text && !shape && !focus && !lamp;

const originOf = (layer: Layer): number => layer.groupOrigin ?? layer.timing?.start ?? 0;

function sceneTarget(project: Project, scene: Scene): TimelineTarget[] {
  const layers = sceneMembers(project, scene.id);
  const origins = layers.filter((layer) => !isSound(layer)).map(originOf);
  const { width, height } = project;
  return placedTarget(project, frameWindow(project, scene), {
    ...{ kind: 'scene', id: scene.id, name: scene.name, layers, rect: { x: 0, y: 0, width, height } },
    origin: origins.length ? Math.min(...origins) : scene.start,
  });
}

function groupTarget(project: Project, group: Layer): TimelineTarget[] {
  const { groupId: _, ...rest } = group;
  const alone: Layer = { ...rest, placement: { ...group.placement, x: 0, y: 0 } };
  const { left: x, top: y, width, height } = layerBounds(alone, alone.placement, project);
  return placedTarget(
    project,
    frameWindow(project, group.timing),
    {
      ...{ kind: 'group', id: group.id, name: group.name, origin: originOf(group) },
      layers: [alone, ...groupDescendants(project, group.id)],
      rect: { x, y, width, height },
    },
    group,
  );
}

function clipTarget(project: Project, clip: Layer): TimelineTarget[] {
  const { id, name, timing } = clip;
  const target = { kind: 'clip' as const, id, name, origin: timing?.start ?? 0, layers: [clip] };
  return placedTarget(project, frameWindow(project, timing), target, clip);
}

type Described = Omit<TimelineTarget, 'start' | 'end' | 'localOrigin'>;

function placedTarget(project: Project, own: Span, target: Described, clip?: Layer): TimelineTarget[] {
  const { fps } = project;
  const { start, end } = clip ? withinGroups(project, clip, own) : own;
  if (end <= start) return [];
  return [
    {
      ...target,
      ...{ start: start / fps, end: end / fps },
      origin: Math.round(target.origin * fps) / fps,
      localOrigin: own.start / fps,
    },
  ];
}

/** A project that shows a scene or a group and nothing else. */
export function isolatedTimelineProject(project: Project, target: TimelineTarget): Project {
  const members = new Set(target.layers.map(({ id }) => id));
  const tracks = new Set(target.layers.map(clipTrackId));
  return {
    ...project,
    output: { start: Math.max(0, target.start), end: target.end },
    layers: target.layers,
    tracks: (project.tracks ?? [])
      .filter(({ id }) => tracks.has(id))
      .map(({ groupId, effectTracks = [], ...track }) => ({
        ...track,
        ...(groupId !== undefined && members.has(groupId) && { groupId }),
        effectTracks: effectTracks.map((lane) => ({
          ...lane,
          effects: lane.effects.filter(({ clipId }) => clipId !== undefined && members.has(clipId)),
        })),
      })),
  };
}

/** When a clip can be seen, in seconds, and where its own time begins. Null when it never can. */
export function visibleInterval(project: Project, clip: Layer): (Span & { clipStart: number }) | null {
  const isHidden = (layer: Layer) =>
    layer.visible === false || trackById(project.tracks, clipTrackId(layer))?.visible === false;
  if (isHidden(clip) || groupAncestors(project, clip).some(isHidden)) return null;
  const own = frameWindow(project, clip.timing);
  const { start, end } = withinGroups(project, clip, own);
  if (end <= start) return null;
  const { fps } = project;
  return { start: start / fps, end: end / fps, clipStart: own.start / fps };
}
