/** What an agent waits for at every command: the tool asking for the state of 500 clips, beside an empty script. */
import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { connectEditor } from '#desktop/service/testing/fake-editor.ts';
import { measureAsync, ratio } from './measure.ts';

/**
 * Holds the bundle and the command's log, so that one removal at the end clears both.
 */
const built = await mkdtemp(join(tmpdir(), 'bench-tool-'));
/**
 * Starts the Node binary that runs this benchmark. A failing exit rejects, and 2 ** 26 bytes, 64
 * MiB, leave room for a large state, since output beyond `maxBuffer` would end the child.
 */
const run = (...args: string[]) =>
  promisify(execFile)(process.execPath, args, {
    env: { ...process.env, VIMBREL_CLI_LOG: join(built, 'cli.jsonl') },
    maxBuffer: 2 ** 26,
  });
const tools = createToolbench();

/**
 * The 500 clips are spread over 20 tracks, 25 on each: clip 45 is on `track-5` from 45 to 46.
 */
const clips = Array.from({ length: 500 }, (_, index) => ({
  ...{ id: `clip-${index}`, name: `Clip ${index}`, kind: 'image', track: `track-${index % 20}` },
  ...{ placement: { x: 0, y: 0, scale: 1 }, start: index, end: index + 1, size: [1920, 1080] },
  effects: [{ id: `effect-${index}`, preset: 'shake', start: index, end: index + 1, at: 0, duration: 1 }],
}));

try {
  // `JSON.stringify` quotes the path, so backslashes in it survive as source text.
  const build = `import('./tools/build.mjs').then(({ bundleDesktop }) => bundleDesktop(${JSON.stringify(built)}))`;
  await run('--input-type=module', '-e', `await ${build}`);
  await tools.listen();
  const service = await tools.open({ 'project.vimbrel': { layers: [] } }, 'project');
  const editor = await connectEditor(service, () => ({ clips }));
  const state = await measureAsync(
    'vimbrel state of 500 clips',
    () => run(join(built, 'vimbrel.js'), 'state', '--project', service.root),
    { times: 15 },
  );
  // An empty script costs just the start of Node, the floor for any command.
  const empty = await measureAsync('an empty script', () => run('-e', ''), { times: 15 });
  ratio('the state beside an empty script', state, empty);
  editor.close();
} finally {
  // The tools are closed before the folder is deleted. Both also happen when a measurement throws.
  await tools.close();
  await rm(built, { recursive: true, force: true });
}
