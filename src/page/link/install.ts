/** Joins the page with the project service: what its events lead to, and what the rest of the page asks of the link. */
import type { MediaJobStatus } from '#core/desktop/project-service.ts';
import { t } from '#core/language/i18n.ts';
import { configureLocalMediaResolver, fileSource } from '#core/media/media-store.ts';
import { desktop } from '../kit/desktop.ts';
import { recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { listen } from '../kit/elements.ts';
import { keepHistory } from '../session/history/history.ts';
import { panels, type ServiceProject } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { type Bridge, type BridgeHooks, bridge, revisionOf, setBridge } from './bridge.ts';
import { refreshConflicts, showConflicts } from './conflicts.ts';
import { installConnectionNotice, showConnection } from './connection-notice.ts';
import { isStandIn } from './damaged-media.ts';
import { bridgeChanged, noteRevision } from './disk-changes.ts';
import { cancelFolderCheck, syncBridgeFiles, syncBridgeFilesNow } from './folder-sync.ts';
import { installKeptPlayhead } from './kept-playhead.ts';
import { dropHash, openLinkedProject } from './linked-project.ts';
import { localAdapter } from './media.ts';
import { reportBridgeConnected } from './open-project.ts';
import { fillLatePosters } from './posters.ts';
import { addAssetsToBridge, importIntoProject, projectFolder } from './project-files.ts';
import { enqueueBridge, lettingSavesPass } from './queue.ts';
import { fillReturned } from './returned-media.ts';
import { noteTyping, saveBridgeNow, scheduleAutosave } from './save.ts';
import { isBridgePath } from './service-address.ts';

/**
 * One object serves all openings, since installLink passes it to openLinkedProject each time. Its
 * handlers are made per bridge: each set keeps its own b, which can be compared with the live
 * bridge when an event comes late.
 */
const hooks: BridgeHooks = {
  lookAgain: bridgeChanged,
  syncFiles: syncBridgeFilesNow,
  refreshDecisions,
  handlers: (b) => ({
    change({ diskRevision }) {
      // The announced revision is handed over first, because bridgeChanged takes nothing from the
      // event.
      noteRevision(b, diskRevision);
      void bridgeChanged();
    },
    files() {
      // It may be the file for want of which the project didn't open.
      if (b.error) void bridgeChanged();
      void syncBridgeFiles();
    },
    renamed({ name }) {
      // An event of a bridge that has been replaced must not rename the project that is open now.
      if (bridge !== b) return;
      session.projectName = name;
      panels.files?.updateTitle();
    },
    command: (command) => panels.agentCommands?.run(command),
    'command-cancel': ({ id }) => panels.agentCommands?.cancel(id),
    'media-status': (job) => showMediaJob(b, job),
    conflicts: () => void refreshConflicts(),
    'asset-deletions': () => void refreshAssetDeletions(),
    connect() {
      if (bridge !== b) return;
      b.transportConnected = true;
      reportBridgeConnected(b);
      // While the project is still opening, only the connection itself is noted. The catching up
      // below is for a connection that comes back later.
      if (b.initializing) return;
      // Whatever was announced meanwhile went unheard, and edits may wait since a save that failed.
      void bridgeChanged();
      void syncBridgeFiles();
      refreshDecisions();
    },
    disconnect() {
      // The end of a replaced bridge says nothing about the current one, and must not put its
      // notice over the one that disconnectBridge has set.
      if (bridge !== b) return;
      b.transportConnected = false;
      showConnection('disconnected');
    },
  }),
};

function refreshDecisions(): void {
  void refreshConflicts();
  void refreshAssetDeletions();
}

/**
 * Needs no comparison with the live bridge: a late job only reaches the progress of its own b.
 */
function showMediaJob(b: Bridge, job: MediaJobStatus): void {
  b.progress.update(job);
  if (job.phase === 'audio-recovered') recordDiagnostic('media.audio-recovered', job);
}

/** Shows the person what agents want to delete. Only the desktop can take their decision. */
async function refreshAssetDeletions(): Promise<void> {
  // Kept across the request, so that an answer for a project that was replaced meanwhile is
  // dropped. A failed request leaves the shown list as it is, while an empty answer clears it.
  const b = bridge;
  if (!b || !desktop?.resolveAssetDeletion) return;
  const list = await b.client.assetDeletions().catch(() => null);
  if (list && bridge === b) panels.agentActivity?.showDeletions(list.requests);
}

/** Another project takes the place of the service's. */
function disconnectBridge(): void {
  panels.agentActivity?.showDeletions([]);
  showConflicts([]);
  showConnection('idle');
  // Both calls need the old bridge, so they come before setBridge(null); after it they would
  // silently do nothing.
  bridge?.stop();
  bridge?.progress.close();
  setBridge(null);
  cancelFolderCheck();
  panels.library?.showTopLevel();
  panels.agentActivity?.setConnected(false);
  // Otherwise a reload would open the service's project again. Any other hash stays.
  if (location.hash.startsWith('#bridge=')) dropHash();
}

/**
 * The undo history goes along only with a whole project: usedOnly leaves it out whatever
 * keepHistory says. Without a desktop nothing happens, and a result that names no file shows no
 * message.
 */
async function exportPackage({ usedOnly }: { usedOnly: boolean }): Promise<void> {
  try {
    // The desktop has the project saved first, and else takes what the page holds.
    const result = await desktop?.exportProject?.({ usedOnly, includeHistory: !usedOnly && keepHistory() });
    if (result && 'file' in result) status(t('VBRV 파일을 저장했습니다: ') + result.file);
  } catch (error) {
    showError(error);
  }
}

/**
 * Made anew at each read of panels.link.project, so its plain values hold for that moment only. A
 * failed save is named before any other error.
 */
function serviceProject(b: Bridge): ServiceProject {
  return {
    isOpening: b.initializing,
    storage: b.info.storage,
    isFolder: b.info.storage === 'folder',
    saveError: b.saveError ?? b.error,
    pathOf: (source) => b.paths.get(source) ?? null,
    files: projectFolder(b),
  };
}

/** Sources of the project that nobody has an adapter for yet are read by the desktop too. */
function restoreAdapter(source: string) {
  const path = bridge?.paths.get(source) ?? bridge?.paths.get(fileSource(source));
  if (!bridge || !isBridgePath(path) || isStandIn(source)) return null;
  recordDiagnostic('media.adapter-restored', { path });
  return localAdapter(bridge.client, fileSource(path));
}

export function installLink(): void {
  installConnectionNotice();
  installKeptPlayhead();
  configureLocalMediaResolver(restoreAdapter);
  const open = () => openLinkedProject(hooks);
  panels.link = {
    // A getter, because the bridge is replaced while panels.link stays the same object.
    get project() {
      return bridge && serviceProject(bridge);
    },
    scheduleAutosave,
    saveNow: saveBridgeNow,
    exportPackage,
    disconnect: disconnectBridge,
    enqueue: (job) => enqueueBridge(() => job(lettingSavesPass)),
    importMedia: importIntoProject,
    addMedia: addAssetsToBridge,
    openLinkedProject: open,
    fillLate(project) {
      fillReturned(project);
      fillLatePosters(project);
    },
    get info() {
      if (!bridge) return null;
      const { info, version, diskRevision } = bridge;
      return { projectId: info.projectId, editorRevision: revisionOf(version), diskRevision };
    },
  };
  listen(document, 'input', noteTyping, true);
  // A new hash in the address of an open page loads no new page, so the link is opened from here.
  // dropHash replaces the history entry, which fires no hashchange and so opens nothing again.
  window.addEventListener('hashchange', () => void open());
}
