/** The form of a document that page and service exchange, and in which two documents are compared and merged. */
import { clone } from '#core/document/clone.ts';
import type { Layer, Project } from '#core/document/types.ts';
import { assetFolderOf, projectFiles } from '../library/library-folders.ts';
import { session } from '../session/session.ts';
import { snapshot } from '../session/snapshot.ts';
import { sha256 } from './hash.ts';

type ExchangedClip = Omit<Layer, 'src' | 'dimensions'> & Partial<Pick<Layer, 'src' | 'dimensions'>>;

/** Texts have no picture here: it is drawn anew wherever the document is opened. */
export type ExchangedProject = Omit<Project, 'layers'> & { layers: ExchangedClip[] };

const SELECTION = ['selectedLayerId', 'selectedTrackId', 'selectedEffectTrackId', 'selectedEffectId'];

/** A copy without what belongs to this page only: the selection, still pictures of films, drawn texts. */
export function bridgeDocument(project: Project): ExchangedProject {
  const copy = clone(project) as ExchangedProject;
  for (const key of SELECTION) Reflect.deleteProperty(copy, key);
  for (const item of [...copy.layers, ...(copy.assets ?? [])]) {
    delete item.poster;
    if ('text' in item && item.text) {
      delete item.src;
      delete item.dimensions;
    }
  }
  takeRealFolders(copy);
  return copy;
}

/** In a project that is a folder on the disk, its real folders are those of the library. */
function takeRealFolders(project: ExchangedProject): void {
  const files = projectFiles();
  if (!files) return;
  const folders = new Set(files.folders);
  for (const asset of project.assets ?? []) {
    const folder = assetFolderOf(asset);
    if (folder) {
      asset.folder = folder;
      folders.add(folder);
    } else delete asset.folder;
  }
  if (folders.size) project.assetFolders = [...folders].sort();
  else delete project.assetFolders;
}

/** The live document as it would be saved now. */
export function liveDocument(): ExchangedProject {
  return bridgeDocument({ ...snapshot(), name: session.projectName });
}

/** Changes with everything of the live document that is saved. Comparisons are bound to it. */
export function comparisonStateHash(): Promise<string> {
  return sha256(JSON.stringify(liveDocument()));
}
