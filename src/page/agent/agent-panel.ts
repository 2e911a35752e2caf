/** The panel with an agent's work: when it opens, what its button in the top bar tells, and its window. */
import type { DeletionRequest } from '#core/desktop/project-service.ts';
import { languagePath, locale, onLocaleChange, t } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { control, isDetached, qs } from '../kit/elements.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { alignPanelWindowAction, detach, dock, setPanelWindowAction } from '../kit/windows/panel-windows.ts';
import { bridge } from '../link/bridge.ts';
import { type AgentActivity, panels } from '../session/panels.ts';
import { status } from '../session/status.ts';
import { logAgent, showStored } from './activity-list.ts';
import { installAgentSplit } from './agent-split.ts';
import { installAgentWorkspace, refreshAgentWorkspace } from './agent-workspace.ts';
import { installAssetDeletions } from './asset-deletions.ts';
import { runAgentCommand } from './run-command.ts';
import { cancelAgentJob } from './running-jobs.ts';

const KEY = 'agent';
const AUTO_OPEN = 'vimbrel.aiAutoOpen';
const VIEWER = 'vimbrel.aiViewer';
/** So long after its last command an agent counts as at work. */
const AT_WORK_MS = 10 * 60_000;

/**
 * Before an agent has spoken, the time since then comes out as infinite, so `note` drops what it
 * is given.
 */
let spokeAt = Number.NEGATIVE_INFINITY;
let isConnected = false;
/** Entries that came while nobody looked, and whether one of them wants an answer. */
let unread = 0;
let asks = false;
/** Requests to delete assets that wait for the person. */
let deletions = 0;

const panel = () => control('agentPanel');
/**
 * A panel in its own window counts as open whatever its `hidden` says.
 */
const isOpen = () => isDetached(KEY) || !panel().hidden;

/**
 * Entries count as unread only while the panel is closed and may not open by itself. Opening goes
 * through setPanel, which resets the count.
 */
function noteActivity(isQuestion: boolean): void {
  if (isOpen()) return;
  if (readPreference(AUTO_OPEN) === 'on') {
    setPanel(true);
    return;
  }
  unread += 1;
  // One question among the entries is enough: later entries that ask nothing leave this set until
  // markRead.
  asks ||= isQuestion;
  renderBadge();
}

/**
 * A detached panel can't be folded from here: `open` is ignored and the window is asked for again.
 * Whoever wants it closed has to dock it first.
 */
function setPanel(open: boolean): void {
  if (isDetached(KEY)) {
    openWindow();
    return;
  }
  panel().hidden = !open;
  control('aiButton').ariaExpanded = String(open);
  if (open) {
    markRead();
    void refreshAgentWorkspace();
  }
  renderBadge();
}

/**
 * Leaves `deletions` alone. Seeing the panel doesn't answer those requests, so the badge stays
 * while some are pending.
 */
function markRead(): void {
  unread = 0;
  asks = false;
}

function renderBadge(): void {
  const badge = control('aiBadge');
  // With no deletions this is 0, and both uses below fall through to their other texts.
  const waiting = deletions && t('AI 에셋 삭제 요청 {0}개가 승인을 기다립니다', deletions);
  badge.hidden = !unread && !deletions;
  badge.classList.toggle('ask', asks || deletions > 0);
  badge.role = 'img';
  badge.ariaLabel = waiting || (asks ? t('AI가 봐 달라고 한 장면이 있습니다') : t('새 AI 활동'));
  control('aiButton').title = waiting || buttonTitle();
}

function buttonTitle(): string {
  if (!isConnected) return desktop ? t('AI 에이전트 연결') : t('AI 에이전트와 함께 편집하기');
  if (isDetached(KEY)) return t('AI 작업 기록을 별도 창에서 보는 중');
  return asks ? t('AI가 봐 달라고 한 장면이 있습니다') : t('연결된 AI가 확인하고 바꾼 내용');
}

function setConnected(connected: boolean): void {
  isConnected = connected;
  const button = control('aiButton');
  if (connected) {
    button.ariaHasPopup = 'dialog';
    button.setAttribute('aria-controls', 'agentPanel');
  } else {
    button.ariaHasPopup = null;
    button.removeAttribute('aria-controls');
    // Docking comes before the hiding, because windowChanged shows the panel and marks the button
    // as expanded.
    if (isDetached(KEY)) dock(KEY, windowChanged);
    panel().hidden = true;
    button.ariaExpanded = 'false';
  }
  renderBadge();
}

function openWindow(): void {
  const opened = detach(KEY, panel(), {
    title: () => t('{0} · VIMBREL 편집실', t('AI 작업 기록')),
    width: 440,
    height: 720,
    onChange: windowChanged,
  });
  if (!opened) {
    status(t('팝업이 차단됐습니다. 브라우저 주소창에서 이 사이트의 팝업을 허용해 주세요.'));
  }
}

/**
 * Runs for both directions. The panel is shown either way, so one that comes back from its window
 * is open in the page.
 */
function windowChanged(_key: string, detached: boolean): void {
  setPanelWindowAction(control('agentPanelDetach'), detached);
  panel().hidden = false;
  control('aiButton').ariaExpanded = 'true';
  if (detached) markRead();
  renderBadge();
}

function showViewer(on: boolean): void {
  panel().dataset.view = on ? 'on' : 'off';
  storePreference(VIEWER, on ? 'on' : 'off');
  const button = control('aiViewerToggle');
  button.ariaPressed = String(on);
  button.textContent = on ? t('뷰어 닫기') : t('뷰어');
}

/** Without the application no agent can come: its page tells how to get it, and this one stays open. */
function pressButton(): void {
  // Opens the panel unless `hidden` is exactly false, as the property can also hold a string in
  // browsers that know `until-found`.
  if (bridge || desktop) setPanel(panel().hidden !== false);
  else window.open(`${languagePath(locale)}download/`, '_blank', 'noopener');
}

/**
 * The button counts as inside. Otherwise the press would fold the panel and the click that follows
 * would open it again.
 */
function foldOnPress({ target }: PointerEvent): void {
  const isInside = [panel(), control('aiButton')].some((element) => element.contains(target as Node | null));
  if (!isInside && !isDetached(KEY) && !panel().hidden) setPanel(false);
}

/** Escape means the panel to whoever is in it or has just opened it, not their selection. */
function foldOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || isDetached(KEY) || panel().hidden) return;
  event.preventDefault();
  // Focus moves while the panel is still visible; hiding it first would leave the focus on an
  // element that is gone from view.
  control('aiButton').focus();
  setPanel(false);
}

function log(activity: AgentActivity): void {
  logAgent(activity);
  // An entry that offers something to press, an action or a time to go to, counts as a question
  // and colours the badge.
  noteActivity(activity.action !== undefined || activity.seek !== undefined);
}

export function installAgentPanel(): void {
  const requests = installAssetDeletions(panel(), control('agentBody'));
  panels.agentCommands = { run: (command) => void runAgentCommand(command), cancel: cancelAgentJob };
  panels.agentActivity = {
    log,
    note(text) {
      // A note is logged only within ten minutes of the last agentSpoke: after 9 minutes it
      // appears, after 11 it is dropped.
      if (Date.now() - spokeAt < AT_WORK_MS) log({ text });
    },
    agentSpoke() {
      spokeAt = Date.now();
    },
    setConnected(connected) {
      setConnected(connected);
      if (connected) void refreshAgentWorkspace();
    },
    showStored,
    showDeletions(list: readonly DeletionRequest[]) {
      // The list holds answered requests too, and only pending ones count. Going from 1 to 3
      // pending announces itself as a question, going from 3 to 2 just redraws the badge.
      const waiting = list.filter((request) => request.status === 'pending').length;
      const isMore = waiting > deletions;
      deletions = waiting;
      if (list.length) requests?.update(list);
      else requests?.clear();
      // The new count is already stored here, since noteActivity may draw the badge from it.
      if (isMore) noteActivity(true);
      // Needed even after noteActivity, which returns without drawing when the panel is open.
      renderBadge();
    },
  };
  control('aiButton').addEventListener('click', pressButton);
  control('agentPanelClose').addEventListener('click', () => {
    // Docked first, because setPanel would only ask for the window again while the panel is
    // detached.
    if (isDetached(KEY)) dock(KEY, windowChanged);
    setPanel(false);
  });
  // Listens in the capture phase, so a press still folds the panel when an element under the
  // pointer stops the event.
  document.addEventListener('pointerdown', foldOnPress, true);
  for (const element of [panel(), control('aiButton')]) element.addEventListener('keydown', foldOnEscape);
  installWindowAction();
  installAutoOpen();
  control('aiViewerToggle').addEventListener('click', () => showViewer(panel().dataset.view !== 'on'));
  installAgentSplit(panel(), control('agentSplit'));
  installAgentWorkspace(isOpen);
  // Reading the stored choice again keeps the view as it is while the button gets its text in the
  // new language. Without a stored choice the viewer starts closed.
  const relabel = () => showViewer(readPreference(VIEWER) === 'on');
  relabel();
  onLocaleChange(() => {
    relabel();
    renderBadge();
    void refreshAgentWorkspace();
  });
  // Starts folded and without the popup attributes, until setConnected is called with true.
  setConnected(false);
}

function installWindowAction(): void {
  const button = control('agentPanelDetach');
  setPanelWindowAction(button);
  // The title bar of the panel's window takes it from there.
  panel().append(button);
  alignPanelWindowAction(panel(), button, qs('.agent-head'));
  button.addEventListener('click', () => {
    if (isDetached(KEY)) dock(KEY, windowChanged);
    else openWindow();
  });
}

function installAutoOpen(): void {
  const box = control<HTMLInputElement>('aiAutoOpen');
  box.checked = readPreference(AUTO_OPEN) === 'on';
  // noteActivity reads the preference anew for each entry, so a change counts from the next one.
  box.addEventListener('change', () => storePreference(AUTO_OPEN, box.checked ? 'on' : 'off'));
}
