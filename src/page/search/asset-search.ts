/** The AI search of the library: its mode, its line under the search field, and its dialog. */

import type { CommandArgs } from '#core/agent/types.ts';
import type { AiComponentStatus } from '#core/desktop/ai-components.ts';
import { t } from '#core/language/i18n.ts';
import { EMBEDDING_MODEL } from '#core/search/embedding-model.ts';
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { type AssetSearchHandle, type FoundAsset, panels } from '../session/panels.ts';
import { isModelBroken, type ModelProgress, setEmbeddingBatch } from './embed.ts';
import { searchErrorText } from './error-text.ts';
import { createLibraryIndex, type IndexState, searchableAssets } from './library-index.ts';
import { rankLibrary, searchForAgent } from './library-search.ts';
import { progressText } from './progress-text.ts';

/** Assets that the library shows after a search. */
const SHOWN = 60;
/**
 * A function, so that the text is looked up when it is painted and not when the module loads.
 */
const PREPARING = () => t('임베딩 준비 중…');

/**
 * The query is stored trimmed, and rankingFor compares trimmed text with it. The map keeps the
 * order of the results, since a Map iterates in the order of insertion.
 */
interface Ranking {
  query: string;
  note: string;
  found: ReadonlyMap<string, FoundAsset>;
}

export function installAssetSearch(): AssetSearchHandle & {
  findAssets(args: CommandArgs): ReturnType<typeof searchForAgent>;
} {
  const field = control<HTMLInputElement>('assetSearch');
  const dialog = control<HTMLDialogElement>('semanticDialog');
  const mode = control<HTMLInputElement>('semanticMode');
  const batch = control<HTMLInputElement>('semanticBatch');
  const settings = desktop?.aiSearchSettings?.() ?? { enabled: false, batch: 4 };

  let isOn = settings.enabled;
  let ranking: Ranking | null = null;
  /** Said in place of a ranking. */
  let remark = '';
  // The number of the latest search. A search compares its own number with it after waiting, to
  // learn whether its answer is still wanted.
  let searches = 0;
  let component: AiComponentStatus | null = null;
  // The index calls paint when its state changes. Since paint reads this constant, it must not run
  // before the assignment is done.
  const index = createLibraryIndex(paint);

  function setMode(on: boolean): void {
    // A settings event that repeats the present mode ends here. Otherwise it would drop the
    // ranking on show and restart the index.
    if (on === isOn) return;
    isOn = on;
    // Makes a search that is still waiting outdated, so its answer can't appear after the mode has
    // changed.
    searches++;
    ranking = null;
    remark = '';
    if (on) index.restart();
    else index.stop();
    paint();
    panels.library?.render();
  }

  function store(): void {
    // The field may hold anything, so the number actually taken is written back: 40 turns into 16,
    // and an empty field, which reads as NaN, into 4.
    const aiSearch = { enabled: isOn, batch: setEmbeddingBatch(batch.valueAsNumber) };
    batch.value = String(aiSearch.batch);
    // The dialog keeps what was chosen, stored or not.
    desktop?.settings?.({ aiSearch }).catch(() => {});
  }

  async function search(): Promise<void> {
    if (!isOn) {
      openDialog();
      return;
    }
    const query = field.value.trim();
    // Taken before the check for an empty query, so that pressing the button with an empty field
    // also retires the search before it.
    const own = ++searches;
    // Typing alone outdates a search as well, even if no new one has begun.
    const isCurrent = () => own === searches && field.value.trim() === query;
    if (!query) {
      say(t('찾을 내용을 입력한 뒤 AI 검색을 누르세요.'));
      field.focus();
      return;
    }
    // The first query has to wait for the model.
    const onProgress = (news: ModelProgress) => {
      const text = progressText(news);
      if (text && isCurrent()) say(text);
    };
    try {
      const { results, remaining } = await rankLibrary(searchableAssets(), query, {
        limit: SHOWN,
        onProgress,
      });
      if (!isCurrent()) return;
      // Set before the remark is cleared, because say paints at once and the note has to be there
      // by then.
      ranking = {
        query,
        note: noteOf(results.length, remaining),
        found: new Map(results.map((found) => [found.id, found])),
      };
      say('');
      panels.library?.render();
    } catch (error) {
      // The failure of an outdated search is dropped, as it would overwrite the line of the newer
      // one.
      if (isCurrent()) say(searchErrorText(error));
    }
  }

  function say(text: string): void {
    remark = text;
    paint();
  }

  function openDialog(): void {
    showDialog(dialog);
    // Called without a value, this changes nothing and returns the number in force.
    batch.value = String(setEmbeddingBatch());
    paint();
    // The dialog is already painted and is painted again once the status arrives, which may add
    // the download sizes. If the request fails, the last known status stays.
    desktop?.aiModel?.status('search').then(
      (status) => {
        component = status;
        paint();
      },
      () => {},
    );
  }

  function paint(): void {
    control('assetAiSearch').hidden = !isOn;
    field.placeholder = isOn ? t('이름 검색 · Enter는 AI 검색') : t('프로젝트 전체에서 검색');
    const { state } = index;
    const isWorking = isOn && state.running !== null;
    // The progress text while the index works, its error when it rests, and nothing to show when
    // the mode is off.
    const work = isWorking ? (state.progress?.text ?? PREPARING()) : isOn && state.error;
    // The note of a ranking comes first, then a remark about the search, then the work of the
    // index in the background.
    const line = ranking?.note || remark || work || '';
    control('assetSemanticStatus').hidden = !line;
    const text = control('assetSemanticText');
    text.textContent = line;
    text.title = ranking?.note ?? '';
    text.classList.toggle('search-note', ranking !== null);
    // The button stops the index and not a search, so it shows only while the line is about the
    // index.
    control('assetSemanticCancel').hidden = !isWorking || line !== work;
    if (dialog.open) paintDialog(state);
  }

  function paintDialog(state: IndexState): void {
    const { running, progress, summary, error, isUnfinished } = state;
    mode.checked = isOn;
    const bar = control<HTMLProgressElement>('semanticProgress');
    bar.hidden = !running;
    // A progress element without a value attribute is drawn as indeterminate, which suits work
    // whose total is not known yet.
    if (progress?.total) {
      bar.max = progress.total;
      bar.value = progress.done ?? 0;
    } else bar.removeAttribute('value');
    control('semanticStatus').textContent = running
      ? (progress?.text ?? PREPARING())
      : error || (isOn ? summaryText(summary) : offText(component));
    // Starting by hand is offered when a run was left unfinished, when assets remain without
    // vectors, or when the installed model proved unusable.
    const isOffered = isUnfinished || summary?.remaining || isModelBroken();
    control('semanticStart').hidden = !isOn || running !== null || !isOffered;
    control('semanticStop').hidden = !running;
  }

  setEmbeddingBatch(settings.batch);
  // Settings that arrive from the desktop are applied without calling store, so they are not sent
  // back again.
  desktop?.on?.('settings', ({ aiSearch }) => {
    if (!aiSearch) return;
    batch.value = String(setEmbeddingBatch(aiSearch.batch));
    setMode(aiSearch.enabled);
  });
  control('assetAiSearch').addEventListener('click', () => void search());
  field.addEventListener('keydown', (event) => {
    // While an input method is composing, as with Korean, Enter confirms the syllable and must not
    // start a search.
    if (event.key !== 'Enter' || event.isComposing || !isOn) return;
    event.preventDefault();
    void search();
  });
  control('assetSemanticCancel').addEventListener('click', index.stop);
  mode.addEventListener('change', () => {
    // The mode is set before storing, because store reads isOn.
    setMode(mode.checked);
    store();
  });
  batch.addEventListener('change', store);
  control('semanticStart').addEventListener('click', () => void index.repair());
  control('semanticStop').addEventListener('click', index.stop);
  control('semanticClose').addEventListener('click', () => dialog.close());
  // Keys pressed in the dialog must not bubble up to handlers of the page around it.
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  paint();

  return {
    openDialog,
    sync: () => {
      if (isOn) index.sync();
    },
    rankingFor: (text) => (ranking && ranking.query === text.trim() ? ranking.found : null),
    input(text) {
      // Spaces at either end don't count as a new query, so the ranking survives them.
      if (ranking?.query === text.trim()) return;
      ranking = null;
      say('');
    },
    findAssets: (args) => searchForAgent(index, isOn, args),
  };
}

function noteOf(results: number, remaining: number): string {
  const found = remaining
    ? t('AI 검색 결과 {0}개 · 에셋 {1}개는 아직 임베딩하지 않았습니다.', results, remaining)
    : t('AI 검색 결과 {0}개', results);
  const credit = t(
    '{0} ({1}) · 사진·영상·음성은 이 기기 안에서만 분석합니다',
    'EmbeddingGemma 2',
    EMBEDDING_MODEL.license,
  );
  return `${found} · ${credit}`;
}

/**
 * Sizes are told only when the status is known and no part is installed. In every other case the
 * general text is used.
 */
function offText(component: AiComponentStatus | null): string {
  const sizes =
    component && !Object.values(component.installed).some(Boolean) && Object.values(component.sizes);
  if (!sizes) {
    return t(
      '꺼져 있습니다. 켜면 AI 검색과 장면 검색을 쓸 수 있고 새 에셋도 백그라운드에서 자동으로 분석합니다.',
    );
  }
  // Millions of bytes, rounded: 312,400,000 bytes become 312.
  const megabytes = sizes.map((bytes) => Math.round(bytes / 1e6));
  return t(
    '꺼져 있습니다. 임베딩을 시작하면 AI 검색 구성요소(약 {0}–{1} MB)를 한 번 내려받고 에셋을 분석합니다.',
    Math.min(...megabytes),
    Math.max(...megabytes),
  );
}

/**
 * With 120 assets of which 3 remain, the text tells of 117 embedded and 3 that could not be read.
 */
function summaryText(summary: IndexState['summary']): string {
  if (!summary) return t('켜져 있습니다. 새로 추가하는 에셋도 바로 임베딩합니다.');
  const { total, remaining } = summary;
  return remaining
    ? t('에셋 {0}개 중 {1}개를 임베딩했습니다. {2}개는 읽지 못했습니다.', total, total - remaining, remaining)
    : t('에셋 {0}개를 모두 임베딩했습니다. 새로 추가하는 에셋도 바로 임베딩합니다.', total);
}
