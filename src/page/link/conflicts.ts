/** The conflicts that the service keeps for the person: what they are about, how they look, and what is decided. */

import { isRecord } from '#core/base/checks.ts';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { TIMES } from '#core/clips/clip-times.ts';
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { clipSpan, SAME_TIME, type Span } from '#core/clips/time-span.ts';
import type { ConflictChoice, StoredConflict } from '#core/desktop/project-service.ts';
import { normalizeProject } from '#core/document/project.ts';
import { ORDER, projectEqual, valueAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import { withChoice } from '#core/merge/choices.ts';
import { disputedPath, stepsToEffect } from '#core/merge/effect-paths.ts';
import { chosenValue } from '#core/merge/kept-clips.ts';
import type { EffectSegment, TimeRange } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { isValueTyped } from '../kit/typing.ts';
import { mediaUrl } from '../media/media-url.ts';
import { isLazy } from '../session/history/history-list.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { sceneSeconds, session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { frameLabel } from '../session/time-format.ts';
import { bridge } from './bridge.ts';
import { isNotFound } from './client.ts';
import { type ConflictPreview, type ConflictTray, createConflictTray } from './conflict-tray.ts';
import { conflictValues, nameOfItem } from './conflict-value.ts';
import { liveDocument } from './exchanged-document.ts';
import { fieldName } from './field-names.ts';
import { loadProject } from './load-project.ts';
import { documentText } from './prepared-save.ts';
import { enqueueBridge } from './queue.ts';
import { hasUnsaved, saveToBridgeNow } from './save.ts';

let tray: ConflictTray | null = null;
/** The pictures of all cards at once would hold up the page, and the first ones come last. */
const previews = createSerialQueue();
/** The keys of those that came while a value was being typed. */
let typed: ReadonlySet<string> = new Set();

export async function refreshConflicts(): Promise<void> {
  const b = bridge;
  if (!b) return;
  const isOfTyped = b.isTypedSaved;
  // A save that is on its way may yet bring some.
  if (!session.saving) b.isTypedSaved = false;
  // A service that can't tell leaves everything as it is.
  const list = await b.client.conflicts().catch(() => null);
  if (!list || bridge !== b) return;
  const known = new Set(b.conflicts.map(({ key }) => key));
  b.conflicts = list.conflicts ?? [];
  b.resolved = list.resolved ?? [];
  showConflicts(b.conflicts);
  const disputed = b.conflicts.filter(
    ({ key }) => typed.has(key) || ((isOfTyped || isValueTyped()) && !known.has(key)),
  );
  typed = new Set(disputed.map(({ key }) => key));
  await leaveGivenUp(disputed);
}

/** Who gives up a typed value wants nothing there any more, and what somebody else has set meanwhile counts. */
async function leaveGivenUp(conflicts: readonly StoredConflict[]): Promise<void> {
  if (isValueTyped()) return;
  for (const conflict of conflicts) {
    const isBack = projectEqual(conflict.base, conflict.mine);
    if (isBack && !canBeRedone(conflict)) await resolveConflict(conflict, 'theirs');
  }
}

/** Whether the value was given and then undone: the person may still want it. */
function canBeRedone(conflict: StoredConflict): boolean {
  const undone = session.history[session.historyIndex + 1];
  if (!undone || isLazy(undone)) return undone !== undefined;
  const path = disputedPath(undone, conflict);
  return !projectEqual(valueAt(undone, path), valueAt(session.state, path));
}

export function showConflicts(conflicts: readonly StoredConflict[]): void {
  if (!tray && !conflicts.length) return;
  tray ??= createConflictTray({
    label: conflictLabel,
    values: conflictTexts,
    preview: (conflict) => previews.run(() => conflictPreview(conflict)),
    resolve: resolveConflict,
  });
  tray.update(conflicts);
}

/** Where the value stands, as names: "Cat › placement › x". */
export function conflictLabel(conflict: StoredConflict): string {
  const { clipId, entityName } = conflict;
  const path = disputedPath(session.state, conflict);
  const documents = [session.state, bridge?.base];
  const itemName = (index: number): string | undefined => {
    // On the track of an effect there may be many clips.
    const isOwner = clipId !== undefined && index === 1;
    const id = isOwner ? clipId : path[index];
    for (const document of documents) {
      const list = valueAt(document, isOwner ? ['layers'] : path.slice(0, index));
      const name = Array.isArray(list) && nameOfItem(list.find((entry) => entry?.id === id));
      if (name) return name;
    }
    if (index === 1) return entityName;
    return index === path.length - 1 ? nameOfItem(conflict.theirs) : undefined;
  };
  return path
    .flatMap((step, index) => {
      if (index + 1 < path.length && itemName(index + 1)) return [];
      return itemName(index) ?? fieldName(step);
    })
    .join(' › ');
}

/** Both values in a few words. Clips, tracks and files that are the value itself are told by their names. */
export function conflictTexts({ path, mine, theirs }: StoredConflict): string[] {
  const field = path.at(-1) ?? '';
  const { layers, tracks = [], assets = [] } = session.state;
  const nameOf = (id: unknown) =>
    [...layers, ...tracks, ...assets].find((item) => item.id === id)?.name ?? id ?? null;
  const values = [mine, chosenValue(path, theirs)];
  const areClips = path[0] === 'layers' && path.length === 2 && values.every(isRecord);
  const [own, other] = values.map((value) => {
    // Those of a clip in the document lie on lanes.
    if (areClips) return { ...(value as object), effects: undefined };
    if (field === ORDER && Array.isArray(value)) return value.map(nameOf).join(', ');
    if (field.endsWith('Id')) return nameOf(value);
    const file = field === 'src' && assets.find(({ src }) => bridge?.paths.get(src) === value);
    return file ? file.name : value;
  });
  return conflictValues(own, other);
}

async function conflictPreview(conflict: StoredConflict): Promise<ConflictPreview> {
  const b = bridge;
  if (!b) throw new Error('No project service');
  const mine = normalizeProject(snapshot());
  const stored = JSON.parse(await (await documentText(b, liveDocument())).text()) as StoredProject;
  // As it would be loaded once it is chosen: an agent leaves out what is usual.
  const { project: proposed } = await loadProject(
    // The live document's captions stay as they are.
    { ...b, textMedia: new Map(b.textMedia) },
    {
      document: withChoice(stored, disputedPath(stored, conflict), conflict.theirs),
      states: [],
      report() {},
    },
  );
  const frame = previewFrame(conflict);
  const pictures = [];
  for (const project of [mine, proposed])
    pictures.push(...(await renderFrames(project, [frame], { mediaUrl })));
  return { mine: pictures[0]!, theirs: pictures[1]!, at: frameLabel(frame, session.state.fps) };
}

/**
 * Where the playhead is, as long as the clip or the effect in question can be seen there. On the first frame, where a press on the clip
 * puts the playhead, it often isn't yet.
 */
export function previewFrame(conflict: StoredConflict): number {
  const { frame, state } = session;
  const { fps, durationInFrames } = state;
  const timed = disputedItem(conflict);
  let shown = frame;
  if (timed) {
    const first = Math.ceil(clipStart(timed) * fps);
    const last = Math.floor(clipEnd(timed, sceneSeconds()) * fps) - 1;
    if (frame <= first || frame > last) shown = Math.max(0, Math.min(first + Math.round(fps / 2), last));
  }
  return Math.min(shown, durationInFrames - 1);
}

/** The effect or the clip in question, with its time. The person may have deleted it. */
function disputedItem(conflict: StoredConflict): Pick<Layer, 'timing'> | undefined {
  const path = disputedPath(session.state, conflict);
  const steps = stepsToEffect(path);
  const place = path.slice(0, steps || 2);
  const theirs = path.length === place.length ? chosenValue(path, conflict.theirs) : undefined;
  const item = valueAt(session.state, place) ?? theirs;
  if (!isRecord(item)) return undefined;
  if (steps) return { timing: item as unknown as EffectSegment };
  if (path[0] !== 'layers') return undefined;
  return path[2] === TIMES ? { timing: timesOfOne(item, conflict.theirs as Partial<Layer>) } : item;
}

/** When only one side shows a clip, as far as there is such a time: where both do, they may look the same. */
function timesOfOne(clip: Pick<Layer, 'timing'>, theirs: Pick<Layer, 'timing'>): TimeRange {
  const spans = [clip, theirs].map((side) => clipSpan(side, sceneSeconds()));
  const [early, late] = spans.sort((a, b) => a.start - b.start || a.end - b.end) as [Span, Span];
  if (late.start > early.start + SAME_TIME)
    return { start: early.start, end: Math.min(early.end, late.start) };
  return late.end > early.end + SAME_TIME ? { start: early.end, end: late.end } : early;
}

async function resolveConflict(conflict: StoredConflict, choice: ConflictChoice): Promise<void> {
  const b = bridge;
  if (!b) return;
  const label = conflictLabel(conflict);
  try {
    await enqueueBridge(async () => {
      // The service decides on the document as it is now.
      if (hasUnsaved(b)) await saveToBridgeNow();
      await b.client.resolveConflict(conflict.key, choice);
    });
  } catch (error) {
    // Somebody else has chosen, or an edit of the person's has ended it.
    if (isNotFound(error)) return refreshConflicts();
    status(t('충돌을 처리하지 못했습니다: ') + messageForPeople(error));
    throw error;
  }
  const kept = conflict.mineByAgent
    ? t('{0}: 지금 값을 유지했습니다.', label)
    : t('{0}: 내 편집을 유지했습니다.', label);
  const text = choice === 'theirs' ? t('{0}: AI 변경을 적용했습니다.', label) : kept;
  panels.agentActivity?.log({ text });
  await refreshConflicts();
  void b.hooks.lookAgain();
}
