/** The form of a document that page and service exchange, and in which two documents are compared and merged. */
import { clone } from '#core/base/clone.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Asset, Layer, Project } from '#core/records/project.ts';
import { gestureRuns } from '../kit/gesture-idle.ts';
import { sha256 } from '../kit/hash.ts';
import { projectFiles, withRealFolders } from '../library/library-folders.ts';
import { currentEntry } from '../session/history/history-list.ts';
import { same, snapshot } from '../session/history/snapshot.ts';
import { session } from '../session/session.ts';

type ExchangedClip = Omit<Layer, 'src' | 'dimensions'> & Partial<Pick<Layer, 'src' | 'dimensions'>>;

/** Texts have no picture here: it is drawn anew wherever the document is opened. */
export type ExchangedProject = Omit<Project, 'layers'> & { layers: ExchangedClip[] };

/** Saved documents leave these out when nothing is left in them. */
const LISTS = ['assetFolders', 'fonts', 'luts', 'markers'] as const;

const SELECTION = ['selectedLayerId', 'selectedTrackId', 'selectedEffectTrackId', 'selectedEffectId'];

/** A copy without what belongs to this page only: the selection, still pictures of films, drawn texts. */
function bridgeDocument(project: Project): ExchangedProject {
  const copy = mergedForm(project);
  for (const item of [...copy.layers, ...(copy.assets ?? [])]) {
    if ('text' in item && item.text) delete item.dimensions;
  }
  return copy;
}

/** The same for a merge, where texts tell how large they were drawn: their scale counts from that. */
export function mergedForm(project: Project): ExchangedProject {
  const copy = withRealFolders(withoutSelection(clone(project))) as ExchangedProject;
  for (const item of [...copy.layers, ...(copy.assets ?? [])]) {
    delete item.poster;
    if ('text' in item && item.text) delete item.src;
  }
  for (const key of LISTS) if (!copy[key]?.length) delete copy[key];
  return copy;
}

/**
 * Gives a merged document the library's folders as a state has them. Those of the disk are written into saved documents, and come from
 * there, though no edit has changed them.
 */
export function keepFolders(
  merged: Project,
  { assets, assetFolders }: Pick<Project, 'assets' | 'assetFolders'>,
): void {
  if (!projectFiles()) return;
  const known = new Map(assets?.map((asset) => [asset.id, asset.folder]));
  for (const asset of merged.assets ?? []) {
    if (!known.has(asset.id)) continue;
    const folder = known.get(asset.id);
    if (folder) asset.folder = folder;
    else delete asset.folder;
  }
  if (assetFolders) merged.assetFolders = assetFolders;
  else delete merged.assetFolders;
}

/**
 * A state as it is stored: without pictures that are drawn anew wherever it is opened. A project with hundreds of captions
 * would otherwise write hundreds of files that nobody reads.
 */
export function withoutDrawn(state: StoredProject): StoredProject {
  const strip = <Item extends Partial<Layer & Asset>>({ poster: _poster, ...item }: Item) => {
    if (item.text) Reflect.deleteProperty(item, 'src');
    return item as Item;
  };
  return {
    ...state,
    ...(state.layers && { layers: state.layers.map(strip) }),
    ...(state.assets && { assets: state.assets.map(strip) }),
  };
}

/** The document alone, whatever is selected in it. */
export function withoutSelection<P extends StoredProject>(project: P): P {
  const copy = { ...project };
  for (const key of SELECTION) Reflect.deleteProperty(copy, key);
  return copy;
}

/** The live document as it would be saved now. */
export function liveDocument(): ExchangedProject {
  return mergedForm({ ...snapshot(), name: session.projectName });
}

/** Whether the live document has more than its last undo step. */
function isOnItsWay(): boolean {
  const entry = currentEntry();
  if (!entry || same(session.state, entry)) return false;
  return !projectEqual(bridgeDocument(session.state), bridgeDocument(entry));
}

/** What a hand holds doesn't count: it may yet be given up. */
export const hasTypedValue = (): boolean => !gestureRuns() && isOnItsWay();

export const hasHeldValue = (): boolean => gestureRuns() && isOnItsWay();

/** Changes with everything of the live document that is saved. Comparisons are bound to it. */
export function comparisonStateHash(): Promise<string> {
  return sha256(JSON.stringify(bridgeDocument({ ...snapshot(), name: session.projectName })));
}
