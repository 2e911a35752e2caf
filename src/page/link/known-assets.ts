/** What only clips name joins the library by itself, also where the page has listed the same file a moment before. */
import type { StoredProject } from '#core/files/package.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset, Project } from '#core/records/project.ts';

/**
 * A project whose entries that nobody has written are those that the person knows, without what they have taken out of the library
 * though clips still show it. Changes it.
 */
export function takeKnownAssets(
  project: Pick<Project, 'assets'>,
  { assets: written = [] }: StoredProject,
  { assets: shown = [], layers }: Pick<Project, 'assets' | 'layers'>,
): void {
  const isWritten = ({ id }: Asset) => written.some((asset) => asset.id === id);
  const listed = new Set([...shown, ...(project.assets ?? []).filter(isWritten)].map(({ src }) => src));
  const used = new Set(layers.map(({ src }) => fileSource(src)));
  const assets = (project.assets ?? []).filter(({ src }) => {
    const file = fileSource(src);
    // A film brings its sound along, and no sound its film.
    return !used.has(file) || listed.has(file) || listed.has(src);
  });
  project.assets = assets;
  const taken = new Set([...assets, ...written].map(({ id }) => id));
  const ids = new Map<string | undefined, string>();
  for (const asset of assets) {
    const { id, src } = asset;
    const isSame = (other: Asset) => other.src === src && !other.scene && !taken.has(other.id);
    const known = isWritten(asset) ? undefined : shown.find(isSame);
    if (known) ids.set(id, known.id);
  }
  for (const asset of assets) {
    asset.id = ids.get(asset.id) ?? asset.id;
    const sound = ids.get(asset.audioAssetId);
    if (sound) asset.audioAssetId = sound;
  }
}
