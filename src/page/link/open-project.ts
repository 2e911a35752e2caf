/** Opens the project of a service in the page, and reloads it after changes from outside. */
import { openSoundForm } from '#core/agent/salvaged-form.ts';
import { isRecord } from '#core/base/checks.ts';
import { textStart } from '#core/base/text-start.ts';
import type { EditorLoading } from '#core/desktop/bridge.ts';
import { replaceLostFonts } from '#core/document/library.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { damageNote } from '#core/document/salvage.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { type SavedHistory, type StoredProject, soundHistory } from '#core/files/package.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import { takeListedFonts } from '#core/library/imported-fonts.ts';
import { fileSource } from '#core/media/media-store.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import type { ProjectError } from '#core/records/diagnostics.ts';
import type { Project } from '#core/records/project.ts';
import { damagedNote } from '../files/lost-media.ts';
import { mayReplaceProject } from '../files/replace-project.ts';
import { desktop } from '../kit/desktop.ts';
import { errorDetails, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { gestureRuns } from '../kit/gesture-idle.ts';
import { nextTask } from '../kit/next-frame.ts';
import { isDamaged, isLate } from '../media/video-lifecycle.ts';
import { holdUntilShown } from '../session/first-show.ts';
import { apply } from '../session/history/apply.ts';
import {
  applyStep,
  commitTyped,
  dirty,
  expandHistoryLater,
  loadHistory,
  markSaved,
  recordApplied,
  resetHistory,
} from '../session/history/history.ts';
import { currentEntry } from '../session/history/history-list.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import { openLap, startOpenLaps } from '../session/open-laps.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { prepareDesktopPresentation } from '../stage/playback/first-picture.ts';
import {
  type Bridge,
  type BridgeHooks,
  bridge,
  createBridge,
  keepsHistory,
  revisionOf,
  setBridge,
} from './bridge.ts';
import { renderBridgeDocument } from './captions.ts';
import { type BridgeClient, connectBridge } from './client.ts';
import { showConnection } from './connection-notice.ts';
import {
  type ExchangedProject,
  hasTypedValue,
  keepFolders,
  liveDocument,
  mergedForm,
} from './exchanged-document.ts';
import { rememberStored } from './history-text.ts';
import { keepPlace } from './keep-place.ts';
import { keptPlayhead } from './kept-playhead.ts';
import { takeKnownAssets } from './known-assets.ts';
import { type LoadedProject, loadProject, namesUnloadedMedia } from './load-project.ts';
import { fillLatePosters, startPosters } from './posters.ts';
import { lettingSavesPass } from './queue.ts';
import { withChange } from './redone-steps.ts';
import { findReturned } from './returned-media.ts';
import { baseName, isBridgePath } from './service-address.ts';
import { withKnownNames } from './track-names.ts';

const LONGEST_NAME = 120;

/** Tells the main process, which shows the window once the project is ready. */
function report(loading: EditorLoading): Promise<unknown> {
  return desktop?.projectLoading?.(loading) ?? Promise.resolve();
}

/** What happens to it is told on the status line and to the main process; never rejects. */
export async function openBridgeProject(base: string, hooks: BridgeHooks): Promise<void> {
  recordDiagnostic('project.load-start', { reload: false });
  const release = holdUntilShown();
  try {
    await ready();
    if (!(await mayReplaceProject())) {
      status(t('프로젝트 열기를 취소했습니다.'));
      return;
    }
    await openFirst(base, hooks);
  } catch (error) {
    void report({ phase: 'error', error: (error as Error).message });
    fail(error, { reload: false });
  } finally {
    release();
  }
}

/**
 * Runs inside the link's queue. Never rejects. While the person is at work the link stays `behind`: whoever asked looks
 * again later.
 */
export async function reloadBridgeProject(): Promise<void> {
  const b = bridge;
  if (!b) return;
  recordDiagnostic('project.load-start', { reload: true });
  try {
    await reload(b);
  } catch (error) {
    if (bridge === b) fail(error, { reload: true });
  }
}

function fail(error: unknown, { reload }: { reload: boolean }): void {
  const { message } = error as Error;
  recordDiagnostic('project.load-error', { reload, error: errorDetails(error) }, 'error');
  showConnection('error', { detail: message });
  const b = bridge;
  // While edits wait, it is tried again and again.
  if (b && b.error !== message) {
    b.initializing = false;
    b.error = message;
    panels.agentActivity?.setConnected(true);
    panels.agentActivity?.log({
      text: message,
      action: { label: t('연결 재시도'), run: () => void b.hooks.lookAgain() },
    });
  }
  status(t('프로젝트를 열지 못했습니다: ') + message);
}

async function openFirst(base: string, hooks: BridgeHooks): Promise<void> {
  showConnection('connecting');
  void report({ phase: 'media' });
  const client = bridge?.client.base === base ? bridge.client : await newClient(base);
  const info = await client.info();
  const { blob, version } = await client.project();
  bridge?.stop();
  bridge?.progress.close();
  const b = createBridge(client, { hooks, info, diskRevision: revisionOf(version) });
  setBridge(b);
  b.stop = client.watch(hooks.handlers(b));

  status(t('{0} 여는 중…', targetOf(b)));
  const written = await parseDocument(blob);
  const name = ownName(written) ?? nameOfPlace(b);
  const history = keepsHistory(b) ? soundHistory(await client.history()) : null;
  const states = history?.entries ?? [];
  for (const state of states) if (isRecord(state)) mendFonts(state);
  const load = (document: StoredProject) =>
    loadProject(b, { document, states, report: (loading) => void report(loading) });
  const sound = await openSoundForm(written, load, (source) => b.media.get(source)?.media);
  const { document, opened: loaded } = sound;
  const entries = history && (await lazyHistory(history, loaded));
  if (entries) void report({ phase: 'history', done: states.length, total: states.length });
  if (bridge !== b) return;

  startOpenLaps();
  const { project } = loaded;
  const incoming = mergedForm({ ...project, name });
  session.frame = keptPlayhead(base);
  goLive(project, history, entries);
  takeOver(b, { document, version, incoming });
  // Should one of them come back, it is new.
  for (const { src, originalSrc = src } of loaded.lost) {
    b.referenced.delete(src);
    b.referenced.delete(originalSrc);
  }
  Object.assign(session, { projectName: name, projectNameIsDefault: false, demo: false });
  Object.assign(session, { fileHandle: null, projectDir: null, linkedPaths: new Map() });
  panels.library?.showTopLevel();
  markSaved();
  tellConnected(b);
  openLap('openFinish');
  await finish(b, { initial: true });
  if (loaded.lost.length) {
    const names = loaded.lost.map(({ name, src }) => name || baseName(src)).join(', ');
    status(t('작업 폴더에서 파일이 지워져 에셋 목록에서도 뺐습니다: {0}', names));
  }

  await report({ phase: 'presentation' });
  const damaged = new Set([...(info.damagedMedia ?? []), ...loaded.damaged]);
  await prepareDesktopPresentation().catch((error: Partial<ProjectError>) => {
    // The stage goes on waiting for a film that is only late, also in a window that is seen.
    if (isLate(error)) return;
    if (!isDamaged(error)) throw error;
    // Elsewhere it may be whole.
    const clip = project.layers.find(({ id }) => id === error.diagnostic?.layerId);
    if (clip) damaged.add(clip.name);
  });
  // They are read side by side, and told in the order of the timeline each time.
  const told = project.layers.flatMap(({ name }) => (damaged.has(name) ? name : []));
  if (damaged.size) status(damagedNote(new Set([...told, ...damaged])));
  if (sound.damaged.length) status(damageNote(sound));
  openLap('openPresentation');
  await report({ phase: 'ready' });
  panels.agentActivity?.showStored();
  // Whoever has written it, or is asked to put it right, needs to know more.
  for (const text of sound.faults) panels.agentActivity?.log({ text });
  expandHistoryLater();
  startPosters();
}

async function newClient(base: string): Promise<BridgeClient> {
  return connectBridge(base, { editorAuthorization: await desktop?.editorAuthorization?.() });
}

function targetOf({ info }: Bridge): string {
  return info.package ?? t('작업 폴더({0})', info.folder);
}

function tellConnected(b: Bridge): void {
  status(
    b.info.storage === 'legacy'
      ? t('기존 프로젝트를 임시로 열었습니다. 파일 메뉴에서 VBRV로 변환하세요.')
      : t('{0}에 연결했습니다. 편집하면 그곳에 자동 저장되고, AI가 고치면 바로 불러옵니다.', targetOf(b)),
  );
}

async function parseDocument(blob: Blob): Promise<StoredProject> {
  let document: StoredProject;
  try {
    document = JSON.parse(decodeAnyText(new Uint8Array(await blob.arrayBuffer())));
  } catch {
    throw new Error(t('프로젝트 파일에 오류가 있어 열지 못했습니다. AI에게 고쳐 달라고 하세요.'));
  }
  if (isRecord(document)) mendFonts(document);
  return document;
}

function mendFonts(document: StoredProject & Record<string, unknown>): void {
  takeListedFonts(document);
  replaceLostFonts(document);
}

const ownName = ({ name }: StoredProject): string | undefined =>
  (typeof name === 'string' && textStart(name.trim(), LONGEST_NAME)) || undefined;

/** What a project without a name of its own is called. */
const nameOfPlace = ({ info }: Bridge): string => info.name || info.folder;

/** The saved steps, of which only the current one is made ready now. Null when even that one can't be. */
async function lazyHistory(
  { entries, index }: SavedHistory,
  { expandState }: LoadedProject,
): Promise<HistoryEntry[] | null> {
  const lazyEntry = (state: StoredProject): HistoryEntry => {
    const entry: HistoryEntry = {
      promise: null,
      async expand() {
        const whole = await expandState(state);
        rememberStored(whole, state);
        return whole;
      },
    };
    rememberStored(entry, state);
    return entry;
  };
  try {
    return entries.map(lazyEntry).with(index, await expandState(entries[index]!));
  } catch {
    return null;
  }
}

function goLive(project: Project, history: SavedHistory | null, entries: HistoryEntry[] | null): void {
  resetHistory();
  apply(project);
  openLap('openApply');
  if (history && entries) loadHistory({ ...history, entries });
  else recordApplied();
  openLap('openHistoryLoad');
}

interface DiskDocument {
  document: StoredProject;
  version: string;
}

interface Arrival extends DiskDocument {
  incoming: ExchangedProject;
}

export const namedFiles = (document: StoredProject): Set<string> =>
  new Set([...mediaItems(document)].flatMap(itemSources).map(fileSource).filter(isBridgePath));

/** From here on the link knows this document as the one on the disk. */
function takeOver(b: Bridge, { document, version, incoming }: Arrival): void {
  b.version = version;
  b.appliedRevision = revisionOf(version);
  b.base = incoming;
  b.referenced = namedFiles(document);
  Object.assign(b, { behind: false, initializing: false, error: null, saveError: null });
  panels.agentActivity?.setConnected(true);
}

async function finish(b: Bridge, { initial }: { initial: boolean }): Promise<void> {
  await b.hooks.syncFiles({ initial });
  openLap('openFiles');
  const { diskRevision } = await b.client.revision();
  if (bridge !== b) return;
  if (diskRevision !== revisionOf(b.version)) void b.hooks.lookAgain();
  openLap('openRevision');
  b.fullyLoaded = true;
  b.hooks.refreshDecisions();
  recordDiagnostic('project.load-complete', { reload: !initial });
  reportBridgeConnected(b);
}

/** The notice goes once everything works. */
export function reportBridgeConnected(b: Bridge): void {
  if (bridge === b && b.fullyLoaded && b.transportConnected && !b.error) showConnection('connected');
}

export async function readDisk(b: Bridge): Promise<DiskDocument> {
  const { blob, version } = await b.client.project();
  b.diskRevision = revisionOf(version);
  return { document: await parseDocument(blob), version };
}

/** A document of the disk in the page's form. The live project stays as it is. */
export async function loadIncoming(
  b: Bridge,
  document: StoredProject,
  { unconverted = false } = {},
): Promise<ExchangedProject> {
  const named = withKnownNames(document, session.state);
  const loaded = await loadProject(b, { document: named, states: [], unconverted, report() {} });
  takeKnownAssets(loaded.project, document, session.state);
  const place = nameOfPlace(b);
  // Whoever leaves out the project's name doesn't give it another one: the page's next save has it again.
  const name = ownName(document) ?? (b.base?.name === place ? place : undefined);
  return mergedForm({ ...loaded.project, ...(name !== undefined && { name }) });
}

/** What the disk holds once its media are ready to play, which may take minutes. */
async function readPlayable(b: Bridge): Promise<DiskDocument> {
  for (;;) {
    const disk = await readDisk(b);
    if (!namesUnloadedMedia(b, disk.document)) return disk;
    await lettingSavesPass(loadIncoming(b, disk.document));
  }
}

async function reload(b: Bridge): Promise<void> {
  b.info = await b.client.info();
  const { document, version } = await readPlayable(b);
  const incoming = await loadIncoming(b, document);
  await findReturned(b);
  // With thousands of clips each step takes so long that the person's keys would wait for all of them.
  await nextTask();
  if (bridge !== b) return;
  const hadFailed = b.error !== null;
  // Whatever kept the document from loading is over, also when the merge has to wait.
  b.error = null;
  b.behind = true;
  const merged = await mergeIntoLive(b, incoming);
  if (merged === 'later') return;
  takeOver(b, { document, version, incoming });
  // With unsaved edits no step is on the disk as it is, the last saved one neither: that lacks what came.
  markSaved(projectEqual(liveDocument(), incoming) ? currentEntry() : null);
  if (merged === 'changed' || merged === 'renamed') {
    const told = t('외부 변경을 반영했습니다.');
    panels.agentActivity?.note(told);
    // Another name for the project is no undo step.
    status(
      merged === 'renamed' ? told : t('외부 변경을 반영했습니다. 되돌리기로 이전 상태로 갈 수 있습니다.'),
    );
    // The status line still says why.
  } else if (hadFailed) tellConnected(b);
  await finish(b, { initial: false });
  startPosters();
}

/** Keeps what the person has changed since the last save. While they are at work it has to be tried again later. */
async function mergeIntoLive(
  b: Bridge,
  incoming: ExchangedProject,
): Promise<'changed' | 'renamed' | 'unchanged' | 'later'> {
  // What is being typed is the person's step, and none that undoing the outside change takes along.
  if (hasTypedValue()) commitTyped();
  const local = liveDocument();
  const { project: merged, conflicts } = mergeDocuments(b.base ?? local, local, incoming);
  if (conflicts.length) {
    // Only the service keeps what the person may still choose, and it learns of that by their save.
    if (b.base && dirty()) return 'later';
    const text = t('저장 전 편집 {0}곳이 바깥 변경과 겹쳐 내 편집을 유지했습니다.', conflicts.length);
    panels.agentActivity?.note(text);
  }
  // All that others wrote may have lost against the person's edits.
  if (projectEqual(merged, local)) return 'unchanged';
  const rendered = await renderBridgeDocument(merged, b).catch((error) => {
    // Unsaved edits may contradict what came, as an effect on a clip that is gone does. Their save sorts that out.
    if (dirty()) return null;
    throw error;
  });
  await nextTask();
  if (!rendered || bridge !== b) return 'later';
  // What a hand holds must not change under it, and what was edited meanwhile isn't part of the merge.
  if (gestureRuns() || !projectEqual(liveDocument(), local)) return 'later';
  // A single-file project is called after its file.
  if (b.info.storage !== 'archive') session.projectName = merged.name ?? session.projectName;
  const { selectedId, selectedTrackId, selectedEffectTrackId, selectedEffectId } = session;
  keepFolders(rendered, session.state);
  // A document that lacked nothing but these would count as a change.
  fillLatePosters(rendered);
  const place = keepPlace();
  const before = currentEntry();
  applyStep(
    {
      ...rendered,
      ...{ selectedLayerId: selectedId, selectedTrackId, selectedEffectTrackId, selectedEffectId },
    },
    {
      joined: (undone) => withChange(b, undone, { before: local, after: merged }),
      choose: place.choose,
    },
  );
  place.restore();
  return currentEntry() === before ? 'renamed' : 'changed';
}
