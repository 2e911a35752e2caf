/** An export that an agent asks for. The person watches it on the card of their own exports, and can stop it there. */
import { t } from '#core/language/i18n.ts';
import { unlessCanceled } from '../export/export-cancel.ts';
import { beginExport, endExport, offerSaving, playResult, showProgress } from '../export/result-card.ts';
import { download } from '../files/save.ts';
import type { Bridge } from '../link/bridge.ts';
import { bridgeRevisions } from '../link/disk-changes.ts';
import { mediaUrl } from '../media/media-url.ts';
import { dirty } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { settledProject } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { showError } from '../session/status.ts';
import { type AgentRun, answerCommand } from './agent-run.ts';
import { exportForAgent } from './export-for-agent.ts';
import { agentJobs } from './running-jobs.ts';

/**
 * Carries an agent's export from the first checks to the finished file on the card. It refuses
 * while another export runs or edits are unsaved, then waits for the project to settle, exports
 * it, and answers the command. The file is offered only after that answer was accepted; without
 * one the export counts as failed. One abort controller, kept in agentJobs beside the command's
 * id, reaches both the wait and the export through its signal.
 */
export async function exportOfficially(run: AgentRun): Promise<void> {
  const { b, id, args } = run;
  if (session.exporting) throw new Error('Another export is running');
  if (dirty()) throw new Error('Save the current editor edits before official export');
  const abort = beginExport(t('AI가 편집기에서 출력 중입니다…'));
  agentJobs.export = { id, abort };
  try {
    // Unsaved edits are looked for once more here, since the person may have changed something
    // while the project settled.
    await exportForAgent(await unlessCanceled(settledProject(), abort.signal), {
      client: b.client,
      id,
      projectId: b.info.projectId,
      revisions: { ...bridgeRevisions(b), unsaved: dirty() },
      format: args.format,
      background: args.background,
      mediaUrl,
      signal: abort.signal,
      // A total of 0 shows as 0 percent instead of a division by zero; 45 of 180 shows 25.
      onProgress: (done, total) => showProgress(total ? Math.round((done / total) * 100) : 0),
    });
    const answer = await answerCommand(run, { exported: true });
    if (!answer) {
      const message = 'The bridge rejected output publication; inspect the current project and retry';
      throw new Error(message);
    }
    showPublished(run, answer.result as { path?: string; receipt?: string } | undefined);
    panels.agentActivity?.log({ text: t('AI가 편집기의 공식 출력 엔진을 사용했습니다.') });
  } catch (error) {
    // A cancellation only gets other words on the card. It is thrown on like any failure, so that
    // the agent gets an answer too.
    const isCanceled = (error as Error).name === 'AbortError';
    showProgress(null, isCanceled ? t('출력을 취소했어요') : t('출력 실패'));
    throw error;
  } finally {
    // Reached after success, failure and cancellation alike, so no finished job stays behind in
    // agentJobs.
    agentJobs.export = null;
    endExport();
  }
}

/** The browser follows no link to the service, which is another site to the page. */
async function savePublished({ client }: Bridge, path: string): Promise<void> {
  try {
    download(URL.createObjectURL(await client.media(path)), path.slice(path.lastIndexOf('/') + 1));
  } catch (error) {
    // The callers don't wait for this function, so a failure must be shown here or it would end as
    // an unhandled rejection.
    showError(error);
  }
}

function showPublished(
  { b, args }: AgentRun,
  { path, receipt }: { path?: string; receipt?: string } = {},
): void {
  if (path) {
    offerSaving('savedFile', () => void savePublished(b, path));
    // A missing format counts as mp4, and only that is played on the card. Other formats are just
    // offered for saving.
    if ((args.format ?? 'mp4') === 'mp4') playResult(b.client.url(path));
  }
  if (receipt) offerSaving('exportReceipt', () => void savePublished(b, receipt));
  showProgress(100, t('편집기 출력 완료'));
}
