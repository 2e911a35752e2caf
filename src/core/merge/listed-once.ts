/** The editor lists the files of a folder by itself. Others may write an entry for one of them meanwhile. */
import type { Asset, Project } from '../records/project.ts';
import { byId } from './sides.ts';

type Listing = Partial<Pick<Project, 'assets' | 'layers'>>;

/** The three copies where a file that both sides have just listed has the other side's entry, unless the person has named their own. */
export function listedOnce<Copy extends Listing>(base: Copy, local: Copy, remote: Copy): [Copy, Copy, Copy] {
  const [before, mine, theirs] = [base, local, remote].map(({ assets }) => byId(assets));
  const ids = new Map<string | undefined, string>();
  const isNew = ({ id, scene }: Asset) => !scene && !before!.has(id);
  const written = remote.assets?.map((asset) => {
    if (!isNew(asset) || mine!.has(asset.id)) return asset;
    const isSame = (other: Asset) =>
      other.src === asset.src &&
      isNew(other) &&
      !other.nameCustom &&
      !theirs!.has(other.id) &&
      !ids.has(other.id);
    const listed = local.assets?.find(isSame);
    if (!listed) return asset;
    ids.set(listed.id, asset.id);
    // A film that is written with its own sound has no other one.
    const { autoName: _, audioAssetId, ...facts } = listed;
    return { ...facts, ...(!asset.video && audioAssetId && { audioAssetId }), ...asset };
  });
  if (!ids.size) return [base, local, remote];
  const follow = <Item extends object>(item: Item, key: keyof Item): Item => {
    const id = ids.get(item[key] as string | undefined);
    return id ? { ...item, [key]: id } : item;
  };
  const assets = local.assets!.filter(({ id }) => !ids.has(id)).map((asset) => follow(asset, 'audioAssetId'));
  const layers = local.layers?.map((clip) => follow(clip, 'assetId'));
  return [
    base,
    { ...local, assets, ...(layers && { layers }) },
    { ...remote, assets: written!.map((asset) => follow(asset, 'audioAssetId')) },
  ];
}
