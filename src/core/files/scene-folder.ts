/**
 * The folders in which packages keep the scenes of the library. Every place that names, writes or reads one
 * takes its name from here, so that no disk and no reader refuses it.
 */
import { textStart } from '../base/text-start.ts';
import type { Project } from '../records/project.ts';

const FORBIDDEN = /[\\/:*?"<>|\p{Cc}\p{Cs}]/gu;
/** Browsers write no folder with such a name: many emoji are joined by invisible signs. */
const UNWRITTEN = /\p{Cf}|^[~\s]+|[~.\s]+$/gu;
/** Names that some systems keep for devices, with any extension. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;
const MAX_LENGTH = 120;
/** Disks allow 255 bytes; the rest is room for a number that tells equal names apart. */
const MAX_BYTES = 240;

/** The name of a library scene that was saved or imported under `name`. */
export function sceneAssetName(name: string): string {
  const stem = name.replace(/\.(vbrv|scene)$/i, '').replace(/[\\/\u0000-\u001f]/g, '-');
  return textStart(stem.trim(), MAX_LENGTH) || 'Scene';
}

/** One folder name made of any text, safe on every disk and in every archive. */
export function sceneFolderStem(name: string): string {
  const encoder = new TextEncoder();
  let stem = '';
  for (const character of name.normalize('NFC').replace(FORBIDDEN, '-').replace(UNWRITTEN, '')) {
    const longer = stem + character;
    if (longer.length > MAX_LENGTH || encoder.encode(longer).length > MAX_BYTES) break;
    stem = longer;
  }
  stem = stem.replace(UNWRITTEN, '');
  if (!stem) return 'Scene';
  return DEVICE.test(stem) ? `_${stem}` : stem;
}

/** The same for two paths that some disk or archive takes for one. */
function pathKey(path: string): string {
  return path.normalize('NFC').toLowerCase();
}

function firstFree(folder: string, taken: ReadonlySet<string>): string {
  let free = folder;
  for (let number = 2; taken.has(pathKey(free)); number += 1) free = `${folder}-${number}`;
  return free;
}

/**
 * The folder for a scene of this name beside those of the other library scenes: `scene/Intro`, then
 * `scene/Intro-2` and so on.
 */
export function freeSceneFolder(name: string, others: Iterable<{ scenePath?: string }>): string {
  const taken = new Set<string>();
  for (const { scenePath } of others) if (scenePath) taken.add(pathKey(scenePath));
  return firstFree(`scene/${sceneFolderStem(name)}`, taken);
}

function safeFolder(scenePath: string): string {
  return `scene/${scenePath.split('/').slice(1).map(sceneFolderStem).join('/')}`;
}

/**
 * Gives library scenes from older documents a folder that can be written, and takes the library folders
 * below it along. To be called before a package or project folder is written.
 */
export function repairSceneFolders<P extends Pick<Project, 'assets' | 'assetFolders'>>(project: P): P {
  const taken = new Set<string>();
  const unsafe: string[] = [];
  for (const { scenePath } of project.assets ?? []) {
    if (!scenePath) continue;
    if (safeFolder(scenePath) === scenePath.normalize('NFC') && !taken.has(pathKey(scenePath))) {
      taken.add(pathKey(scenePath));
    } else unsafe.push(scenePath);
  }
  const moved = new Map<string, string>();
  for (const scenePath of unsafe) {
    const free = firstFree(safeFolder(scenePath), taken);
    taken.add(pathKey(free));
    moved.set(scenePath, free);
  }
  if (!moved.size) return project;
  const follow = (folder: string): string => {
    for (const [from, to] of moved) {
      if (folder === from || folder.startsWith(`${from}/`)) return to + folder.slice(from.length);
    }
    return folder;
  };
  return {
    ...project,
    assets: project.assets?.map((asset) => ({
      ...asset,
      ...(asset.scenePath && { scenePath: moved.get(asset.scenePath) ?? asset.scenePath }),
      ...(asset.folder && { folder: follow(asset.folder) }),
    })),
    ...(project.assetFolders && { assetFolders: project.assetFolders.map(follow) }),
  };
}
