/**
 * Agents write short documents, and the editor saves them with all that it makes of them. Who still works on the short one when
 * that happens would be merged with a document in which everything looks changed. So it is first written out as the editor does.
 */
import { isRecord } from '../base/checks.ts';
import { clone, definedOnly } from '../base/clone.ts';
import { listsBy } from '../base/lists-by.ts';
import { clipTrackId, showsMedia } from '../clips/clips.ts';
import { GROUP_SOURCE } from '../document/group-model.ts';
import { entities, mergeProject, projectEqual } from '../document/project-merge.ts';
import { editorForm } from '../edits/editor-form.ts';
import { nameBefore } from '../edits/part-names.ts';
import { withOpenEnds } from '../files/open-ranges.ts';
import { libraryNames, type StoredProject } from '../files/package.ts';
import { registerRemote, SOUND } from '../media/media-store.ts';
import { familyOf } from '../merge/cuts/cuts-since.ts';
import { listedOnce } from '../merge/listed-once.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { laidOverPreset } from './agent-effects.ts';
import { type AgentProject, mediaOf } from './agent-form.ts';
import { expandAgentProject } from './agent-project.ts';
import { type ImportedSource, playingFile, writeOutPlayback } from './clip-media.ts';
import { withEffectIds } from './patch-records.ts';
import { registerStoredMedia, soundOnly, storedKind } from './stored-documents.ts';

export interface MergedSides {
  base: StoredProject;
  disk: StoredProject;
  proposal: StoredProject;
}

/** Only the editor writes these, and agents who go on with what it wrote. */
const isSaved = ({ version, transparent, tracks }: StoredProject): boolean =>
  version === 2 && transparent === true && Array.isArray(tracks);

/**
 * Whether the editor has saved it since an agent added something, or put another file in the place of one: it puts effects on lanes, and gives
 * clips all of their fields.
 */
const isWhole = ({ layers = [] }: StoredProject): boolean =>
  layers.every(({ effect, effects, dimensions }) => effect && dimensions && !effects?.length);

/** The sides of an agent's proposal, all as the editor saves them if what lies on the disk is so, or was before. */
export function inOneForm(documents: MergedSides): MergedSides {
  // Sounds lie, pause and are hidden in their own way.
  for (const document of Object.values(documents)) registerStoredMedia(document);
  const named = withPlayback(withFilledIn(withIds(documents)));
  const [base, written, proposal] = listedOnce(named.base, named.disk, named.proposal);
  const isBaseSaved = isSaved(base);
  const saved = !isBaseSaved ? written : isSaved(written) ? joined(base, written) : base;
  const files = knownFiles(saved);
  const disk = isBaseSaved && !isSaved(written) ? writtenAnew(written, saved, files) : written;
  const sides = { base, disk, proposal };
  if (!isSaved(disk)) return withWholeEffects(sides);
  if (isBaseSaved && isSaved(proposal)) {
    if (projectEqual(base, disk)) return sides;
    if (isWhole(base) || !isWhole(disk)) return withWholeEffects(sides);
  }
  if (isBaseSaved && !isSaved(proposal)) {
    return { base, disk, proposal: writtenAnew(proposal, saved, files) };
  }
  const [before, after] = [withListedTracks(base, proposal), proposal].map((document) =>
    withTrackNames(
      // Another editor may have saved, too.
      withSavedNames(
        isSaved(document) && isWhole(document) ? document : savedForm(document, saved, files),
        disk,
      ),
      document,
      disk,
    ),
  ) as [StoredProject, StoredProject];
  // What an agent's document doesn't list it has not deleted.
  const assets = mergeProject(base.assets ?? [], disk.assets ?? [], proposal.assets ?? []).project;
  return {
    base: { ...before, ...(disk.assets && { assets: disk.assets }) },
    disk,
    proposal: { ...after, ...(assets.length && { assets }) },
  };
}

/** Agents may leave out the ids of clips and of the effects on them. */
function withIds(documents: MergedSides): MergedSides {
  const { base, disk, proposal } = withClipIds(documents);
  const named = (document: StoredProject): StoredProject => {
    const lacksIds = document.layers?.some(({ effects }) => effects?.some(({ id }) => id === undefined));
    return lacksIds ? withEffectIds(clone(document)) : document;
  };
  return { base: named(base), disk: named(disk), proposal: named(proposal) };
}

/**
 * Clips may lack an id, and are named by their place then, which changes with the clips before them. What is as in the base keeps the id that
 * it has there, and so does what shows or lasts the same.
 */
function withClipIds({ base, disk, proposal }: MergedSides): MergedSides {
  const lacksIds = ({ layers = [] }: StoredProject) => layers.some(({ id }) => id === undefined);
  if (!base.layers || ![base, disk, proposal].some(lacksIds)) return { base, disk, proposal };
  const known = withEffectIds({ layers: clone(base.layers) }).layers;
  const taken = new Set([known, disk.layers ?? [], proposal.layers ?? []].flat().map(({ id }) => id));
  const freshId = (): string => {
    let number = known.length + 1;
    while (taken.has(`layer-${number}`)) number++;
    taken.add(`layer-${number}`);
    return `layer-${number}`;
  };
  const isEqual = (clip: Layer, old: Layer) => projectEqual({ ...clip, id: old.id }, old);
  const showsSame = (clip: Layer, old: Layer) => clip.src === old.src && projectEqual(clip.text, old.text);
  const lastsSame = (clip: Layer, old: Layer) => projectEqual(clip.timing, old.timing);
  const namedIn = (layers: readonly Layer[] = [], added: readonly Layer[] = []): Layer[] => {
    const named = [...layers];
    const nameLike = (others: readonly Layer[], isSame: (clip: Layer, old: Layer) => boolean) => {
      for (const [index, clip] of named.entries()) {
        const isFree = ({ id }: Layer) => named.every((other) => other.id !== id);
        const old = clip.id === undefined && others.find((other) => isSame(clip, other) && isFree(other));
        if (old) named[index] = { ...clip, id: old.id };
      }
    };
    // Who sends a change again has added nothing more.
    nameLike([...known, ...added], isEqual);
    nameLike(known, showsSame);
    nameLike(known, lastsSame);
    return named.map((clip) => (clip.id === undefined ? { ...clip, id: freshId() } : clip));
  };
  const present = namedIn(disk.layers);
  return {
    base: { ...base, layers: known },
    disk: { ...disk, layers: present },
    proposal: { ...proposal, layers: namedIn(proposal.layers, present) },
  };
}

/** Agents may leave out of a saved clip what only the editor fills in: that is as before then. Another file or text has another size. */
function withFilledIn({ base, disk, proposal }: MergedSides): MergedSides {
  const saved = new Map(isSaved(base) ? base.layers?.map((clip) => [clip.id, clip]) : []);
  const filledIn = (clip: Layer): Layer => {
    const old = clip.effect && clip.dimensions ? undefined : saved.get(clip.id);
    if (!old || clip.src !== old.src || !projectEqual(clip.text, old.text)) return clip;
    const { effect, dimensions } = old;
    return { ...definedOnly({ effect, dimensions }), ...clip } as Layer;
  };
  const filled = (document: StoredProject): StoredProject =>
    isSaved(document) ? { ...document, layers: document.layers?.map(filledIn) } : document;
  return { base, disk: filled(disk), proposal: filled(proposal) };
}

/** What the editor has saved of clips, tracks and files, also of those that are gone again. */
function joined(base: StoredProject, disk: StoredProject): StoredProject {
  const both = <Item extends { id: string }>(items: readonly Item[] = [], others: readonly Item[] = []) => {
    const ids = new Set(items.map(({ id }) => id));
    return [...items, ...others.filter(({ id }) => !ids.has(id))];
  };
  // What an agent has added to the base the editor has drawn only since.
  const drawn = base.layers?.filter(({ dimensions }) => dimensions);
  return {
    ...base,
    layers: both(drawn, both(disk.layers, base.layers)),
    tracks: both(base.tracks, disk.tracks),
    assets: both(base.assets, disk.assets),
  };
}

/**
 * The agent's tool writes out how clips play their files, and their sounds as clips of their own. What it has done to one short document is
 * done to all.
 */
function withPlayback(sides: MergedSides): MergedSides {
  const documents: StoredProject[] = Object.values(sides);
  if (documents.every(isSaved)) return sides;
  const layers = documents
    .filter((document) => !isSaved(document))
    .flatMap((document) => document.layers ?? []);
  // One of them may have deleted it.
  const sounds = new Set(documents.flatMap((document) => document.layers ?? []).map(({ src }) => src));
  const files = new Map(
    layers.flatMap(({ src, dimensions, video }) => {
      if (!video?.duration || !src || src.endsWith(SOUND)) return [];
      const { duration, fps, alpha } = video;
      const hasAudio = video.hasAudio || sounds.has(src + SOUND);
      return [[src, playingFile(src, { duration, fps, hasAudio, ...(alpha && { alpha }), dimensions })]];
    }),
  );
  if (!files.size) return sides;
  const written = (document: StoredProject): StoredProject => {
    if (isSaved(document) || !document.layers) return document;
    const copy = withEffectIds(clone({ ...document, layers: document.layers }));
    writeOutPlayback(copy, files);
    return copy;
  };
  return { base: written(sides.base), disk: written(sides.disk), proposal: written(sides.proposal) };
}

/**
 * Completes effects of clips that both sides have changed: whether one goes on in what is cut off behind it depends on all of its values.
 * An old one stays short unless a trim or a cut has completed it on one side.
 */
function withWholeEffects({ base, disk, proposal }: MergedSides): MergedSides {
  const [before, ...sides] = [base, disk, proposal].map(
    ({ layers = [] }) => new Map(layers.map((clip) => [clip.id, clip])),
  );
  /** Clips with what was cut off them, on both sides. */
  const families = listsBy(
    sides.flatMap((side) => [...side.values()]),
    familyOf,
  );
  const isChangedByBoth = (clip: Layer) => {
    const old = before!.get(clip.id);
    return old !== undefined && sides.every((side) => !projectEqual(old, side.get(clip.id)));
  };
  const isShort = ({ effect }: EffectSegment) => !projectEqual(effect, laidOverPreset(effect));
  const completed = (document: StoredProject): StoredProject => {
    const layers = document.layers?.map((clip) => {
      if (!clip.effects?.length || !isChangedByBoth(clip)) return clip;
      const effects = clip.effects.map((range) => {
        const old = before!.get(clip.id)?.effects?.find(({ id }) => id === range.id);
        const others = (families.get(clip.id) ?? []).flatMap(({ effects = [] }) =>
          effects.filter(({ id }) => nameBefore(id) === range.id),
        );
        const isLeft = old && others.every(isShort);
        return isLeft ? range : { ...range, effect: laidOverPreset(range.effect) };
      });
      return { ...clip, effects } as Layer;
    });
    return layers ? { ...document, layers } : document;
  };
  return { base: completed(base), disk: completed(disk), proposal: completed(proposal) };
}

/** Patches write out the tracks that a document only implies: the editor would put others elsewhere and name them anew. */
function withListedTracks(base: StoredProject, { tracks }: StoredProject): StoredProject {
  if (base.tracks || !tracks) return base;
  const used = new Set(base.layers?.map(clipTrackId));
  const listed = tracks.filter(({ id }) => used.has(id)).map(({ id }) => ({ id }));
  return { ...base, tracks: listed as Track[] };
}

/** A track that a document only implies is called after its first clip: a name that nobody has chosen, and that changes with the clips. */
function withTrackNames(whole: StoredProject, written: StoredProject, saved: StoredProject): StoredProject {
  const namesOf = ({ tracks = [] }: StoredProject) => new Map(tracks.map(({ id, name }) => [id, name]));
  const [chosen, known] = [written, saved].map(namesOf);
  const tracks = whole.tracks?.map((track) => {
    const name = chosen!.get(track.id) ?? known!.get(track.id);
    return name === undefined ? track : { ...track, name };
  });
  return tracks ? { ...whole, tracks } : whole;
}

/** What the editor knows of the project's files, by the paths under which agents name them. */
function knownFiles({ layers = [], assets = [] }: StoredProject): Map<string, ImportedSource> {
  const files = new Map<string, ImportedSource>();
  for (const item of [...assets, ...layers.filter((clip) => !clip.text)]) {
    const { src, originalSrc, dimensions, video } = item;
    // What an agent has put into a saved document has no size until the editor opens that.
    if (!src || !dimensions || src.endsWith(SOUND) || files.has(originalSrc ?? src)) continue;
    const hasAudio = Boolean(video?.hasAudio || ('audioAssetId' in item && item.audioAssetId));
    files.set(originalSrc ?? src, {
      src,
      ...(originalSrc && { originalSrc }),
      dimensions,
      ...(video && {
        video: {
          ...{ duration: video.duration, fps: video.fps, start: 0, end: video.duration, speed: 1 },
          ...{ volume: 1, hasAudio },
          ...(video.alpha && { alpha: true as const }),
        },
      }),
    });
    const kind = soundOnly(item) ? 'audio/mp4' : video ? 'video/mp4' : 'image/png';
    registerRemote(src, { type: kind, size: 0 });
  }
  return files;
}

/** The short document that somebody has written in the place of a saved one, without the files that this no longer lists. */
const writtenAnew = (
  document: StoredProject,
  saved: StoredProject,
  files: ReadonlyMap<string, ImportedSource>,
): StoredProject => ({
  ...withTrackNames(savedForm(document, saved, files), document, saved),
  assets: document.assets,
});

function savedForm(
  document: StoredProject,
  saved: StoredProject,
  files: ReadonlyMap<string, ImportedSource>,
): StoredProject {
  const written = withEffectIds(clone({ ...document, layers: document.layers ?? [] }));
  for (const { src } of written.fonts ?? []) registerRemote(src, { type: 'font/woff2', size: 0 });
  const exchanged = exchangedFiles(written, saved, files);
  const isKnown = (clip: Layer) =>
    exchanged.has(clip.id) || mediaOf({ layers: [clip] }).every(({ src }) => files.has(src));
  const known = written.layers.filter(isKnown);
  // The editor hasn't seen the files of the others, which the agent has just added. The film is longer with them.
  const added = written.layers.filter((clip) => !isKnown(clip));
  holdEffects(added, written.tracks);
  const needed = new Set(mediaOf({ layers: known }).map(({ src }) => src));
  // What another agent has added may never have been drawn.
  const drawn = new Map(
    saved.layers?.flatMap(({ id, dimensions }) => (dimensions ? [[id, dimensions]] : [])),
  );
  const texts = known
    .filter(({ text }) => isRecord(text))
    .map(({ id }) => [id, { src: GROUP_SOURCE, dimensions: drawn.get(id) ?? TEXT_SIZE }] as const);
  const { duration, output } = written as AgentProject;
  const expanded = expandAgentProject(
    {
      ...written,
      ...{ layers: known, assets: [] },
      // Who puts out more than before may have left the old length there. The merged film gets as long as it has to.
      ...(duration && output && { duration: Math.max(duration, output.end) }),
      ...(added.length && { output: undefined }),
    },
    {
      media: new Map([
        ...[...files].filter(([src]) => needed.has(src)),
        ...[...exchanged.values()].map((file) => [file.src, file] as const),
      ]),
      texts: new Map(texts),
      formerNames: libraryNames([saved, written]),
    },
  );
  const { layers, ...project } = withOpenEnds(editorForm(expanded)) as Project;
  const stored = new Map([...written.layers, ...(saved.layers ?? [])].map((clip) => [clip.id, clip.src]));
  const shown = layers.map(({ src: loaded, poster: _, ...clip }) => {
    if (clip.text) return drawn.has(clip.id) ? (clip as Layer) : undrawn(clip as Layer, written);
    // Each editor draws its own pictures of what plays no file.
    if (exchanged.has(clip.id)) return withoutFile({ ...clip, src: loaded } as Layer, written);
    const src = showsMedia(clip) ? loaded : stored.get(clip.id);
    return { ...clip, ...(src !== undefined && { src }) } as Layer;
  });
  const { format, formatVersion } = saved;
  const name = document.name ?? saved.name;
  const whole = { name, format, formatVersion, ...project, layers: [...shown, ...added] };
  if (added.length) {
    const end = Math.max(project.output?.end ?? 0, ...added.map((clip) => clip.timing?.end ?? 0));
    whole.output = document.output ?? { start: 0, end };
    whole.durationInFrames = Math.max(whole.durationInFrames, Math.ceil(whole.output.end * whole.fps));
  }
  return withSavedNames(JSON.parse(JSON.stringify(whole)), saved);
}

/** Takes the effects of clips off the lanes, into the clips. */
function holdEffects(clips: readonly Layer[], tracks: readonly Track[] = []): void {
  const owners = new Map(clips.map((clip) => [clip.id, clip]));
  for (const lane of tracks.flatMap(({ effectTracks = [] }) => effectTracks)) {
    lane.effects = lane.effects.filter(({ clipId, ...range }) => {
      const owner = owners.get(clipId!);
      if (owner) owner.effects = [...(owner.effects ?? []), range];
      return !owner;
    });
  }
}

/**
 * The files that the editor hasn't seen, but which a clip shows in the place of another one that it has: that clip is written out with what
 * is known of the old one. Those with a sound become two clips, which only the editor can tell.
 */
function exchangedFiles(
  { layers }: StoredProject,
  saved: StoredProject,
  files: ReadonlyMap<string, ImportedSource>,
): Map<string, ImportedSource> {
  const before = new Map(saved.layers?.map((clip) => [clip.id, clip]));
  return new Map(
    layers!.flatMap(({ id, src, ...clip }) => {
      const old = before.get(id);
      const file = old && showsMedia(old) && src && !files.has(src) ? files.get(old.src) : undefined;
      const isAlike = file && !file.video?.hasAudio && storedKind({ src, ...clip }) === storedKind(old!);
      return isAlike ? [[id, { ...file, src }]] : [];
    }),
  );
}

/** Without what the old file has told of a clip. */
function withoutFile(clip: Layer, { layers }: StoredProject): Layer {
  const { dimensions, video: own } = layers!.find(({ id }) => id === clip.id)!;
  const { dimensions: _, originalSrc: __, video, ...rest } = clip;
  const { duration, fps, start, end, muted, hasAudio, ...played } = video ?? {};
  return {
    ...rest,
    ...(dimensions && { dimensions }),
    ...(video && { video: { ...played, ...own } }),
  } as Layer;
}

/** Where a text stands follows from its picture, which only the editor will draw. */
function undrawn({ placement: _, dimensions: __, ...clip }: Layer, { layers }: StoredProject): Layer {
  const { placement, dimensions } = layers!.find(({ id }) => id === clip.id)!;
  return { ...clip, ...(placement && { placement }), ...(dimensions && { dimensions }) } as Layer;
}

/** The names that an editor gives by itself are in the language of whoever saved them. */
function withSavedNames<Value>(value: Value, saved: unknown): Value {
  const [records, others] = [entities(value), entities(saved)];
  if (records && others) {
    return [...records].map(([id, record]) => withSavedNames(record, others.get(id))) as Value;
  }
  if (!isRecord(value) || !isRecord(saved)) return value;
  const copy = Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key, withSavedNames(field, saved[key])]),
  );
  if (value.autoName && projectEqual(withoutText(value.autoName), withoutText(saved.autoName))) {
    Object.assign(copy, { name: saved.name, autoName: saved.autoName });
  }
  return copy as Value;
}

/** What a name says in every language. */
const withoutText = (origin: unknown): unknown =>
  JSON.parse(JSON.stringify(origin, (key, value) => (key === 'rendered' ? undefined : value)) ?? 'null');

const TEXT_SIZE = { width: 100, height: 100 };
