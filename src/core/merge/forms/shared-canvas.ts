/**
 * Another canvas moves all that stands on it. So every copy first gets the canvas that the merged film will have, as the side has made
 * it that wants it: then only what somebody has moved besides is at another place, and new clips stand where they did in the picture.
 */
import { isFiniteNumber } from '../../base/checks.ts';
import { clone, definedOnly } from '../../base/clone.ts';
import { isSameSize, type Size } from '../../base/geometry.ts';
import { canvasConfig } from '../../clips/canvas.ts';
import { groupFrame, validFrame } from '../../clips/group-frame.ts';
import { fitFactor, withinReach } from '../../clips/placement.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { groupAncestors } from '../../document/group-model.ts';
import { conflictAt, mergeProject, projectEqual } from '../../document/project-merge.ts';
import { completePlacement, type ReframeRequest, reframeProject } from '../../edits/reframe.ts';
import { reframeProject as resizeProject } from '../../edits/resize-canvas.ts';
import type { Conflict, Layer, Placement, Project } from '../../records/project.ts';
import { byId, clipsById, type Sides } from '../sides.ts';

/** Gives a copy of a project the new canvas. */
type Change = (project: Project) => Project;

/** By how many canvas pixels a place may differ, and by which share a scale, that were rounded in another way. */
const SAME_PLACE = 0.02;
const SAME_SCALE = 1e-4;
/** A clip that somebody has moved besides doesn't tell how the picture was moved. */
const MOST_TRIED = 8;
/** An agent may have tried one of these before: most of what it has fitted into two canvases is smaller. */
const TRIED_BEFORE = [
  { width: 1080, height: 1920 },
  { width: 1080, height: 1080 },
  { width: 1920, height: 1080 },
];

export function shareCanvas(sides: Sides, conflicts: Conflict[]): void {
  writeOutSizes(sides);
  shareSize(sides, conflicts);
  writeOutPlaces(sides);
}

function shareSize(sides: Sides, conflicts: Conflict[]): void {
  const [base, local, remote] = sides;
  const [old, mine, theirs] = [base, local, remote].map(canvasConfig) as unknown as [Size, Size, Size];
  if (isSameSize(old, mine) && isSameSize(old, theirs)) return;
  const [own, other] = isSameSize(old, mine) ? [remote, local] : [local, remote];
  const next = changeBetween(base, own, own === remote)(base);
  if (!isSameSize(canvasConfig(other), canvasConfig(own))) {
    const before = isSameSize(canvasConfig(other), old)
      ? base
      : changeBetween(base, other, other === remote)(base);
    if (before !== base) {
      for (const key of ['width', 'height'] as const) {
        if (mine[key] === theirs[key]) continue;
        conflicts.push(conflictAt([key], { base: old[key], local: mine[key], remote: theirs[key] }));
      }
    }
    const change = changeBetween(before, next, own === remote);
    // Two changes of the canvas don't add up to one: what nobody has moved besides stands as the last one alone puts it.
    const moved = before === base ? change(other) : mergeProject(change(before), change(other), next).project;
    Object.assign(other, { ...moved, layers: withUndrawnAnew(moved, other, base) });
  }
  Object.assign(base, next);
  // What was only rounded in another way was not moved.
  const places = byId(base.layers);
  const canvas = canvasConfig(base);
  for (const clip of [...local.layers, ...remote.layers]) {
    const place = places.get(clip.id)?.placement;
    if (!place || !isSamePlace(place, completePlacement(clip, canvas))) continue;
    const { x, y, scale } = place;
    clip.placement = { ...(clip.placement ?? place), ...definedOnly({ x, y, scale }) };
  }
}

/** A group shows nothing that lies outside of a smaller canvas, and no clip lies further from that than any may. */
export function keepInCanvas(project: Project): void {
  const canvas = canvasConfig(project);
  for (const clip of project.layers) {
    if (clip.frame && !validFrame(clip.frame, project)) clip.frame = groupFrame(clip, project);
    const { x = 0, y = 0 } = clip.placement ?? {};
    const near = withinReach({ x, y }, canvas);
    if (near.x !== x || near.y !== y) clip.placement = { ...clip.placement!, ...near };
  }
}

/**
 * New texts that nobody has drawn yet, such as an agent's subtitles, stand where the agent wants them on the new canvas, if that is in the
 * picture. So do the new groups around them.
 */
function withUndrawnAnew(moved: Project, other: Project, base: Project): Layer[] {
  const known = byId(base.layers);
  const isNew = ({ id }: Layer) => !known.has(id);
  const { width, height } = canvasConfig(moved);
  const isSeen = ({ placement }: Layer) =>
    Math.abs(placement?.x ?? 0) < width / 2 && Math.abs(placement?.y ?? 0) < height / 2;
  const texts = other.layers.filter((clip) => isNew(clip) && isUndrawn(clip) && isSeen(clip));
  const around = texts
    .flatMap((clip) => groupAncestors(other, clip))
    .filter((group) => isNew(group) && !group.frame);
  const kept = byId([...texts, ...around.map((group) => ({ ...group, dimensions: { width, height } }))]);
  return moved.layers.map((clip) => kept.get(clip.id) ?? clip);
}

/** A command that gives a film another canvas first writes out how large its clips are drawn. Groups are as large as that. */
function writeOutSizes(sides: Sides): void {
  if (sides.every(({ layers }) => layers.every(({ dimensions }) => dimensions))) return;
  const known = clipsById(sides);
  for (const { id, group } of sides[0].layers) {
    if (group) continue;
    const clips = known.flatMap((layers) => layers.get(id) ?? []);
    const drawn = clips.filter(({ dimensions }) => dimensions);
    // Another file has another size.
    for (const clip of clips) {
      const same = drawn.find(({ src }) => clip.text || src === clip.src);
      if (same) clip.dimensions ??= same.dimensions;
    }
  }
}

/** It also writes out where they stand, and rounds that. Then nobody has put them there. */
function writeOutPlaces([base, local, remote]: Sides): void {
  const canvas = canvasConfig(base);
  const [mine, theirs] = clipsById([local, remote]);
  for (const clip of base.layers) {
    const [own, other] = [mine.get(clip.id), theirs.get(clip.id)];
    if (isPlacedAlike(clip, own) && isPlacedAlike(clip, other)) continue;
    const written = [own, other].filter((side) => side !== undefined);
    // A frame around all of a group is as none.
    for (const side of clip.frame ? [] : written) {
      if (projectEqual(side.frame, { x: 0, y: 0, width: canvas.width, height: canvas.height }))
        Reflect.deleteProperty(side, 'frame');
    }
    if (written.every(({ placement }) => projectEqual(placement, clip.placement))) continue;
    // Nobody sees where a sound stands.
    if (isAudioSource(clip.src)) {
      const copies = [...written, clip];
      const { placement } = copies.find((copy) => copy.placement)!;
      for (const copy of copies) copy.placement = placement;
      continue;
    }
    // How large a text is follows from its picture.
    if (clip.text && !clip.dimensions) continue;
    const implied = completePlacement(clip, canvas);
    for (const key of PLACE) {
      if (!written.every(({ placement }) => placement?.[key] !== undefined)) continue;
      clip.placement = { ...clip.placement, [key]: implied[key] };
      for (const side of written) {
        if (Math.abs(side.placement[key] - implied[key]) < ROUNDED[key])
          side.placement = { ...side.placement, [key]: implied[key] };
      }
    }
  }
}

const isPlacedAlike = (clip: Layer, side: Layer | undefined) =>
  !side || (!side.frame && projectEqual(side.placement, clip.placement));

const ROUNDED = { x: 1e-4, y: 1e-4, scale: 1e-6 };
const PLACE = ['x', 'y', 'scale'] as const;

/** The project on a canvas of another size, as the editor does it. Agents may leave out where clips stand. */
export function onCanvas(project: Project, size: Partial<Size>): Project {
  const canvas = canvasConfig(project);
  const layers = project.layers.map((clip) => ({ ...clip, placement: completePlacement(clip, canvas) }));
  const { width, height, tracks, scenes, ...resized } = resizeProject(
    { ...project, layers },
    { ...canvas, ...size },
  ).project;
  const changed = { ...project, width, height, layers: resized.layers, ...definedOnly({ tracks, scenes }) };
  return withUndrawn(changed, project);
}

/** An agent's text may leave out where it stands, and how large, until it is drawn: its letters count canvas pixels, on any canvas. */
const isUndrawn = ({ text, dimensions, placement }: Layer) =>
  text && !dimensions && PLACE.some((key) => placement?.[key] === undefined);

function withUndrawn(changed: Project, { layers }: Project): Project {
  const undrawn = byId(layers.filter(isUndrawn));
  for (const { id, placement } of changed.layers) {
    const before = undrawn.get(id);
    if (!before) continue;
    for (const key of PLACE)
      if (before.placement?.[key] === undefined) Reflect.deleteProperty(placement, key);
  }
  return changed;
}

/**
 * What has given the project its new canvas: the editor, an agent's command, or somebody who has moved nothing. Where all clips stand in
 * the middle, nothing but `byAgent` tells.
 */
function changeBetween(base: Project, own: Project, byAgent: boolean): Change {
  const old = canvasConfig(base);
  const { width, height } = canvasConfig(own);
  const next = { width, height };
  const reframed =
    (request: ReframeRequest): Change =>
    (project) =>
      withUndrawn(reframeProject(clone(project), request).project, project);
  const after = byId(own.layers);
  /** Whether a clip shows what it did, which has a size of its own. What is drawn follows from the rest. */
  const isSame = ({ id, src, text, shape, group }: Layer) =>
    after.has(id) && (text || shape || group || after.get(id)!.src === src);
  const explained = (change: Change): number =>
    change(base).layers.filter((clip) => {
      const found = after.get(clip.id);
      // What the editor makes of an agent's document has put each sound in its usual place.
      if (isAudioSource(clip.src)) return false;
      if (!found || !isSame(clip) || clip.text?.layoutWidth !== found.text?.layoutWidth) return false;
      if (!clip.frame !== !found.frame) return false;
      return isSamePlace(completePlacement(clip, next), completePlacement(found, next));
    }).length;

  const resized: Change = (project) => onCanvas(project, next);
  const known: Change[] = [
    ...(byAgent ? [reframed(next), resized] : [resized, reframed(next)]),
    (project) => ({ ...project, ...next }),
  ];
  const isFree = ({ group, groupId }: Layer) => !group && !groupId;
  const told = base.layers.filter((clip) => isFree(clip) && isSame(clip)).slice(0, MOST_TRIED);
  const requests = told.flatMap(
    (clip) => requestBetween(seenOn(old, clip), seenOn(next, after.get(clip.id)!)) ?? [],
  );
  // Most clips of a long film stand where the canvas alone has put them: then nothing else need be tried.
  const most = base.layers.filter((clip) => isSame(clip) && !isAudioSource(clip.src)).length;
  let best = { change: known[0]!, count: -1 };
  const choose = (changes: readonly Change[], apart: number) => {
    for (const change of changes) {
      if (best.count >= most - apart) return;
      const count = explained(change) - apart;
      if (count > best.count) best = { change, count };
    }
  };
  choose(known, 0);
  const twice = TRIED_BEFORE.map(
    (tried): Change =>
      (project) =>
        reframed(next)(reframed(tried)(project)),
  );
  if (byAgent && best.count <= most / 2) choose(twice, 0);
  // One that a moved clip tells of explains that clip, and no other.
  choose(requests.map(reframed), 1);
  return best.change;
}

function isSamePlace(a: Placement, b: Placement): boolean {
  const isNear = (one: number, other: number) => Math.abs(one - other) < SAME_PLACE;
  return isNear(a.x, b.x) && isNear(a.y, b.y) && Math.abs(a.scale / b.scale - 1) < SAME_SCALE;
}

/** Which area of the new canvas shows the old one, as a clip tells that is on both. */
function requestBetween(before: Seen, after: Seen): ReframeRequest | undefined {
  const { width, height } = after.canvas;
  const k = after.size / before.size;
  const to = {
    x: after.x - k * before.x,
    y: after.y - k * before.y,
    width: k * before.canvas.width,
    height: k * before.canvas.height,
  };
  return Object.values(to).every(isFiniteNumber) && k > 0 ? { width, height, to } : undefined;
}

/** The middle of a clip on its canvas, and how large one of its pixels is there. */
interface Seen {
  canvas: Size;
  x: number;
  y: number;
  size: number;
}

function seenOn(canvas: Size, clip: Layer): Seen {
  const { x, y, scale } = completePlacement(clip, canvas);
  const size = scale * fitFactor(clip.dimensions ?? { width: 1024, height: 576 }, canvas);
  return { canvas, x: canvas.width / 2 + x, y: canvas.height / 2 + y, size };
}
