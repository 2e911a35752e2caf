/** The undo history: a list of at most 50 states of the document, through which undo and redo step. */

import { localizeProjectNames } from '#core/clips/names.ts';
import { historyLabel } from '#core/document/edit-history.ts';
import { assertChanges } from '#core/document/project.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { prepareLayer } from '#core/edits/editor-form.ts';
import { t } from '#core/language/i18n.ts';
import { isDragging } from '../../kit/drag.ts';
import { gestureRuns } from '../../kit/gesture-idle.ts';
import { keyPress } from '../../kit/held-key.ts';
import { nextTask } from '../../kit/next-frame.ts';
import { readPreference } from '../../kit/preferences.ts';
import { isValueTyped } from '../../kit/typing.ts';
import { propagateBulk } from '../bulk-edit.ts';
import { editors } from '../editors.ts';
import { fitGroupRanges, leaveNeighbours, retimeGroupEdit } from '../group-upkeep.ts';
import { openLap } from '../open-laps.ts';
import { panels } from '../panels.ts';
import { draw, rebuild, syncControls, updateUndo } from '../refresh.ts';
import { active, session } from '../session.ts';
import { showError, showRefusal, status } from '../status.ts';
import { timeOfDay } from '../time-format.ts';
import { ensureTracks } from '../track-upkeep.ts';
import { drawPictures } from '../undrawn-pictures.ts';
import { apply, selectFrom } from './apply.ts';
import { giveUpAwaited, isLastAwaited, takeBackAwaited } from './awaited-list.ts';
import { currentEntry, isLazy } from './history-list.ts';
import type { HistoryEntry, Snapshot, StepLabel } from './history-types.ts';
import {
  givenSteps,
  holdGiven,
  holdTyped,
  isTypedGivenUp,
  lastGiven,
  letGoGiven,
  noteOutsideChange,
  withoutTyped,
} from './outside-changes.ts';
import { cloneProject, same, sameWork, snapshot } from './snapshot.ts';

export const MAX_STEPS = 50;
export const SAVE_HISTORY = 'vimbrel.saveHistory';

/** Gives a step that can be redone what has come from outside since. */
type Joined = (undone: HistoryEntry) => HistoryEntry;

/**
 * Records the live document as one undo step. An edit that breaks a rule of the document is taken back whole, with the
 * rule's message in the status line; one that changed nothing records nothing. Tells whether the edit stands. What the person does
 * ends what can be redone, and what comes from outside is `joined` with it.
 */
export function commit(joined?: Joined): boolean {
  const before = currentEntry();
  let step: Snapshot;
  try {
    drawPictures();
    prepareNewClips(before);
    // Groups and effect ranges follow the clips that an edit has reached too.
    if (session.bulkEdit && before) propagateBulk(lastGiven()!, session.bulkEdit);
    retimeGroupEdit();
    fitGroupRanges();
    ensureTracks();
    if (leaveNeighbours()) ensureTracks();
    assertScenes(session.state);
    step = snapshot(before);
    if (before) {
      step = withoutTyped(before, step);
      assertChanges(before, step);
    }
    if (isTypedGivenUp(step)) dropTyped();
  } catch (error) {
    rollBack(before);
    showRefusal(error);
    return false;
  } finally {
    session.sceneTimingResolved = false;
    session.fittedGroups.clear();
    letGoGiven();
  }
  record(step, joined);
  return true;
}

/**
 * Nobody wants to come back to a value that was given up, and that became a step since others have changed something meanwhile. What they
 * have changed stays a step each, the last of which is still to be recorded.
 */
function dropTyped(): void {
  const [first, ...changed] = givenSteps();
  const kept = session.history.indexOf(first!) + 1;
  if (!kept) return;
  session.history = session.history.slice(0, kept);
  session.historyMeta = session.historyMeta.slice(0, kept);
  session.historyIndex = kept - 1;
  for (const step of changed.slice(0, -1)) addStep(step);
  updateUndo();
}

/** Something comes from outside: what is being typed becomes a step ahead of it. The other picked clips get it once it is given. */
export function commitTyped(): void {
  const steps = isValueTyped() ? givenSteps() : [];
  commit();
  if (steps.length) holdGiven(steps);
}

/** What the page does in its present task is none of the person's keys. */
let isLate = false;

/**
 * To be called before something that ends late, such as an import, changes the document in one go: words that are being typed
 * become a step ahead of it, a value one of its own once it is given, and what a held key does goes on in another one.
 */
export function beginLateEdit(): void {
  if (isValueTyped()) holdTyped();
  else endBurst();
  isLate = true;
  void nextTask().then(() => {
    isLate = false;
  });
}

/** Records the live document as it is, with nothing of what follows from an edit by hand. */
export function recordApplied(): void {
  record(snapshot(currentEntry()));
}

function record(step: Snapshot, joined?: Joined): void {
  const before = currentEntry();
  if (before && same(step, before)) return;
  const { id, isRepeated } = keyPress();
  const isKey = !joined && !isLate;
  if (isKey && isRepeated && pressed?.id === id && pressed.step === before && isNewest(before)) {
    session.history = session.history.with(session.historyIndex, step);
  } else {
    addStep(step, joined);
  }
  pressed = isKey ? { id, step } : null;
  updateUndo();
  panels.library?.scheduleRefresh();
}

/** The last step, and the key press that has made it: one that is held goes on with it. */
let pressed: { readonly id: number; readonly step: Snapshot } | null = null;

/** Nothing can be redone, and no file has this step. */
function isNewest(step: Snapshot): boolean {
  return session.historyIndex === session.history.length - 1 && session.savedEntry !== step;
}

/**
 * Makes a document from outside live, as one undo step. Whoever made it has seen to what follows from its changes. `choose` selects what is
 * to be selected then.
 */
export function applyStep(
  project: Snapshot,
  { joined, choose }: { joined: Joined; choose: () => void },
): void {
  const before = currentEntry();
  if (before && same(project, before)) return;
  if (before) noteOutsideChange({ before, after: project });
  addStep(project, joined);
  makeStepLive(session.historyIndex, project, choose);
  updateUndo();
}

function addStep(step: Snapshot, joined?: Joined): void {
  const kept = session.historyIndex + 1;
  const later = joined ? session.history.slice(kept).map(joined) : [];
  const entries = [...session.history.slice(0, kept), step, ...later];
  const meta = [
    ...session.historyMeta.slice(0, kept),
    { label: historyLabel(currentEntry(), step), time: timeOfDay(new Date()) },
    ...session.historyMeta.slice(kept, kept + later.length),
  ];
  session.history = entries.slice(-MAX_STEPS);
  session.historyMeta = meta.slice(-MAX_STEPS);
  session.historyIndex = session.history.length - 1 - later.length;
}

/** Commands make clips with as little as they need; the rest of the page relies on more. */
function prepareNewClips(before: Snapshot | undefined): void {
  const known = new Set(before?.layers.map((clip) => clip.id));
  for (const clip of session.state.layers) if (!known.has(clip.id)) prepareLayer(clip);
}

/** Runs an edit that may fail half-way, of several clips for instance: what it has done by then is taken back. */
export function editWhole<Result>(edit: () => Result): Result {
  const before = snapshot(currentEntry());
  try {
    return edit();
  } catch (error) {
    if (!same(before, snapshot(before))) rollBack(before);
    throw error;
  }
}

/** With an empty history there is nothing to go back to. */
function rollBack(before: Snapshot | undefined): void {
  // Ranges would otherwise move by what their clips did in the edit that is gone.
  session.effectClipTimes = new Map();
  if (!before) return;
  session.state = cloneProject(before);
  if (session.selectedId && !active()) selectFrom(before);
  // Typed values and some drags only show what they have changed themselves.
  rebuild();
  syncControls();
  draw();
}

/** Whether undo has something to take back, if only what is no step yet or still being worked out. */
export const canUndo = () => session.historyIndex > 0 || session.textCommitTimer !== 0 || isLastAwaited();

const steps: (-1 | 1)[] = [];
let stepping = false;

/** Undoes or redoes one step, after those that were asked for before. */
export function stepHistory(delta: -1 | 1): void {
  steps.push(delta);
  if (!stepping) void runSteps();
}

async function runSteps(): Promise<void> {
  stepping = true;
  try {
    for (let delta = steps.shift(); delta; delta = steps.shift()) await step(delta);
  } catch (error) {
    showError(error);
  } finally {
    stepping = false;
  }
}

async function step(delta: -1 | 1): Promise<void> {
  await flushTextCommit();
  if (delta < 0 && !isDragging() && takeBackAwaited()) {
    status(t('처리를 취소했습니다.'));
    return;
  }
  const from = session.historyIndex;
  const target = from + delta;
  let entry = session.history[target];
  if (!entry) return;
  if (isLazy(entry)) entry = await historyEntry(target);
  // What is being dragged becomes a step after the present one, which must not be lost to it.
  if (isDragging()) return;
  // Whatever happened while waiting wins over the step.
  if (session.historyIndex !== from || session.history[target] !== entry) return;
  const [before, after] = delta < 0 ? [entry, session.history[from]!] : [session.history[from]!, entry];
  const label = historyLabel(before as Snapshot, after as Snapshot);
  goToStep(target, entry as Snapshot);
  status(`${delta < 0 ? t('실행 취소') : t('다시 실행')} · ${label}`);
}

/** Undoes or redoes all steps up to an entry that is there whole. Later entries stay, so nothing may come that would end them. */
export function goToStep(index: number, entry: Snapshot): void {
  giveUpAwaited();
  letGoGiven();
  makeStepLive(index, entry);
}

function makeStepLive(index: number, entry: Snapshot, choose?: () => void): void {
  session.historyIndex = index;
  apply(entry, choose);
  // Becoming live completes a document. The step takes that over, or the next commit would find it to be an edit.
  replaceEntry(index, snapshot(entry));
}

/** Undoes and saves see what was typed last: an edit of a text or shape that is no step yet becomes one. */
export async function flushTextCommit(): Promise<void> {
  for (const editor of editors()) await editor.flush?.();
  if (endBurst(commitTyped)) syncControls();
}

/** Ends a burst of changes to texts and shapes. Tells whether there was one. No control is drawn anew: one may just be pressed. */
export function endBurst(makeStep: () => unknown = commit): boolean {
  if (!session.textCommitTimer) return false;
  cancelTextCommit();
  makeStep();
  return true;
}

/** The same, and shows it. */
export function commitNow(): void {
  if (endBurst()) syncControls();
}

/** How long after the last change of a text or shape its undo step is recorded, in milliseconds. */
const TEXT_PAUSE = 600;

/** A burst of changes to texts and shapes is one step. Who still holds a slider or types a value may give up what it shows. */
export function commitLater(): void {
  cancelTextCommit();
  const end = () => (gestureRuns() || isValueTyped() ? commitLater() : void flushTextCommit());
  session.textCommitTimer = Number(setTimeout(end, TEXT_PAUSE));
  panels.history?.update();
}

export function cancelTextCommit(): void {
  clearTimeout(session.textCommitTimer);
  session.textCommitTimer = 0;
}

/** The state at an index. One whose media aren't loaded yet is loaded once for everybody who asks. */
export async function historyEntry(index: number): Promise<Snapshot> {
  const entry = session.history[index];
  if (!entry) throw new RangeError(`No undo step ${index}`);
  if (!isLazy(entry)) return entry;
  entry.promise ??= entry.expand();
  try {
    const whole = await entry.promise;
    const place = session.history.indexOf(entry);
    if (place >= 0) replaceEntry(place, whole);
    return whole;
  } catch (error) {
    // The next one to ask tries again.
    entry.promise = null;
    throw error;
  }
}

function replaceEntry(place: number, whole: Snapshot): void {
  const old = session.history[place];
  session.history[place] = whole;
  if (session.savedEntry === old) session.savedEntry = whole;
}

/**
 * Loads every entry, one after another, and returns those that cannot be loaded: savers leave them out and say so,
 * rather than keep the document from being saved. Whoever needs one of them later tries again. `pause` runs after each.
 */
export async function expandHistory(pause?: () => Promise<unknown>): Promise<HistoryEntry[]> {
  const failed: HistoryEntry[] = [];
  for (let next = firstLazy(failed); next; next = firstLazy(failed)) {
    try {
      await historyEntry(session.history.indexOf(next));
    } catch {
      failed.push(next);
    }
    await pause?.();
  }
  return failed;
}

function firstLazy(except: readonly HistoryEntry[]): HistoryEntry | undefined {
  return session.history.find((entry) => isLazy(entry) && !except.includes(entry));
}

let expanding = false;

/** Loads the history in the background, one entry in each turn of the page. */
export function expandHistoryLater(): void {
  if (expanding) return;
  expanding = true;
  void expandHistory(nextTask).finally(() => {
    expanding = false;
  });
}

/** Whether there are changes since the last save. */
export function dirty(): boolean {
  return (session.history[session.historyIndex] ?? null) !== session.savedEntry;
}

/** Whether closing the page could lose something. */
export function isAtRisk(): boolean {
  return dirty() || session.savedByDownload;
}

/** The current state, or the one that a save began with, is on disk. */
export function markSaved(entry: HistoryEntry | null = session.history[session.historyIndex] ?? null): void {
  session.savedEntry = entry;
  session.savedByDownload = false;
  panels.files?.updateTitle();
  panels.files?.scheduleBackup(0);
}

/** Whether saved projects and backups carry the history. */
export function keepHistory(): boolean {
  return readPreference(SAVE_HISTORY) !== 'off';
}

export interface HistoryState {
  entries: HistoryEntry[];
  meta: StepLabel[];
  index: number;
}

/** The live lists themselves. */
export function historyState(): HistoryState {
  return { entries: session.history, meta: session.historyMeta, index: session.historyIndex };
}

export interface OpenedHistory {
  entries: HistoryEntry[];
  meta?: StepLabel[];
  index: number;
}

/**
 * Takes over the history that was saved with the document which has just become live. Where its current state is another
 * one, somebody has changed the document since, and that is one more step.
 */
export function loadHistory({ entries, meta, index }: OpenedHistory): void {
  const live = snapshot();
  const current = entries[index]!;
  // Becoming live completes a document, which the next commit must not take for an edit.
  const isCurrent = isLazy(current) || sameWork(localizeProjectNames(current), live);
  openLap('openHistoryCurrent');
  session.history = (isCurrent ? entries.with(index, live) : entries).map((entry) =>
    isLazy(entry) ? entry : localizeProjectNames(entry),
  );
  session.historyMeta = entries.map((_, place) => meta?.[place] ?? { label: t('변경'), time: '' });
  session.historyIndex = index;
  if (!isCurrent) recordApplied();
  updateUndo();
}

/** Before a newly opened project is applied, whose view of the timeline then starts anew. */
export function resetHistory(): void {
  giveUpAwaited();
  letGoGiven();
  session.history = [];
  session.historyMeta = [];
  session.historyIndex = -1;
}

/** Keeps nothing but the current state, which then counts as changed. */
export function clearHistory(): void {
  const entry = session.history[session.historyIndex];
  if (!entry) return;
  session.history = [entry];
  session.historyMeta = [{ label: t('내역 지운 뒤 상태'), time: timeOfDay(new Date()) }];
  session.historyIndex = 0;
  session.savedEntry = null;
  updateUndo();
}
