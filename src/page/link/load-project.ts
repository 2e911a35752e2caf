/**
 * Reads what a project names from its service and makes the document ready to go live: its media as the page plays them,
 * its captions drawn, its older forms brought up to date. Nothing of the live project changes here.
 */
import { type MediaRequest, mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, type TextPicture } from '#core/agent/agent-project.ts';
import type { EditorLoading } from '#core/desktop/bridge.ts';
import { clone } from '#core/document/clone.ts';
import { localizeProjectNames } from '#core/document/names.ts';
import { normalizeProject } from '#core/document/project.ts';
import type { Layer, Project } from '#core/document/types.ts';
import type { StoredProject } from '#core/formats/package.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { normalizeText } from '#core/graphics/text.ts';
import { type MediaProject, mediaItems } from '#core/media/media-items.ts';
import { fileSource, localMediaFor, registerLocalMedia } from '#core/media/media-store.ts';
import { fetchAgentMedia } from '../agent/fetch-media.ts';
import { loadTextFonts, registerFonts } from '../draw/fonts.ts';
import { createTextRasterCache } from '../draw/text-raster-cache.ts';
import { operationPerformance } from '../kit/performance-overlay.ts';
import { mapMedia } from '../media/media-tasks.ts';
import type { Snapshot } from '../session/history-types.ts';
import { prepareLayer } from '../session/prepare-clip.ts';
import { ensureTracks } from '../session/track-upkeep.ts';
import type { Bridge } from './bridge.ts';
import { bridgeMedia, type MediaRecord } from './media.ts';
import { isBridgePath } from './service-address.ts';
import { diskCachedText, textRasterSignature } from './text-rasters.ts';

export const USUAL_WIDTH = 1280;

export interface LoadedProject {
  project: Project;
  /** Makes a state of the saved undo history ready to go live. */
  expandState(state: StoredProject): Promise<Snapshot>;
}

export interface LoadOptions {
  document: StoredProject;
  /** The states of the saved undo history. */
  states: readonly StoredProject[];
  /** Takes how far it is. */
  report: (loading: EditorLoading) => void;
}

export async function loadProject(b: Bridge, options: LoadOptions): Promise<LoadedProject> {
  const { document: stored, states, report } = options;
  const documents = [stored, ...states];
  const media = await loadMedia(b, options);
  const resolve = (source: string) => media.get(source)?.src ?? source;

  report({ phase: 'layout' });
  await registerFonts(stored.fonts?.map((font) => ({ ...font, src: resolve(font.src) })));
  const signature = await textRasterSignature(b.client, b.info, documents);
  const captions = createTextRasterCache((clip: Layer, width: number, fonts: string) => {
    const kept = b.textMedia.get(clip.id);
    if (kept?.key === JSON.stringify([normalizeText(clip.text), width, fonts])) return kept.media;
    return diskCachedText(b.client, signature, clip, width, resolve);
  });

  const fontPairs = ({ fonts = [] }: StoredProject) => fonts.map(({ id, src }) => [id, resolve(src)]);
  async function drawTexts(
    project: StoredProject,
    fonts: string,
    onDrawn: (clip: Layer, picture: TextPicture) => void = () => {},
  ): Promise<Map<string, TextPicture>> {
    const { width = USUAL_WIDTH } = project;
    const texts = new Map<string, TextPicture>();
    await mapMedia(textClips(project), async (clip) => {
      const picture = await captions.get(clip, width, fonts);
      texts.set(clip.id, picture);
      onDrawn(clip, picture);
    });
    return texts;
  }

  const drawCaptions = async () => {
    const clips = textClips(stored);
    if (!clips.length) return new Map<string, TextPicture>();
    const total = clips.length;
    report({ phase: 'text', done: 0, total });
    const began = performance.now();
    await loadTextFonts(clips.map((clip) => clip.text!));
    await document.fonts.ready;
    operationPerformance.record('textFontsBatch', performance.now() - began);
    const pictures = (stored.layers ?? []).flatMap(graphicSources);
    const fonts = JSON.stringify([
      ...fontPairs(stored),
      ...pictures.map((source) => ['image', source, resolve(source)]),
    ]);
    let done = 0;
    const texts = await drawTexts(stored, fonts, (clip, picture) => {
      const key = JSON.stringify([normalizeText(clip.text), stored.width ?? USUAL_WIDTH, fonts]);
      b.textMedia.set(clip.id, { key, media: picture });
      done += 1;
      report({ phase: 'text', done, total });
    });
    operationPerformance.record('textPhase', performance.now() - began);
    return texts;
  };

  const texts = await drawCaptions();
  return {
    project: completeProject(expandAgentProject(stored, { media, texts })),
    async expandState(state) {
      const texts = await drawTexts(state, JSON.stringify(fontPairs(state)));
      const { selectedEffectId: id } = state as { selectedEffectId?: unknown };
      const project = completeProject(expandAgentProject(state, { media, texts }));
      return { ...project, selectedEffectId: typeof id === 'string' ? id : null };
    },
  };
}

/** Text clips with the ids that they get where they have none. */
function textClips({ layers = [] }: StoredProject): Layer[] {
  return layers
    .map((clip, index) => (clip.id ? clip : { ...clip, id: `layer-${index + 1}` }))
    .filter((clip) => clip.text);
}

/** Everything that the documents name, by the source that they name it with. */
async function loadMedia(
  b: Bridge,
  { document, states, report }: LoadOptions,
): Promise<Map<string, MediaRecord>> {
  const documents = [document, ...states];
  const isOriginal = sourceRoles(documents);
  const requests = new Map<string, MediaRequest>();
  for (const project of documents)
    for (const request of requestsOf(project, document)) requests.set(request.src, request);
  const needed = new Set(mediaRequests(document).map(({ src }) => src));
  const names = new Map(
    [...(document.assets ?? []), ...(document.layers ?? [])].map(({ src, name }) => [src, name]),
  );

  const media = new Map<string, MediaRecord>();
  const total = requests.size;
  let done = 0;
  await mapMedia(requests.values(), async (request) => {
    const { src, name } = request;
    const file = names.get(src) || name;
    report({ phase: 'media', done, total, file });
    try {
      media.set(src, await loadRequest(b, request, isOriginal(src)));
    } catch (error) {
      // What only an undo step needs keeps nobody from their project; that step says what it lacks.
      if (needed.has(src)) throw new Error(`${name}: ${(error as Error).message}`, { cause: error });
    }
    done += 1;
    report({ phase: 'media', done, total, file });
  });
  return media;
}

/** Tells whether a file only stands behind other media, and is never played itself. */
export function sourceRoles(documents: readonly MediaProject[]): (source: string) => boolean {
  const items = documents.flatMap((project) => [...mediaItems(project)]);
  const behind = new Set(items.map((item) => fileSource(item.originalSrc)));
  const played = new Set(items.filter((item) => !item.text).map((item) => fileSource(item.src)));
  return (source) => behind.has(source) && !played.has(source);
}

async function loadRequest(b: Bridge, request: MediaRequest, original: boolean): Promise<MediaRecord> {
  const { src, kind } = request;
  if (kind !== 'file' || !isBridgePath(src)) return fetchAgentMedia(request);
  const record = await bridgeMedia(b.client, { ...request, original }, { cache: b, interactive: false });
  notePaths(b, record, src);
  return record;
}

/** Remembers where the files behind a medium lie. */
export function notePaths(b: Pick<Bridge, 'paths'>, record: MediaRecord, path: string): void {
  b.paths.set(record.src, record.sourcePath ?? path);
  if (record.originalSrc) b.paths.set(record.originalSrc, record.originalPath ?? path);
}

/** An undo step that is damaged names nothing: it fails when somebody goes back to it. */
function requestsOf(project: StoredProject, document: StoredProject): MediaRequest[] {
  if (project === document) return mediaRequests(project);
  try {
    return mediaRequests(project);
  } catch {
    return [];
  }
}

/** Brings an expanded document into the form that the live one has, so that the two can be compared. */
export function completeProject(expanded: { layers: readonly unknown[] }): Project {
  const project = localizeProjectNames(normalizeProject(expanded));
  for (const clip of project.layers) {
    const { id, effect, effects, timing, alphaSelection } = clip;
    // An id that every opening gives anew would be a change each time.
    if (!effects?.length && effect.preset !== 'none') {
      clip.effects = [
        {
          id: `effect-legacy-${id}`.slice(0, 80),
          start: timing?.start ?? 0,
          end: timing?.end ?? null,
          effect: clone(effect),
          ...(alphaSelection && { alphaSelection: { ...alphaSelection } }),
          enabled: true,
        },
      ];
    }
    prepareLayer(clip);
  }
  ensureTracks(project);
  for (const { src, originalSrc } of [...project.layers, ...(project.assets ?? [])]) {
    const adapter = localMediaFor(originalSrc);
    if (adapter) registerLocalMedia(src, adapter);
  }
  return project;
}
