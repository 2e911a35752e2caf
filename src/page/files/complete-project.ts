/** Completes documents whose clips are still in the short form in which agents write them. */
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { type ImportedSource, libraryMedia, pictureSources } from '#core/agent/clip-media.ts';
import { isTimedSource } from '#core/clips/playback.ts';
import { describedMedium } from '#core/files/described-medium.ts';
import type { MediaItem } from '#core/files/media-items.ts';
import { mapSources, type StoredProject } from '#core/files/package.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { mediaExtension } from '#core/library/asset-names.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { fileSource, mediaBlob, onMediaRelease, sourceBlob } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { nextTask } from '../kit/next-frame.ts';
import type { OnProgress } from '../kit/work-panel.ts';
import { importMedia } from '../media/import-media.ts';
import { coverFile, isCovered, ownFile } from '../media/kept-files.ts';
import { knownFile } from '../media/known-file.ts';
import { mapMedia, passFingerprint } from '../media/media-tasks.ts';
import { passPlace, removeWithMedia } from '../media/private-disk.ts';
import { drawTexts, readableFonts, renderAgentText, type TextClip } from '../media/text-pictures.ts';
import { session } from '../session/session.ts';
import { packedName } from './read-package.ts';
import { makeStandIn, standInPlayback } from './stand-ins.ts';

interface CompleteOptions {
  /** Where each medium lies, which gives it its name. */
  pathOf?: (source: string) => string | undefined;
  /** Hears which sources take the places of those that the document names. */
  onImport?: (source: string, imported: ImportedSource) => void;
  /** Awaited between the pictures of texts. Those of a long film's captions take a while, in which the page has to answer. */
  onProgress?: OnProgress;
}

/** A complete document comes back as it is. */
export async function completeSavedProject(
  document: StoredProject,
  { pathOf = packedName, onImport, onProgress = nextTask }: CompleteOptions = {},
): Promise<StoredProject> {
  const { layers, assets = [], durationInFrames, fonts } = document;
  const hasShort = () => layers!.some(isShort) || assets.some(({ scene }) => scene?.layers.some(isShort));
  if (!Array.isArray(layers) || (Number.isSafeInteger(durationInFrames) && !hasShort())) {
    return document;
  }
  const readable = await readableFonts(fonts);
  // The sound of a film stands there by the film's name.
  const written = mapSources(document, (source) => source);
  const media = await importSources(written);
  for (const [source, imported] of media) {
    imported.path = pathOf(source);
    onImport?.(source, imported);
  }
  const resolve = pictureSources(media);
  const draw = (clip: TextClip, width: number) => renderAgentText(readable(clip), width, resolve);
  const texts = await drawTexts(written, draw, onProgress);
  const completed: object = expandAgentProject(written, { media, texts });
  return completed;
}

function isShort({ src, text, group, shape, lamp, video }: Partial<Layer>): boolean {
  return src ? isTimedSource(src) && !video?.duration : !!(text || group || shape || lamp);
}

/** By source: a document and its undo steps play the same media, and would differ in all of them otherwise. */
const known = new Map<string, ImportedSource>();
onMediaRelease((source) => known.delete(source));
export const importedAs = (source: string): ImportedSource | undefined => known.get(source);

/** What the editor needs to know of each medium, by the source that the document names. */
async function importSources(document: StoredProject): Promise<Map<string, ImportedSource>> {
  const items: readonly (MediaItem & { focus?: unknown })[] = [
    ...document.layers!,
    ...(document.assets ?? []),
  ];
  const names = new Map<string, string>();
  for (const item of items) {
    const own = item.text || item.focus ? [] : [item.src];
    for (const source of [...own, ...graphicSources(item)].map(fileSource)) {
      if (typeof source === 'string' && !names.has(source)) names.set(source, item.name ?? '');
    }
  }
  // An editor has written all of it, and the film that it plays. To import that again takes long.
  const described = libraryMedia(document);
  const media = await mapMedia(names, async ([source, name]): Promise<[string, ImportedSource][]> => {
    const bytes = mediaBlob(source) ?? (source.startsWith('data:') ? await sourceBlob(source) : null);
    if (!bytes) return [];
    const film = described.get(source);
    if (film?.dimensions) return [[source, film]];
    const fileName = `asset.${mediaExtension(name, bytes.type)}`;
    const imported =
      known.get(source) ??
      (await importBytes(bytes, fileName).catch((error) => {
        if (error instanceof DOMException || !ownFile(source)) throw error;
        return coverSource(source, document);
      }));
    known.set(source, imported);
    const video = imported.video && { ...imported.video, ...writtenLength(source, items) };
    // An import turns a drawing into a picture of one size, and what shows for a lost file into a file.
    const src = bytes.type === 'image/svg+xml' || isCovered(source) ? source : imported.src;
    return [[source, { ...imported, src, ...(video && { video }) }]];
  });
  return new Map(media.flat());
}

/** Browsers measure some films and sounds otherwise than FFmpeg, and the project is to look and sound as it was saved. */
function writtenLength(source: string, items: readonly MediaItem[]): { duration?: number } {
  const written = items.find(({ src, video }) => video?.duration && fileSource(src) === source);
  return written ? { duration: written.video!.duration } : {};
}

/** Shows something else in the place of a damaged file. */
async function coverSource(src: string, document: StoredProject): Promise<ImportedSource> {
  const { dimensions, duration } = describedMedium(src, [document]);
  const standIn = await makeStandIn(await knownFile(ownFile(src)!), { dimensions, video: { duration } });
  coverFile(src, standIn);
  const isPlayed = !standIn.type.startsWith('image/');
  return {
    src,
    ...(dimensions && { dimensions }),
    ...(isPlayed && { video: standInPlayback(standIn.type, duration) }),
  };
}

/** A film that needs no conversion goes on being read where it lies, which then stays as long as the film. */
async function importBytes(bytes: Blob, name: string): Promise<ImportedFile> {
  const file = new File([bytes], name, { type: bytes.type });
  passPlace(bytes, file);
  passFingerprint(bytes, file);
  const imported = await importMedia(file, { fps: session.state.fps });
  removeWithMedia(bytes, [imported.src, imported.originalSrc ?? '']);
  return imported;
}
