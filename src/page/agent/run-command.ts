/** Runs the commands that agents send through the project service, and answers each of them once. */
import { AgentFailure } from '#core/agent/failure.ts';
import type { AgentCommand, AgentOp, AgentReply } from '#core/agent/types.ts';
import { locale, t } from '#core/language/i18n.ts';
import { bridge, revisionOf } from '../link/bridge.ts';
import { comparisonStateHash } from '../link/exchanged-document.ts';
import { unsavedWork } from '../link/prepared-save.ts';
import { dirty, flushTextCommit } from '../session/history/history.ts';
import { panels, type TimelineSearchAction } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { prepareDesktopPresentation } from '../stage/playback/first-picture.ts';
import { type AgentRun, answerCommand, startRun } from './agent-run.ts';
import { wantedNames } from './command-values.ts';
import { compareProposal } from './compare.ts';
import { agentState } from './editor-state.ts';
import { listen, lookAtFrame, lookAtMedia, lookAtSheet, showFrame } from './inspections.ts';
import { newClipSizes } from './new-clip-sizes.ts';
import { exportOfficially } from './official-export.ts';
import { prepareRun } from './prepare-run.ts';
import { textNotes } from './text-notes.ts';

/** Called for each command as it comes, also while others run. */
export async function runAgentCommand(command: AgentCommand): Promise<void> {
  // Comes before the look at the connection, so it also happens for a command that then gets no
  // answer.
  panels.agentActivity?.agentSpoke();
  // Kept for the whole command, since the import is live and may name another connection after any
  // wait.
  const b = bridge;
  if (!b) return;
  const run = startRun(b, command);
  try {
    // Asked when saving fails, so nothing may wait for a save.
    if (run.op === 'state' && run.args.wholeDocument) {
      // Has to come before unsavedWork, so that text committed here is part of the work it
      // collects.
      await flushTextCommit();
      await answerCommand(run, { ...(await unsavedWork(b)) });
      return;
    }
    // Throws if the editor can't be brought to the state the command needs. After it,
    // run.inspected is set for every operation but state and save, for which it returns early.
    await prepareRun(run);
    // Looks only at the table's own keys. Otherwise a command called 'toString' would find the
    // method that every object inherits.
    const operation = Object.hasOwn(OPERATIONS, run.op)
      ? OPERATIONS[run.op as keyof typeof OPERATIONS]
      : null;
    if (operation) await operation(run);
    else await answerCommand(run, { error: `Unknown command: ${run.op}` });
  } catch (error) {
    // Operations let their failures fall through to here. The agent gets the exact reason first,
    // then the person gets a line in the log.
    await answerCommand(run, failureOf(error as Error));
    panels.agentActivity?.log({ text: failureForPeople(error) });
  }
}

/** Agents are told in English why. Who reads other letters is told that only where it has been translated. */
function failureForPeople(error: unknown): string {
  const reason = messageForPeople(error);
  // Hangul, kana and Chinese characters are in the class Other_Letter, while the letters a to z
  // are not. So under a Korean locale a reason left in English is replaced by a general sentence,
  // and a Korean one is shown in full.
  const isForPrograms = locale !== 'en' && !/\p{Other_Letter}/u.test(reason);
  return isForPrograms ? t('AI 요청을 처리하지 못했습니다.') : t('AI 요청을 처리하지 못했습니다: ') + reason;
}

function failureOf(error: Error & { code?: unknown; diagnostic?: unknown }): AgentReply {
  const { message, code, diagnostic } = error;
  // A code is passed on only as text, which keeps out the numeric code of a DOMException. The
  // details of an AgentFailure come last, so they win over a field of the same name.
  return {
    error: message,
    ...(typeof code === 'string' && { code }),
    ...(diagnostic !== undefined && { diagnostic }),
    ...(error instanceof AgentFailure && error.details),
  };
}

/** One that takes back an export comes as an event of its own. */
const OPERATIONS: Record<Exclude<AgentOp, 'cancel-export'>, (run: AgentRun) => Promise<unknown>> = {
  state: tellState,
  async wait(run) {
    // A stage that plays has no picture to wait for: its films come and go.
    if (!session.playing) await prepareDesktopPresentation();
    // The revision is sent back only to an agent that named one.
    const { revision } = run.args;
    const requested = revision === undefined ? {} : { requestedRevision: revision };
    return answerCommand(run, {
      ...{ ready: true, mediaReady: true },
      ...requested,
      texts: textNotes(session.state),
    });
  },
  // Nothing is left to save here: prepareRun has waited for it, and would have thrown if it had
  // failed.
  save: (run) => answerCommand(run, { ready: true, saved: true }),
  'refresh-media'(run) {
    // The refresh itself was done in prepareRun with the same names. Without names, the answer
    // lists every key of the connection's media.
    const names = wantedNames(run.args.names);
    const paths = names.length ? names : [...run.b.media.keys()];
    return answerCommand(run, { ready: true, saved: true, refreshed: true, paths });
  },
  frame: lookAtFrame,
  sheet: lookAtSheet,
  media: lookAtMedia,
  audio: listen,
  show: showFrame,
  compare: compareProposal,
  export: exportOfficially,
  search: findAssets,
  timeline: searchTimeline,
};

async function tellState(run: AgentRun): Promise<void> {
  const { b, args } = run;
  // Without a comparison this is a plain look at the editor. New clips are measured only on
  // request, and the person sees a line about it in the log.
  if (args.comparisonId === undefined) {
    const newClips = args.newClips && (await newClipSizes(args.newClips));
    await answerCommand(run, { ...agentState(), ...(newClips && { newClips }) });
    panels.agentActivity?.log({ text: t('AI가 현재 재생 위치와 선택을 확인했습니다.') });
    return;
  }
  // The hash takes a wait, so the edits and errors are looked at after it. An edit made in the
  // meantime then still fails the comparison, even if revision and hash agree.
  const editorStateHash = await comparisonStateHash();
  const isSame = revisionOf(b.version) === args.revision && editorStateHash === args.editorStateHash;
  if (dirty() || b.error || !isSame) throw new Error('Editor differs from the comparison');
  await answerCommand(run, { ...agentState(), editorStateHash });
}

/**
 * Throws instead of returning nothing, so callers can use the result directly, and the code lets
 * an agent tell a missing search from one that failed.
 */
function agentSearch() {
  if (panels.agentSearch) return panels.agentSearch;
  throw new AgentFailure('This editor has no AI search', 'SEMANTIC_SEARCH_OFF');
}

async function findAssets(run: AgentRun): Promise<void> {
  const found = await agentSearch().findAssets(run.args);
  await answerCommand(run, { ...found });
  const text = t('AI가 “{0}”(으)로 에셋을 찾았습니다 ({1}개).', run.args.query, found.results.length);
  panels.agentActivity?.log({ text });
}

/**
 * prepareRun also knows 'seek' by name: it waits for the person's gestures to end before the
 * playhead may move.
 */
const TIMELINE_ACTIONS: readonly TimelineSearchAction[] = ['index', 'status', 'cancel', 'search', 'seek'];

async function searchTimeline(run: AgentRun): Promise<void> {
  // Turns an unchecked value into one of the known names. A missing or misspelt action finds
  // nothing and is refused before the search is touched.
  const action = TIMELINE_ACTIONS.find((name) => name === run.args.action);
  if (!action) throw new Error('Unknown timeline action');
  await answerCommand(run, { ...(await agentSearch().timeline(action, run.args)) });
}
