/** What a package calls the media of a project. */
import { basename } from 'node:path';
import { mediaTypeOf } from '#core/files/media-index.ts';
import { extensionOf, isPackable, type StoredProject, sourcesOf } from '#core/files/package.ts';
import { sha } from '../../system/digest.ts';
import type { Fingerprint } from '../../system/media-tasks.ts';
import { foldedName } from './package-reuse.ts';
import { existingPackage } from './package-writer.ts';

export interface PackedMedium {
  source: string;
  file: string;
  /** Known when the medium is named by its content. */
  fingerprint: Fingerprint | null;
  /** Its entry in the package that is updated, which alone holds it. */
  unread?: string | undefined;
}

/** The names that media have in a package already, by their content and type: one file may serve as a film and as a sound. */
export type KeptNames = ReadonlyMap<string, readonly string[]>;

const contentKey = ({ size, crc }: { size: number; crc: number }, name: string) =>
  `${size}:${crc}:${mediaTypeOf(name)}`;

export async function keptNames(target: string): Promise<KeptNames> {
  const kept = new Map<string, string[]>();
  for (const [name, entry] of (await existingPackage(target)) ?? []) {
    if (entry.method !== 0 || !isPackable(extensionOf(name))) continue;
    const key = contentKey(entry, name);
    kept.set(key, [...(kept.get(key) ?? []), name]);
  }
  return kept;
}

/** The entry name of each source, and the medium behind each entry. */
export function nameMedia(
  media: readonly PackedMedium[],
  project: StoredProject,
  kept: KeptNames = new Map(),
) {
  const scenes = new Map<string, string>();
  for (const { scene, scenePath } of project.assets ?? []) {
    if (!scene || !scenePath) continue;
    for (const source of sourcesOf(scene)) if (!scenes.has(source)) scenes.set(source, scenePath);
  }
  const names = new Map<string, string>();
  const files = new Map<string, PackedMedium>();
  const taken = new Set<string>();
  for (const medium of media) {
    const { source } = medium;
    const { fingerprint } = medium;
    const hash = fingerprint?.hash;
    const scenePath = scenes.get(source);
    const extension = extensionOf(medium.file).replace(/^jpeg$/, 'jpg');
    let name: string;
    if (medium.unread !== undefined) name = medium.unread;
    else if (scenePath) name = `${scenePath}/assets/${hash ?? sha(source)}.${extension}`;
    else if (hash) name = `media/${hash}.${extension}`;
    else name = source.startsWith('media/') ? source : `media/${source}`;
    const old = (!medium.unread && fingerprint && kept.get(contentKey(fingerprint, medium.file))) || [];
    // Two files may have one checksum.
    const isFree = (known: string) => (files.get(known)?.fingerprint?.hash ?? hash) === hash;
    if (!old.includes(name)) name = old.find(isFree) ?? name;
    const key = () => foldedName(name);
    if (!hash && taken.has(key())) name = `media/${sha(source).slice(0, 16)}-${basename(source)}`;
    taken.add(key());
    names.set(source, name);
    if (!files.has(name)) files.set(name, medium);
  }
  return { names, files };
}
