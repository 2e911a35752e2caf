/** What the library lists, and what else a project has lists of: each record comes and goes by itself. */
import { freeSceneFolder, sceneAssetName } from '../files/scene-folder.ts';
import type { Asset, Project } from '../records/project.ts';
import { byId, type Sides } from './sides.ts';

/** Documents leave these out when nothing is left in them. */
export const LISTS = ['assets', 'fonts', 'luts', 'markers', 'scenes'] as const;

/** The last record of a list is deleted as any other, and folders come and go one by one. */
export function shareLists(sides: Sides): void {
  for (const key of LISTS) {
    if (!sides[0][key]?.length) continue;
    for (const side of sides) side[key] ??= [];
  }
  const [before, mine, theirs] = sides.map(({ assetFolders }) => new Set(assetFolders));
  const folders = [...new Set([...mine!, ...theirs!])].filter(
    (folder) => !before!.has(folder) || (mine!.has(folder) && theirs!.has(folder)),
  );
  if (before!.size || folders.length) for (const side of sides) side.assetFolders = folders;
}

/** The three copies where two scenes of the library to which both have given one name have folders of their own. */
export function withSceneFolders([base, local, remote]: Sides): Sides {
  const before = byId(base.assets);
  const [mine = [], theirs = []] = [local.assets, remote.assets];
  const isSame = (a: Asset, b: Asset) => a.scenePath?.toLowerCase() === b.scenePath?.toLowerCase();
  const named: Asset[] = [];
  for (const asset of theirs) {
    const isNew = asset.scenePath && before.get(asset.id)?.scenePath !== asset.scenePath;
    const isTaken = isNew && mine.some((other) => other.id !== asset.id && isSame(other, asset));
    const scenePath = isTaken && freeSceneFolder(sceneAssetName(asset.name), [...mine, ...theirs, ...named]);
    named.push(scenePath ? { ...asset, scenePath } : asset);
  }
  return [base, local, remote.assets ? { ...remote, assets: named } : remote];
}

/** Changes the project. */
export function leaveOutEmpty(project: Project, sides: readonly Project[]): void {
  for (const key of [...LISTS, 'assetFolders'] as const) {
    const isUsual = project[key]?.length === 0 && sides.some((side) => side[key] === undefined);
    if (isUsual) Reflect.deleteProperty(project, key);
  }
}
