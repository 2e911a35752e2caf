/**
 * The structural check of documents that agents write. It reports every problem it finds with the place of
 * each, so that a document can be repaired in one go; `normalizeProject` stops at the first. Its messages go
 * to agents and are English.
 */

import { isFiniteNumber, isId, isIntegerIn, isRecord, microseconds } from '../base/checks.ts';
import { nearestFrame } from '../clips/time-span.ts';
import { MAX_LANES } from '../effects/effect-tracks.ts';
import { MAX_SEGMENTS } from '../effects/time-range.ts';
import { USER_FONT } from '../graphics/text/text-fonts.ts';
import { SOUND } from '../media/media-store.ts';
import { idText } from '../records/diagnostics.ts';
import type { Diagnostic, Layer, Project, ValidationResult } from '../records/project.ts';
import { kindProblems } from './document-kinds.ts';
import { groupProblems } from './group-model.ts';
import type { Fields } from './layer-record.ts';
import { folderPath, MAX_ASSET_FOLDERS } from './library.ts';
import { isLength, sceneProblems } from './scene-model.ts';

/** What is known about a media file. `hasAudio` counts before `audio`. */
export interface MediaFacts {
  video?: unknown;
  audio?: unknown;
  hasAudio?: boolean;
}

export interface ValidationOptions {
  /** By the source as the document writes it. */
  media?: ReadonlyMap<string, MediaFacts>;
}

/** Under which key an error names the entry of a list in which it lies. */
const OWNER_KEYS = new Map([
  ['layers', 'layerId'],
  ['assets', 'assetId'],
  ['tracks', 'trackId'],
  ['fonts', 'layerId'],
]);

/**
 * Anything that isn't a record reads as an empty one, and `listOf` below does the same for lists.
 * The checks can thus reach deep into an unchecked document without throwing.
 */
function fields(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The id that a clip gets when it has none. */
function clipIdAt(clip: Fields, position: number): unknown {
  return clip.id ?? `layer-${position + 1}`;
}

/**
 * Agents may write an effect range as `at`, in seconds after its clip starts, and `duration`. This turns such
 * ranges into timeline seconds; a document without any is returned as it is.
 */
export function absoluteEffectRanges<T>(spec: T): T {
  const document = fields(spec);
  if (!Array.isArray(document.layers)) return spec;
  const layers: unknown[] = document.layers;
  const tracks = listOf(document.tracks);
  const hasShorthand = (owner: unknown) =>
    isRecord(owner) && Array.isArray(owner.effects) && owner.effects.some(isShorthand);
  const lanes = tracks.flatMap((track) => listOf(fields(track).effectTracks));
  if (!layers.some(hasShorthand) && !lanes.some(hasShorthand)) return spec;

  // Lanes name their clip by id, so the starts are gathered before any range is converted. With a
  // duplicate id the first clip counts, as it does in `checkClips`.
  const starts = new Map<unknown, number>();
  layers.forEach((clip, position) => {
    const id = clipIdAt(fields(clip), position);
    if (!starts.has(id)) starts.set(id, startOf(clip));
  });
  const withEffects = (owner: unknown, start: (range: unknown) => number) =>
    isRecord(owner) && Array.isArray(owner.effects)
      ? { ...owner, effects: owner.effects.map((range) => absoluteRange(range, start(range))) }
      : owner;
  // New objects are built along the way to each range, and the document passed in isn't changed.
  // Spreading `false` adds nothing, so missing tracks stay missing.
  return {
    ...document,
    layers: layers.map((clip) => withEffects(clip, () => startOf(clip))),
    ...(Array.isArray(document.tracks) && {
      tracks: tracks.map((track) =>
        isRecord(track) && Array.isArray(track.effectTracks)
          ? {
              ...track,
              effectTracks: track.effectTracks.map((lane) =>
                withEffects(lane, (range) => starts.get(fields(range).clipId) ?? 0),
              ),
            }
          : track,
      ),
    }),
  } as T;
}

/**
 * After the conversion this also recognises failures: an effect range that still has `at` or
 * `duration` is one that `absoluteRange` gave back untouched.
 */
function isShorthand(range: unknown): range is Fields {
  return isRecord(range) && (range.at !== undefined || range.duration !== undefined);
}

function startOf(clip: unknown): number {
  const { start } = fields(fields(clip).timing);
  return isFiniteNumber(start) ? start : 0;
}

/** What can't be converted stays, and the check reports it. */
function absoluteRange(range: unknown, clipStart: number): unknown {
  if (!isShorthand(range)) return range;
  const { at, duration, ...rest } = range;
  if (at !== undefined && !isFiniteNumber(at)) return range;
  if (duration !== undefined && !(isFiniteNumber(duration) && duration > 0)) return range;
  // An explicit start wins over `at`. With a clip at 2, `at: 1, duration: 2` becomes 3 to 5, and a
  // lone `duration: 1` runs from 2 to 3.
  const start = rest.start ?? microseconds(clipStart + (at ?? 0));
  // In a group a clip may begin before the timeline, and its effects with it.
  const isEarly = rest.start === undefined && (start as number) < 0;
  // The start written here is explicit, and `checkRange` takes an explicit negative one only with
  // `preRoll` and only in a clip with a `groupId`. Without the flag, a valid effect of an early
  // clip would be refused.
  const converted: Fields = { ...rest, start, ...(isEarly && { preRoll: true }) };
  // An explicit end wins over the duration. A start that isn't a number gets no end, and
  // `checkRange` reports it later.
  if (rest.end == null && duration !== undefined && isFiniteNumber(start)) {
    converted.end = microseconds(start + duration);
  }
  return converted;
}

/**
 * The checks add to one shared list of errors, so the order of the calls is the order of the
 * report. A scene inside an asset comes back through here by way of `checkLibrary`.
 */
export function validateProjectStructure(
  spec: unknown,
  { media = new Map() }: ValidationOptions = {},
): ValidationResult {
  const document = fields(absoluteEffectRanges(spec));
  // A list that isn't an array ends the check with that one error, as `listOf` would otherwise
  // read it as empty and pass over it. Only `undefined` counts as missing, so `tracks: null` is
  // refused, and `layers` must be there.
  for (const key of ['layers', 'tracks', 'assets', 'fonts', 'luts', 'assetFolders']) {
    const isMissing = key !== 'layers' && document[key] === undefined;
    if (!isMissing && !Array.isArray(document[key])) return notAnArray(key, document[key]);
  }
  const check = startCheck(document, media);
  checkLibrary(check);
  checkCanvas(check);
  // Dropping what isn't a record shifts the positions, which does no harm here as group problems
  // are reported under `groups` without an index. `checkEntries` reports the dropped entries.
  const layers = listOf(document.layers).filter(isRecord) as unknown as Layer[];
  const tracks = document.tracks as Project['tracks'];
  reportAll(check, 'scenes', () => sceneProblems(document as unknown as Project));
  reportAll(check, 'groups', () => groupProblems({ layers, tracks }));
  // Clips may lack an id since `clipIdAt` supplies one; tracks and fonts have no such fallback.
  for (const key of ['layers', 'tracks', 'assets', 'fonts']) {
    checkEntries(check, key, listOf(document[key]), key === 'tracks' || key === 'fonts');
  }
  // Must come before the lanes, which look up their clips and tracks in these facts.
  const clips = checkClips(check);
  listOf(document.tracks).forEach((track, index) => {
    checkLanes(check, fields(track), `tracks.${index}`, clips);
  });
  // A path that an earlier check has reported keeps that message and isn't reported again for its
  // kind.
  const reported = new Set(check.errors.map((error) => error.path));
  for (const { path, allowed } of kindProblems(document)) {
    if (!reported.has(path)) check.report(path, `Expected ${allowed}`);
  }
  return {
    ok: !check.errors.length,
    errors: check.errors,
    warnings: [],
    counts: {
      clips: clips.counted + clips.automaticSounds,
      automaticAudioClips: clips.automaticSounds,
      tracks: clips.tracks.size,
      assets: countAssets(document, media),
    },
  };
}

function notAnArray(key: string, value: unknown): ValidationResult {
  const message = `${key} must be an array`;
  const error = {
    code: 'VALIDATION_ERROR',
    path: key,
    field: key,
    value: value ?? null,
    allowed: 'array',
    message,
  };
  return { ok: false, errors: [error], warnings: [], counts: { clips: 0, tracks: 0, assets: 0 } };
}

/**
 * What the checks share. `report` closes over the list of errors and doesn't use `this`, so the
 * checks can destructure it.
 */
interface Check {
  document: Fields;
  media: ReadonlyMap<string, MediaFacts>;
  errors: Diagnostic[];
  report(path: string, message: string, details?: Partial<Diagnostic>): void;
}

function startCheck(document: Fields, media: ReadonlyMap<string, MediaFacts>): Check {
  const errors: Diagnostic[] = [];
  return {
    document,
    media,
    errors,
    // For `layers.0.trackId` the value is read along the path, the field is `trackId` and the
    // owner is the id of the first clip. A path of one or two steps is itself the field. What
    // `details` holds replaces these defaults, except for the message.
    report(path, message, details = {}) {
      const steps = path.split('.');
      // A path may lead nowhere, as with `effects.s`, which names an id and not a place in the
      // document. The value is then `null` unless `details` brings one.
      const value = steps.reduce<unknown>(
        (at, step) =>
          typeof at === 'object' && at && Object.hasOwn(at, step) ? (at as Fields)[step] : undefined,
        document,
      );
      const ownerKey = OWNER_KEYS.get(steps[0]!);
      const owner = ownerKey && fields(listOf(document[steps[0]!])[Number(steps[1])]).id;
      errors.push({
        code: 'VALIDATION_ERROR',
        path,
        field: steps.length > 2 ? steps.slice(2).join('.') : path,
        value: value ?? null,
        allowed: message,
        ...(ownerKey && owner !== undefined && { [ownerKey]: owner }),
        ...details,
        message,
      });
    },
  };
}

/**
 * `find` returns its whole list before anything is reported. When it throws, one general error
 * stands for all it might have found.
 */
function reportAll({ report }: Check, path: string, find: () => string[]): void {
  try {
    for (const problem of find()) report(path, problem);
  } catch {
    // An object where an id or a time belongs may not even turn into text.
    report(path, `Invalid values in ${path}`);
  }
}

/**
 * A scene whose own assets hold scenes is refused before the recursive call, so the check goes
 * down one level at most.
 */
function checkLibrary({ document, media, report }: Check): void {
  const folders = listOf(document.assetFolders);
  if (folders.length > MAX_ASSET_FOLDERS) report('assetFolders', 'At most 256 asset folders');
  folders.forEach((folder, index) => {
    if (!folder || folderPath(folder) === undefined) report(`assetFolders.${index}`, 'Invalid asset folder');
  });
  const assets = listOf(document.assets).map(fields);
  assets.forEach(({ scene }, index) => {
    if (!scene) return;
    const isNested = listOf(fields(scene).assets).some((asset) => fields(asset).scene !== undefined);
    // Paths inside the scene count from its own root, so its first error is passed on by message
    // alone, under the path of the asset.
    const [error] = isNested ? [] : validateProjectStructure(scene, { media }).errors;
    if (isNested) report(`assets.${index}.scene`, 'Nested scene assets are not supported');
    else if (error) report(`assets.${index}.scene`, error.message);
  });
  assets.forEach(({ folder }, index) => {
    if (folderPath(folder) === undefined) report(`assets.${index}.folder`, 'Invalid asset folder');
  });
}

function checkCanvas({ document, report }: Check): void {
  for (const key of ['width', 'height']) {
    // `null` counts as not given, here and for `fps` and `duration`, but not for
    // `durationInFrames`.
    if (document[key] != null && !isIntegerIn(document[key], 64, 4096)) {
      const allowed = { min: 64, max: 4096, integer: true };
      report(key, 'Canvas size must be an integer from 64 to 4096', { allowed });
    }
  }
  if (document.fps != null && !isIntegerIn(document.fps, 1, Number.MAX_SAFE_INTEGER)) {
    report('fps', 'Frame rate must be a positive integer', { allowed: { min: 1, integer: true } });
  }
  const { duration, durationInFrames } = document;
  if (duration != null && !isLength(duration)) {
    report('duration', 'The length of the project is a number of seconds', { allowed: { min: 0 } });
  }
  if (durationInFrames !== undefined && !isIntegerIn(durationInFrames, 1, Number.MAX_SAFE_INTEGER)) {
    const allowed = { min: 1, integer: true };
    report('durationInFrames', 'The length of the project is a whole number of frames', { allowed });
  }
}

/** What holds for the entries of every list of records. */
function checkEntries({ report }: Check, path: string, list: readonly unknown[], needsId: boolean): void {
  // Covers ids as they are written; those that `clipIdAt` makes up are compared in `checkClips`.
  // An invalid id is remembered too, so using it twice gives both messages.
  const seen = new Set<unknown>();
  list.forEach((entry, index) => {
    const place = `${path}.${index}`;
    if (!isRecord(entry)) {
      report(place, 'Expected an object');
      return;
    }
    const { id } = entry;
    if (id === undefined || id === null) {
      if (needsId) report(place, 'Missing id');
      return;
    }
    if (!isId(id)) report(place, 'Invalid id');
    if (seen.has(id)) report(place, `Duplicate id: ${idText(id)}`);
    seen.add(id);
  });
}

/** The editor also writes how large and how long a film is. One without a clip for its sound plays that itself, as somebody wants it. */
export const isSavedFilm = ({ dimensions, video }: { dimensions?: unknown; video?: unknown }): boolean =>
  dimensions !== undefined && fields(video).duration !== undefined;

/**
 * Built by `checkClips`, then read by `checkLanes` and for the counts. `byId` and `trackOf` have
 * the same keys and keep the first clip of each id.
 */
interface ClipFacts {
  byId: Map<unknown, Fields>;
  trackOf: Map<unknown, unknown>;
  /** Without texts, and without the sounds that will be split off. */
  counted: number;
  automaticSounds: number;
  /** Every track that the document will have. */
  tracks: Set<unknown>;
}

function checkClips(check: Check): ClipFacts {
  const { document, media, report } = check;
  const clips = listOf(document.layers);
  const fontIds = new Set(listOf(document.fonts).map((font) => fields(font).id));
  // Gathered up front because the clip that holds a film's sound may stand after the film.
  const clipIds = new Set(clips.map((clip) => fields(clip).id));
  const facts: ClipFacts = {
    byId: new Map(),
    trackOf: new Map(),
    counted: 0,
    automaticSounds: 0,
    tracks: new Set(listOf(document.tracks).map((track) => fields(track).id)),
  };
  clips.forEach((clip, index) => {
    if (!isRecord(clip)) return;
    const path = `layers.${index}`;
    const id = clipIdAt(clip, index);
    // A clip without a `trackId` lies on a track of its own, named like the clip. A bad id is then
    // reported twice, as id and as track.
    const track = clip.trackId ?? id;
    if (facts.byId.has(id)) report(`${path}.id`, `Duplicate generated id: ${idText(id)}`);
    else {
      facts.byId.set(id, clip);
      facts.trackOf.set(id, track);
    }
    facts.tracks.add(track);
    if (!isId(id)) report(`${path}.id`, 'Invalid id');
    if (!isId(track)) report(`${path}.trackId`, 'Invalid trackId');
    if (!clip.text) {
      facts.counted += 1;
      const hasPicture = clip.focus || clip.lamp || clip.group || clip.shape;
      if (!hasPicture && !(typeof clip.src === 'string' && clip.src)) {
        report(`${path}.src`, 'Missing media source');
      }
      // 74 characters and the 6 of `-audio` make 80 at most. An id of 80 characters loses its last
      // 6 before the lookup.
      const soundId = `${idText(id).slice(0, 74)}-audio`;
      const isSplit = clipIds.has(soundId) || isSavedFilm(clip);
      if (hasSound(media, clip.src) && fields(clip.video).muted !== true && !isSplit) {
        facts.automaticSounds += 1;
        facts.tracks.add(`${idText(track).slice(0, 74)}-audio`);
      }
    }
    const checkFont = (style: unknown, place: string) => {
      const { fontFamily } = fields(style);
      if (typeof fontFamily === 'string' && USER_FONT.test(fontFamily) && !fontIds.has(fontFamily)) {
        report(`${path}.${place}.fontFamily`, 'Missing project font');
      }
    };
    checkFont(clip.text, 'text');
    listOf(fields(clip.text).runs).forEach((run, place) => {
      checkFont(run, `text.runs.${place}`);
    });
    if (listOf(clip.effects).length > MAX_SEGMENTS) {
      report(`${path}.effects`, 'At most 16 ranges per generated effect lane');
    }
    // The conversion leaves a clip's own timing alone, so the short form is caught here with a
    // message that fits clips.
    if (isShorthand(clip.timing)) {
      const allowed = { start: 'seconds', end: 'seconds' };
      report(`${path}.timing`, 'A clip lasts from its start to its end', { allowed });
    } else {
      checkRange(check, clip.timing, `${path}.timing`, clip, id);
    }
    if (clip.effects !== undefined && !Array.isArray(clip.effects)) {
      report(`${path}.effects`, 'effects must be an array');
    }
    listOf(clip.effects).forEach((range, place) => {
      checkRange(check, range, `${path}.effects.${place}`, clip, id);
    });
  });
  return facts;
}

/** Whether a source is a video with sound, which the editor splits off into a clip of its own. */
function hasSound(media: ReadonlyMap<string, MediaFacts>, src: unknown): boolean {
  // `hasAudio: false` wins even when `audio` is set. A source that `media` doesn't list counts as
  // silent.
  const facts = typeof src === 'string' ? media.get(src) : undefined;
  return Boolean(facts?.video && (typeof facts.hasAudio === 'boolean' ? facts.hasAudio : facts.audio));
}

function checkLanes(check: Check, track: Fields, path: string, clips: ClipFacts): void {
  const { report } = check;
  if (track.effectTracks !== undefined && !Array.isArray(track.effectTracks)) {
    report(`${path}.effectTracks`, 'Expected an array');
  }
  const lanes = listOf(track.effectTracks);
  if (lanes.length > MAX_LANES) report(path, 'At most 16 effect lanes per track');
  checkEntries(check, `${path}.effectTracks`, lanes, false);
  lanes.map(fields).forEach(({ effects }, index) => {
    const lane = `${path}.effectTracks.${index}`;
    if (effects !== undefined && !Array.isArray(effects)) {
      report('effects', 'Expected an array');
      return;
    }
    const ranges = listOf(effects);
    if (ranges.length > MAX_SEGMENTS) report(lane, 'At most 16 ranges per lane');
    checkEntries(check, `${lane}.effects`, ranges, false);
    ranges.forEach((range, place) => {
      const { id = `effect-${place + 1}`, clipId } = fields(range);
      const where = `effects.${idText(id)}`;
      // An effect without a `clipId` belongs to no clip and is checked as a range alone. One with
      // an unknown clip gets that check as well.
      const clip = clips.byId.get(clipId);
      if (clipId !== undefined && !clip) report(where, 'Unknown clipId');
      if (clip && clips.trackOf.get(clipId) !== track.id) report(where, 'Clip belongs to another track');
      checkRange(check, range, where, clip, clipId);
    });
  });
}

/** A stretch of time by itself and, with a clip, inside that clip. */
function checkRange(
  { document, report }: Check,
  value: unknown,
  path: string,
  clip: Fields | undefined,
  clipId: unknown,
): void {
  if (isShorthand(value)) {
    report(path, 'at must be a number of seconds and duration a positive number', {
      allowed: { at: 'seconds after the clip starts', duration: 'seconds > 0' },
    });
    return;
  }
  const range = fields(value);
  // Without a start the range begins with its clip, or at 0 when there is none. For an early clip
  // that is negative, which is why `mayStartEarly` also accepts a missing start.
  const start = range.start ?? startOf(clip);
  const end = range.end ?? null;
  const mayStartEarly = clip?.groupId && (range.preRoll === true || (range.start ?? null) === null);
  // The end must be greater than the start, so 1 to 1 is refused. An end left out is open and
  // passes.
  if (
    !isFiniteNumber(start) ||
    (start < 0 && !mayStartEarly) ||
    (end !== null && !(isFiniteNumber(end) && end > start))
  ) {
    report(path, 'Invalid time range', { value, allowed: { min: 0, endGreaterThanStart: true } });
    return;
  }
  if (!clip) return;
  const fps = isFiniteNumber(document.fps) ? document.fps : 30;
  // Clips may start between two frames while their entries and exits lie on whole ones.
  const frame = (seconds: number) => nearestFrame(seconds, fps);
  const clipStart = startOf(clip);
  const clipEnd = fields(clip.timing).end ?? null;
  // An open end isn't late, even when the clip has an end. At 30 frames a second a clip that ends
  // at 2 ends on frame 60: an effect until 2.01 gives 60.3 and rounds to 60, while 2.02 gives
  // 60.6, rounds to 61 and is late.
  const isLate = end !== null && isFiniteNumber(clipEnd) && frame(end) > frame(clipEnd);
  if (frame(start) < frame(clipStart) || isLate) {
    // The details name the clip and the effect because a lane path such as `effects.s` gives
    // `report` no owner to find.
    report(path, 'Effect lies outside its clip', {
      layerId: clipId as string,
      ...(range.id !== undefined && { effectId: range.id as string }),
      field: 'timing',
      value: { start: range.start, end: range.end },
      allowed: { start: clipStart, end: clipEnd },
    });
  }
}

/** The library that the document will have: its assets, and one for each file that only clips use. */
function countAssets(document: Fields, media: ReadonlyMap<string, MediaFacts>): number {
  const assets = listOf(document.assets).map(fields);
  const users = [...listOf(document.layers).map(fields), ...assets];
  const listed = new Set(assets.map((asset) => asset.src));
  // Files that are already an asset, an original or a font add nothing to the count.
  const known = new Set([
    ...listed,
    ...users.map((user) => user.originalSrc),
    ...listOf(document.fonts).map((font) => fields(font).src),
  ]);
  const files = new Set<string>();
  for (const { src, text, focus } of users) {
    if (text || focus || typeof src !== 'string') continue;
    files.add(src.endsWith(SOUND) ? src.slice(0, -SOUND.length) : src);
  }
  let count = assets.length;
  for (const file of files) {
    if (!file || known.has(file)) continue;
    // A film with sound adds 2, itself and its sound, unless that sound is an asset already; any
    // other file adds 1.
    count += hasSound(media, file) && !listed.has(file + SOUND) ? 2 : 1;
  }
  return count;
}
