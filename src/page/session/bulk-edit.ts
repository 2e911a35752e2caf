/** An edit in the inspector reaches every picked item of one kind: each step copies what changed on the primary one. */
import { isRecord } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { isAudioSource, normalizeVideo } from '#core/clips/playback.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { isRetiming } from '#core/edits/change-video.ts';
import { fitMask, maskBounds, normalizeMask } from '#core/effects/looks/mask.ts';
import { endFields, setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import { t } from '#core/language/i18n.ts';
import type { AnimationChannel, Effect, EffectSegment, Mask } from '#core/records/effects.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { rasterLamp } from '../draw/lamp-picture.ts';
import { changeLiveVideo } from './films-in-step.ts';
import { withOwnValues } from './own-values.ts';
import { clipById, effectSelection, findSegment, selectionSet } from './selection-sets.ts';
import { active, session } from './session.ts';
import { shareKeys } from './shared-keys.ts';
import { status } from './status.ts';
import { reconcileEffects } from './track-upkeep.ts';
import { showSource } from './undrawn-pictures.ts';

export type BulkScope = 'clip' | 'effect';

/** Null with fewer than two items, `mixed` with items of different kinds, which share no settings. */
export type BulkTargets<Item> =
  { mixed: true } | { mixed?: false; main: Item; peers: Item[]; count: number } | null;

/** What belongs to each item alone. */
const OWN_KEYS: Readonly<
  Record<'effect' | 'range' | 'placement' | 'video' | 'lamp' | 'focus', readonly string[]>
> = {
  effect: [],
  // Pins and the keys of a camera are about the picture of their clip, and other keys are shared by themselves.
  range: ['pins', 'viewKeys', 'animation', 'animationDuration'],
  placement: ['x', 'y'],
  video: ['start', 'end', 'duration'],
  lamp: [],
  focus: ['focusX', 'focusY', 'animation', 'animationDuration'],
};

export function bulkClips(): BulkTargets<Layer> {
  const picked = selectionSet();
  const clips = session.state.layers;
  const items = picked.map((id) => clips.find((clip) => clip.id === id)!);
  return targets(active(), items, bulkKind);
}

const peersOf = <Item>(found: BulkTargets<Item>): readonly Item[] =>
  found && !found.mixed ? found.peers : [];

/** The clips that an edit of the selected one reaches, too. */
export const bulkPeers = () => peersOf(bulkClips());

/** The same of effects. */
export const bulkEffects = () => peersOf(bulkRanges()).map(({ effect }) => effect);

function bulkRanges(): BulkTargets<EffectSegment> {
  const items = effectSelection().map((key) => findSegment(key)!.seg);
  const main = session.selectedEffectId ? findSegment(session.selectedEffectId)?.seg : undefined;
  return targets(main, items, (range) => range.effect.preset);
}

/** A range, and those that are picked with it: for edits that give each of them a value of its own. */
export function pickedWith(range: EffectSegment): readonly EffectSegment[] {
  const found = bulkRanges();
  return found && !found.mixed ? [found.main, ...found.peers] : [range];
}

/** The inspector's note says what an edit on this side reaches. */
export function bulkTargets(scope: BulkScope): BulkTargets<Layer | EffectSegment> {
  return scope === 'effect' ? bulkRanges() : bulkClips();
}

function targets<Item>(
  main: Item | undefined,
  items: readonly Item[],
  kindOf: (item: Item) => string,
): BulkTargets<Item> {
  if (items.length < 2 || !main) return null;
  const peers = items.filter((item) => item !== main);
  if (peers.some((item) => kindOf(item) !== kindOf(main))) return { mixed: true };
  return { main, peers, count: items.length };
}

function bulkKind(clip: Layer): string {
  return clip.text ? 'text' : clip.video ? 'video' : 'image';
}

/** Copies what changed on the primary item since the last undo step to the other picked ones. */
export function propagateBulk(before: Project, scope: BulkScope): void {
  // The settings of a focus area stand where those of ranges do.
  if (scope === 'effect' && session.selectedEffectId) {
    const found = bulkRanges();
    if (!found || found.mixed) return;
    const { main, peers } = found;
    const old = findSegment(main.id, before)?.seg;
    if (!old) return;
    shareEffect(old.effect, main.effect, peers);
    if (old.enabled !== main.enabled) for (const peer of peers) peer.enabled = main.enabled;
    return;
  }
  const found = bulkClips();
  if (!found || found.mixed) return;
  const { main, peers } = found;
  const old = before.layers.find((clip) => clip.id === main.id);
  if (!old) return;
  const { width, height } = old.dimensions;
  const isResized = main.dimensions.width !== width || main.dimensions.height !== height;
  const own = {
    effect: OWN_KEYS.effect,
    // In a text's box of another size the letters stay as large by another scale, which says nothing to other boxes.
    placement: isResized ? [...OWN_KEYS.placement, 'scale'] : OWN_KEYS.placement,
  };
  for (const key of ['effect', 'placement'] as const) {
    const patch = patchOf(old[key], main[key], own[key]);
    for (const peer of peers) applyPatch(peer[key], patch);
  }
  shareLooks(old, main, peers);
  shareFraming(old, main, peers);
  shareLight(old, main, peers);
  if (old.video && main.video) shareVideo(old.video, main.video, peers);
  tellUnshared(before, main, peers);
}

function shareEffect(before: Effect, after: Effect, peers: readonly EffectSegment[]): void {
  // Keys that begin end a repeat, but only where they are.
  const isKeyed = !before.animation && after.animation;
  const { set, del } = patchOf(before, after, isKeyed ? [...OWN_KEYS.range, 'repeat'] : OWN_KEYS.range);
  for (const peer of peers) {
    const { effect, clipId } = peer;
    const own = withOwnValues(set, before, after, peer, clipById(clipId));
    applyPatch(effect, { set: patchFor(effect, before, own), del });
    shareKeys(before, after, peer);
    // Where a peer has keys, the first and the last of them stand for its start and its end.
    for (const [channel, fields] of Object.entries(endFields)) {
      for (const [index, field] of fields.entries()) {
        if (!(field in own)) continue;
        setAnimationEndpoint(effect, channel as AnimationChannel, index ? 'to' : 'from', effect[field]!);
      }
    }
  }
}

const placeOf = ({ placement: { x, y }, timing, video, focus }: Layer) => [
  ...[x, y, timing, video?.start, video?.end],
  ...[focus?.focusX, focus?.focusY],
];

/** The note above the settings says that they reach all picked clips. */
function tellUnshared({ layers }: Project, main: Layer, peers: readonly Layer[]): void {
  const old = new Map(layers.map((clip) => [clip.id, clip]));
  const isMoved = !projectEqual(placeOf(old.get(main.id)!), placeOf(main));
  if (!isMoved || peers.some((peer) => !projectEqual(old.get(peer.id), peer))) return;
  status(t('위치와 시간은 클립마다 따로입니다. "{0}"만 바뀌었습니다.', main.name));
}

const looksOf = ({ blend, corners, mask, shadow }: Layer) => ({ blend, corners, mask, shadow });

/** Only pictures can be framed by what is seen of them. */
function shareFraming({ alphaSelection: before }: Layer, main: Layer, peers: readonly Layer[]): void {
  const { alphaSelection } = main;
  if (!alphaSelection || projectEqual(before, alphaSelection)) return;
  for (const peer of peers) {
    if (isStaticPng(peer) && !peer.sprite) peer.alphaSelection = { ...alphaSelection };
  }
}

/** Elsewhere nobody could see a shadow, a mask or a blend mode, or take them away. */
export const canHaveLooks = ({ focus, src }: Layer) => !focus && !isAudioSource(src);

/** Shadows and masks have settings of their own, of which only those that changed are shared. */
function shareLooks(before: Layer, after: Layer, peers: readonly Layer[]): void {
  const patch = patchOf(looksOf(before), looksOf(after));
  if (!Object.keys(patch.set).length && !patch.del.length) return;
  for (const peer of peers.filter(canHaveLooks)) {
    const mask = mergedMask(before.mask, after.mask, peer.mask);
    const shadow = before.shadow && after.shadow && peer.shadow;
    const merged = shadow && changedAlike(shadow, before.shadow!, after.shadow!);
    applyPatch(peer, patch);
    if (mask) peer.mask = mask;
    if (merged) peer.shadow = merged;
  }
}

/** A peer's own mask with what changed; nothing where one of the three has none, or where the mask got another shape. */
function mergedMask(before?: Mask, after?: Mask, own?: Mask): Mask | null {
  if (!before || !after || !own || maskKind(before) !== maskKind(after)) return null;
  const [old, now] = [maskBounds(before), maskBounds(after)];
  const sides = (['x', 'y', 'width', 'height'] as const).filter(
    (side) => Math.abs(now[side] - old[side]) > 1e-9,
  );
  const box = { ...maskBounds(own), ...Object.fromEntries(sides.map((side) => [side, now[side]])) };
  const edge = ({ feather, expand, invert }: Mask) => ({ feather, expand, invert });
  try {
    return normalizeMask(changedAlike(sides.length ? fitMask(own, box) : own, edge(before), edge(after)))!;
  } catch {
    // With the new side its shape would stand too far outside of the picture.
    return own;
  }
}

/** Polygons are told apart by their corners. */
function maskKind(mask: Mask): string | number {
  return mask.shape === 'polygon' ? mask.points.length : mask.shape;
}

/** What a text or shape may do without. A detail of it changes nothing there. */
const OPTIONAL: ReadonlySet<string> = new Set(['label', 'box', 'count', 'innerShadow']);

/** What a patch of one record, `before`, is for another one of its kind: of what lies inside them, only what it changes. */
export function patchFor<Patch extends object>(own: object, before: object, patch: Patch): Patch {
  const entries = Object.entries(patch).flatMap(([key, after]) => {
    const [mine, old]: unknown[] = [own, before].map((record) => Reflect.get(record, key));
    const isDetail = OPTIONAL.has(key) && old && after && [old].flat().length === [after].flat().length;
    return isDetail && !mine ? [] : [[key, valueFor(mine, old, after)]];
  });
  return Object.fromEntries(entries) as Patch;
}

/** A record with what has changed in another one of its kind. */
function changedAlike<T extends object>(own: T, before: object, after: object): T {
  const { set, del } = patchOf(before, after);
  const changed = { ...own };
  applyPatch(changed, { set: patchFor(own, before, set), del });
  return changed;
}

function valueFor(own: unknown, before: unknown, after: unknown): unknown {
  if (isRecord(own) && isRecord(before) && isRecord(after)) return changedAlike(own, before, after);
  // A single inner shadow stands without a list.
  if ([own, before, after].some(isRecord) && [own, before, after].some(isRecordList)) {
    const [rows, old, now] = [own, before, after].map((value) => (isRecord(value) ? [value] : (value ?? [])));
    const result = valueFor(rows, old, now);
    return Array.isArray(result) && result.length < 2 ? (result[0] ?? null) : result;
  }
  const areLists = isRecordList(own) && isRecordList(before) && isRecordList(after);
  if (!areLists) return after;
  if (before.length !== after.length) return withSameRows(own, before, after);
  if (before.some((item, place) => positionOf(item) !== positionOf(after[place]))) return after;
  // Where rows have only changed places, those of the other list do so too.
  const places = after.map((item) => before.findIndex((old) => projectEqual(old, item)));
  if (!places.includes(-1) && new Set(places).size === places.length) {
    return [...places.flatMap((place) => own.slice(place, place + 1)), ...own.slice(places.length)];
  }
  return own.map((item, place) =>
    projectEqual(before[place], after[place]) ? item : valueFor(item, before[place], after[place]),
  );
}

/** A list to which a row comes at the end, or from which one goes, as it did in another list. */
function withSameRows(own: unknown[], before: unknown[], after: unknown[]): unknown[] {
  if ([...before, ...after].some((row) => positionOf(row) !== undefined)) return after;
  const place = before.findIndex((row, at) => !projectEqual(row, after[at]));
  if (place < 0) return [...own, ...after.slice(before.length)];
  const without = (rows: unknown[]) => rows.filter((_, at) => at !== place);
  return projectEqual(without(before), after) ? without(own) : after;
}

/** Fills, outlines and corners have settings of their own. Dashes and the points of a path are one value. */
const isRecordList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.every((item) => item === null || (isRecord(item) && !('x' in item)));

/** Colours of a gradient lie in order. One that moves alone could pass its neighbour in another list. */
const positionOf = (item: unknown) => (isRecord(item) ? item.offset : undefined);

/** Lamps and focus areas share their settings with their like. */
function shareLight(before: Layer, after: Layer, peers: readonly Layer[]): void {
  for (const key of ['lamp', 'focus'] as const) {
    const patch = patchOf(before[key], after[key] ?? {}, OWN_KEYS[key]);
    if (!Object.keys(patch.set).length && !patch.del.length) continue;
    for (const peer of peers) {
      if (!peer[key]) continue;
      applyPatch(peer[key], patch);
      if (!peer.lamp) continue;
      peer.src = rasterLamp(peer.lamp).src;
      showSource(peer);
    }
  }
}

/** A film at another speed also takes another time, each its own. */
function shareVideo(before: VideoSettings, after: VideoSettings, peers: readonly Layer[]): void {
  const [old, now] = [normalizeVideo(before), normalizeVideo(after)];
  const isRetimed = old.start !== now.start || old.end !== now.end || old.speed !== now.speed;
  // The curves have moved with the sounds then. Those of the other clips do so by themselves.
  const own = isRetimed ? [...OWN_KEYS.video, 'volumeKeys', 'pitchKeys'] : OWN_KEYS.video;
  const { set, del } = patchOf(old, now, own);
  const patch = { ...clone(set), ...Object.fromEntries(del.map((key) => [key, undefined])) };
  if (!Object.keys(patch).length) return;
  for (const { id } of peers) {
    // The film before it on its track may have moved it: its effects go along before it gets another length itself.
    if (isRetiming(patch)) reconcileEffects();
    changeLiveVideo(id, patch);
  }
}

interface Patch {
  set: Record<string, unknown>;
  del: string[];
}

/** What turns one record into another, key by key; a changed value is taken whole. */
export function patchOf(before: object | undefined, after: object, skip: readonly string[] = []): Patch {
  const old = new Map(Object.entries(before ?? {}));
  const now = new Map(Object.entries(after));
  const patch: Patch = { set: {}, del: [] };
  for (const key of new Set([...old.keys(), ...now.keys()])) {
    if (skip.includes(key) || JSON.stringify(old.get(key)) === JSON.stringify(now.get(key))) continue;
    if (now.get(key) === undefined) patch.del.push(key);
    else patch.set[key] = now.get(key);
  }
  return patch;
}

function applyPatch(target: object, { set, del }: Patch): void {
  Object.assign(target, clone(set));
  for (const key of del) Reflect.deleteProperty(target, key);
}
