/** What the library lists, and what else a project has lists of: each record comes and goes by itself. */
import type { Project } from '../records/project.ts';
import type { Sides } from './sides.ts';

/** Documents leave these out when nothing is left in them. */
const LISTS = ['assets', 'fonts', 'luts', 'markers', 'scenes'] as const;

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

/** Changes the project. */
export function leaveOutEmpty(project: Project, sides: readonly Project[]): void {
  for (const key of [...LISTS, 'assetFolders'] as const) {
    const isUsual = project[key]?.length === 0 && sides.some((side) => side[key] === undefined);
    if (isUsual) Reflect.deleteProperty(project, key);
  }
}
