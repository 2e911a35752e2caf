/** What only clips name joins the library by itself, also where the page has listed the same file a moment before. */
import type { StoredProject } from '#core/files/package.ts';
import type { Asset, Project } from '#core/records/project.ts';

/** A project whose entries that nobody has written are those that the person knows. Changes it. */
export function takeKnownAssets(
  { assets = [] }: Pick<Project, 'assets'>,
  { assets: written = [] }: StoredProject,
  { assets: shown = [] }: Pick<Project, 'assets'>,
): void {
  const taken = new Set([...assets, ...written].map(({ id }) => id));
  const ids = new Map<string | undefined, string>();
  for (const { id, src } of assets) {
    const isSame = (asset: Asset) => asset.src === src && !asset.scene && !taken.has(asset.id);
    const known = written.some((asset) => asset.id === id) ? undefined : shown.find(isSame);
    if (known) ids.set(id, known.id);
  }
  for (const asset of assets) {
    asset.id = ids.get(asset.id) ?? asset.id;
    const sound = ids.get(asset.audioAssetId);
    if (sound) asset.audioAssetId = sound;
  }
}
