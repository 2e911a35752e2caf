/**
 * The undo history as the service stores it. A step never changes, so its text is made once: a save of a large project
 * then costs what its newest step costs.
 */
import { historyPieces, mapSources, type StoredProject, savedSteps } from '#core/files/package.ts';
import type { HistoryState } from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import type { Bridge } from './bridge.ts';

let texts = new WeakMap<HistoryEntry, Blob>();
/** The stored form of steps that were read from the project. */
const stored = new WeakMap<HistoryEntry, StoredProject>();

/** The step was read from the project and needs no way back there. */
export function rememberStored(entry: HistoryEntry, state: StoredProject): void {
  stored.set(entry, state);
}

/** A file has another name in the project now, also for the undo steps. */
export function nameAnew(b: Pick<Bridge, 'paths' | 'renamed'>, from: string, to: string): void {
  for (const [source, path] of b.paths) if (path === from) b.paths.set(source, to);
  for (const [old, now] of b.renamed) if (now === from) b.renamed.set(old, to);
  b.renamed.set(from, to);
  texts = new WeakMap();
}

/** Brings a state into the form in which it is stored; media that only the page has are written first. */
export type StoreState = (state: StoredProject) => Promise<StoredProject>;

interface HistoryOptions {
  store: StoreState;
  /** In bytes. */
  limit: number;
}

/** A long history that is saved for the first time lets the page draw after so many bytes. */
const STRETCH = 2 ** 20;

async function textOf(b: Bridge, entry: HistoryEntry, store: StoreState): Promise<Blob> {
  const text = new Blob([JSON.stringify(await storedForm(b, entry, store))]);
  texts.set(entry, text);
  return text;
}

async function storedForm(b: Bridge, entry: HistoryEntry, store: StoreState): Promise<StoredProject> {
  const known = stored.get(entry);
  if (known) return b.renamed.size ? mapSources(known, (path) => b.renamed.get(path) ?? path) : known;
  return store(isLazy(entry) ? await entry.expand() : entry);
}

/**
 * JSON text, without some steps where all of them are too much. Steps whose media are lost are left out; null when
 * the current one is among them. Undefined as soon as it turns out longer than the limit.
 */
export async function historyText(
  b: Bridge,
  { entries, meta, index }: HistoryState,
  { store, limit }: HistoryOptions,
): Promise<Blob | null | undefined> {
  const kept: { text: Blob; label: HistoryState['meta'][number]; isCurrent: boolean }[] = [];
  let total = 0;
  let made = 0;
  for (const [place, entry] of entries.entries()) {
    const known = texts.get(entry);
    const text = known ?? (await textOf(b, entry, store).catch(() => null));
    if (!text) continue;
    kept.push({ text, label: meta[place]!, isCurrent: place === index });
    total += text.size;
    if (total > limit) return undefined;
    if (!known) made += text.size;
    if (made < STRETCH) continue;
    // Not after each step: a window that nobody sees gets one timer a second.
    made = 0;
    await new Promise((resolve) => setTimeout(resolve));
  }
  const current = kept.findIndex(({ isCurrent }) => isCurrent);
  if (current < 0) return null;
  const [from, to] = savedSteps(
    kept.map(({ text }) => text.size),
    current,
  );
  const steps = kept.slice(from, to);
  const head = { index: current - from, meta: steps.map(({ label }) => label) };
  const states = steps.map(({ text }) => text);
  return new Blob(historyPieces(states, head));
}
