/** Puts an opened project into the place of the live one. */
import { normalizeProject } from '#core/document/project.ts';
import { prepareLayer } from '#core/edits/editor-form.ts';
import { takeShapes } from '#core/files/file-shapes.ts';
import { type SavedHistory, type StoredProject, sourcesOf } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import { clipAssets } from '#core/library/asset-records.ts';
import { knownMedia, mediaType } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { qsa } from '../kit/elements.ts';
import { gestureRuns, gesturesEnded } from '../kit/gesture-idle.ts';
import { giveTyped } from '../kit/typing.ts';
import { checkMedia, triedSize } from '../media/decode.ts';
import { isCovered } from '../media/kept-files.ts';
import { holdUntilShown } from '../session/first-show.ts';
import { apply } from '../session/history/apply.ts';
import {
  dirty,
  expandHistoryLater,
  flushTextCommit,
  loadHistory,
  type OpenedHistory,
  recordApplied,
  resetHistory,
} from '../session/history/history.ts';
import { currentEntry, isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry, Snapshot } from '../session/history/history-types.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { ensureTracks } from '../session/track-upkeep.ts';
import { hasDraft } from '../session/unfinished-work.ts';
import { firstPictureDrawn } from '../stage/playback/first-picture.ts';
import { projectReplaced } from './backup-schedule.ts';
import { replaceDamagedFiles, showConvertedFiles } from './lost-media.ts';
import { saveFinished } from './save.ts';
import { forgetUnused } from './unused-media.ts';

/** Nobody has looked yet what the list holds. */
export interface UncheckedDocument {
  layers: readonly unknown[];
}

/** The unsaved step that the person has agreed to lose to the project that opens now. */
let givenUp: HistoryEntry | undefined;
/** The same of files that are still coming in. */
let isImportGivenUp = false;
let openings = 0;

/**
 * Whether another project may take the live one's place. The person is asked where unsaved work would be lost. To be called
 * as each opening begins: what they answered before was meant for another one, which may have failed. When they agree, it
 * gives what `openInstead` asks: whether they have not chosen yet another one since, which a long opening must not come over.
 */
export async function mayReplaceProject(page: Document = document): Promise<(() => boolean) | null> {
  givenUp = undefined;
  isImportGivenUp = false;
  giveTyped();
  return (await mayLoseWork(page)) ? latestChoice() : null;
}

/** The person chooses a project now. Gives whether they have not chosen yet another one since. */
export function latestChoice(): () => boolean {
  openings++;
  const own = openings;
  return () => own === openings;
}

async function mayLoseWork(page: Document = document): Promise<boolean> {
  await flushTextCommit();
  await saveFinished();
  const step = currentEntry();
  const isSafe = !(dirty() || hasDraft()) || step === givenUp;
  if (isSafe && (isImportGivenUp || !panels.library?.isImporting)) return true;
  const text = isSafe
    ? t('파일을 가져오는 중입니다. 다른 프로젝트를 열까요? (가져오던 파일은 들어오지 않습니다)')
    : t('저장하지 않은 변경이 있습니다. 다른 프로젝트를 열까요? (지금 작업은 저장되지 않습니다)');
  if (!(await askConsent({ text }, t('열기'), page))) return false;
  givenUp = step;
  isImportGivenUp = true;
  // Another program may have gone on editing behind the question.
  return mayLoseWork(page);
}

/**
 * Opens a document over the live one, once it is checked and no save runs. Until then nothing of the live project is touched.
 * Something else shows in the places of damaged files. The playhead goes to `frame`. `isWanted` tells whether the person
 * has not chosen another one meanwhile.
 */
export async function openInstead(
  document: UncheckedDocument,
  history: OpenedHistory | null = null,
  frame = 0,
  isWanted = () => true,
): Promise<void> {
  const project = liveForm(document);
  await replaceDamagedFiles(project);
  await checkMedia(project);
  takeShapes(project, fileSize);
  const steps = history && (await withCurrentStep(history));
  do {
    // What a hand holds would go on in the other project.
    await gesturesEnded();
    if (!isWanted()) throw new DOMException('Another project was chosen', 'AbortError');
    // A large project takes a while, in which the person may have gone on editing.
    if (!(await mayLoseWork())) throw new Error(t('프로젝트 열기를 취소했습니다.'));
    // A save may have taken long, too.
  } while (gestureRuns());
  // Whoever opens it says where it is saved. Until then no save may put it over the file of the one before.
  Object.assign(session, { fileHandle: null, projectDir: null, linkedPaths: new Map() });
  panels.link?.disconnect();
  const release = holdUntilShown();
  const before = knownMedia();
  try {
    replaceProject(project, steps, frame);
    void showConvertedFiles();
  } finally {
    void firstPictureDrawn().then(() => {
      release();
      forgetUnused(before);
    });
  }
}

/** Drawings needn't tell their size, and what shows for a lost file has the one that the document tells. */
const fileSize = (source: string) =>
  isCovered(source) || mediaType(source) === 'image/svg+xml' ? undefined : triedSize(source);

/** Checked, and brought into the form that the page relies on, which fails for some older documents. */
function liveForm(document: UncheckedDocument): Project {
  const project = normalizeProject(document);
  for (const clip of project.layers) prepareLayer(clip);
  ensureTracks(project);
  project.assets ??= clipAssets(project.layers);
  return project;
}

function replaceProject(project: Project, history: OpenedHistory | null, frame: number): void {
  // Dialogs are about the project before, but for the one that asks for the folder of yet another.
  for (const dialog of qsa<HTMLDialogElement>('dialog[open]:not(.project-open-guide)')) dialog.close();
  resetHistory();
  projectReplaced();
  session.frame = frame;
  apply(project);
  if (!history) {
    recordApplied();
    return;
  }
  loadHistory(history);
  expandHistoryLater();
}

/**
 * The current step in the form in which the document goes live, with which it is compared: a step that differs from that would end what can
 * be redone. One that can't be made ready is taken for the document itself.
 */
async function withCurrentStep(history: OpenedHistory): Promise<OpenedHistory> {
  const { entries, index } = history;
  const current = entries[index]!;
  const step = isLazy(current) ? await current.expand().catch(() => current) : liveStep(current);
  return { ...history, entries: entries.with(index, step) };
}

function liveStep(state: UncheckedDocument): Snapshot {
  const { selectedEffectId: id } = state as { selectedEffectId?: unknown };
  const project = liveForm(state);
  takeShapes(project, fileSize);
  return { ...project, selectedEffectId: typeof id === 'string' ? id : null };
}

/** The steps of a file that somebody else may have written: each is checked when it is first needed. */
export function uncheckedHistory(
  { entries, meta, index }: SavedHistory,
  complete: (state: StoredProject) => Promise<StoredProject> | StoredProject = (state) => state,
): OpenedHistory {
  const expand = async (state: StoredProject) => liveStep((await complete(state)) as UncheckedDocument);
  return {
    index,
    meta,
    entries: entries.map((state) => ({
      promise: null,
      sources: sourcesOf(state),
      expand: () => expand(state),
    })),
  };
}
