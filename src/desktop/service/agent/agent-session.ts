/**
 * The relay between the command-line tool and the one editor of a project. It announces a command on the event stream,
 * waits for the editor's reply and gives it back with the project's context. Exports stream their output through it.
 */
import { existsSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import {
  type AgentCommand,
  type AgentOp,
  type AgentReply,
  COMMANDS,
  type CommandArgs,
  type ComparisonReply,
} from '#core/agent/types.ts';
import { afterAwakeTime } from '#core/base/awake-time.ts';
import { isRecord } from '#core/base/checks.ts';
import { createSerialQueue, type SerialQueue } from '#core/base/serial-queue.ts';
import type { RenewedMedium } from '#core/desktop/project-service.ts';
import { isExportFormat } from '#core/formats/export-formats.ts';
import { randomHex } from '../../system/digest.ts';
import { errorCode, errorMessage, RequestError } from '../../system/request-error.ts';
import { JSON_TEXT_TYPE, jsonValue, PROJECT_BODY_LIMIT, sendJson } from '../http/http.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { createAnswers } from './agent-answers.ts';
import {
  type AgentOutput,
  checkOutputStart,
  type Inspection,
  openOutput,
  UNFINISHED,
} from './agent-output.ts';
import type { AgentAnswer, AgentHost, AgentSide } from './agent-side.ts';
import { createComparisons } from './comparisons.ts';

/**
 * Three minutes for a command from its announcement to the editor's reply; relay then ends it with
 * 504.
 */
const COMMAND_MS = 180_000;
/**
 * 30 × 60,000 ms are 1,800,000 ms. The limit covers the whole export, and output that arrives in
 * between does not extend it.
 */
const EXPORT_MS = 30 * 60_000;

/** Their pictures show an agent what it is about to export. */
const INSPECTIONS: readonly AgentOp[] = ['sheet', 'frame', 'audio', 'media'];
/**
 * With 100 held, the next one pushes out the oldest, so the list can't grow for as long as the
 * project stays open.
 */
const MAX_INSPECTIONS = 100;

/** Arguments that only the service itself may give. */
const OWN_ARGUMENTS = [
  'exactRevision',
  'comparison',
  'earlierRevision',
  'comparisonId',
  'editorStateHash',
  'wholeDocument',
] as const;

/** A command that waits for its editor. */
interface Pending extends AgentCommand {
  /** Who waits for the answer; nobody when the service itself asks. */
  client: ServerResponse | undefined;
  /**
   * Wall-clock milliseconds, given out with the running export. The time limit has its own timer
   * and does not read this.
   */
  startedAt: number;
  /**
   * Resolves the promise that relay returned, stops the timer and takes the command out of the
   * pending ones. A later call changes nothing, because a promise resolves once.
   */
  settle(answer: AgentAnswer): void;
  /** The operations on its output, one after the other. */
  queue: SerialQueue;
  /**
   * Null until `start` has opened it, and again after `abort`, which lets the same command start
   * anew.
   */
  output: AgentOutput | null;
  /** The body that is just being read. */
  stream: IncomingMessage | null;
  /** A reply came, so that a second one is too late. */
  replied: boolean;
  /** From when on nothing of the command goes on. */
  disposal: Promise<void> | null;
}

/**
 * The session keeps its state in this closure, so pending commands, seen inspections and
 * remembered comparisons are gone once the project is opened again.
 */
export function createAgentSession(host: AgentHost): AgentSide {
  const { root, projectId, clients } = host;
  // Keyed by command ID. An entry lasts from relay until settle, and being in here is part of what
  // makes a command live.
  const pending = new Map<string, Pending>();
  const inspections: Inspection[] = [];
  const comparisons = createComparisons(host, relay);
  const { context, recovery, failure } = createAnswers(host, () => {
    // There is at most one export to find, because relay refuses a second one right before it adds
    // the command. Its bytes count as 0 until the output is open.
    const command = [...pending.values()].find(({ op }) => op === 'export');
    return command && { id: command.id, startedAt: command.startedAt, bytes: command.output?.bytes ?? 0 };
  });

  // The returned promise stays open until takeReply, end or endAll settles the command. Refusals
  // come before that: a missing editor is returned as a 503 answer, a second export is thrown.
  async function relay(op: AgentOp, args: CommandArgs = {}, client?: ServerResponse): Promise<AgentAnswer> {
    // What the editor holds is asked for when the disk has failed, and must not depend on it.
    const isOwn = args.revision || args.latest || args.wholeDocument;
    const revision = isOwn ? undefined : await host.revision();
    // Counted after the wait for the revision, because an editor may have come or gone meanwhile.
    // From here to the entry in `pending` nothing is awaited, so both checks still hold when the
    // command is added.
    if (clients.size !== 1) {
      const message = 'Connect exactly one editor for this project';
      return { status: 503, result: failure('EDITOR_DISCONNECTED', message) };
    }
    // Another one may have begun while this one was being checked.
    if (op === 'export') refuseSecondExport();
    return new Promise((resolve) => {
      const command: Pending = {
        id: randomHex(12),
        op,
        args: args.revision ? { ...args, exactRevision: true } : { ...args, ...(revision && { revision }) },
        client,
        startedAt: Date.now(),
        // May run as soon as the timer below exists. Taking the entry out makes checkLive fail for
        // operations that are still queued.
        settle(answer) {
          callOff();
          client?.off('close', hangUp);
          pending.delete(command.id);
          resolve(answer);
        },
        queue: createSerialQueue(),
        output: null,
        stream: null,
        replied: false,
        disposal: null,
      };
      const hangUp = () => void end(command, 499, 'CLIENT_DISCONNECTED', 'Command client disconnected');
      const giveUp = () =>
        void end(command, 504, 'COMMAND_TIMEOUT', 'The editor did not answer in time; reconnect and retry.');
      // Calling the returned function stops the timer, which settle does however the command ends.
      const callOff = afterAwakeTime(op === 'export' ? EXPORT_MS : COMMAND_MS, giveUp);
      pending.set(command.id, command);
      // A response that is already destroyed has had its `close` event, so a listener would wait
      // in vain. The command must be in `pending` by now, and it ends here without being
      // announced.
      if (client?.destroyed) return hangUp();
      client?.on('close', hangUp);
      // Announced after it was added, so that even an immediate reply finds its command.
      host.announce('command', { id: command.id, op, args: command.args });
      host.log(`agent: ${op}`);
    });
  }

  /** Gives up on a command, unless the editor's reply to it is just being taken in. */
  async function end(command: Pending, status: number, code: string, message: string): Promise<void> {
    // takeReply settles the command itself in that case; a timeout or a hang-up must not overtake
    // it.
    if (command.replied) return;
    // The client has its answer at once and does not wait for the clean-up, which may have to let
    // a running operation finish.
    command.settle({ status, result: failure(code, message) });
    await dispose(command);
  }

  /** Ends a command for good: nothing that belongs to it goes on or stays behind. */
  function dispose(command: Pending, { notify = true } = {}): Promise<void> {
    // The promise is kept, so that several callers share one clean-up. The first caller's `notify`
    // counts.
    command.disposal ??= (async () => {
      if (notify && (command.op === 'export' || command.op === 'compare')) {
        host.announce('command-cancel', { id: command.id });
      }
      // Breaks off the body that is being read. Otherwise the queue would stay busy until a slow
      // upload came to its end.
      command.stream?.destroy();
      // A `start` that is still running may yet set the output. Looking at it before the queue is
      // idle could leave that output behind.
      await command.queue.idle();
      await command.output?.drop();
    })();
    return command.disposal;
  }

  async function endAll(code: string, message: string): Promise<void> {
    const result = failure(code, message);
    await Promise.all(
      Array.from(pending.values(), async (command) => {
        // Unlike in end, the clean-up comes before the answer. The command is still in `pending`
        // during it, so checkLive has to look at `disposal` too.
        await dispose(command);
        if (!command.replied) command.settle({ status: 503, result });
        // The service closes its connections next: the answer must be on its way.
        if (command.client) await finished(command.client).catch(() => {});
      }),
    );
  }

  // Checks what needs no editor first, then the connection, then the media, and relays last. The
  // order decides which error a client sees: an export without a revision gets 428 even when no
  // editor is connected.
  async function takeCommand(request: IncomingMessage, response: ServerResponse): Promise<AgentAnswer> {
    const { op, args } = await metadata(request);
    const known = COMMANDS.find((name) => name === op);
    if (!known) throw new RequestError(400, `Unknown command: ${op}`, 'UNKNOWN_COMMAND');
    const sent: CommandArgs = isRecord(args) ? args : {};
    // A missing project ID passes here. An export and a comparison insist on one in their own
    // checks.
    if (sent.projectId !== undefined && sent.projectId !== projectId) {
      const message = 'Project ID does not match this project. Read state in the intended work folder.';
      throw new RequestError(409, message, 'PROJECT_MISMATCH');
    }
    if (known === 'wait' && sent.latest && sent.revision) {
      throw new RequestError(400, 'Use either --latest or --revision', 'INVALID_ARGUMENT');
    }
    // Comes before the look at the editors, so that an export can be cancelled whatever is
    // connected.
    if (known === 'cancel-export') return cancelExports();
    if (known === 'export') checkExport(sent);
    const state = await withoutEditor(known);
    if (state) return state;
    // The files are taken in before the editor hears of the command, and one unreadable file keeps
    // the command from it altogether. The answer then still lists everything that was renewed.
    const renewed = known === 'refresh-media' ? await host.renewMedia() : [];
    const refused = renewed.find(({ error }) => error !== undefined);
    if (refused) {
      // The editor would lose what it still shows of the file, and could not save what the person does.
      const { path, error } = refused;
      return { status: 422, result: { ...failure('MEDIA_UNREADABLE', `${path}: ${error}`), renewed } };
    }
    if (known === 'refresh-media') await checkFiles(sent.names, renewed);
    // The response goes along as the client, so that a closed connection ends the command.
    const answer = await relay(known, await completeArguments(known, sent), response);
    return renewed.length ? { ...answer, result: { ...answer.result, renewed } } : answer;
  }

  /** The editor can't tell a file that it hasn't loaded yet from none at all. */
  async function checkFiles(names: unknown, renewed: readonly RenewedMedium[]): Promise<void> {
    // Anything but a list of names counts as no names, and then nothing is checked. A name passes
    // if it was just renewed or if its file exists.
    for (const name of Array.isArray(names) ? names : []) {
      const isThere = async () => existsSync(await resolveProjectPath(host.root, name));
      if (renewed.some(({ path }) => path === name) || (await isThere())) continue;
      throw new RequestError(404, `The project has no file ${name}`, 'NO_MEDIUM');
    }
  }

  async function cancelExports(): Promise<AgentAnswer> {
    const running = [...pending.values()].filter(({ op }) => op === 'export');
    // Each client that waits for an export gets 409, while this request gets 200, also when
    // nothing was running. An export whose reply has already come is left to finish.
    await Promise.all(running.map((command) => end(command, 409, 'CANCELLED', 'Export cancelled')));
    return { status: 200, result: { cancelled: true, ...context() } };
  }

  function checkExport({ projectId: project, revision, format = 'mp4' }: CommandArgs): void {
    if (!project || !revision) {
      const message = 'export requires --project-id and --revision from state';
      throw new RequestError(428, message, 'TARGET_REQUIRED');
    }
    if (!isExportFormat(format)) {
      throw new RequestError(400, 'Use mp4, prores-mov, png-zip, wav or mp3', 'BAD_FORMAT');
    }
    // An early answer before anything is awaited. relay asks again, because another export may
    // begin in between.
    refuseSecondExport();
  }

  function refuseSecondExport(): void {
    if (!context().activeExport) return;
    throw new RequestError(409, 'An export is already running. Wait or use cancel-export.', 'EXPORT_BUSY');
  }

  /** Without exactly one editor only the state has an answer: how the project stands, and what to do. */
  async function withoutEditor(op: AgentOp): Promise<AgentAnswer | null> {
    // Null means that the command may go on to the editor. With no editor the code is
    // EDITOR_DISCONNECTED, with two or more it is MULTIPLE_EDITORS.
    if (clients.size === 1) return null;
    const code = clients.size ? 'MULTIPLE_EDITORS' : 'EDITOR_DISCONNECTED';
    if (op !== 'state') {
      throw clients.size
        ? new RequestError(
            409,
            'Several editor tabs are connected. Close extra tabs before agent inspection.',
            code,
          )
        : new RequestError(503, 'The project is not open in VIMBREL. Run editor.open, then retry.', code);
    }
    // Built from the service's own knowledge. No single editor can confirm that everything is
    // saved, so the project counts as not ready and with changes pending.
    const state = {
      ...context(),
      diskRevision: await host.revision(),
      editorRevision: null,
      pendingChanges: true,
      ready: false,
      timeline: null,
      recovery: recovery(code),
    };
    return { status: 200, result: state };
  }

  async function completeArguments(op: AgentOp, sent: CommandArgs): Promise<CommandArgs> {
    const args = { ...sent };
    // Taken off a copy of what the client sent. A `wholeDocument` from outside, for example, would
    // skip the context in the answer and raise the size limit of the reply.
    for (const own of OWN_ARGUMENTS) delete args[own];
    // Has to come before the next line, since a comparison is the one command whose proposal text
    // comes from the client.
    if (op === 'compare') return { ...args, comparison: await comparisons.prepare(args) };
    delete args.proposalText;
    if (op === 'export') return { ...args, format: args.format ?? 'mp4' };
    const { revision, ...rest } = args;
    // Goes on only for a frame of a revision other than the saved one. With the saved revision the
    // arguments stay as they are, and relay marks it as exact.
    if (op !== 'frame' || revision === undefined || revision === (await host.revision())) return args;
    const proposalText = host.revisionText(`${revision}`);
    if (proposalText === null) {
      const hint = 'Use baseRevision from a patch result (earlier revisions are kept while the app runs).';
      throw new RequestError(
        404,
        `No saved revision ${revision} in this app session. ${hint}`,
        'REVISION_UNKNOWN',
      );
    }
    // Leaves out `revision`, so that relay fills in the saved one and does not ask for an exact
    // match. For a frame of A while B is saved, the editor gets B as `revision`, A as
    // `earlierRevision` and the text of A.
    return { ...rest, proposalText, earlierRevision: `${revision}` };
  }

  // Serves two parties: settle answers the client that waits, and the returned value answers the
  // editor that replied.
  async function takeReply(id: string, request: IncomingMessage): Promise<AgentAnswer> {
    // Turns away an unknown ID before its body is read, and tells how large that body may be.
    const { args } = findWaiting(id);
    const reply: AgentReply = await metadata(request, args.wholeDocument && PROJECT_BODY_LIMIT);
    // Looked up again, because the command may have ended or been answered while the body came in.
    // Nothing is awaited between this and setting `replied`, so one of two simultaneous replies
    // gets through.
    const command = findWaiting(id);
    command.replied = true;
    let isRefused = false;
    const answer = await completed(command, reply).catch((error): AgentAnswer => {
      isRefused = true;
      const usual = command.op === 'compare' ? 'COMPARISON_FAILED' : 'EXPORT_FAILED';
      return { status: 422, result: failure(errorCode(error) ?? usual, errorMessage(error)) };
    });
    command.settle(answer);
    // The editor hears of a cancellation if its reply was refused or reported an error, not after
    // a success.
    await dispose(command, { notify: isRefused || Boolean(reply.error) });
    if (isRefused) return answer;
    // An error that the editor reported itself is a reply well received: the client gets 422, the
    // editor 200. After an export the editor also learns what was published.
    return { status: 200, result: { ok: true, ...(command.op === 'export' && { result: answer.result }) } };
  }

  function findWaiting(id: string): Pending {
    const command = pending.get(id);
    if (!command || command.replied) throw new RequestError(404, 'No such command', 'NO_COMMAND');
    return command;
  }

  /** What the tool gets for an editor's reply. */
  async function completed(command: Pending, reply: AgentReply): Promise<AgentAnswer> {
    const { op, args } = command;
    // Returned before the saved revision is read, so that this works even if the disk has failed.
    if (args.wholeDocument) return { status: reply.error ? 422 : 200, result: reply };
    let result = reply;
    if (!reply.error && op === 'export') result = await publish(command, reply);
    if (!reply.error && op === 'compare') {
      result = await comparisons.complete(command, reply as ComparisonReply);
    }
    const diskRevision = await host.revision();
    // Read after publishing or comparing, so it describes the project as the client will find it.
    // Saved work on another revision does not count as current.
    const isCurrent = !reply.pendingChanges && !reply.unsaved && reply.editorRevision === diskRevision;
    // The picture of an earlier revision shows nothing of the current one.
    if (!reply.error && isCurrent && INSPECTIONS.includes(op) && !args.earlierRevision) {
      const { path } = reply;
      inspections.push({ op, editorRevision: diskRevision, path, at: new Date().toISOString() });
      if (inspections.length > MAX_INSPECTIONS) inspections.shift();
    }
    // An export is still pending while its own answer is put together, so it would name itself as
    // the running one. Other commands do report it.
    const { activeExport, ...around } = context();
    return {
      status: reply.error ? 422 : 200,
      result: {
        ...result,
        ...around,
        ...(activeExport && op !== 'export' && { activeExport }),
        ...(op === 'state' && readiness(reply, isCurrent)),
      },
    };
  }

  function readiness(reply: AgentReply, isCurrent: boolean) {
    const { mediaReady, pendingChanges, conflictPending, syncError } = reply;
    // A conflict outranks a failed sync, and that outranks changes that are merely pending.
    const code = conflictPending ? 'CONFLICT_PENDING' : syncError ? 'SYNC_FAILED' : 'SYNC_PENDING';
    // Media count as ready unless the editor says `false`. If they alone are missing, `ready` is
    // false and no recovery is given.
    return {
      ready: isCurrent && mediaReady !== false && !conflictPending && !syncError,
      ...((conflictPending || pendingChanges || syncError) && { recovery: recovery(code) }),
    };
  }

  function publish(command: Pending, reply: AgentReply): Promise<AgentReply> {
    // Waits its turn in the queue, so that output operations queued before the reply are done
    // first.
    return enqueue(command, async () => {
      const { output, args } = command;
      if (!output) throw new Error(UNFINISHED);
      const published = await output.publish({
        projectId,
        editorRevision: reply.editorRevision,
        requestedRevision: args.revision,
        inspectionRequests: inspections.filter((seen) => seen.editorRevision === output.editorRevision),
      });
      return { ...reply, ...published };
    });
  }

  async function takeOutput(id: string, operation: string, request: IncomingMessage): Promise<AgentAnswer> {
    const command = pending.get(id);
    // Other commands have no output, so their IDs are answered like unknown ones.
    if (command?.op !== 'export') throw new RequestError(404, 'No active export command', 'NO_COMMAND');
    await enqueue(command, async () => {
      // Set when the operation's turn comes, not when the request arrives, so that dispose breaks
      // off the body in use. It is cleared afterwards even on failure.
      command.stream = request;
      try {
        await changeOutput(command, operation, request);
      } finally {
        command.stream = null;
      }
    });
    return { status: 200, result: { ok: true } };
  }

  async function changeOutput(command: Pending, operation: string, request: IncomingMessage): Promise<void> {
    const { output, args } = command;
    switch (operation) {
      case 'start': {
        if (output) throw new Error('Output already started');
        const start = await metadata(request);
        const facts = checkOutputStart(start, args, {
          projectId,
          revision: await host.revision(),
          inspections,
        });
        // Assigned once it is open. If opening fails, the output stays null and `start` may be
        // tried again.
        command.output = await openOutput(root, command.id, facts);
        return;
      }
      case 'chunk':
        if (!output) break;
        // The check goes along, so that append can ask during a long body whether the command
        // still lives.
        return output.append(request, () => checkLive(command));
      case 'finish':
        if (!output) break;
        return output.finish();
      case 'abort':
        // Harmless without an output. Setting it to null afterwards allows another `start`.
        await output?.drop();
        command.output = null;
        return;
      default:
        throw new Error('Unknown output operation');
    }
    // Reached by `chunk` and `finish` when nothing has been started or the output was aborted.
    throw new Error('Output is not writable');
  }

  /** Runs an operation on a command's output after those before it, unless the command has ended. */
  function enqueue<Result>(command: Pending, run: () => Promise<Result>): Promise<Result> {
    return command.queue.run(() => {
      // Checked when the turn comes, since the command may have ended while the operation was
      // waiting.
      checkLive(command);
      return run();
    });
  }

  function checkLive(command: Pending): void {
    if (command.disposal || !pending.has(command.id)) throw new Error('Command cancelled or expired');
  }

  async function route(
    request: IncomingMessage,
    response: ServerResponse,
    [area, id, operation = '']: string[],
  ): Promise<AgentAnswer> {
    if (request.method !== 'POST') throw new RequestError(405, 'Use POST', 'METHOD_NOT_ALLOWED');
    // Without an ID the request brings a new command. With one, it is the editor's reply, or an
    // output operation such as `chunk` on that export.
    if (id === undefined) return takeCommand(request, response);
    return area === 'agent' ? takeReply(id, request) : takeOutput(id, operation, request);
  }

  return {
    context,
    request: relay,
    verify: comparisons.verify,

    async handle(request, response, segments) {
      // False tells the caller that the request is still unanswered.
      if (segments[0] !== 'agent' && segments[0] !== 'agent-output') return false;
      const { status, result } = await route(request, response, segments).catch((error): AgentAnswer => {
        // A comparison attaches this to its refusal when the proposal fails validation.
        const { diagnostic } = error as { diagnostic?: object };
        const found = failure(errorCode(error) ?? 'COMMAND_FAILED', errorMessage(error));
        return {
          status: error instanceof RequestError ? error.status : 422,
          result: { ...found, ...(diagnostic && { diagnostic }) },
        };
      });
      sendJson(response, status, result, JSON_TEXT_TYPE);
      return true;
    },

    disconnected() {
      // Pending commands go on waiting while any editor is left.
      if (clients.size) return;
      void endAll('EDITOR_DISCONNECTED', 'The editor disconnected; reconnect and retry.');
    },
    close: () => endAll('PROJECT_CLOSED', 'The project was closed in VIMBREL.'),
  };
}

/** The JSON record in a request's body. */
async function metadata(request: IncomingMessage, limit?: number): Promise<Record<string, unknown>> {
  try {
    const value = await jsonValue(request, limit);
    return isRecord(value) ? value : {};
  } catch (error) {
    // Becomes a plain error, which handle answers with 422 instead of 413.
    if ((error as RequestError).status === 413) throw new Error('Command metadata too large');
    throw error;
  }
}
