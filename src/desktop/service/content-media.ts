/** Media named by their content: equal files are stored once, and a name never changes its meaning. */
import { constants } from 'node:fs';
import { copyFile, link, mkdir, open } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { mediaFileName } from '#core/agent/agent-form.ts';
import type { Asset, Layer } from '#core/document/types.ts';
import {
  extensionOf,
  isForeignSource,
  mapSources,
  type SavedHistory,
  type StoredProject,
} from '#core/formats/package.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { fileSource } from '#core/media/media-store.ts';
import { type Fingerprint, fingerprintFile, mapMedia, rememberFingerprint } from '../system/media-tasks.ts';
import { errorCode, RequestError } from '../system/request-error.ts';
import { libraryEntry } from './packages/packing.ts';

const PICTURES = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp']);

/** The extension that a file's first bytes ask for, else the given one; a claimed picture must be one. */
export async function assetExtension(file: string, fallback: string): Promise<string> {
  const input = await open(file);
  const head = Buffer.alloc(32);
  await input.read(head, 0, 32, 0).finally(() => input.close());
  const text = head.toString('latin1');
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return 'png';
  if (text.startsWith('\xff\xd8\xff')) return 'jpg';
  if (text.startsWith('GIF')) return 'gif';
  if (text.startsWith('RIFF') && text.slice(8, 12) === 'WEBP') return 'webp';
  if (text.startsWith('RIFF') && text.slice(8, 12) === 'WAVE') return 'wav';
  if (PICTURES.has(fallback)) {
    throw new RequestError(422, 'Image data does not match a supported image format', 'INVALID_MEDIA');
  }
  return fallback;
}

export type ContentFile = Fingerprint & { src: string };

export async function contentFile(file: string, extension = extensionOf(file)): Promise<ContentFile> {
  const fingerprint = await fingerprintFile(file);
  return { ...fingerprint, src: `media/${fingerprint.hash}.${await assetExtension(file, extension)}` };
}

interface Reference {
  source: string;
  /** What names the medium, when that is something the library should list. */
  item: Partial<Layer | Asset> | null;
  /** Only its sound was named so far, by a clip that knows nothing of the picture. */
  soundOnly: boolean;
}

type Inside = (root: string, relative: string) => Promise<string>;

/** Gives the media of a freshly staged project their content names, and each one a place in the library. */
export async function manageMedia(
  root: string,
  project: StoredProject,
  history: SavedHistory | null,
  inside: Inside,
): Promise<{ project: StoredProject; history: SavedHistory | null }> {
  const references = new Map<string, Reference>();
  collectReferences(project, references, { isListed: true });
  // What only an undo step needs is kept, and the library doesn't get back what the person has deleted.
  for (const state of history?.entries ?? []) collectReferences(state, references, { isListed: false });
  const files = await mapMedia(references.values(), async ({ source }) => {
    const file = await inside(root, source);
    return { file, content: await contentFile(file) };
  });

  const names = new Map<string, string>();
  for (const [index, { source }] of [...references.values()].entries()) {
    names.set(source, files[index]!.content.src);
  }
  const rename = (source: string) => names.get(source) ?? source;
  const assets = [...(project.assets ?? [])];
  const listed = new Set(assets.map((asset) => rename(fileSource(asset.src))));
  for (const [index, { source, item }] of [...references.values()].entries()) {
    const { file, content } = files[index]!;
    if (content.src !== source) await provide(file, join(root, content.src), content);
    if (!item || listed.has(content.src)) continue;
    listed.add(content.src);
    assets.push(libraryEntry(`asset-${content.hash.slice(0, 32)}`, source, item));
  }
  const renamed = (state: StoredProject) => mapSources(withClipNames(state, rename), rename);
  return {
    project: renamed(assets.length ? { ...project, assets } : project),
    history: history && { ...history, entries: history.entries.map(renamed) },
  };
}

/** A clip without a name is called after its file, which a content name would turn into 64 digits. */
function withClipNames(state: StoredProject, rename: (source: string) => string): StoredProject {
  const layers = state.layers?.map((clip) => {
    const source = fileSource(clip.src);
    const keepsName = clip.name !== undefined || clip.text || clip.focus || rename(source) === source;
    return keepsName ? clip : { ...clip, name: mediaFileName(source) };
  });
  return { ...state, layers };
}

function collectReferences(
  state: StoredProject,
  references: Map<string, Reference>,
  { isListed }: { isListed: boolean },
): void {
  const add = (value: unknown, item: Reference['item']) => {
    const source = fileSource(value);
    if (typeof source !== 'string' || isForeignSource(source)) return;
    const soundOnly = source !== value;
    const known = references.get(source);
    if (known && (soundOnly || !known.soundOnly)) return;
    references.set(source, { source, item: isListed ? item : null, soundOnly });
  };
  const items: (Partial<Layer> & Partial<Asset>)[] = [...(state.layers ?? []), ...(state.assets ?? [])];
  for (const item of items) {
    const listable = item.text || item.shape ? null : item;
    add(item.src, listable);
    add(item.originalSrc, listable);
    // A picture inside a paint gets an entry of its own, whatever paints with it.
    for (const picture of graphicSources(item)) add(picture, { name: basename(picture) });
    if (item.scene) collectReferences(item.scene, references, { isListed: false });
  }
  for (const font of state.fonts ?? []) add(font.src, null);
}

/** A file that is there already stays. */
export async function linkOrCopy(file: string, target: string): Promise<void> {
  try {
    await link(file, target);
  } catch (error) {
    if (errorCode(error) === 'EEXIST') return;
    await copyFile(file, target, constants.COPYFILE_EXCL).catch((failure) => {
      if (errorCode(failure) !== 'EEXIST') throw failure;
    });
  }
}

/** Makes the same bytes available under another name; a file that is there already stays. */
export async function provide(file: string, target: string, content: Fingerprint): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  await linkOrCopy(file, target);
  const { hash, crc, size } = content;
  await rememberFingerprint(target, { hash, crc, size });
}
