/**
 * Reads what a project names from its service and makes the document ready to go live: its media as the page plays them,
 * its captions drawn, its older forms brought up to date. Nothing of the live project changes here.
 */
import { type MediaRequest, mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, type TextPicture } from '#core/agent/agent-project.ts';
import { pictureSources } from '#core/agent/clip-media.ts';
import type { EditorLoading } from '#core/desktop/bridge.ts';
import { editorForm } from '#core/edits/editor-form.ts';
import { takeShapes } from '#core/files/file-shapes.ts';
import { type MediaProject, mediaItems } from '#core/files/media-items.ts';
import { libraryNames, mediaNames, type StoredProject } from '#core/files/package.ts';
import { refuseWebAddresses } from '#core/files/saved-document.ts';
import { assetUsage } from '#core/library/asset-usage.ts';
import { fileSource, localMediaFor, registerLocalMedia, SOUND } from '#core/media/media-store.ts';
import type { Asset, Project } from '#core/records/project.ts';
import { mapMedia } from '../media/media-tasks.ts';
import type { Snapshot } from '../session/history/history-types.ts';
import { drawLamps } from '../session/track-upkeep.ts';
import type { Bridge } from './bridge.ts';
import { prepareCaptions } from './captions.ts';
import { isNotFound } from './client.ts';
import { damagedMedium, isDamagedFile, isStandIn } from './damaged-media.ts';
import { fetchAgentMedia } from './fetch-media.ts';
import { bridgeMedia } from './media.ts';
import type { MediaRecord } from './media-cache.ts';
import { isBridgePath } from './service-address.ts';

export interface LoadedProject {
  project: Project;
  /** Entries of the library that were left out, since a file of theirs is gone that nothing else needs. */
  lost: Asset[];
  /** What people call the files that can't be shown. */
  damaged: string[];
  /** Makes a state of the saved undo history ready to go live. */
  expandState(state: StoredProject): Promise<Snapshot>;
}

export interface LoadOptions {
  document: StoredProject;
  /** The states of the saved undo history. */
  states: readonly StoredProject[];
  /** For a document that is only merged, and never goes live. */
  unconverted?: boolean;
  /** Takes how far it is. */
  report: (loading: EditorLoading) => void;
}

/** What each state names, in its own order. */
type Needs = ReadonlyMap<StoredProject, readonly MediaRequest[]>;

export async function loadProject(b: Bridge, options: LoadOptions): Promise<LoadedProject> {
  const { document, report } = options;
  refuseWebAddresses(document);
  const needs = needsOf(options);
  const steps = [...needs.keys()].slice(1);
  for (const [source, name] of libraryNames([...steps, document])) b.libraryNames.set(source, name);
  const { media: loaded, damaged } = await loadMedia(b, needs, options);
  const resolve = pictureSources(loaded);
  const whole = [...loaded.values()].filter(({ src }) => !isStandIn(src));
  const sizes = new Map(whole.map(({ src, dimensions }) => [src, dimensions]));
  report({ phase: 'layout' });
  const captions = await prepareCaptions(b, { document, documents: [...needs.keys()], resolve });

  function expand(state: StoredProject, texts: ReadonlyMap<string, TextPicture>): Project {
    // Only its own: each medium that a state is given joins its library, under an id that depends on their order.
    const own = (needs.get(state) ?? []).filter(({ src }) => loaded.has(src));
    const media = new Map(own.map(({ src }) => [src, loaded.get(src)!]));
    const expanded = expandAgentProject(state, { media, texts, formerNames: b.libraryNames });
    const project = completeProject(expanded);
    takeShapes(project, (source) => sizes.get(source));
    return project;
  }

  const texts = await captions.ofDocument((done, total) => report({ phase: 'text', done, total }));
  return {
    project: expand(document, texts),
    damaged,
    lost: (document.assets ?? []).filter(
      ({ src }) => isBridgePath(src) && !loaded.has(src) && !src.endsWith(SOUND),
    ),
    async expandState(state) {
      const { selectedEffectId: id } = state as { selectedEffectId?: unknown };
      const project = expand(state, await captions.ofStep(state));
      return { ...project, selectedEffectId: typeof id === 'string' ? id : null };
    },
  };
}

/** Whether loading a document may take long: a file that the link hasn't met may have to be converted first. */
export function namesUnloadedMedia({ media, originalMedia }: Bridge, document: StoredProject): boolean {
  return mediaRequests(document)
    .filter(isProjectFile)
    .some(({ src }) => !media.has(src) && !originalMedia.has(src));
}

const isProjectFile = ({ src, kind }: MediaRequest) => kind === 'file' && isBridgePath(src);

function needsOf({ document, states }: LoadOptions): Needs {
  const needs = new Map([[document, mediaRequests(document)]]);
  for (const state of states) {
    try {
      needs.set(state, mediaRequests(state));
    } catch {
      // A damaged undo step fails when somebody goes back to it.
    }
  }
  return needs;
}

/** Everything that the states name, by the source that they name it with. */
async function loadMedia(
  b: Bridge,
  needs: Needs,
  { document, unconverted = false, report }: LoadOptions,
): Promise<{ media: Map<string, MediaRecord>; damaged: string[] }> {
  const documents = [...needs.keys()];
  const isOriginal = sourceRoles(documents);
  const films = playedFilms(documents);
  const requests = new Map([...needs.values()].flat().map((request) => [request.src, request]));
  const listed = new Set(needs.get(document)?.map(({ src }) => src));
  // A reload may come before a file that another program is about to write.
  const needed = b.initializing ? assetUsage(document) : listed;
  const names = mediaNames(document);
  for (const { src, originalSrc, name } of document.assets ?? [])
    b.progress.setName(originalSrc ?? src, name);

  const media = new Map<string, MediaRecord>();
  const damaged = new Set<string>();
  const total = requests.size;
  let done = 0;
  await mapMedia(requests.values(), async (request) => {
    const { src, name } = request;
    const file = names.get(fileSource(src)) ?? name;
    report({ phase: 'media', done, total, file });
    const original = isOriginal(src);
    try {
      const options = { original, film: films.get(src), unconverted };
      media.set(src, await loadRequest(b, request, options));
    } catch (error) {
      // What only an undo step or the library names keeps nobody from their project; that step says what it lacks.
      const mayLack = !listed.has(src) || (!needed.has(src) && isNotFound(error));
      // One that comes while the project is open may be half written.
      const isKnown = b.initializing || b.referenced.has(src);
      if (!mayLack && isKnown && isProjectFile(request) && isDamagedFile(error)) {
        media.set(src, await coverMedium(b, { path: src, original }, documents));
        damaged.add(file);
      } else if (!mayLack) throw failureOf(name, error as Error);
    }
    done += 1;
    report({ phase: 'media', done, total, file });
  });
  // The copy that a lost film was played from is of no use alone.
  for (const { src, originalSrc } of document.assets ?? []) {
    const isWhole = !originalSrc || media.has(fileSource(originalSrc));
    if (!isWhole && !needed.has(fileSource(src))) media.delete(fileSource(src));
  }
  return { media, damaged: [...damaged] };
}

/** Shows something else in the place of a damaged file, until that changes. */
async function coverMedium(
  b: Bridge,
  { path, original }: { path: string; original: boolean },
  documents: readonly MediaProject[],
): Promise<MediaRecord> {
  const cache = original ? b.originalMedia : b.media;
  // A failing disk doesn't even tell what it holds.
  const id = await b.client.identity(path).then(
    (identity) => identity.id,
    () => '',
  );
  const known = cache.get(path);
  if (known?.id === id && isStandIn(known.media.src)) return known.media;
  const media = await damagedMedium(path, documents);
  cache.set(path, { id, media });
  notePaths(b, media, path);
  return media;
}

/** Names the file, once. */
function failureOf(name: string, error: Error): Error {
  const prefix = `${name}: `;
  return error.message.startsWith(prefix) ? error : new Error(prefix + error.message, { cause: error });
}

/** Tells whether a file only stands behind other media, and is never played itself. */
export function sourceRoles(documents: readonly MediaProject[]): (source: string) => boolean {
  const items = documents.flatMap((project) => [...mediaItems(project)]);
  const behind = new Set(items.map((item) => fileSource(item.originalSrc)));
  const played = new Set(items.filter((item) => !item.text).map((item) => fileSource(item.src)));
  return (source) => behind.has(source) && !played.has(source);
}

/** What stands behind the copies that were made to play it, by the copy. */
function playedFilms(documents: readonly MediaProject[]): ReadonlyMap<string, string> {
  const items = documents.flatMap((project) => [...mediaItems(project)]);
  return new Map(
    items.flatMap(({ src, originalSrc }) =>
      src && originalSrc ? [[fileSource(src), fileSource(originalSrc)]] : [],
    ),
  );
}

async function loadRequest(
  b: Bridge,
  request: MediaRequest,
  { original, film, unconverted }: { original: boolean; film: string | undefined; unconverted: boolean },
): Promise<MediaRecord> {
  const { src } = request;
  if (!isProjectFile(request)) return fetchAgentMedia(request);
  const options = { cache: b, interactive: false, unconverted };
  const record = await bridgeMedia(b.client, { ...request, original }, options).catch((error) => {
    // A file that has gone since it was loaded keeps its place: while a reload fails, nothing can be saved.
    const before = (original && b.originalMedia.get(src)) || b.media.get(src);
    if (isNotFound(error) && before) return before.media;
    // A copy can be made again.
    if (film !== undefined && (isNotFound(error) || isDamagedFile(error)))
      return bridgeMedia(b.client, { src: film }, options);
    throw error;
  });
  notePaths(b, record, src);
  return record;
}

/** Remembers where the files behind a medium lie. */
export function notePaths(b: Pick<Bridge, 'paths'>, record: MediaRecord, path: string): void {
  b.paths.set(record.src, record.sourcePath ?? path);
  if (record.originalSrc) b.paths.set(record.originalSrc, record.originalPath ?? path);
}

/** Brings an expanded document into the form that the live one has, so that the two can be compared. */
export function completeProject(expanded: { layers: readonly unknown[] }): Project {
  const project = editorForm(expanded);
  drawLamps(project);
  for (const { src, originalSrc } of [...project.layers, ...(project.assets ?? [])]) {
    const adapter = localMediaFor(originalSrc);
    if (adapter) registerLocalMedia(src, adapter);
  }
  return project;
}
