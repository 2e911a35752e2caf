/** The row that prepares a folder in which a coding agent finds the project and its instructions. Desktop only. */
import type { AgentWorkspace } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import { copyText } from '../kit/copy-text.ts';
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import { showError, status } from '../session/status.ts';

/**
 * The latest answer of the main process. The copy and folder buttons read it when they are
 * clicked; it is null until the first answer.
 */
let workspace: AgentWorkspace | null = null;

export async function refreshAgentWorkspace(): Promise<void> {
  if (!desktop?.agentMode) return;
  control('agentSetup').hidden = false;
  try {
    const answer = await desktop.agentMode({ action: 'status' });
    // A canceled answer carries no workspace, so the row stays as it was.
    if (!('canceled' in answer)) show(answer);
  } catch (error) {
    // The failure is written into the row itself, and the workspace known before is kept.
    control('agentModeStatus').textContent = (error as Error).message;
  }
}

function show(next: AgentWorkspace): void {
  workspace = next;
  const { enabled, folder } = next;
  control('agentModeStatus').textContent = enabled
    ? t('에이전트 작업 폴더: ') + folder
    : t('프로젝트 폴더에 AGENTS.md와 CLI 안내를 준비합니다.');
  control('agentModeToggle').hidden = enabled;
  // The folder and the prompt only make sense once the mode is enabled, so these two buttons show
  // exactly when the toggle is hidden.
  for (const id of ['agentWorkspaceFolder', 'agentPromptCopy']) control(id).hidden = !enabled;
}

async function prepare(): Promise<void> {
  const button = control<HTMLButtonElement>('agentModeToggle');
  // Keeps a second click from sending another request while the first one is running; the finally
  // block frees the button after failures, too.
  button.disabled = true;
  try {
    const answer = await desktop?.agentMode?.({ action: 'enable' });
    if (answer && !('canceled' in answer)) {
      workspace = answer;
      // Draws the row from a fresh status request. That one handles its own failure, so an error
      // there doesn't reach the catch below, and the answer kept above still serves the buttons.
      await refreshAgentWorkspace();
    }
  } catch (error) {
    showError(error);
  } finally {
    button.disabled = false;
  }
}

async function copyPrompt(): Promise<void> {
  if (!workspace?.prompt) return;
  try {
    await copyText(workspace.prompt);
    status(t('에이전트 시작 안내를 복사했습니다. 작업 폴더에서 에이전트를 열고 붙여 넣으세요.'));
  } catch (error) {
    showError(error);
  }
}

export function installAgentWorkspace(isPanelOpen: () => boolean): void {
  if (!desktop?.agentMode) return;
  control('agentModeToggle').addEventListener('click', () => void prepare());
  control('agentPromptCopy').addEventListener('click', () => void copyPrompt());
  control('agentWorkspaceFolder').addEventListener('click', () => {
    // Without a reveal method the optional chain ends early, and the catch isn't reached either.
    if (workspace?.enabled) void desktop?.reveal?.(workspace.projectFile).catch(showError);
  });
  // Somebody may have changed the folder in another window.
  window.addEventListener('focus', () => {
    if (isPanelOpen()) void refreshAgentWorkspace();
  });
}
