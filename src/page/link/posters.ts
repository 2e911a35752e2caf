/**
 * The still pictures of films, which no saved or merged document carries. Those of films that could be opened without
 * reading them are made one by one, once the project is on screen.
 */
import type { Project } from '#core/records/project.ts';
import { gesturesEnded } from '../kit/gesture-idle.ts';
import { decode } from '../media/decode.ts';
import { currentEntry } from '../session/history/history-list.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { bridge } from './bridge.ts';

const pending = new Set<string>();
/** By source. They stay as long as the page, so that every document opened later gets them. */
const late = new Map<string, string>();
let isRunning = false;

export function keepPoster(source: string, poster: string): void {
  late.set(source, poster);
}

export function queuePoster(source: string): void {
  pending.add(source);
  startPosters();
}

/** Does nothing before the project is open, or while they are being made. */
export function startPosters(): void {
  if (isRunning || bridge?.initializing) return;
  void makePosters();
}

async function makePosters(): Promise<void> {
  isRunning = true;
  // Those that are queued meanwhile have their turn too.
  for (const source of pending) {
    pending.delete(source);
    const poster = await decode(source).then(
      (found) => found.poster,
      () => undefined,
    );
    if (!poster) continue;
    keepPoster(source, poster);
    // Some drags start each step from the document at the press.
    await gesturesEnded();
    for (const { media } of bridge?.media.values() ?? []) if (media.src === source) media.poster = poster;
    // The undo step too, or the next commit would take the picture for an edit.
    fillLatePosters(currentEntry() ?? { layers: [] });
    if (fillLatePosters(session.state)) panels.library?.render();
  }
  isRunning = false;
}

/** Gives films without a picture the one made since they were loaded. Tells whether there was any. */
export function fillLatePosters({ layers, assets = [] }: Pick<Project, 'layers' | 'assets'>): boolean {
  let changed = false;
  for (const item of [...layers, ...assets]) {
    const poster = late.get(item.src);
    if (!poster || !item.video || item.poster) continue;
    item.poster = poster;
    changed = true;
  }
  return changed;
}
