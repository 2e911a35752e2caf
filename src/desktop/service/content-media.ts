/** Media named by their content: equal files are stored once, and a name never changes its meaning. */

import { constants } from 'node:fs';
import { copyFile, link, mkdir, open, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { mediaFileName } from '#core/agent/agent-form.ts';
import { showsMedia } from '#core/clips/clips.ts';
import {
  extensionOf,
  isForeignSource,
  libraryNames,
  mapSources,
  type SavedHistory,
  type StoredProject,
} from '#core/files/package.ts';
import { HEAD_BYTES, mediumExtension } from '#core/formats/medium-extension.ts';
import { graphicSources } from '#core/graphics/graphic-paint.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset, Layer } from '#core/records/project.ts';
import { type Fingerprint, fingerprintFile, mapMedia, rememberFingerprint } from '../system/media-tasks.ts';
import { errorCode, RequestError } from '../system/request-error.ts';
import { libraryEntry } from './packages/packing.ts';

async function ownExtension(file: string, named: string): Promise<string | null> {
  const input = await open(file);
  const head = Buffer.alloc(HEAD_BYTES);
  await input.read(head, 0, HEAD_BYTES, 0).finally(() => input.close());
  return mediumExtension(head, named);
}

/** The extension under which an upload is kept; a claimed picture must be one. */
export async function assetExtension(file: string, named: string): Promise<string> {
  const extension = await ownExtension(file, named);
  if (extension !== null) return extension;
  throw new RequestError(422, 'Image data does not match a supported image format', 'INVALID_MEDIA');
}

export type ContentFile = Fingerprint & { src: string };

/** Of a medium that a project has already: browsers show pictures under any name, so it stays in use. */
export async function contentFile(file: string): Promise<ContentFile> {
  const fingerprint = await fingerprintFile(file);
  const named = extensionOf(file);
  const extension = (await ownExtension(file, named)) ?? named;
  return { ...fingerprint, src: `media/${fingerprint.hash}.${extension}` };
}

interface Reference {
  source: string;
  /** What names the medium, when that is something the library should list. */
  item: Partial<Layer | Asset> | null;
  /** Only its sound was named so far, by a clip that knows nothing of the picture. */
  soundOnly: boolean;
}

type Inside = (root: string, relative: string) => Promise<string>;

interface ManagedMedia {
  project: StoredProject;
  history: SavedHistory | null;
  /** The new names by the old ones. */
  names: ReadonlyMap<string, string>;
}

/** Gives the media of a freshly staged project their content names, and each one a place in the library. */
export async function manageMedia(
  root: string,
  project: StoredProject,
  history: SavedHistory | null,
  inside: Inside,
): Promise<ManagedMedia> {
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
  const called = libraryNames(history?.entries ?? []);
  const ids = new Set(assets.map((asset) => asset.id));
  // The film behind a copy is listed with that.
  const filesOf = ({ src, originalSrc }: Partial<Layer | Asset>) =>
    [src, originalSrc].flatMap((source) => (source === undefined ? [] : rename(fileSource(source))));
  const listed = new Set(assets.flatMap(filesOf));
  for (const [index, { source, item }] of [...references.values()].entries()) {
    const { file, content } = files[index]!;
    if (content.src !== source) await provide(file, join(root, content.src), content);
    if (!item || listed.has(content.src)) continue;
    for (const known of [content.src, ...filesOf(item)]) listed.add(known);
    // An asset that has got another file since may bear the name of this one.
    let id = `asset-${content.hash.slice(0, 32)}`;
    while (ids.has(id)) id += '-1';
    ids.add(id);
    const name = called.get(source) ?? item.name;
    assets.push(libraryEntry(id, source, { ...item, name }));
  }
  const renamed = (state: StoredProject) => mapSources(withClipNames(state, rename), rename);
  return {
    project: renamed(assets.length ? { ...project, assets } : project),
    history: history && { ...history, entries: history.entries.map(renamed) },
    names,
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
    if (!source || typeof source !== 'string' || isForeignSource(source)) return;
    const soundOnly = source !== value;
    const known = references.get(source);
    if (known && (soundOnly || !known.soundOnly)) return;
    references.set(source, { source, item: isListed ? item : null, soundOnly });
  };
  const items: (Partial<Layer> & Partial<Asset>)[] = [...(state.layers ?? []), ...(state.assets ?? [])];
  for (const item of items) {
    const listable = showsMedia(item) ? item : null;
    add(item.src, listable);
    add(item.originalSrc, listable);
    // A picture inside a paint gets an entry of its own, whatever paints with it.
    for (const picture of graphicSources(item)) add(picture, { name: basename(picture) });
    if (item.scene) collectReferences(item.scene, references, { isListed: false });
  }
  for (const font of state.fonts ?? []) add(font.src, null);
}

/** A file that is there already stays, and the answer is false. */
export async function linkOrCopy(file: string, target: string): Promise<boolean> {
  try {
    // A symbolic link would lead elsewhere from there.
    await link(await realpath(file), target);
  } catch (error) {
    if (errorCode(error) === 'EEXIST') return false;
    try {
      await copyFile(file, target, constants.COPYFILE_EXCL);
    } catch (failure) {
      if (errorCode(failure) === 'EEXIST') return false;
      throw failure;
    }
  }
  return true;
}

/** Makes the same bytes available under their content name. */
export async function provide(file: string, target: string, content: Fingerprint): Promise<void> {
  const { hash, crc, size } = content;
  await mkdir(dirname(target), { recursive: true });
  if (!(await linkOrCopy(file, target)) && (await fingerprintFile(target)).hash !== hash) {
    // The file was written anew that had this content once.
    await rm(target);
    await linkOrCopy(file, target);
  }
  await rememberFingerprint(target, { hash, crc, size });
}
