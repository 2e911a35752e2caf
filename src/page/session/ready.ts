/** The end of the page's start: until then a backup may still take the place of what is open. */
import { normalizeProject } from '#core/document/project.ts';
import type { Project } from '#core/records/project.ts';
import { documentLetGo, isDocumentHeld } from '../kit/gesture-idle.ts';
import { leaveMovedFiles } from '../media/kept-files.ts';
import { snapshot } from './history/snapshot.ts';
import { panels } from './panels.ts';
import { rebuild } from './refresh.ts';

let started: Promise<void> = Promise.resolve();

/** Settles once the page has started; never rejects. */
export function ready(): Promise<void> {
  return started;
}

/** The page's start hands over what is left of it. */
export function startsWith(start: Promise<void>): void {
  started = start;
}

/** The live document, checked and complete, with the selection. For exports, agents and searches. */
export async function project(): Promise<Project> {
  await ready();
  await followMovedFiles();
  return normalizeProject(snapshot());
}

/** The document as it is drawn and mixed: with nothing half dragged, and with its ducking found. */
export async function settledProject(): Promise<Project> {
  do {
    await documentLetGo();
    // The search for speech in a long talk takes its time.
    await panels.sound?.refreshDucks();
  } while (isDocumentHeld());
  return project();
}

/** Files that the person has moved or changed since they came in are played from the project's own copies. */
export async function followMovedFiles(): Promise<void> {
  if (await leaveMovedFiles()) rebuild();
}
