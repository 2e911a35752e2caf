/** Shows an agent its proposal beside the saved project, before anything is applied. */
import { AgentFailure } from '#core/agent/failure.ts';
import type { MediaSource } from '#core/agent/types.ts';
import { t } from '#core/language/i18n.ts';
import type { Bridge } from '../link/bridge.ts';
import { comparisonCandidate, releaseTemporary, type Temporary } from '../link/comparison-candidate.ts';
import { flushForAgent } from '../link/disk-changes.ts';
import { comparisonStateHash } from '../link/exchanged-document.ts';
import { refreshBridgeMedia } from '../link/refresh-media.ts';
import { mediaUrl } from '../media/media-url.ts';
import { dirty } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { settledProject } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { type AgentRun, answerCommand, inspect, writePicture } from './agent-run.ts';
import { renderComparison } from './comparison-sheet.ts';
import { agentJobs } from './running-jobs.ts';
import { textNotes } from './text-notes.ts';

/**
 * Brings the displayed media in line with the disk, takes the settled project as one side and the
 * parsed proposal as the other, and renders both into one picture. The picture is written before
 * the answer that names its path, and the activity panel hears of it only once the answer was
 * accepted.
 */
export async function compareProposal(run: AgentRun): Promise<void> {
  const { b, id, args } = run;
  if (agentJobs.comparison || session.exporting) throw new Error('Another comparison or export is running');
  // The left side is labeled as the saved project, which would be untrue with unsaved edits in the
  // editor.
  if (dirty()) throw new Error('Save the current editor edits before comparison');

  const abort = new AbortController();
  const temporary: Temporary = { sources: new Set(), cleanups: [] };
  // Set before the first await, so that another command arriving meanwhile fails at the check
  // above.
  agentJobs.comparison = { id, abort };
  try {
    await showSavedMedia(run, args.comparison!.beforeSources);
    const before = await settledProject();
    // Taken before the candidate is built and compared again after rendering: an edit in between
    // would make the picture show a project that is no longer current.
    const editorStateHash = await comparisonStateHash();
    const after = await comparisonCandidate(JSON.parse(args.proposalText!), b, temporary);
    const { signal } = abort;
    const { picture, frames, settings } = await renderComparison(before, after, args, { mediaUrl, signal });
    if (dirty() || (await comparisonStateHash()) !== editorStateHash) {
      throw new Error('Editor changed while comparing');
    }
    const path = `renders/compare-${id}.png`;
    await writePicture(run, path, picture);
    const answer = { compared: true, path, frames, settings, editorStateHash, texts: textNotes(after) };
    if (!(await answerCommand(run, answer))) throw new Error('Comparison was not accepted by the bridge');
    const text = t('이전·이후 비교 · 수정안은 아직 적용하지 않았습니다.');
    panels.agentActivity?.log({ text, picture });
  } finally {
    // Runs after failures, too; otherwise every later comparison would be refused.
    agentJobs.comparison = null;
    releaseTemporary(temporary);
  }
}

/** SHA-256 of the file that the page shows under a path. */
function displayedHash(b: Bridge, path: string): string | undefined {
  // The bridge's current media go first; the original ones are asked only for paths missing there.
  return (b.media.get(path) ?? b.originalMedia.get(path))?.id;
}

/** The saved side must show the very files that are on the disk. */
async function showSavedMedia(run: AgentRun, sources: readonly MediaSource[]): Promise<void> {
  const { b, args } = run;
  // A function, because the same question is asked again after the refresh.
  const differing = () => sources.filter(({ path, id }) => displayedHash(b, path) !== id);
  const outdated = differing();
  if (!outdated.length) return;
  await refreshBridgeMedia(
    b,
    outdated.map(({ path }) => path),
  );
  await flushForAgent(b);
  const { diskRevision } = await b.client.revision();
  // The flush may have led to a new revision on the disk. The agent's proposal was based on the
  // one in its arguments, so it has to read the state again.
  if (diskRevision !== args.revision) {
    const message = 'Media refresh changed the baseline; read state and compare again';
    throw new AgentFailure(message, 'COMPARISON_STALE');
  }
  // The refresh may have changed the current undo step. Without a new look, the answer would be
  // compared with the old one and could report an edit during the inspection.
  run.inspected = inspect(run);
  // The first file that still differs is enough for the failure.
  const [wrong] = differing();
  if (!wrong) return;
  const { path, id: diskHash } = wrong;
  const shown = displayedHash(b, path) ?? null;
  throw new AgentFailure(
    `Displayed media differs from disk: ${path} (displayed ${shown ?? 'missing'}, disk ${diskHash}); refresh media and compare again`,
    'MEDIA_MISMATCH',
    { mediaMismatch: { path, displayedHash: shown, diskHash } },
  );
}
