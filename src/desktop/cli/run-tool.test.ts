/*
 * Runs whole commands of the tool through a shared bench and checks how each run ends: the printed
 * text, the parsed result, the notes and the exit code. Before each test a fresh project is opened
 * on a real service, whose `read`, `save` and `apply` let a test see or change the stored document
 * without going through the tool. Where a command needs an editor, a fake one is connected first
 * and answers from a callback; its recorded commands show what the tool has asked for. The bench
 * itself starts once for all tests, so projects and output files need names that differ from test
 * to test.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { openedDocument } from '#core/agent/stored-documents.ts';
import { COMMANDS } from '#core/agent/types.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import { packFolder } from '../service/packages/packing.ts';
import { connectEditor, type FakeEditor } from '../service/testing/fake-editor.ts';
import { picture, type Served } from '../service/testing/served-project.ts';
import { HELP_TOPICS } from './help-topics.ts';
import { createToolbench } from './testing/tool.ts';

/**
 * One bench serves all tests. `run`, `listen` and `close` are handed on as bare functions, so they
 * have to work without a `this`.
 */
const bench = createToolbench();
const { run } = bench;
beforeAll(bench.listen);
afterAll(bench.close);

/**
 * A picture clip of two seconds. `more` is spread last and not merged deeply: a test that passes
 * `timing` or `effects` replaces the whole value.
 */
const clip = (id: string, more = {}) => ({
  ...{ id, src: 'media/a.png', dimensions: { width: 100, height: 100 }, timing: { start: 0, end: 2 } },
  ...more,
});

let service: Served;
/**
 * Goes into folder and file names. Within a test, `project-${count}` is the folder of the project
 * that is open, which the comparison test uses to write a picture into it.
 */
let count = 0;
/**
 * The options that name this test's project. They are spread at the end of nearly every command.
 */
let here: string[];
beforeEach(async () => {
  // Later expectations rest on these values. The title has no size of its own here, so one must
  // come from the editor; `media/b.png` is used by no clip, which makes `old` the unused asset;
  // and both clips end at 2 although the project lasts 4 seconds.
  const files = {
    'project.vimbrel': {
      ...{ width: 1000, height: 1000, fps: 10, duration: 4 },
      layers: [clip('a'), { id: 'title', text: { content: 'Hi' }, timing: { start: 0, end: 2 } }],
      assets: [
        { id: 'pic', name: 'Beach', src: 'media/a.png', folder: 'Summer' },
        { id: 'old', name: 'Old', src: 'media/b.png' },
      ],
    },
    'media/a.png': picture('a'),
    'media/b.png': picture('b'),
  };
  service = await bench.open(files, `project-${++count}`);
  here = ['--project', service.root];
});
/**
 * Reads back what the service has stored, so that a test doesn't have to believe the command's own
 * answer.
 */
const saved = async () => (await service.read()).project;
const setName = (name: string) => JSON.stringify({ op: 'set', project: true, value: { name } });

describe('every run ends with one JSON object', () => {
  test('a result in lines, a failure in one, with what to do next', async () => {
    // A success is printed with an indent of one space, a failure on a single line. The failure's
    // message goes to the notes as well.
    const { text, exitCode, result } = await run(['projects']);
    expect([text, exitCode]).toEqual([JSON.stringify(result, null, 1), 0]);
    expect(await run(['sing'])).toMatchObject({
      text: '{"error":"Unknown command: sing. Run vimbrel --help","code":"UNKNOWN_COMMAND","next":"vimbrel --help"}',
      notes: ['Unknown command: sing. Run vimbrel --help'],
      exitCode: 1,
      error: 'UNKNOWN_COMMAND',
    });
  });

  test('the service’s own advice stands', async () => {
    // No editor is connected at this point. The service's answer brings its own `recovery`, and
    // the tool then adds no `next` that might contradict it.
    const { result } = await run(['frame', '1', ...here]);
    expect(result).toMatchObject({ code: 'EDITOR_DISCONNECTED', recovery: { code: 'EDITOR_DISCONNECTED' } });
    expect(result.next).toBeUndefined();
  });

  // The first document is no JSON at all; the second parses, but has a bare string where a text
  // record belongs. Commands that only read must give the same advice as a patch.
  test.each([
    [
      '{,',
      [
        ['patch', setName('x'), '--dry-run'],
        ['project', 'inspect'],
        ['layout', '0'],
        ['assets', 'list'],
      ],
    ],
    ['{"layers":[{"id":"a","text":"Hi"}]}', [['patch', setName('x'), '--dry-run']]],
  ])('what another program has written wrong is no fault of the command: %s', async (document, commands) => {
    // Written straight to the disk, past the service, as another program would do it.
    writeFileSync(service.projectPath, document);
    for (const command of commands) {
      const { result } = await run([...command, ...here]);
      expect([result.error, result.next]).toEqual([
        expect.stringMatching(/^The project document /),
        expect.stringContaining('vimbrel validate'),
      ]);
    }
  });

  // None of these gets as far as a result. The rows pair what was typed with how the message
  // begins, since some messages go on with details. Several rows hold two mistakes or a switch in
  // an unusual place, which pins down what is checked first: a `patch` without a mode is refused
  // before its operations count, and broken JSON is told wherever `--dry-run` stands.
  test.each([
    [['--project', 'a.vbrv'], 'Unknown command: --project. Run vimbrel --help'],
    [['--project', 'a', '--project', 'b'], 'Unknown command: --project. Run vimbrel --help'],
    [['patch', '[]'], 'patch needs one of'],
    [['patch', '[]', '--no-compare', '--compare'], 'patch needs one of'],
    [['patch', '[', '--dry-run'], 'Operations are not valid JSON'],
    [['patch', '[]', '--dry-run', 'extra'], 'Unexpected argument: extra'],
    [['patch', '--dry-run', '['], 'Operations are not valid JSON'],
    [['assets', 'import', 'a.png', 'b.png'], 'Unexpected argument: b.png'],
    [['layout'], 'layout needs a time in seconds'],
    [['layout', '-1'], 'layout needs a time in seconds'],
    [['layout', '2', 'extra'], 'Unknown option: extra'],
    [['project', 'export', '--used-only'], 'Use project export <file.vbrv>'],
    [['assets', 'sing'], 'Choose assets list'],
    [
      ['apply', 'x.json', '--folder', 'w', '--project-id', 'p', '--revision', 'r'],
      'apply requires --comparison',
    ],
    [['open'], 'Name a project folder or .vimbrel file'],
    [['open', '/nowhere/at/all'], 'Not found: /nowhere/at/all'],
    [['init', '/nowhere/at/all'], 'Not found: /nowhere/at/all'],
    [['open', bench.folder], `No project in ${bench.folder}`],
    [['node', '/nowhere/at/all.mjs'], 'Not found: /nowhere/at/all.mjs'],
    [['node', '-e', 'console.log(1)'], 'Standard input holds no module'],
  ])('%j', async (args, message) => {
    const { result, exitCode } = await run(args);
    expect([result.error.startsWith(message), exitCode]).toEqual([true, 1]);
  });
});

// Both texts are broken JSON, but for different reasons. In the first every quote is gone, as a
// shell leaves it, and typing it again would not help; in the second the quotes are there and only
// a comma is too many, so the advice is to correct the operation.
test('operations whose quotes the shell has taken away belong into a file', async () => {
  const next = async (operations: string) => (await run(['patch', operations, '--dry-run'])).result.next;
  expect(await next('[{op:set,clip:a}]')).toContain('UTF-8 file');
  expect(await next('[{"op":"set",}]')).toContain('fix the operation');
});

describe('the schema', () => {
  // Without a part the schema is that of the whole project. The field in each row is one that
  // belongs to that part.
  test.each([
    [[], 'project', 'layers'],
    [['clip'], 'clip', 'placement'],
    [['track'], 'track', 'effectTracks'],
  ])('schema %j', async (part, name, field) => {
    const { result, exitCode } = await run(['schema', ...part]);
    expect([exitCode, result.part, field in result.schema.properties]).toEqual([0, name, true]);
  });

  test('of an unknown part names the parts', async () => {
    // A near miss such as `clips` is not guessed at: the answer lists the parts.
    expect((await run(['schema', 'clips'])).result).toEqual({
      error: 'No schema part "clips". Parts: project, clip, effect, text, shape, placement, track',
      code: 'UNKNOWN_SCHEMA_PART',
      next: 'vimbrel schema clip (or effect, text, shape, placement, track, project)',
    });
  });
});

describe('help', () => {
  test('lists the fields of a preset, with what they take', async () => {
    // Help goes to the notes and leaves the text empty, so a program that reads the output never
    // takes it for a result.
    const { notes, text, exitCode } = await run(['help', 'effects', 'zoom']);
    expect([exitCode, text]).toEqual([0, '']);
    const lines = notes[0]!.split('\n');
    expect(lines[1]).toBe('{"effect":{"preset":"zoom", …}} fields:');
    expect(lines.slice(2, 4)).toEqual(['  zoomFrom: number 0.1…10', '  zoomTo: number 0.1…10 (default 1.2)']);
    const [camera] = (await run(['help', 'effects', 'frameZoom'])).notes;
    // A preset documented with brackets has its fields written out one per line, and the bracketed
    // form is repeated below them.
    expect(camera).toMatch(/^ {2}viewFromX: .*\n {2}viewFromY: /m);
    expect(camera).toContain('\nAs documented: viewFromZoom');
    const [duck] = (await run(['help', 'effects', 'duck'])).notes;
    expect(duck).toContain('"value":{"role":"voice"}');
    // The pattern takes just the field lines that contain a closing parenthesis, here those with a
    // default, so a further field with a default would make this fail.
    expect(duck!.match(/^ {2}\w+: .*\)/gm)).toEqual([
      '  duckAmount: number -40…0 (default -12)',
      '  duckAttack: number 0…10 (default 0.3)',
      '  duckRelease: number 0…10 (default 0.6)',
    ]);
    expect((await run(['help', 'effects', 'nope'])).error).toBe('UNKNOWN_PRESET');
  });

  test('never counts as a result', async () => {
    const frame = HELP_TOPICS.get('frame');
    // Three ways to ask for the same help. The last names a project that no test here opens: help
    // has to be given before any project is looked up.
    for (const args of [
      ['help', 'frame'],
      ['frame', '2', '--help'],
      ['--project', 'a', 'help', 'frame'],
    ]) {
      expect(await run(args)).toEqual({ exitCode: 0, text: '', result: '', notes: [frame] });
    }
    // A bare call is answered like `--help`.
    expect((await run([])).notes).toEqual((await run(['--help'])).notes);
    expect((await run(['help', 'media'])).notes[0]).toContain('labelled sheet');
    expect((await run(['help', 'wait'])).notes).toEqual([
      'vimbrel save | refresh-media [path…] | wait (--revision <hash> | --latest)',
    ]);
    // The topics are read from the map itself, so a new one needs no change here.
    expect((await run(['help', 'nothing'])).result.error).toContain(
      `Topics: ${[...HELP_TOPICS.keys()].join(', ')}`,
    );
  });

  // `COMMANDS` is extended by four more commands that need a help topic too.
  test.each([...COMMANDS, 'open', 'schema', 'apply', 'validate'])('%s has some', async (command) => {
    expect((await run(['help', command])).notes[0]).toContain(command);
  });

  // Here `--help` is refused like any unknown option, but `next` still leads to the right topic.
  test.each(['wait', 'open', 'validate'])(
    '%s, which takes no words for it, tells where it is',
    async (command) => {
      expect((await run([command, '--help'])).result).toEqual({
        ...{ error: 'Unknown option: --help', code: 'COMMAND_FAILED', next: `vimbrel help ${command}` },
      });
    },
  );

  // Runs the examples out of the help text, so that they can't drift away from what a patch
  // accepts. An example has to start a line with `[{` and end one with `}]`, or the pattern passes
  // over it; a topic without a single match fails the test.
  test.each(['reframe', 'effects'])('the examples of %s work', (topic) => {
    const examples = HELP_TOPICS.get(topic)!.match(/^\[\{[\s\S]*?\}\]$/gm)!;
    // The examples speak of a clip called `clip-id`, so the document needs one. Times and track of
    // an example have to suit a clip of seven seconds on the track `subtitles`.
    const layers = [clip('clip-id', { timing: { start: 0, end: 7 }, trackId: 'subtitles' })];
    for (const example of examples) {
      const document = { width: 1920, height: 1080, layers } as never;
      // An example must change something, not merely be accepted. `openedDocument` has no
      // expectation around it: the test fails if it throws.
      const { project, changed } = applyPatch(document, JSON.parse(example));
      expect(changed).not.toEqual([]);
      openedDocument(project);
    }
  });
});

// The variable goes through three values: a folder inside the project, which must not be taken for
// the project itself; a package name that no longer fits, where the advice is to list the
// projects; and the right folder. In between, `projects` succeeds in spite of the wrong value,
// because it needs no project.
test('the usual project of a shell is taken exactly, and only where one is needed', async () => {
  vi.stubEnv('VIMBREL_PROJECT', join(service.root, 'media'));
  expect((await run(['state'])).result).toMatchObject({
    ...{ code: 'PROJECT_NOT_OPEN', next: expect.stringContaining('vimbrel open') },
  });
  // The person has given it another name.
  vi.stubEnv('VIMBREL_PROJECT', join(service.root, 'Former.vbrv'));
  expect((await run(['state'])).result).toMatchObject({
    ...{ code: 'PROJECT_NOT_OPEN', next: expect.stringContaining('vimbrel projects lists') },
  });
  expect((await run(['projects'])).exitCode).toBe(0);
  vi.stubEnv('VIMBREL_PROJECT', service.root);
  expect((await run(['state'])).result.projectId).toBe(service.projectId);
  vi.unstubAllEnvs();
});

test('opening starts the application when it does not run', async () => {
  // Kept before the variable is changed, since `launch` has to put it back.
  const socket = process.env.VIMBREL_SOCKET!;
  // Nobody listens at this address, which looks to the tool like an application that isn't
  // running. The mocked `launch` restores the real address, so the tool's next attempts reach the
  // bench as if the application had come up.
  vi.stubEnv('VIMBREL_SOCKET', `${socket}.none`);
  const launch = vi.fn(() => vi.stubEnv('VIMBREL_SOCKET', socket));
  const { result } = await run(['open', service.root], { launch });
  expect(launch).toHaveBeenCalledWith(service.root);
  // Compares the last request only, which shows that the opening was sent after the launch and
  // with the folder as its target.
  expect([result, bench.requests.at(-1)]).toEqual([
    { done: '/open' },
    { url: '/open', body: { target: service.root } },
  ]);
  vi.unstubAllEnvs();
});

// Opening succeeds each time, with `done` in the answer; what differs is the warnings. A text
// written as a bare string is told by clip id, while the same words in a record pass without any
// warning.
test('who opens a document that they wrote wrong hears what the editor leaves out', async () => {
  const text = (content: unknown) => ({ layers: [{ id: 'title', text: content }] });
  const opened = async (document: object) =>
    (await run(['open', bench.write({ 'project.vimbrel': document }, 'written')])).result;
  expect(await opened(text('Hello'))).toEqual({
    done: '/open',
    warnings: [expect.stringContaining('clip title is wrong')],
    next: expect.stringContaining('leave those clips out of the document'),
  });
  expect(await opened(text({ content: 'Hello' }))).toEqual({ done: '/open' });
  // The editor draws it in part.
  expect(await opened(text({ content: 'word '.repeat(20), fontSize: 240, layoutWidth: 400 }))).toEqual({
    done: '/open',
  });
  // Neither a frame rate in words nor a missing file is mended by leaving out a clip, so the
  // advice is another one.
  for (const document of [{ fps: 'fast', layers: [] }, { layers: [{ id: 'photo', src: 'away.png' }] }]) {
    expect((await opened(document)).next).toMatch(/^put missing files back/);
  }
});

// Three cases for the advice after a refused patch. `plate` is wrong before the patch, which
// touches only `box`, so the advice is an operation that removes `plate`. In the second, `box` was
// fine until the patch wrote `big` as a zoom, so the values are to be mended, not the clip
// removed. In the third a file is missing, and importing it is the way out.
test('a clip that was wrong before is named with what takes it away, one that the patch makes wrong is not', async () => {
  const plate = { id: 'plate', rect: { x: 0, y: 0, width: 9, height: 9 } };
  const effects = [{ id: 'e', start: 0, end: 1, effect: { preset: 'zoom' } }];
  const box = { id: 'box', group: true, effects };
  // Opens a project of its own for each case, which is why the common `here` isn't used.
  const next = async (name: string, layers: object[], operation: object) => {
    const { root } = await bench.open({ 'project.vimbrel': { layers } }, name);
    const { result } = await run(['patch', JSON.stringify(operation), '--no-compare', '--project', root]);
    return result.next;
  };
  const naming = { op: 'set', clip: 'box', value: { name: 'Box' } };
  expect(await next('faulty', [plate, box], naming)).toContain('{"op":"remove","clip":"plate"}');
  const zoom = { op: 'set', effect: 'e', value: { effect: { zoomTo: 'big' } } };
  expect(await next('sound', [box], zoom)).toMatch(/^mend the values/);
  const photo = { id: 'photo', src: 'away.png' };
  expect(await next('away', [photo, box], naming)).toMatch(/^vimbrel assets import/);
});

describe('with an editor', () => {
  let editor: FakeEditor;
  // What the fake editor answers to `state`. The brief form turns `hidden: true` into `visible:
  // false`, reduces the playhead to its time and lists the tracks the other way round. The size
  // 300 × 100, given for the title and for new clips, is what the placement test below counts on.
  const state = {
    mediaReady: true,
    project: 'Summer',
    playhead: { time: 1.5, frame: 15 },
    conflicts: [],
    selection: { clips: [{ id: 'a' }] },
    clips: [
      { id: 'a', name: 'A', kind: 'image', track: 'a', start: 0, end: 2, placement: {}, hidden: true },
      {
        id: 'title',
        name: 'Hi',
        kind: 'text',
        track: 'title',
        start: 0,
        end: 2,
        text: 'Hi',
        size: [300, 100],
      },
    ],
    newClips: [{ width: 300, height: 100 }],
    tracks: [
      { id: 'back', name: 'Back', kind: 'media', visible: true },
      { id: 'front', name: 'Front', kind: 'media', visible: true },
    ],
  };
  beforeEach(async () => {
    // An export is answered through `self.export`, which is given the bytes `film`, so the
    // callback itself returns undefined and isn't held up by it. Every other command gets a path
    // named after its `op`; no such picture is written.
    editor = await connectEditor(service, async (command, self) => {
      if (command.op === 'state') return state;
      if (command.op === 'export') void self.export(command, Buffer.from('film'));
      return command.op === 'export' ? undefined : { ready: true, path: `renders/${command.op}.png` };
    });
  });
  const ops = () => editor.commands.map(({ op }) => op);

  test('comparing a whole document needs to know with what', async () => {
    // `x.json` doesn't exist, and the message isn't about that: the missing id and revision are
    // noticed before the file is read.
    const { result } = await run(['compare', 'x.json', ...here]);
    expect(result.error).toBe('compare proposal.json requires --folder --project-id --revision');
  });

  test('the brief state names clips and times', async () => {
    const { result } = await run(['state', '--brief', ...here]);
    const { revision } = await service.read();
    // `toEqual` ignores keys that are undefined, so `diskRevision` may be absent or undefined
    // here. Sizes and placement of the clips must not appear, or the comparison fails.
    expect(result).toEqual({
      projectId: service.projectId,
      workdir: service.root,
      ready: true,
      ...{ diskRevision: undefined, editorRevision: revision },
      ...{ pendingChanges: false, unsaved: false, mediaReady: true, project: 'Summer', playhead: 1.5 },
      selection: ['a'],
      clips: [
        { id: 'a', name: 'A', kind: 'image', track: 'a', start: 0, end: 2, visible: false },
        { id: 'title', name: 'Hi', kind: 'text', track: 'title', start: 0, end: 2, text: 'Hi' },
      ],
      tracksOrder: 'front to back',
      tracks: [
        { id: 'front', name: 'Front', kind: 'media' },
        { id: 'back', name: 'Back', kind: 'media' },
      ],
    });
  });

  test('an export takes the saved revision, and says so', async () => {
    const { revision } = await service.read();
    await run(['sheet', ...here]);
    // Neither id nor revision is given, so the tool takes the saved one and names it in `target`.
    // The result's path is relative to the project, the note's is absolute and leads to the bytes
    // that the fake editor exported.
    const { result, notes } = await run(['export', '--format', 'wav', ...here]);
    const target = { projectId: service.projectId, revision };
    expect(result).toMatchObject({ exported: true, target: { ...target, chosen: 'current saved revision' } });
    expect(notes).toEqual([join(service.root, result.path)]);
    expect(readFileSync(notes[0]!, 'utf8')).toBe('film');
    const pinned = ['--project-id', service.projectId, '--revision', revision];
    // With both given there is nothing to tell, and `target` is left out.
    expect((await run(['export', ...pinned, ...here])).result.target).toBeUndefined();
  });

  test('a patch is applied and loaded', async () => {
    const operations = [{ op: 'set', clip: 'a', value: { name: 'Cat' } }];
    // The word `-` stands for operations that come from the standard input, which avoids all
    // quoting.
    const { result } = await run(['patch', '-', '--no-compare', ...here], {
      input: JSON.stringify(operations),
    });
    const { revision, project } = await service.read();
    expect(project.layers[0].name).toBe('Cat');
    expect(result).toMatchObject({
      changed: ['clip a'],
      summary: ['clip a ("Cat"): name (none) → "Cat"'],
      visual: false,
      applied: true,
      diskRevision: revision,
      ready: true,
      pendingChanges: false,
    });
    // The whole list is compared: the editor is asked once, to wait for exactly the revision that
    // was just stored.
    expect(editor.commands).toMatchObject([{ op: 'wait', args: { revision } }]);
  });

  // A marker isn't drawn, so `--compare` has nothing to show. The patch is applied at once instead
  // of stopping for a comparison.
  test('what no frame can show needs no comparison', async () => {
    const { result } = await run(['patch', '{"op":"add","marker":{"time":1}}', '--compare', ...here]);
    expect(result).toMatchObject({ applied: true, comparison: { skipped: true } });
    expect((await saved()).markers).toHaveLength(1);
  });

  test('a comparison changes nothing, and what it showed can be applied', async () => {
    const scene = { id: 'logo', name: 'Logo', start: 0, end: 2 };
    // The scene is added and registered in a patch of its own, so that the comparison below
    // concerns only the shift and the storing.
    const register = JSON.stringify([
      { op: 'add', scene },
      { op: 'register', scene: 'logo' },
    ]);
    await run(['patch', register, '--no-compare', ...here]);
    const before = await saved();
    // The same operations are used in all three runs below; they first get compared, then applied
    // with the id of that comparison.
    const patch = ['patch', '[{"op":"shift","clips":["a"],"x":5},{"op":"store","scene":"logo"}]'];
    const stateHash = 'a'.repeat(64);
    // The editor from `beforeEach` can't answer a comparison. It has to be gone before another
    // connects, and closing takes a moment to reach the service, hence the wait.
    editor.close();
    await vi.waitFor(() => expect(service.hasEditor()).toBe(false), 20_000);
    await connectEditor(service, ({ op, id }) => {
      // `state` and `compare` report the same hash, as an editor does in which nothing has changed
      // between the two.
      if (op === 'state') return { editorStateHash: stateHash };
      if (op !== 'compare') return { ready: true };
      const path = `renders/compare-${id}.png`;
      // Answering with a path isn't enough, because the test checks that the noted picture exists.
      // The folder is that of the project opened last.
      bench.write({ [path]: 'picture' }, `project-${count}`);
      // The frame is at 3 seconds whatever `--time` asked for. Both clips end at 2, so the picture
      // shows nothing of the change, and the advice is to compare again from 0 to 2.
      return { path, frames: [{ frame: 30, time: 3 }], settings: {}, editorStateHash: stateHash };
    });
    const { result, notes } = await run([...patch, '--compare', '--time', '1', ...here]);
    expect([await saved(), existsSync(notes[0]!)]).toEqual([before, true]);
    const { comparisonId } = result.comparison;
    expect(result).toMatchObject({
      applied: false,
      next: expect.stringMatching(
        `^These frames show nothing.*--from 0 --to 2.*--comparison ${comparisonId}`,
      ),
    });
    const applied = await run([...patch, '--comparison', comparisonId, ...here]);
    expect(applied.result).toMatchObject({ applied: true, ready: true });
    // A comparison is good for one application: the document has moved on since, so the same words
    // are now refused as stale.
    expect((await run([...patch, '--comparison', comparisonId, ...here])).result.code).toBe(
      'COMPARISON_STALE',
    );
  });

  test('texts are placed by the size that the editor draws them at', async () => {
    const { result } = await run(['layout', '1', ...here]);
    // The title is 300 × 100 in the middle of a frame of 1000 × 1000: 500 ± 150 across and 500 ±
    // 50 down give the box from 350, 450 to 650, 550. It comes before the picture, although it is
    // stored after it.
    expect(result.clips).toMatchObject([{ id: 'title', box: [350, 450, 650, 550] }, { id: 'a' }]);
    // The new text has no size when it is added, and the reframing in the same patch already needs
    // one. Both texts must end with the editor's size and the same scale.
    const patch = [
      { op: 'add', clip: { id: 'new', text: 'New' } },
      { op: 'reframe', width: 500, height: 500 },
    ];
    await run(['patch', JSON.stringify(patch), '--no-compare', ...here]);
    const [, title, added] = (await saved()).layers;
    for (const { dimensions, placement } of [title, added]) {
      expect([dimensions, placement.scale]).toEqual([{ width: 300, height: 100 }, 0.375]);
    }
    // One `state` is for the layout and one for the patch, which has to ask before it writes; the
    // `wait` comes after the writing.
    expect(ops()).toEqual(['state', 'state', 'wait']);
  });
});

describe('a patch without an editor', () => {
  test('is applied, and waits for nobody', async () => {
    const { result } = await run(['patch', '{"op":"remove","clip":"title"}', '--no-compare', ...here]);
    // Applied means stored. Nobody has loaded the change, so it is pending, and `ready` is left
    // out rather than false.
    expect(result).toMatchObject({ applied: true, pendingChanges: true });
    expect(result.ready).toBeUndefined();
  });

  // Two equal rectangles in a patch that is run twice make four clips, and all of them must share
  // one picture file. `slice(2)` leaves out the two clips of the fixture.
  test('stores the picture of rectangles once', async () => {
    const rect = { op: 'add', clip: { rect: { x: 0, y: 0, width: 100, height: 100 } } };
    const patch = ['patch', JSON.stringify([rect, rect]), '--no-compare', ...here];
    await run(patch);
    expect((await run(patch)).result.applied).toBe(true);
    const sources = new Set((await saved()).layers.slice(2).map(({ src }: { src: string }) => src));
    const [src] = sources;
    expect([sources.size, src]).toEqual([1, expect.stringMatching(/^media\/[0-9a-f]{64}\.png$/)]);
    expect(existsSync(join(service.root, src as string))).toBe(true);
  });

  // A dry run answers with its findings and exits with 0 even when the patch is invalid, since the
  // check itself has succeeded. A doubtful field such as `zIndex` is only a warning, a missing
  // file an error. Neither run may alter the document.
  test('is only checked by a dry run', async () => {
    const before = await saved();
    const patch = (value: object) => JSON.stringify({ op: 'set', clip: 'a', value });
    const good = await run(['patch', patch({ zIndex: 1 }), '--dry-run', ...here]);
    expect(good.result).toMatchObject({
      applied: false,
      valid: true,
      errors: [],
      warnings: [expect.stringContaining('zIndex')],
    });
    const bad = await run(['patch', patch({ src: 'media/none.png' }), '--dry-run', ...here]);
    expect([bad.exitCode, bad.result.valid, bad.result.errors[0].code]).toEqual([0, false, 'MEDIA_INVALID']);
    expect(await saved()).toEqual(before);
  });

  test('that renames a package is told that its file does', async () => {
    const file = join(bench.folder, `Film-${count}.vbrv`);
    // The project is packed into a file and served from there, then entered in the bench's list
    // under that file, so that `--project` finds it by the package's path.
    await packFolder(service.root, file, { contentAddressed: true });
    const { projectId, root, base, sourceFile } = await bench.serve(file);
    bench.list({ projectId, root, base, projectFile: sourceFile, name: '', editorConnected: false });
    const { result } = await run(['patch', setName('Other'), '--no-compare', '--project', file]);
    // The name of a package is that of its file, so a patch that writes another name is stored
    // with a warning that the project keeps the old one.
    expect(result.warnings).toEqual([expect.stringContaining(`the project stays "Film-${count}"`)]);
  });

  test('that makes an invalid document is refused with its errors', async () => {
    const patch = '{"op":"set","clip":"a","value":{"src":"media/none.png"}}';
    const { result, exitCode } = await run(['patch', patch, '--no-compare', ...here]);
    const next = expect.stringContaining('vimbrel assets import <file>');
    const refused = { code: 'VALIDATION_FAILED', ok: false, changed: ['clip a'], next };
    expect([exitCode, result]).toMatchObject([1, refused]);
    // Comparing needs an editor. This time the advice must be the same as without one, with no
    // `recovery` added.
    await connectEditor(service, () => ({}));
    const { result: compared } = await run(['patch', patch, '--compare', ...here]);
    // The project is open already.
    expect([compared.next, compared.recovery]).toEqual([next, undefined]);
    // The clip runs from 0 to 2, and moving it by -1 would let it start before the project does.
    // The message shows the resulting times, not the typed ones.
    const early = await run(['patch', '{"op":"move","clip":"a","by":-1}', '--no-compare', ...here]);
    expect(early.result.error).toBe('layers.0.timing is {"start":-1,"end":1}: Invalid time range');
  });

  // Each wrong value is tried with and without a dry run, and both must report it alike: the path
  // counts the title as layer 1, `allowed` says what may be written, and the whole answer stays
  // under 1000 characters without any Korean letters.
  test.each([
    ['fontSize', 5000, 'number 12…240'],
    ['fontFamily', 'Comic', expect.stringContaining('pretendard')],
    ['color', 'red', '"#rrggbb"'],
  ])('with a wrong %s says where, in English and shortly', async (field, value, allowed) => {
    const patch = JSON.stringify({ op: 'set', clip: 'title', value: { text: { [field]: value } } });
    for (const mode of ['--no-compare', '--dry-run']) {
      const { result, text } = await run(['patch', patch, mode, ...here]);
      const path = `layers.1.text.${field}`;
      expect(result.errors).toMatchObject([{ path, value, allowed, layerId: 'title' }]);
      expect(text.length).toBeLessThan(1000);
      expect(text).not.toMatch(/[가-힣]/);
    }
  });

  test('with a picture inside is refused without repeating the picture', async () => {
    // 5000 characters of picture data. An answer shorter than 2500 can't have repeated them.
    const src = `data:image/png;base64,${'A'.repeat(5000)}`;
    const patch = JSON.stringify({ op: 'set', clip: 'a', value: { src } });
    const { result, text } = await run(['patch', patch, '--no-compare', ...here]);
    expect(result.error).toContain('Use a folder-relative media file');
    expect(text.length).toBeLessThan(2500);
  });

  // A small server plays the service, so that refusals come exactly when wanted. The first run
  // uses up the first 412 and must not try again, because it is bound to a comparison. The second
  // meets the other 412, repeats itself once and is accepted, which gives `retried: 1`.
  test('is done again when the project changed under it, unless it was compared or that is closing', async () => {
    const refusals: [status: number, text: string][] = [
      [412, 'The project changed on disk'],
      [412, 'The project changed during validation'],
    ];
    const busy = createServer((request, response) => {
      // Reading always succeeds with the same revision and an empty document. Anything else takes
      // the next refusal from the list, or is accepted once the list is empty.
      if (request.method === 'GET') response.setHeader('ETag', '"r"').end('{"layers":[]}');
      else if (refusals.length) {
        const [status, text] = refusals.shift()!;
        response.writeHead(status).end(text);
      } else response.writeHead(204, { ETag: '"new"' }).end();
    });
    // Port 0 lets the system choose a free one, which is read from the address afterwards.
    await new Promise<void>((resolve) => busy.listen(0, '127.0.0.1', resolve));
    const base = `http://127.0.0.1:${(busy.address() as AddressInfo).port}/`;
    const root = join(bench.folder, 'busy');
    bench.list({ projectId: 'p', root, name: 'Busy', base, editorConnected: false });
    const patch = ['patch', '{"op":"add","marker":{"time":1}}', '--project', root];
    const bound = await run([...patch, '--comparison', 'c']);
    expect(bound.result).toMatchObject({
      ...{ error: 'The project changed on disk', code: 'REVISION_CHANGED' },
      next: expect.stringContaining('--compare again'),
    });
    expect((await run([...patch, '--no-compare'])).result).toMatchObject({ retried: 1, diskRevision: 'new' });
    refusals.push([503, 'The project is closing']);
    // The list holds just this one refusal. A second attempt would be accepted, so the failure
    // shows that a closing project isn't tried again.
    expect((await run([...patch, '--no-compare'])).result).toMatchObject({ code: 'PROJECT_CLOSED' });
    busy.close();
  });
});

// Vitest spreads each row into arguments, so the callback gathers them again, and the title shows
// the first word only.
test.each([['state'], ['frame', '1'], ['patch', '[]', '--no-compare']])(
  '%s tells of a project that the person has closed meanwhile',
  async (...command) => {
    const root = join(bench.folder, 'closed');
    // Nobody listens there.
    bench.list({ projectId: 'p', root, name: 'Closed', base: 'http://127.0.0.1:9/', editorConnected: true });
    const { result } = await run([...command, '--project', root]);
    expect(result).toMatchObject({ error: 'The project was closed in VIMBREL.', code: 'PROJECT_CLOSED' });
  },
);

// Both renames start from the same document, and which comes second is left to chance. The late
// one is therefore found by its `merged`, not by its place in the list.
test('of two agents that write one value at once, the later one is told that its own is not in place', async () => {
  const rename = (name: string) => run(['patch', setName(name), '--no-compare', ...here]);
  const answers = (await Promise.all([rename('One'), rename('Two')])).map(({ result }) => result);
  const late = answers.find(({ merged }) => merged);
  expect(late.warnings[0]).toMatch(/^name is NOT in place: another agent changed it/);
  expect(late.next).toContain('ask the person to choose');
  const { project, revision } = await service.read();
  // The same at the service itself: the person saves `Three`, then a change made from the revision
  // before that wants `Four`. The answer names the value that both have written.
  await service.save({ ...project, name: 'Three' }, revision, { editor: true });
  const { json } = await service.apply({ ...project, name: 'Four' }, revision);
  expect(json.conflicts).toEqual([{ key: '["name"]', path: ['name'] }]);
});

// Each row gives the person's edit, the agent's operation on the same title and the warning
// expected. The agent's move by 2 takes the title from 0–2 to 2–4 while the person has set 1–2;
// start and end are reported together as one value, `$times`.
test.each<[string, object, object, RegExp]>([
  [
    'words',
    { text: { content: 'Typed' } },
    { op: 'set', value: { text: 'Written' } },
    /^layers\.title\.text\.content is NOT in place: the person changed it/,
  ],
  [
    // Which is also shorter now, as the agent's would be.
    'time',
    { timing: { start: 1, end: 2 } },
    { op: 'move', by: 2 },
    /^layers\.title\.\$times is NOT in place: the person changed it/,
  ],
])(
  'an agent hears which %s the person has changed after all, and of no value that is not its own',
  async (_, edited, operation, warning) => {
    // Read before the agent's patch, so that the person's save starts from the older revision and
    // meets the agent's change.
    const { project, revision } = await service.read();
    const [picture, title] = project.layers;
    // The callback runs when the tool asks the editor to load the patch, which is after the patch
    // was stored. The person's save falls into exactly that gap.
    await connectEditor(service, async () => {
      // The person was at it when the agent's change came.
      const layers = [picture, { ...title, ...edited }];
      await service.save({ ...project, layers }, revision, { editor: true });
      return { error: 'Unresolved edit conflict', code: 'CONFLICT_PENDING' };
    });
    const change = (change: object) => run(['patch', JSON.stringify(change), '--no-compare', ...here]);
    const { result } = await change({ clip: 'title', ...operation });
    expect(result).toMatchObject({
      warnings: [expect.stringMatching(warning)],
      next: expect.stringMatching(/ask the person to choose.*Don't repeat the command/),
    });
    // The conflict is told by the warnings, so it must not appear a second time as a failure to
    // wait.
    expect(result.waitError).toBeUndefined();
    // The callback saves the person's title again, but this patch only wrote to clip `a`. The
    // agent hears that its change is in place and the editor not ready, and nothing about the
    // title.
    const other = (await change({ op: 'set', clip: 'a', value: { placement: { x: 30 } } })).result;
    expect([other.warnings, other.next]).toEqual([undefined, undefined]);
    expect(other.waitError).toMatch(/^The change is in place/);
  },
);

test('a look that somebody else’s change has met is to be repeated, or used as it is', async () => {
  const error = 'The project was edited during inspection';
  // The answer has a picture and an error at once. The command fails, yet the path is noted,
  // because the picture can still be looked at.
  await connectEditor(service, () => ({ path: 'renders/frame.png', error }));
  const { result, notes } = await run(['frame', '1', ...here]);
  expect(result).toMatchObject({ error, next: expect.stringContaining('then repeat the command') });
  expect(notes).toContain(join(service.root, 'renders/frame.png'));
});

// There is no operation `split`. Instead of a bare refusal the answer says how the same is reached
// with others.
test('an operation that goes by another name is told', async () => {
  const { result } = await run(['patch', '{"op":"split","clip":"a","at":1}', '--dry-run', ...here]);
  expect(result).toMatchObject({
    code: 'PATCH_INVALID',
    next: expect.stringContaining('To split a clip, end it'),
  });
});

test('who closes the gap of a take is told what to do with the captions over it', async () => {
  // The caption lies over the first half of the clip that is removed with its gap closed on all
  // tracks. That is refused, and the advice is to mark the text as a caption.
  const caption = { op: 'add', clip: { id: 'words', text: 'Hi', timing: { start: 0, end: 1 } } };
  const cut = { op: 'remove', clip: 'a', ripple: { tracks: 'all' } };
  const { result } = await run(['patch', JSON.stringify([caption, cut]), '--dry-run', ...here]);
  expect(result).toMatchObject({ code: 'PATCH_INVALID', next: expect.stringContaining('as a caption') });
});

// The editor refuses for two quite different reasons, and in both cases the agent must learn that
// it can go on without a comparison.
test.each([
  'Another comparison or export is running',
  'Comparison requires the same fps; compare timing changes separately from an fps change',
])('who cannot compare hears what they can do: %s', async (error) => {
  await connectEditor(service, () => ({ error }));
  const change = JSON.stringify({ op: 'set', clip: 'a', value: { placement: { x: 30 } } });
  const { result } = await run(['patch', change, '--compare', ...here]);
  expect(result.next).toContain('--no-compare');
});

// Six patches run side by side, each adding a text without an id. Were two given the same id, or
// one written over another, a text would be missing or a warning would appear.
test('what many agents add at once is all there, though none has named it', async () => {
  const add = (content: string) =>
    run(['patch', JSON.stringify({ op: 'add', clip: { text: { content } } }), '--no-compare', ...here]);
  // Already in alphabetical order, because the saved texts are sorted before they are compared;
  // their order in the document depends on who came first.
  const words = ['Five', 'Four', 'One', 'Six', 'Three', 'Two'];
  const answers = await Promise.all(words.map(add));
  expect(answers.flatMap(({ result }) => result.warnings ?? [])).toEqual([]);
  const added = (await saved()).layers.filter(({ id }: { id: string }) => id.startsWith('text'));
  expect(added.map(({ text }: { text: TextRecord }) => text.content).sort()).toEqual(words);
});

test('a whole document is applied to the revision it was made from', async () => {
  const { project, revision } = await service.read();
  const file = join(bench.folder, 'proposal.json');
  // Starts with a byte order mark, as some editors write it. `JSON.parse` would stumble over it,
  // so the tool has to take it off.
  writeFileSync(file, `\uFEFF${JSON.stringify({ ...project, name: 'Mine' })}`);
  const target = ['--project-id', service.projectId, '--revision', revision, '--no-compare', ...here];
  const { result } = await run(['apply', file, ...target]);
  expect(result).toMatchObject({ diskRevision: (await service.read()).revision, pendingChanges: true });
  // `with` gives a changed copy and leaves `target` as it is. Index 1 holds the project id and
  // index 3 the revision.
  expect((await run(['apply', file, ...target.with(1, 'other')])).result.code).toBe('PROJECT_MISMATCH');
  expect((await run(['apply', file, ...target.with(3, 'unknown')])).result).toMatchObject({
    code: 'REVISION_CHANGED',
    next: expect.stringMatching(/^vimbrel project inspect/),
  });
  writeFileSync(file, JSON.stringify({ ...project, name: 'Late' }));
  // The revision is out of date by now, but the service still knows it, unlike `unknown` above.
  // The document is merged, and only the name, changed by the first run, is not in place.
  const late = (await run(['apply', file, ...target])).result;
  expect(late.warnings).toEqual([expect.stringMatching(/^name is NOT in place/)]);
});

describe('the library', () => {
  test('is listed by kind and words', async () => {
    const brief = ['assets', 'list', '--brief', ...here];
    // Each word may match in another place, here the folder `Summer` and the name `Beach`, and
    // upper and lower case don't matter.
    const { result } = await run([...brief, '--name', 'summer beach']);
    expect(result.assets).toEqual([
      { id: 'pic', name: 'Beach', kind: 'image', src: 'media/a.png', used: true, folder: 'Summer' },
    ]);
    // `total` counts the whole library, not what the filter leaves.
    expect((await run([...brief, '--unused'])).result).toMatchObject({ assets: [{ id: 'old' }], total: 2 });
    expect((await run([...brief, '--kind', 'scene'])).result.error).toContain('--kind must be');
  });

  test('gives its files, and takes new ones', async () => {
    const output = join(bench.folder, `copy-${count}.png`);
    const exported = ['assets', 'export', 'pic', '--output', output, ...here];
    expect((await run(exported)).notes).toEqual([output]);
    expect(readFileSync(output)).toEqual(picture('a'));
    // The output exists by now, so the same export fails and the file keeps its content.
    expect((await run(exported)).exitCode).toBe(1);
    expect(readFileSync(output)).toEqual(picture('a'));
    const preview = await run(['assets', 'preview', 'pic', ...here]);
    expect(readFileSync(preview.result.path)).toEqual(picture('a'));

    const file = join(bench.folder, 'new.png');
    writeFileSync(file, picture('new'));
    // As the files of a Mac are called.
    const name = 'Café 1.5'.normalize('NFD');
    const { result } = await run(['assets', 'import', file, '--name', name, ...here]);
    // The `.5` is no file extension, so `.png` is still added.
    expect(result.asset.name).toBe(`${name}.png`);
    // Makes sure that the search for `café 4` means something: the 4 is in the path, and only
    // because paths aren't searched does it find nothing.
    expect(result.asset.src).toContain('4');
    const found = async (words: string) =>
      (await run(['assets', 'list', '--name', words, ...here])).result.assets;
    expect(await found('café 4')).toEqual([]);
    expect(await found('café 1.5')).toMatchObject([{ name: `${name}.png` }]);
    expect((await saved()).assets).toHaveLength(3);

    const broken = join(bench.folder, 'broken.mp4');
    writeFileSync(broken, 'no film');
    const refused = await run(['assets', 'import', broken, ...here]);
    expect(refused.result).toMatchObject({
      error: expect.stringMatching(/^broken\.mp4: /),
      next: expect.stringContaining('convert'),
    });
    // A large file is refused before all of it has arrived.
    writeFileSync(broken, Buffer.alloc(2 ** 25));
    // The wrong id must be what the answer tells, not a connection that breaks off during the 32
    // MiB.
    const unknown = await run(['assets', 'replace', 'nothing', broken, ...here]);
    expect(unknown.result.error).toBe('Unknown asset id');
  });

  // The scene goes the whole way: stored as an asset here, exported as a package, imported into an
  // empty project and placed at 1. Its two clips, which ran from 0 to 2, must then run from 1 to
  // 3.
  test('takes a scene that another project has given', async () => {
    const scene = { id: 'logo', name: 'Logo', start: 0, end: 2 };
    const store = [
      { op: 'add', scene },
      { op: 'register', scene: 'logo' },
      { op: 'store', scene: 'logo' },
    ];
    await run(['patch', JSON.stringify(store), '--no-compare', ...here]);
    const file = join(bench.folder, `logo-${count}.vbrv`);
    const { assetId } = (await saved()).scenes[0];
    await run(['assets', 'export', assetId, '--output', file, ...here]);
    const other = await bench.open({ 'project.vimbrel': { layers: [] } }, `taker-${count}`);
    const there = ['--project', other.root];
    const { result } = await run(['assets', 'import', file, ...there]);
    const place = JSON.stringify({ op: 'place-scene', asset: result.asset.id, at: 1 });
    await run(['patch', place, '--no-compare', ...there]);
    const { layers } = (await other.read()).project;
    expect(layers.map(({ timing }: { timing: object }) => timing)).toEqual([
      { start: 1, end: 3 },
      { start: 1, end: 3 },
    ]);
  });

  test('takes files while the person edits, also when the editor is too busy to show them', async () => {
    // The editor refuses each request, so every import below succeeds with `ready: false` and the
    // reason in `waitError`.
    await connectEditor(service, () => ({ error: 'The person is typing' }));
    let done = false;
    // Saves as fast as it can until `done` is set, so that the imports keep meeting a document
    // that has changed under them. `done` has to be set before `edits` is awaited, or the loop
    // would never end.
    const edits = (async () => {
      for (let edit = 0; !done; edit++) {
        const { project, revision } = await service.read();
        await service.save({ ...project, name: `Edit ${edit}` }, revision, { editor: true });
      }
    })();
    const imports = await Promise.all(
      [1, 2, 3, 4, 5, 6].map((number) => {
        const file = join(bench.folder, `many-${number}.png`);
        writeFileSync(file, picture(`many ${number}`));
        return run(['assets', 'import', file, ...here]);
      }),
    );
    done = true;
    await edits;
    for (const { exitCode, result } of imports) {
      expect([exitCode, result]).toMatchObject([0, { ready: false, waitError: 'The person is typing' }]);
    }
    // The two assets of the fixture and the six imported ones: none was lost to the saves in
    // between.
    expect((await saved()).assets).toHaveLength(8);
    const font = join(bench.folder, 'Brand.ttf');
    writeFileSync(font, 'letters');
    const { asset } = (await run(['assets', 'import', font, ...here])).result;
    // A font is entered among the document's fonts, under its name without the extension.
    expect((await saved()).fonts).toEqual([{ ...asset, name: 'Brand' }]);
    expect((await run(['assets', 'inspect', asset.id, ...here])).result.used).toBe(false);
    const removal = await run(['assets', 'remove', asset.id, ...here]);
    expect(removal.result.error).toContain('Only the person can remove a font');
    const subtitles = join(bench.folder, 'words.srt');
    writeFileSync(subtitles, '');
    const refused = await run(['assets', 'import', subtitles, ...here]);
    // Subtitles are no media file; the advice leads to text clips with that role.
    expect(refused.result.next).toContain('"role":"subtitle"');
    const flash = join(bench.folder, 'large.flv');
    writeFileSync(flash, Buffer.alloc(2 ** 22));
    const { result } = await run(['assets', 'import', flash, ...here]);
    expect(result).toMatchObject({ code: 'NO_ASSET', next: expect.stringContaining('MP4') });
  });

  test('loses nothing without the person', async () => {
    // The removal only files a request. Nothing is deleted yet, and the answer brings the command
    // that asks for the decision.
    const removed = await run(['assets', 'remove', 'old', ...here]);
    const { requestId, statusCommand } = removed.result;
    expect(removed.result).toMatchObject({ pending: true, code: 'ASSET_DELETION_PENDING', removed: false });
    expect(statusCommand).toBe(`vimbrel assets deletion-status ${requestId} --project "${service.root}"`);
    // Deliberately not awaited here: with `--wait` it ends only when there is a decision, which
    // the next line gives.
    const waiting = run(['assets', 'deletion-status', requestId, '--wait', ...here]);
    await service.resolveAssetDeletion(requestId, 'deny');
    expect((await waiting).result).toMatchObject({ code: 'ASSET_DELETION_DENIED', requestId, denied: true });
  });
});

test('one clip is shown with everything that acts on it', async () => {
  const effect = { preset: 'fade' };
  const document = {
    layers: [clip('a', { timing: { start: 1, end: 3 }, effects: [{ effect }] })],
    tracks: [
      {
        id: 'a',
        effectTracks: [
          { id: 'fx', visible: false, effects: [{ id: 'r', clipId: 'a', start: 1.5, end: 2, effect }] },
          { id: 'bare' },
        ],
      },
    ],
  };
  const { revision } = await service.read();
  await service.save(document, revision);
  const { result } = await run(['project', 'inspect', '--clip', 'a', ...here]);
  expect(result).toMatchObject({
    effectRanges: [
      { id: 'a-fx-1', stored: 'on the clip', active: true },
      { id: 'r', lane: 'fx', track: 'a', at: 0.5, duration: 0.5, active: false, inactive: 'lane hidden' },
    ],
    track: {
      id: 'a',
      lanes: [
        { id: 'fx', visible: false, ranges: 1 },
        { id: 'bare', ranges: 0 },
      ],
    },
  });
  expect((await run(['project', 'inspect', '--clip', 'b', ...here])).result.error).toBe(
    'No clip "b". Clips: a',
  );
  await run(['project', 'export', 'copy.vbrv', '--used-only', ...here]);
  // The relative name has become a full path from the current folder, and the switch that wasn't
  // given is sent as false.
  expect(bench.requests.at(-1)).toEqual({
    url: '/export-project',
    body: {
      projectId: service.projectId,
      target: join(process.cwd(), 'copy.vbrv'),
      usedOnly: true,
      includeHistory: false,
    },
  });
});
