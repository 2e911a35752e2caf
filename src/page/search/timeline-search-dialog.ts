/** The dialog in which a person has the timeline indexed, searches it, and goes to what was found. */
import { t } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { type Bridge, bridge } from '../link/bridge.ts';
import { enqueueBridge } from '../link/queue.ts';
import { hasUnsaved, saveToBridgeNow } from '../link/save.ts';
import { createRangePlayer } from '../media/range-player.ts';
import { setPlaying } from '../session/clock.ts';
import { flushTextCommit } from '../session/history/history.ts';
import { ready } from '../session/ready.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { showError } from '../session/status.ts';
import { openProject, timelineSearch } from './engines.ts';
import { searchErrorText } from './error-text.ts';
import { createResultList } from './result-list.ts';
import { unchangedProject } from './result-previews.ts';
import type { TimelineHit, TimelineSearch, TimelineStatus } from './timeline-search.ts';

const POLL_MS = 1000;
/**
 * Goes to each of the three rankings separately, so it doesn't bound the sum of their hits.
 */
const LIMIT = 10;

/**
 * Wires up the dialog around two loops: act runs what the person asks for, one action at a time,
 * and poll reads the state of the index for as long as the dialog is open and a run goes on. Both
 * end in showControls, which derives the controls from isBusy and isRunning.
 */
export function installTimelineSearchDialog(): void {
  const dialog = control<HTMLDialogElement>('timelineSearchDialog');
  const opener = control<HTMLButtonElement>('openTimelineSearch');
  const query = control<HTMLInputElement>('timelineSearchQuery');
  const kind = control<HTMLSelectElement>('timelineSearchKind');
  const submit = control<HTMLButtonElement>('timelineSearchSubmit');
  const update = control<HTMLButtonElement>('timelineSearchIndex');
  const cancel = control<HTMLButtonElement>('timelineSearchCancel');
  const area = control('timelineSearchResults');
  const player = createRangePlayer(showError);
  const results = createResultList(area, { seek, listen });

  // True while an action of this dialog is under way. Indexing itself goes on after its action has
  // ended, and isRunning stands for that.
  let isBusy = false;
  let isRunning = false;
  let timer = 0;
  /** Counts the looks at the index. Only the last one shows what it finds: another one may have begun before the run. */
  let looks = 0;
  /** Whose results are shown. */
  let shown: TimelineSearch | null = null;

  function tell(error: unknown): void {
    // Errors with a code get their wording from searchErrorText; others show their own message.
    const { code, message } = error as { code?: unknown; message: string };
    control('timelineSearchError').textContent = code ? searchErrorText(error) : message;
  }

  function showControls(): void {
    for (const field of [query, kind, submit]) field.disabled = isBusy;
    area.inert = isBusy;
    // A run blocks only the start of another one. Searching stays possible meanwhile.
    update.disabled = isBusy || isRunning;
    cancel.hidden = !isRunning;
    cancel.disabled = isBusy;
  }

  /** One at a time. Each works with the project as it is on the disk. */
  async function act(action: (search: TimelineSearch) => Promise<void>): Promise<void> {
    // A second action is dropped, not queued.
    if (isBusy) return;
    isBusy = true;
    control('timelineSearchError').textContent = '';
    showControls();
    try {
      await saveProject();
      // The search is fetched after the save, so it belongs to the project open at that point.
      // Actions on shown results compare it with shown.
      await action(timelineSearch());
    } catch (error) {
      tell(error);
    }
    // Must come before showControls and poll, since both set the controls from it. The catch above
    // makes sure that a failed action gets here too.
    isBusy = false;
    showControls();
    void poll();
  }

  async function poll(): Promise<void> {
    // An action may call poll while a timer is still waiting. Clearing it keeps a single chain of
    // looks.
    clearTimeout(timer);
    if (!dialog.open) return;
    const look = ++looks;
    try {
      const search = timelineSearch();
      // Another project has been opened since the search, so its results have to go.
      if (shown && shown !== search) clear();
      const found = await search.status();
      // If look 1 still waits when look 2 begins, looks is 2 and the late answer of look 1 is
      // thrown away.
      if (look !== looks) return;
      isRunning = found.state === 'running';
      control('timelineSearchStatus').textContent = statusText(found);
      const failure = search.failure();
      // An old failure stays out of sight while a new run is going.
      if (!isRunning && failure) tell(failure);
    } catch (error) {
      if (look !== looks) return;
      tell(error);
    }
    showControls();
    // After a failed look isRunning keeps its last value, so a run that was going is still
    // followed. The dialog may also have been closed during the wait.
    if (dialog.open && isRunning) timer = window.setTimeout(poll, POLL_MS);
  }

  function clear(): void {
    player.stop();
    results.clear();
    shown = null;
  }

  // A hit's ids and times mean something only in the project it was found in.
  function checkShown(search: TimelineSearch): void {
    if (search !== shown) throw new Error(t('프로젝트가 바뀌었습니다. 다시 검색하세요.'));
  }

  function seek({ kind, id, localTime, revision }: TimelineHit): void {
    void act(async (search) => {
      checkShown(search);
      // The hit's revision goes along, so that the search can refuse a place in a timeline that
      // has changed since.
      await search.seek({ kind, id, time: localTime, revision });
      dialog.close();
      // The space bar plays what was found, in place of opening the dialog again.
      opener.blur();
    });
  }

  function listen(hit: TimelineHit): void {
    void act(async (search) => {
      checkShown(search);
      unchangedProject([hit]);
      const clip = clipById(hit.source?.clipId);
      if (!clip) throw new Error(t('클립이 삭제되었습니다.'));
      // Only sound hits have a stretch with from and to; the source of a still has a single time.
      if (!hit.source || !('from' in hit.source)) return;
      // Otherwise the timeline and the excerpt would sound at once.
      if (session.playing) setPlaying(false);
      player.play(clip.src, hit.source.from, hit.source.to);
    });
  }

  opener.hidden = false;
  opener.addEventListener('click', () => {
    showDialog(dialog);
    query.focus();
    void poll();
  });
  control('timelineSearchClose').addEventListener('click', () => dialog.close());
  // The close event comes however the dialog is closed, with Escape as well as with the button, so
  // tidying up belongs here and not in the button's listener.
  dialog.addEventListener('close', () => {
    clearTimeout(timer);
    clear();
  });
  // Keeps keys typed in the dialog from bubbling up to key listeners of the page.
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  // An input method takes Enter for itself while it composes.
  query.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && event.isComposing) event.preventDefault();
  });
  control('timelineSearchForm').addEventListener('submit', (event) => {
    // The browser would otherwise submit the form itself and leave the page.
    event.preventDefault();
    const text = query.value.trim();
    if (!text) {
      query.focus();
      return;
    }
    player.stop();
    void act(async (search) => {
      const found = await search.search({ query: text, kind: kind.value, limit: LIMIT });
      results.show(found);
      shown = search;
    });
  });
  update.addEventListener('click', () => {
    void act(async (search) => {
      // Resolves once the run has begun, not when it ends. The poll that follows the action tracks
      // the rest.
      await search.index();
      clear();
      isRunning = true;
    });
  });
  cancel.addEventListener('click', () => {
    // Doesn't go through act, so a cancel needs no save first. The button stays off until the next
    // showControls.
    cancel.disabled = true;
    try {
      timelineSearch().cancel();
    } catch (error) {
      tell(error);
    }
  });
}

/** Brings the person's edits onto the disk, whose revision the results carry. */
async function saveProject(): Promise<void> {
  await ready();
  const b: Bridge = openProject();
  // Text still being typed has to become an edit first, or hasUnsaved would not see it.
  await flushTextCommit();
  if (hasUnsaved(b)) await enqueueBridge(() => saveToBridgeNow());
  // Another project may have been opened during the waits, or an edit made, so the result is
  // checked afresh and not assumed.
  if (bridge !== b || hasUnsaved(b) || b.behind || b.error) {
    throw new Error(t('프로젝트 저장을 완료한 뒤 다시 시도하세요.'));
  }
}

function statusText({
  progress,
  state,
  ...counts
}: TimelineStatus & { progress?: { stage: string; done?: number; total?: number } }): string {
  const { complete, samples, changed, missing, audio } = counts;
  return [
    progress ? progressText(progress) : stateText(state),
    t('완료 {0}/{1} · 변경 {2} · 누락 {3}', complete, samples, changed, missing),
    t('음성 {0}/{1}', audio.complete, audio.samples),
  ].join(' · ');
}

function progressText({ stage, done, total }: { stage: string; done?: number; total?: number }): string {
  const text = stageText(stage);
  // Compared with undefined because 0 is a real count: 0 of 12 shows as 0/12.
  return done === undefined || total === undefined ? text : `${text} ${done}/${total}`;
}

function stageText(stage: string): string {
  switch (stage) {
    case 'model':
    case 'load':
      return t('모델 준비 중…');
    case 'install':
      return t('모델 다운로드 중…');
    case 'scan':
    case 'elements':
      return t('요소 분석 중…');
    case 'composite':
      return t('장면 분석 중…');
    case 'audio':
      return t('음성 분석 중…');
    case 'audio-model':
      return t('음성 모델 준비 중…');
    default:
      // Also serves the stage 'starting', which a job has before its first report.
      return t('색인 중…');
  }
}

function stateText(state: TimelineStatus['state']): string {
  if (state === 'cancelled') return t('색인을 취소했습니다.');
  // The idle, complete and indexed states share the neutral label; the counts beside it tell the
  // rest.
  return state === 'failed' ? t('색인에 실패했습니다.') : t('색인 상태');
}
