/** Opens what the page's address names: the project of a service, or one that an agent has put into a link. */
import { decodeProjectHash } from '#core/agent/project-link.ts';
import { t } from '#core/language/i18n.ts';
import { mayReplaceProject } from '../files/replace-project.ts';
import { desktop } from '../kit/desktop.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { showError, status } from '../session/status.ts';
import type { BridgeHooks } from './bridge.ts';
import { openBridgeProject } from './open-project.ts';
import { bridgeBase } from './service-address.ts';

/** Never rejects. */
export async function openLinkedProject(hooks: BridgeHooks): Promise<void> {
  try {
    // The address stays, so that a reloaded page finds its service again.
    const base = desktop && bridgeBase(location.hash);
    if (base) await openBridgeProject(base, hooks);
    else await openAgentLink();
  } catch (error) {
    showError(error);
  }
}

async function openAgentLink(): Promise<void> {
  const project = await decodeProjectHash(location.hash);
  if (!project || !panels.agentProjects) return;
  // A reload must not open it again over what was edited since.
  dropHash();
  await ready();
  const isWanted = await mayReplaceProject();
  if (isWanted) {
    await panels.agentProjects.open(project, { files: [], fallbackName: t('링크 프로젝트'), isWanted });
  } else {
    status(t('프로젝트 열기를 취소했습니다.'));
  }
}

export function dropHash(): void {
  history.replaceState(history.state, '', location.pathname + location.search);
}
