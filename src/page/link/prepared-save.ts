/** What one save takes to the service: the document of this moment and its undo history, with their media written. */
import type { UnsavedWork } from '#core/agent/types.ts';
import { normalizeProject } from '#core/document/project.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { mapSources, type StoredProject, VIMBREL_FORMAT } from '#core/files/package.ts';
import type { Asset, Project } from '#core/records/project.ts';
import { packProject } from '../files/pack-project.ts';
import { nextTask } from '../kit/next-frame.ts';
import { assetFolderOf, withRealFolders } from '../library/library-folders.ts';
import { historyState, keepHistory } from '../session/history/history.ts';
import { currentEntry, isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { session } from '../session/session.ts';
import { assetFileName } from './add-media.ts';
import { type Bridge, keepsHistory, type PreparedSave } from './bridge.ts';
import {
  type ExchangedProject,
  hasTypedValue,
  mergedForm,
  withoutDrawn,
  withoutSelection,
} from './exchanged-document.ts';
import { historyText } from './history-text.ts';

/**
 * A longer undo history, in bytes, is not written with each edit but once the person pauses: it can be a hundred times the
 * document. Until then the project has an older one, and opens with the document as one more step.
 */
const LONG_HISTORY = 4 * 2 ** 20;

/** `whole` takes a long undo history along. */
export async function prepareSave(b: Bridge, { whole }: { whole: boolean }): Promise<PreparedSave> {
  if (!keepsHistory(b) && b.info.package) {
    throw new Error('Update the bridge to API 5 before saving an imported archive as a folder project');
  }
  // Together, with no wait between them: what is edited from here on is the next save's.
  const entry = currentEntry();
  const typed = typedState();
  const state = typed ?? entry ?? snapshot();
  const { projectName: name } = session;
  const steps = historyState();
  b.typed = Boolean(typed);

  // A long film takes a moment for each part of this, and the page answers in between.
  await nextTask();
  const project = { ...(typed ?? normalizeProject(state)), name };
  const document = mergedForm(project);
  await nextTask();
  const text = await documentText(b, withoutSelection(project));
  await nextTask();
  const id = crypto.randomUUID();
  const save = { id, entry: entry ?? null, document, text, history: undefined, isHistoryDue: false };
  if (!keepsHistory(b)) return save;
  if (!keepHistory()) return { ...save, history: null };
  const limit = whole ? Number.POSITIVE_INFINITY : LONG_HISTORY;
  const history = await historyText(b, steps, { limit, store: (state) => storedForm(b, state) });
  return { ...save, history, isHistoryDue: history === undefined };
}

/** What the page holds, for a copy that doesn't depend on saving. */
export async function unsavedWork(b: Bridge): Promise<UnsavedWork> {
  try {
    const { text, history } = await prepareSave(b, { whole: true });
    return { document: await text.text(), history: history ? await history.text() : null };
  } catch (error) {
    // What breaks a rule would open nowhere, and a new medium may have no room: the steps before still can go.
    const { entries, index } = historyState();
    for (let steps = 1; steps <= index; steps++) {
      const document = await stepText(b, entries[index - steps]!).catch(() => null);
      const lost = { steps, reason: (error as Error).message };
      if (document) return { document: await document.text(), history: null, lost };
    }
    throw error;
  }
}

async function stepText(b: Bridge, entry: HistoryEntry): Promise<Blob> {
  const project = normalizeProject(isLazy(entry) ? await entry.expand() : entry);
  return documentText(b, withoutSelection({ ...project, name: session.projectName }));
}

/** The live document while a value is typed into it. A number on its way to one that fits is no edit yet. */
function typedState(): Project | null {
  try {
    return hasTypedValue() ? normalizeProject(snapshot()) : null;
  } catch {
    return null;
  }
}

/** An unchanged document gives the same text, and so the same revision. The service writes it out over many lines. */
export async function documentText(b: Bridge, project: Project | ExchangedProject): Promise<Blob> {
  const { name, ...fields } = await storedForm(b, project as StoredProject);
  const stored = { name, format: 'vimbrel', formatVersion: VIMBREL_FORMAT, ...fields };
  return new Blob([JSON.stringify(stored)], { type: 'application/json' });
}

/** In a folder the library shows an asset where its file lies, so what the page has made goes where it is shown already. */
async function writeMedium(b: Bridge, name: string, bytes: Blob, asset: Asset | undefined): Promise<string> {
  if (asset && b.info.storage === 'folder') {
    const place = { folder: assetFolderOf(asset), reuse: true };
    return b.client.addMedia(assetFileName(asset.name, bytes), bytes, place);
  }
  await b.client.saveMedia(name, bytes);
  return name;
}

/** A state with its media under their paths in the project. Those that only the page has are written there first. */
async function storedForm(b: Bridge, state: StoredProject): Promise<StoredProject> {
  const named = mapSources(withRealFolders(withoutDrawn(state)), (source) => b.paths.get(source) ?? source);
  const packed = await packProject(named);
  const added = packed.media.filter(({ name }) => !b.saved.has(name));
  const places = new Map<string, string>();
  for (const { name, bytes } of added) {
    const blob = 'size' in bytes ? bytes : new Blob([bytes]);
    const asset = state.assets?.find(({ src, originalSrc, scene }) =>
      [src, originalSrc].some((source) => !scene && source && packed.mapping.get(source) === name),
    );
    const path = await writeMedium(b, name, blob, asset);
    places.set(name, path);
    b.saved.add(path);
  }
  for (const [source, name] of packed.mapping) b.paths.set(source, places.get(name) ?? name);
  // Only now the library knows in which folders they lie.
  if (added.length) return storedForm(b, state);
  // These are the saved file's, and would make a new revision of each save.
  const { format: _format, formatVersion: _version, savedAt: _savedAt, ...stored } = packed.json;
  // Every film that is loaded from the project has an original, and those that the page has made have none.
  for (const item of mediaItems(stored)) if (item.originalSrc === item.src) delete item.originalSrc;
  return stored;
}
