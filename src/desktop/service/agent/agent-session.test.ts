/*
 * Runs the service on real project folders and plays the editor with a fake one, to check how
 * agents' commands are relayed. A command is posted to `agent`, reaches the connected editor and
 * comes back as a reply; exports also upload their bytes through `agent-output`, and comparisons
 * are checked again when a document is applied. Every test starts from a freshly served project
 * and its saved revision, which the shared helpers read when they are called. Where an answer has
 * to stay open, the fake editor returns undefined, and the test waits for the command to arrive
 * before it goes on.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { connectEditor } from '../testing/fake-editor.ts';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * The layer names the picture that `beforeEach` writes, so the project validates and has one
 * medium.
 */
const clip = { id: 'a', src: 'media/a.png', placement: { x: 0, y: 0, scale: 1 } };
const sha = (data: string | Uint8Array) => createHash('sha256').update(data).digest('hex');

let service: Served;
let revision: string;
let count = 0;
beforeEach(async () => {
  const files = { 'project.vimbrel': { layers: [clip] }, 'media/a.png': picture('a') };
  // The counter gives each test a folder of its own, so files in `renders` can't leak from one
  // test into the next.
  service = await workshop.serve(workshop.write(files, `project-${++count}`));
  revision = (await service.read()).revision;
});

/**
 * Goes over HTTP as an agent's tool does, in contrast to `service.request`, which a test below
 * calls directly.
 */
const run = (op: string, args: object = {}) => service.call('POST', 'agent', { body: { op, args } });
/**
 * What an export must name. It is a function because `service` and `revision` change before each
 * test.
 */
const target = () => ({ projectId: service.projectId, revision });
/**
 * Hidden files are listed too, so a forgotten temporary export would show up. The folder must
 * exist, or the read throws.
 */
const renders = () => readdirSync(join(service.root, 'renders')).sort();

test('a command travels to the editor and its answer back, with what an agent must know', async () => {
  // The reply claims another projectId on purpose: the service's own context has to win over what
  // the editor says.
  const editor = await connectEditor(service, () => ({ path: 'renders/frame.png', projectId: 'replaced' }));
  const { status, json } = await run('frame', { time: 2, comparison: 'never from outside' });
  expect(status).toBe(200);
  // The exact match shows two changes on the way: `comparison`, which an agent may not set, is
  // gone, and the saved revision is filled in.
  expect(editor.commands).toEqual([
    { id: expect.stringMatching(/^[0-9a-f]{24}$/), op: 'frame', args: { time: 2, revision } },
  ]);
  expect(json).toMatchObject({
    path: 'renders/frame.png',
    projectId: service.projectId,
    workdir: service.root,
    projectFile: 'project.vimbrel',
    editor: { connected: true, connections: 1, open: `vimbrel open ${JSON.stringify(service.root)}` },
  });
  // The command ended with its first reply, so a second one finds nothing to answer.
  const late = await editor.reply(editor.commands[0]!, {});
  expect([late.status, late.json.code]).toEqual([404, 'NO_COMMAND']);
});

describe('without an editor', () => {
  // The first four rows are refused for what they ask, although no editor is there either. The
  // last is a valid command, and it alone fails for want of an editor.
  test.each([
    ['sing', {}, 400, 'UNKNOWN_COMMAND'],
    ['state', { projectId: 'x' }, 409, 'PROJECT_MISMATCH'],
    ['wait', { latest: true, revision: 'x' }, 400, 'INVALID_ARGUMENT'],
    ['export', { format: 'webm' }, 428, 'TARGET_REQUIRED'],
    ['frame', {}, 503, 'EDITOR_DISCONNECTED'],
  ])('%s %j', async (op, args, status, code) => {
    const answer = await run(op, args);
    expect([answer.status, answer.json.code, answer.json.recovery.code]).toEqual([status, code, code]);
  });

  test('the state still tells where the project stands', async () => {
    // State succeeds without an editor, where other commands get a 503. The keys are compared in
    // order, so moving a field in the answer breaks this test.
    const { status, json } = await run('state');
    expect([status, Object.keys(json)]).toEqual([
      200,
      [
        ...['projectId', 'workdir', 'projectFile', 'app', 'editor', 'diskRevision', 'editorRevision'],
        ...['pendingChanges', 'ready', 'timeline', 'recovery'],
      ],
    ]);
    expect(json).toMatchObject({
      diskRevision: revision,
      ready: false,
      recovery: { code: 'EDITOR_DISCONNECTED' },
    });
  });

  // With two editors, a command fails while state answers and names the same code as its recovery.
  test('of two nobody knows whom to ask', async () => {
    const editors = [await connectEditor(service), await connectEditor(service)];
    expect((await run('frame')).json.code).toBe('MULTIPLE_EDITORS');
    expect((await run('state')).json).toMatchObject({ ready: false, recovery: { code: 'MULTIPLE_EDITORS' } });
    for (const editor of editors) editor.close();
  });
});

// The first row is ready, and the later ones each spoil that. Media that isn't ready or an older
// revision gives no recovery code. In the fifth row the sync error outranks the pending changes:
// SYNC_FAILED, not SYNC_PENDING.
test.each([
  [{}, true, undefined],
  [{ mediaReady: false }, false, undefined],
  [{ editorRevision: 'older' }, false, undefined],
  [{ pendingChanges: true }, false, 'SYNC_PENDING'],
  [{ pendingChanges: true, syncError: 'disk full' }, false, 'SYNC_FAILED'],
  [{ conflictPending: true }, false, 'CONFLICT_PENDING'],
])('an editor that says %j is ready: %s', async (reply, ready, code) => {
  await connectEditor(service, () => reply);
  const { json } = await run('state');
  expect([json.ready, json.recovery?.code]).toEqual([ready, code]);
});

test('only files that are there are loaded anew', async () => {
  const editor = await connectEditor(service, () => ({ refreshed: true }));
  // One name exists and one doesn't. The whole request is refused, and the empty list of commands
  // proves that the editor wasn't asked for the good half.
  const { status, json } = await run('refresh-media', { names: ['media/a.png', 'a.png'] });
  expect([status, json.code, json.error]).toEqual([404, 'NO_MEDIUM', 'The project has no file a.png']);
  expect(editor.commands).toEqual([]);
  expect((await run('refresh-media', { names: ['media/a.png'] })).json.refreshed).toBe(true);
});

test.each([
  ['state', { projectId: 'x' }, 'PROJECT_MISMATCH'],
  ['frame', { revision: 'x' }, 'REVISION_UNKNOWN'],
  ['export', { format: 'gif' }, 'BAD_FORMAT'],
])('nobody is told to open the project that is open: %s %j', async (op, args, code) => {
  await connectEditor(service);
  // The row's arguments come last and override the valid target, so each row has just one thing
  // wrong.
  const { recovery } = (await run(op, { ...target(), ...args })).json;
  // Matching an array of one element also proves that the usual steps, of which there are two,
  // were not given.
  expect(recovery).toMatchObject({ code, steps: [expect.not.stringContaining('Open the project')] });
});

test('a failed reply keeps its code, with the status of a failure', async () => {
  await connectEditor(service, () => ({
    error: 'Not loaded',
    code: 'REVISION_NOT_LOADED',
    diagnostic: { a: 1 },
  }));
  // The editor's own code and diagnostic pass through unchanged; the service adds the 422.
  const { status, json } = await run('wait', { revision });
  expect([status, json]).toMatchObject([
    422,
    { error: 'Not loaded', code: 'REVISION_NOT_LOADED', diagnostic: { a: 1 } },
  ]);
});

test('commands end with their editor, and with the project', async () => {
  const editor = await connectEditor(service, () => undefined);
  const left = run('sheet');
  // The editor may close only once it holds the command. Closing sooner would test a command that
  // was never delivered.
  await vi.waitFor(() => expect(editor.commands).toHaveLength(1), 20_000);
  editor.close();
  expect([(await left).status, (await left).json.code]).toEqual([503, 'EDITOR_DISCONNECTED']);
  const second = await connectEditor(service, () => undefined);
  // Called without HTTP, so that the answer can still be read after the service has closed.
  const open = service.request('save', { latest: true });
  await vi.waitFor(() => expect(second.commands).toHaveLength(1), 20_000);
  // `latest` stands in place of a revision, so none is filled in here.
  expect(second.commands[0]!.args).toEqual({ latest: true });
  await service.close();
  expect(await open).toMatchObject({ status: 503, result: { code: 'PROJECT_CLOSED' } });
});

test('an earlier revision is shown as it was, and counts as no look at the present one', async () => {
  // Undefined leaves the export open, so that the test itself can upload the film further down.
  const editor = await connectEditor(service, (command) =>
    command.op === 'export' ? undefined : { path: 'renders/frame.png' },
  );
  const old = (await service.read()).project;
  // Saving a renamed layer makes the first revision an earlier one, which the service must still
  // remember.
  await service.apply({ layers: [{ ...clip, name: 'New' }] }, revision);
  const now = (await service.read()).revision;
  await run('frame', { revision });
  const { args } = editor.commands[0]!;
  // The editor keeps the present revision loaded and gets the old document as text to draw.
  expect(args).toMatchObject({ earlierRevision: revision, revision: now });
  expect(JSON.parse(args.proposalText!)).toEqual(old);
  expect((await run('frame', { revision: 'unknown' })).json.code).toBe('REVISION_UNKNOWN');

  const exported = run('export', { projectId: service.projectId, revision: now });
  await vi.waitFor(() => expect(editor.commands).toHaveLength(2), 20_000);
  await editor.export(editor.commands[1]!, Buffer.from('film'));
  // The one frame taken showed the old revision, so the present one counts as unseen and the
  // finished film is refused.
  expect((await exported).json.error).toBe('Inspect this revision with sheet or frame before export');
});

describe('an export', () => {
  const film = Buffer.from('a film');

  test('is published with its receipt, once it has been looked at', async () => {
    const editor = await connectEditor(service, (command, self) => {
      if (command.op !== 'export') return { path: `renders/${command.op}.png` };
      // The upload runs on its own while the callback returns undefined; the command is answered
      // at the end of that upload, not by this return.
      void self.export(command, film, { hasAudio: true });
      return undefined;
    });
    await run('sheet');
    // The sheet satisfies the look at the picture, but settings with audio also demand that the
    // agent has listened. After `audio` the same export passes.
    expect((await run('export', target())).json.error).toBe('Inspect this revision with audio before export');
    await run('audio');
    const { status, json } = await run('export', target());
    // The refused export had an id too, so the published file is named after the last command.
    const { id } = editor.commands.at(-1)!;
    const path = `renders/export-${id}.mp4`;
    const output = { path, bytes: film.length, sha256: sha(film) };
    expect([status, json]).toMatchObject([200, { exported: true, path, receipt: `${path}.json`, output }]);
    expect(json.activeExport).toBeUndefined();
    // Exactly the film and its receipt: nothing remains of the refused attempt or of the temporary
    // files.
    expect(renders()).toEqual([`export-${id}.mp4`, `export-${id}.mp4.json`]);
    expect(readFileSync(join(service.root, path))).toEqual(film);

    const text = readFileSync(join(service.root, json.receipt), 'utf8');
    const receipt = JSON.parse(text);
    // Pins the layout of the receipt, with an indent of two and a final line break, as well as its
    // content.
    expect(text).toBe(`${JSON.stringify(receipt, null, 2)}\n`);
    expect(Object.keys(receipt)).toEqual([
      ...[
        'format',
        'version',
        'renderer',
        'rendererBuild',
        'projectId',
        'requestedRevision',
        'editorRevision',
      ],
      ...['diskRevision', 'createdAt', 'settings', 'output', 'inspectionRequests', 'review'],
    ]);
    // Both looks are recorded in the order in which they happened.
    expect(receipt.inspectionRequests).toMatchObject([{ op: 'sheet' }, { op: 'audio' }]);
  });

  /** An editor that has begun an export, and the answer that its tool waits for. */
  async function begun() {
    // Anything but an export is answered at once, so the frame below counts as seen while the
    // export stays open.
    const editor = await connectEditor(service, ({ op }) => (op === 'export' ? undefined : {}));
    await run('frame');
    const answer = run('export', target());
    // Two commands, the frame and the export; the second one's id is part of the upload's path.
    await vi.waitFor(() => expect(editor.commands).toHaveLength(2), 20_000);
    const command = editor.commands[1]!;
    const output = (operation: string, body: unknown = {}) =>
      service.call('POST', `agent-output/${command.id}/${operation}`, { body });
    // A start that the service accepts. The tests spoil single fields of it to get their refusals.
    const start = {
      ...(await editor.current()),
      projectId: service.projectId,
      settings: { format: 'mp4' },
      rendererBuild: '/image-effects/exporter.js',
    };
    return { editor, answer, command, output, start };
  }

  test('is refused to the second of two that ask at once', async () => {
    await connectEditor(service, () => undefined);
    const answers = [run('export', target()), run('export', target())];
    // The accepted export can't settle, since the editor never answers, so the first answer to
    // arrive must be the refusal. Which of the two requests wins doesn't matter.
    expect((await Promise.race(answers)).json.code).toBe('EXPORT_BUSY');
    // Ends the accepted export; otherwise waiting for both answers would hang.
    await run('cancel-export');
    const codes = (await Promise.all(answers)).map(({ json }) => json.code);
    expect(codes.sort()).toEqual(['CANCELLED', 'EXPORT_BUSY']);
  });

  test('is one at a time, and leaves nothing behind when it is cancelled', async () => {
    const { editor, answer, command, output, start } = await begun();
    expect((await output('start', start)).json).toEqual({ ok: true });
    await output('chunk', film);
    // The running export tells how far it is: 6 bytes after the one chunk.
    expect((await run('export', target())).json).toMatchObject({
      code: 'EXPORT_BUSY',
      activeExport: { id: command.id, bytes: film.length },
    });
    expect((await run('cancel-export')).json).toMatchObject({
      cancelled: true,
      projectId: service.projectId,
    });
    // The tool that was waiting gets its own answer, apart from the one to whoever cancelled.
    expect([(await answer).status, (await answer).json.code]).toEqual([409, 'CANCELLED']);
    expect(renders()).toEqual([]);
    await vi.waitFor(() => expect(editor.cancelled).toEqual([command.id]), 20_000);
    // A chunk that arrives late finds no command and can't bring the file back.
    expect((await output('chunk', film)).json.code).toBe('NO_COMMAND');
  });

  test('ends with the tool that asked for it', async () => {
    const editor = await connectEditor(service, ({ op }) => (op === 'export' ? undefined : {}));
    // Destroying the request raises an error on it, which would end the test run without this
    // handler.
    const tool = request(`${service.base}agent`, { method: 'POST' }).on('error', () => {});
    tool.end(JSON.stringify({ op: 'export', args: target() }));
    await vi.waitFor(() => expect(editor.commands).toHaveLength(1), 20_000);
    tool.destroy();
    await vi.waitFor(() => expect(editor.cancelled).toEqual([editor.commands[0]!.id]), 20_000);
  });

  test('is refused with what is wrong with it', async () => {
    const { output, start, command } = await begun();
    // Every refusal leaves the command open, as the valid start after the loop shows. The chunk
    // comes first because no file is open before a start.
    const refusals: [operation: string, body: unknown, error: string][] = [
      ['chunk', film, 'Output is not writable'],
      ['sing', {}, 'Unknown output operation'],
      ['start', { ...start, unsaved: true }, 'The requested project must be saved and loaded before export'],
      ['start', { ...start, rendererBuild: '/other.js' }, 'Invalid editor output settings'],
      ['start', { ...start, settings: { format: 'mp3' } }, 'Invalid editor output settings'],
    ];
    for (const [operation, body, error] of refusals) {
      expect((await output(operation, body)).json).toMatchObject({ error, code: 'COMMAND_FAILED' });
    }
    await output('start', start);
    expect((await output('start', start)).json.error).toBe('Output already started');
    // 8 × 2^20 = 8,388,608 bytes are just accepted, and one more is refused. The limit holds for
    // each request, not for the file, so the first chunk doesn't count towards the second.
    const most = Buffer.alloc(8 * 2 ** 20);
    expect((await output('chunk', most)).status).toBe(200);
    const more = await output('chunk', Buffer.alloc(most.length + 1));
    expect(more.json.error).toBe('Output chunk too large');
    expect((await output('abort')).json).toEqual({ ok: true });
    expect(existsSync(join(service.root, `renders/.export-${command.id}.tmp`))).toBe(false);
  });

  test('that the editor did not finish, or of another revision, is not published', async () => {
    const { editor, answer, command, output, start } = await begun();
    await output('start', start);
    await output('chunk', film);
    // Replies without the finishing step. The temporary file is still open at that moment, so
    // publishing refuses and the file is dropped.
    const refused = await editor.reply(command, { exported: true });
    expect([refused.status, (await answer).json]).toMatchObject([
      422,
      { error: 'The editor did not finish its official output', code: 'EXPORT_FAILED' },
    ]);
    expect(renders()).toEqual([]);
  });

  test('that a crash cut off is gone with the next opening', async () => {
    // Twelve times "0a" makes 24 hex digits, the shape of a command's id. The picture beside it
    // must survive the tidying.
    const output = `.export-${'0a'.repeat(12)}.tmp`;
    const files = { 'project.vimbrel': { layers: [] }, [`renders/${output}`]: film, 'renders/a.png': film };
    await workshop.serve(workshop.write(files, `crashed-${count}`));
    expect(readdirSync(join(workshop.folder, `crashed-${count}`, 'renders'))).toEqual(['a.png']);
  });

  test('never leaves the project', async () => {
    const outside = join(workshop.folder, `outside-${count}`);
    mkdirSync(outside);
    // Puts a link where the service expects its folder. The resolved path then differs from the
    // expected one, and the start fails before a byte is written outside.
    symlinkSync(outside, join(service.root, 'renders'));
    const { output, start } = await begun();
    expect((await output('start', start)).json.error).toBe('Output folder must be inside this project');
    expect(readdirSync(outside)).toEqual([]);
  });
});

describe('a comparison', () => {
  // The line break at the end belongs to the text, and the hash covers the text exactly.
  const proposal = (fields = {}) => `${JSON.stringify({ layers: [{ ...clip, ...fields }] }, null, 1)}\n`;
  const stateHash = sha('the editor');
  // Shared with the fake editor, which reads it at each reply; a test can so change the editor's
  // state between two applies.
  let editorState: object;

  /** An editor that draws comparisons, and answers whether it is still the same. */
  const connect = (changes: object = {}) => {
    editorState = { editorStateHash: stateHash };
    return connectEditor(service, ({ op, id }) => {
      if (op !== 'compare') return { ...editorState };
      const path = `renders/compare-${id}.png`;
      mkdirSync(join(service.root, 'renders'), { recursive: true });
      // The picture must really be on the disk, because the receipt carries the hash of its bytes.
      writeFileSync(join(service.root, path), 'picture');
      return { compared: true, path, frames: [], settings: {}, editorStateHash: stateHash, ...changes };
    });
  };
  const compare = (proposalText: string) => run('compare', { ...target(), proposalText });
  // The header ties the apply to a comparison.
  const apply = (text: string, comparison: string) =>
    service.apply(text, revision, { headers: { 'X-Vimbrel-Comparison': comparison } });

  test('binds the apply that follows to what was shown', async () => {
    const editor = await connect();
    const text = proposal({ name: 'New' });
    const { status, json } = await compare(text);
    const { comparisonId } = json;
    expect([status, json]).toMatchObject([
      200,
      { baseRevision: revision, proposalHash: sha(text), review: 'not-attested' },
    ]);
    // The media revision is the hash of this list as JSON, so the order of the keys counts: path,
    // id, size.
    const media = [{ path: 'media/a.png', id: sha(picture('a')), size: picture('a').length }];
    expect(editor.commands[0]!.args.comparison).toEqual({
      proposalHash: sha(text),
      mediaRevision: sha(JSON.stringify(media)),
      beforeSources: media,
      media,
    });
    const receipt = JSON.parse(readFileSync(join(service.root, json.receipt), 'utf8'));
    expect(receipt).toMatchObject({
      comparisonId,
      image: { sha256: sha('picture') },
      editorStateHash: stateHash,
    });

    // Applies and returns status, code and message, because the refusals share a code and differ
    // in their message.
    const stale = async (body: string, id = comparisonId) => {
      const answer = await apply(body, id);
      return [answer.status, answer.json.code, answer.json.error];
    };
    const differs = 'Baseline or proposal differs from the comparison; compare again';
    // A single extra line break changes the hash of the proposal, and that is enough to refuse it.
    expect(await stale(`${text}\n`)).toEqual([412, 'COMPARISON_STALE', differs]);
    expect((await stale(text, 'f'.repeat(24)))[2]).toContain('Comparison expired');
    // The hash of the state still matches here; the unsaved work alone makes the comparison stale.
    editorState = { editorStateHash: stateHash, unsaved: true };
    expect((await stale(text))[2]).toContain('The editor changed or disconnected');
    editorState = { editorStateHash: stateHash };
    writeFileSync(join(service.root, 'media/a.png'), picture('other'));
    expect((await stale(text))[2]).toBe('Media differs from the comparison; compare again');
    // With the old bytes back the media match again, by content and not by time of writing. The
    // refusals before have not used up the comparison, so it can still be applied.
    writeFileSync(join(service.root, 'media/a.png'), picture('a'));
    expect((await apply(text, comparisonId)).status).toBe(204);
    expect((await service.read()).project.layers[0].name).toBe('New');
  });

  // Text that isn't JSON, a medium that doesn't exist, and one byte more than 8 MiB.
  test.each([
    ['{', 'COMMAND_FAILED'],
    ['{"layers":[{"id":"a","src":"media/none.png"}]}', 'VALIDATION_FAILED'],
    [' '.repeat(8 * 2 ** 20 + 1), 'COMMAND_FAILED'],
  ])('of a proposal that can’t be opened never reaches the editor', async (text, code) => {
    const editor = await connect();
    expect([(await compare(text)).status, (await compare(text)).json.code]).toEqual([422, code]);
    expect(editor.commands).toEqual([]);
  });

  test('with a revision that is no longer the saved one fails as commands do', async () => {
    await connect();
    // The later key overrides the revision of the target, so only that is out of date.
    const { status, json } = await run('compare', { ...target(), revision: 'old', proposalText: proposal() });
    expect([status, json.code]).toEqual([422, 'COMPARISON_STALE']);
  });

  test.each([
    [{ path: 'renders/other.png' }, 'COMPARISON_FAILED'],
    [{ editorStateHash: 'x' }, 'COMPARISON_STALE'],
    [{ unsaved: true }, 'COMPARISON_STALE'],
  ])('that the editor answers with %j does not count', async (changes, code) => {
    const editor = await connect(changes);
    expect((await compare(proposal())).json.code).toBe(code);
    // The editor is told to drop a comparison that doesn't count. The message travels separately
    // from the answer, hence the wait.
    await vi.waitFor(() => expect(editor.cancelled).toHaveLength(1), 20_000);
  });
});
