import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop } from '../service/testing/served-project.ts';
import {
  agentWorkspaceInfo,
  prepareAgentWorkspace,
  refreshWorkspace,
  undoWorkspaceMove,
} from './agent-workspace.ts';
import { vbrvGuide } from './guides.ts';

// As on a memory card.
vi.mock('node:fs/promises', async (real) => {
  const files = await real<typeof import('node:fs/promises')>();
  return { ...files, link: () => Promise.reject(new Error('EPERM')), rename: vi.fn(files.rename) };
});

const workshop = createWorkshop();
afterAll(workshop.close);

let count = 0;
const folderWith = (files: Record<string, string | object>) => workshop.write(files, `films-${++count}`);
const read = (...path: string[]) => readFileSync(join(...path), 'utf8');

test('a project moves into a folder of its own, once, with instructions that select it', async () => {
  const films = folderWith({ "Jo's.VBRV": 'film', "Jo's/x": '', "Jo's-agent": '' });
  const file = join(films, "Jo's.VBRV");
  expect(await agentWorkspaceInfo(file)).toMatchObject({ enabled: false, guide: null, prompt: null });

  const workspace = await prepareAgentWorkspace(file, { cliPath: '/bin/vimbrel', platform: 'linux' });
  const folder = join(films, "Jo's-agent-2");
  const projectFile = join(folder, "Jo's.VBRV");
  const info = {
    ...{ enabled: true, folder, projectFile, guide: 'VIMBREL_AGENT.md' },
    prompt: expect.stringContaining(`${folder}\nRead VIMBREL_AGENT.md first.`),
  };
  expect(workspace).toEqual({ ...info, moved: true, preserved: [] });
  expect([existsSync(file), read(projectFile)]).toEqual([false, 'film']);
  expect(read(folder, 'VIMBREL_AGENT.md')).toBe(`# Project: Jo's.VBRV

Read this file before editing. The project is Jo's.VBRV in this directory.
Select it once per shell with export VIMBREL_PROJECT='${films}/Jo'\\''s-agent-2/Jo'\\''s.VBRV', or add --project './Jo'\\''s.VBRV' to each command.
CLI executable (if vimbrel is absent from PATH): /bin/vimbrel

${vbrvGuide()}`);
  expect(await prepareAgentWorkspace(projectFile)).toEqual(info);

  // What is missing comes back in place.
  rmSync(join(folder, 'AGENTS.md'));
  const mended = await prepareAgentWorkspace(projectFile, { platform: 'win32' });
  expect(mended).toEqual({ ...info, moved: false, preserved: [] });
  expect(read(folder, 'VIMBREL_AGENT.md')).toContain(
    `set VIMBREL_PROJECT=${projectFile}, or add --project "./Jo's.VBRV" to each command.\n\n#`,
  );
});

test('instructions that nobody changed follow a newer guide', async () => {
  const films = folderWith({ 'a.vbrv': '' });
  const file = join(films, 'a.vbrv');
  await prepareAgentWorkspace(file, { layout: 'current', cliPath: '/bin/vimbrel' });
  const text = read(films, 'VIMBREL_AGENT.md');
  // As an older version left them.
  const older = text.replace('VBRV agent workflow', 'Workflow');
  const sum = (data: string) => createHash('sha256').update(data).digest('hex');
  writeFileSync(join(films, 'VIMBREL_AGENT.md'), older);
  const manifest = read(films, '.vimbrel-support.json');
  writeFileSync(join(films, '.vimbrel-support.json'), manifest.replace(sum(text), sum(older)));
  await refreshWorkspace(file);
  expect(read(films, 'VIMBREL_AGENT.md')).toBe(text);

  writeFileSync(join(films, 'VIMBREL_AGENT.md'), 'mine');
  await refreshWorkspace(file);
  expect(read(films, 'VIMBREL_AGENT.md')).toBe('mine');
});

test('a move that fails or is taken back loses nothing', async () => {
  const films = folderWith({ 'a.vbrv': 'film' });
  const file = join(films, 'a.vbrv');
  const real = vi.mocked(rename).getMockImplementation()!;
  await vi.mocked(rename).withImplementation(
    (from, to) => (from === file ? Promise.reject(new Error('In use')) : real(from, to)),
    () => expect(prepareAgentWorkspace(file)).rejects.toThrow('In use'),
  );
  expect(readdirSync(films)).toEqual(['a.vbrv']);

  const workspace = await prepareAgentWorkspace(file);
  writeFileSync(join(workspace.folder, 'notes.txt'), 'mine');
  writeFileSync(file, 'another');
  await expect(undoWorkspaceMove(workspace, file)).rejects.toThrow('already exists');
  expect([read(file), read(workspace.projectFile)]).toEqual(['another', 'film']);
  rmSync(file);
  await undoWorkspaceMove(workspace, file);
  expect([read(file), readdirSync(workspace.folder)]).toEqual(['film', ['notes.txt']]);
});

test('a workspace follows its project to a new name, and goes to no other one', async () => {
  const films = folderWith({ 'a.vbrv': '', 'copy.vbrv': '' });
  const [a, b] = [join(films, 'a.vbrv'), join(films, 'b&c.vbrv')];
  await prepareAgentWorkspace(a, { layout: 'current', cliPath: '/bin/vimbrel' });
  await refreshWorkspace(join(films, 'copy.vbrv'));
  expect(read(films, 'VIMBREL_AGENT.md')).toContain(a);
  renameSync(a, b);
  // Whoever looks in between takes nothing.
  await refreshWorkspace(join(films, 'copy.vbrv'));
  expect(await agentWorkspaceInfo(join(films, 'copy.vbrv'))).toMatchObject({ enabled: false });
  await refreshWorkspace(b, { platform: 'win32', formerName: 'a.vbrv' });
  expect(read(films, 'VIMBREL_AGENT.md')).toMatch(
    /set "VIMBREL_PROJECT=.*b&c\.vbrv", or.*\n.*: \/bin\/vimbrel\n/,
  );
  expect(await agentWorkspaceInfo(join(films, 'copy.vbrv'))).toMatchObject({ enabled: false });
  expect(await agentWorkspaceInfo(b)).toMatchObject({ enabled: true, guide: 'VIMBREL_AGENT.md' });

  // Outside of the application only one that is alone in its folder can be known again.
  renameSync(b, a);
  expect(await agentWorkspaceInfo(a)).toMatchObject({ enabled: false });
  rmSync(join(films, 'copy.vbrv'));
  expect(await agentWorkspaceInfo(a)).toMatchObject({ enabled: true });
  await refreshWorkspace(a);
  expect(read(films, 'VIMBREL_AGENT.md')).toContain(a);
});

test('of two projects in a folder each has a workspace of its own', async () => {
  const films = folderWith({ 'a.vbrv': 'one', 'b.vbrv': 'two' });
  await prepareAgentWorkspace(join(films, 'a.vbrv'), { layout: 'current' });
  const other = join(films, 'b.vbrv');
  expect(await agentWorkspaceInfo(other)).toMatchObject({ enabled: false, prompt: null });
  const { folder, moved, prompt } = await prepareAgentWorkspace(other);
  expect([folder, moved, prompt]).toEqual([join(films, 'b'), true, expect.stringContaining('edit b.vbrv;')]);
  expect(await agentWorkspaceInfo(join(films, 'a.vbrv'))).toMatchObject({ enabled: true });
});

test("the person's own instructions stay, and keep the project where it is", async () => {
  const films = folderWith({ 'a.vbrv': '', 'AGENTS.md': 'mine', 'VIMBREL_AGENT.md': 'mine too' });
  expect(await agentWorkspaceInfo(join(films, 'a.vbrv'))).toMatchObject({ enabled: false, prompt: null });
  expect(await prepareAgentWorkspace(join(films, 'a.vbrv'))).toMatchObject({
    ...{ folder: films, moved: false },
    ...{ guide: 'VIMBREL_AGENT-2.md', preserved: ['AGENTS.md'] },
  });
  expect(['AGENTS.md', 'VIMBREL_AGENT.md', 'CLAUDE.md'].map((name) => read(films, name))).toEqual([
    'mine',
    'mine too',
    '@AGENTS.md\n@VIMBREL_AGENT-2.md\n',
  ]);
  // A marker can't send an agent out of the folder.
  writeFileSync(join(workshop.folder, 'outside.md'), '');
  writeFileSync(join(films, '.vimbrel-agent.json'), '{"project":"a.vbrv","guide":"../outside.md"}');
  expect(await agentWorkspaceInfo(join(films, 'a.vbrv'))).toMatchObject({ guide: 'AGENTS.md' });
});

test.each<[name: string, others: Record<string, string | object>, layout: string, message: string]>([
  ['a.vbrv', {}, 'elsewhere', 'Choose folder or current workspace layout'],
  ['a.zip', {}, 'folder', 'Convert the project to VBRV'],
  ['a.vbrv', { '.vimbrel-agent.json/x': '' }, 'folder', 'marker is not a regular file'],
  [
    'a.vbrv',
    { 'b.vbrv': '', '.vimbrel-agent.json': { project: 'b.vbrv' } },
    'current',
    'belongs to another agent project',
  ],
  ['a.vbrv', { '.vimbrel-support.json/x': '' }, 'current', 'Support manifest is not a regular file'],
])('%s beside %j in layout %s is refused, and nothing changes', async (name, others, layout, message) => {
  const films = folderWith({ [name]: '', ...others });
  const before = readdirSync(films);
  await expect(prepareAgentWorkspace(join(films, name), { layout: layout as never })).rejects.toThrow(
    message,
  );
  expect(readdirSync(films)).toEqual(before);
  expect(await agentWorkspaceInfo(join(films, name))).toMatchObject({ enabled: false });
});
