/*
 * Bundles the command-line tool, runs it in processes of its own, and checks what it prints, how
 * it exits and what it changes in a served project. The setup makes the bundle and opens one
 * service before the first test. The tests share both, and the log too, so names and files that
 * one leaves behind are there for the next. Refusals come as JSON on standard output just like
 * results, so both are parsed the same way.
 */
import { execFile, spawn, spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { connectEditor } from '#desktop/service/testing/fake-editor.ts';
import { picture, type Served } from '#desktop/service/testing/served-project.ts';
import { bundleDesktop, projectRoot } from '../tools/build.mjs';

const bench = createToolbench();
const built = join(projectRoot, 'node_modules/.cache/tool-test');
const log = join(bench.folder, 'cli.jsonl');
const env = { ...process.env, VIMBREL_CLI_LOG: log };
let service: Served;

beforeAll(async () => {
  // The build and the bench don't wait for each other, but the project is opened only once both
  // are ready.
  await Promise.all([bundleDesktop(built), bench.listen()]);
  const layers = [{ id: 'a', src: 'media/a.png' }];
  service = await bench.open({ 'project.vimbrel': { layers }, 'media/a.png': picture('a') }, 'project');
});
afterAll(bench.close);

/**
 * The service's root is read at each call, after the setup has filled it in. The running process
 * is returned, so that a test can cut off its output or kill it.
 */
const tool = (...args: string[]) =>
  spawn(process.execPath, [join(built, 'vimbrel.js'), ...args, '--project', service.root], { env });

test('the built tool prints one JSON object and leaves one line in its log', async () => {
  const args = [join(built, 'vimbrel.js'), 'patch', '-', '--dry-run', '--project', service.root];
  const run = promisify(execFile)(process.execPath, args, { env });
  // The dash makes the tool read its patch from standard input, which has to be ended for the tool
  // to know that the patch is complete.
  run.child.stdin!.end('[{"op":"set","clip":"a","value":{"name":"Cat"}}]');
  const { stdout, stderr } = await run;
  expect(JSON.parse(stdout)).toMatchObject({ changed: ['clip a'], valid: true, applied: false });
  expect(stderr).toBe('');
  // The whole file is parsed as one value, so a second line would throw. That holds only while no
  // earlier test has run the tool with this log.
  const line = JSON.parse(readFileSync(log, 'utf8'));
  // The size is counted in bytes, which differs from the string's length as soon as a character
  // lies outside ASCII.
  expect(line).toMatchObject({ command: 'patch', outputBytes: Buffer.byteLength(stdout), exitCode: 0 });
});

test('who writes a copy into a folder without a project reads how to go on with the open one', async () => {
  const cwd = bench.write({}, 'copies');
  // Stands in for the export itself: it only puts an empty file where the copy should go.
  bench.carryOut = ({ target }) => writeFileSync(target, '');
  const run = (...args: string[]) =>
    promisify(execFile)(process.execPath, [join(built, 'vimbrel.js'), ...args], { env, cwd });
  // The path is quoted as JSON, so the advice can be pasted into a command even if the path has a
  // space.
  const open = `--project ${JSON.stringify(service.sourceFile)}`;
  const { stdout } = await run('project', 'export', 'copy.vbrv');
  expect(JSON.parse(stdout).next).toContain(open);
});

test("an agent changes the open project from its own folder or from nowhere, never from another project's", async () => {
  const rename = async (cwd: string, name: string) => {
    const patch = JSON.stringify({ op: 'set', project: true, value: { name } });
    const args = [join(built, 'vimbrel.js'), 'patch', patch, '--no-compare'];
    const run = promisify(execFile)(process.execPath, args, { env, cwd });
    // A run that exits with an error rejects, but the error carries the output too, so a refusal
    // comes back like a result. Next to it stands the name that the service really has.
    const { stdout } = await run.catch((error: { stdout: string }) => error);
    return [JSON.parse(stdout), (await service.read()).project.name];
  };
  const advert = bench.write({ 'advert.vbrv': '', 'notes/plan.txt': '' }, 'advert');
  const folder = bench.write({ 'project.vimbrel': { layers: [] }, 'media/a.png': '' }, 'closed');
  const elsewhere = bench.write({}, 'elsewhere');
  const website = bench.write({ 'project.json': { name: 'website', targets: {} } }, 'website');
  // Each run sets another name, so a name left over from the run before can't pass for success.
  // The website's project.json is no project of this tool, so that folder counts as lying beside
  // none.
  for (const [cwd, name] of [
    [service.root, 'wedding'],
    [join(service.root, 'media'), 'our wedding'],
    [elsewhere, 'my wedding'],
    [website, 'the wedding'],
  ] as const) {
    expect(await rename(cwd, name)).toEqual([expect.objectContaining({ applied: true }), name]);
  }
  const isRefused = async (cwd: string, meant: string) => {
    const refusal = {
      code: 'PROJECT_NOT_OPEN',
      error: `This project is not open in VIMBREL. Run: vimbrel open ${JSON.stringify(meant)}`,
      next: expect.stringContaining(`--project ${JSON.stringify(service.sourceFile)}`),
    };
    // The name must still be the one set last in the loop above, which shows that the refused
    // patch did not reach the open project.
    expect(await rename(cwd, 'advert')).toEqual([refusal, 'the wedding']);
  };
  await isRefused(advert, advert);
  await isRefused(join(folder, 'media'), folder);
  // Before init, the refusal names the advert's folder; afterwards it names the document inside,
  // also when the tool runs in a folder below.
  await bench.run(['init', advert]);
  const file = join(advert, 'advert.vbrv');
  await isRefused(advert, file);
  await isRefused(join(advert, 'notes'), file);

  // A project that is open in the agent's own folder is closer than a closed one around that.
  const films = bench.write({ 'party.vbrv': '' }, 'closed/films');
  const party = { projectFile: join(films, 'party.vbrv'), name: 'party', editorConnected: false };
  // The entry has its own project file but the served project's id and address, so an edit meant
  // for the party arrives at the same service, where rename can read it.
  bench.list({ ...party, projectId: service.projectId, root: elsewhere, base: service.base });
  expect(await rename(films, 'party')).toEqual([expect.objectContaining({ applied: true }), 'party']);
  // Beside no project, one of several that are open has to be named.
  const files = [party.projectFile, service.sourceFile].map((path) => JSON.stringify(path));
  const next = `no project lies here: add --project ${files.join(' or ')}`;
  expect(await rename(website, 'none')).toEqual([expect.objectContaining({ next }), 'party']);
});

test('init and guide need no application', async () => {
  // The file that begins with "._" must not count as a second document, or init would refuse the
  // folder as it does below once b.VBRV is there. The capitals in that ending make no difference.
  const films = bench.write({ 'a.vbrv': '', '._a.vbrv': '' }, 'films');
  expect((await bench.run(['init', films])).result).toMatchObject({
    enabled: true,
    folder: films,
    moved: false,
  });
  const { stdout } = await promisify(execFile)(process.execPath, [join(built, 'vimbrel.js'), 'guide'], {
    env,
  });
  expect(readFileSync(join(films, 'VIMBREL_AGENT.md'), 'utf8')).toContain(JSON.parse(stdout).guide);
  bench.write({ 'b.VBRV': '' }, 'films');
  expect((await bench.run(['init', films])).result.error).toMatch(/^Several VBRV documents here/);
  expect((await bench.run(['init', bench.write({}, 'empty')])).error).toBe('NOT_A_PROJECT');
});

test('node runs a script file or standard input, and ends as that does', () => {
  const input = 'console.log(process.argv.slice(2).join()); await 0; process.exit(3);';
  const script = join(bench.write({ 'script.mjs': input }, 'scripts'), 'script.mjs');
  // The code comes from a file, from the dash, or from standard input with nothing named. In the
  // last case 'a' is still an argument and not a script, and --help goes to the script in all
  // three.
  for (const source of [[script], ['-'], []]) {
    const args = [join(built, 'vimbrel.js'), 'node', ...source, 'a', '--help'];
    const run = spawnSync(process.execPath, args, { env, input, encoding: 'utf8' });
    expect(run).toMatchObject({ stdout: 'a,--help\n', stderr: '', status: 3 });
  }
});

test('a reader who leaves early breaks nothing off', async () => {
  const reading = tool('layout', '0');
  // With the reading end gone, the tool's writing fails as it does behind a pipe to head. It must
  // still end with 0.
  reading.stdout.destroy();
  expect(await new Promise((done) => reading.on('close', done))).toBe(0);
});

test('a killed tool takes its export with it', async () => {
  const editor = await connectEditor(service, ({ op }) => (op === 'export' ? undefined : {}));
  // The frame goes through first, so the export is the second command that the editor receives.
  await new Promise((done) => tool('frame', '0').on('close', done));
  const exporting = tool('export');
  await vi.waitFor(() => expect(editor.commands).toHaveLength(2), { timeout: 20_000 });
  const { id } = editor.commands[1]!;
  const start = {
    ...(await editor.current()),
    ...{ projectId: service.projectId, settings: { format: 'mp4' } },
    rendererBuild: '/image-effects/exporter.js',
  };
  // Starting the output by hand makes the service create its temporary file, so there is something
  // to clear away.
  await service.call('POST', `agent-output/${id}/start`, { body: start });
  const renders = () => readdirSync(join(service.root, 'renders'));
  expect(renders()).toEqual([`.export-${id}.tmp`]);
  // SIGKILL can't be caught, so the tool has no chance to clean up. The service has to notice that
  // it is gone, cancel the editor's export and remove the file.
  exporting.kill('SIGKILL');
  await vi.waitFor(() => expect([editor.cancelled, renders()]).toEqual([[id], []]), 20_000);
});
