/*
 * Runs the real dialogs against a real temporary folder, with a window that exists only as a stub.
 * Each test hands over a list of steps: whenever a dialog evaluates a script in its window, the
 * stub notes the value it was to show and gives back the next step as the person's answer. The
 * tests then compare the noted values and the path that comes out. System dialogs are played by a
 * shell script named zenity, put on an otherwise empty PATH. The folder is shared, so what one
 * test makes is still there for the next.
 */
import { EventEmitter } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { createDialogs } from './dialogs.ts';
import type { HostWindow } from './host.ts';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'dialogs-')));
mkdirSync(join(folder, 'Films'));
writeFileSync(join(folder, 'Films/old.mp4'), 'old');
writeFileSync(join(folder, 'notes.txt'), '');
// The links' targets are relative to the links' own folder. Linked must be listed as a folder and
// linked.mp4 as a file, while Lost leads nowhere and must appear in neither list.
symlinkSync('Films', join(folder, 'Linked'));
symlinkSync('Films/old.mp4', join(folder, 'linked.mp4'));
symlinkSync('gone', join(folder, 'Lost'));
afterAll(() => rmSync(folder, { recursive: true }));
afterEach(() => vi.unstubAllEnvs());

/** What the window shows at each step is noted, and answered by the next of the person's steps. */
function dialogs(steps: unknown[]) {
  // No program of the system's: the application's own window is asked.
  vi.stubEnv('PATH', '');
  const shown: Record<string, unknown>[] = [];
  const show = vi.fn(async () => {});
  const window: Partial<HostWindow> = {
    show,
    on() {},
    load: async () => {},
    destroy() {},
    async evaluate(script) {
      // The script reads as a name with one JSON value in brackets. The match runs from the first
      // bracket to the last, so brackets inside a text do no harm.
      shown.push(JSON.parse(/\((.*)\)$/s.exec(script)![1]!));
      // A step that is a promise keeps the dialog open until it settles.
      return steps.shift();
    },
  };
  return { shown, show, ...createDialogs(async () => window as HostWindow) };
}

test.runIf(process.platform === 'linux')(
  'a file is saved into a new folder, and replaces no other unasked',
  async () => {
    // The 1 answers the question about old.mp4 with its second button, so the file stays and the
    // folder is shown again.
    const { shown, saveFile } = dialogs([
      { go: './Films', name: 'Take 1.2' },
      { go: '/nowhere/at/all', name: 'Take 1.2' },
      { chosen: 'old', name: 'old' },
      1,
      { make: 'New', name: 'old' },
      { chosen: 'Take 1.2', name: 'Take 1.2' },
    ]);
    const filters = [{ name: 'MP4', extensions: ['mp4'] }];
    const file = await saveFile({ start: join(folder, 'film.mp4'), filters });
    expect(file).toBe(join(folder, 'Films/New/Take 1.2.mp4'));
    expect(existsSync(join(folder, 'Films/New'))).toBe(true);
    const films = join(folder, 'Films');
    expect(shown).toMatchObject([
      { path: folder, name: 'film.mp4', folders: ['Films', 'Linked'], files: ['linked.mp4'], problem: '' },
      { path: films, name: 'Take 1.2', files: ['old.mp4'], problem: '' },
      { path: '/nowhere/at/all', name: 'Take 1.2', problem: expect.stringMatching(/./) },
      { kind: 'warning', message: expect.stringContaining('old.mp4') },
      { path: films, name: 'old' },
      { path: join(films, 'New'), name: 'old', folders: [], files: [] },
    ]);
  },
);

test.runIf(process.platform === 'linux')(
  'a file that must be new takes no name that another has, or that is too long for the disk',
  async () => {
    // In UTF-8 this letter takes three bytes, so 90 of them make 270, more than the 255 that Linux
    // file systems commonly allow for a name.
    const steps = [
      { chosen: 'old', name: 'old' },
      { chosen: '가'.repeat(90), name: 'long' },
      { chosen: 'new', name: 'new' },
    ];
    const { shown, saveFile } = dialogs(steps);
    const films = join(folder, 'Films');
    const filters = [{ name: 'MP4', extensions: ['mp4'] }];
    expect(await saveFile({ start: join(films, 'old.mp4'), filters, isNew: true })).toBe(
      join(films, 'new.mp4'),
    );
    const problem = expect.stringMatching(/./);
    expect(shown).toMatchObject([{ problem: '' }, { name: 'old', problem }, { name: 'long', problem }]);
  },
);

test.runIf(process.platform === 'linux')(
  'the system’s own dialog begins in a folder that is there',
  async () => {
    const programs = join(folder, 'programs');
    mkdirSync(programs);
    writeFileSync(join(programs, 'zenity'), '#!/bin/sh\necho "$3"', { mode: 0o755 });
    const { openFile, openFolder, saveFile } = dialogs([]);
    // This has to follow the call of dialogs, which empties PATH.
    vi.stubEnv('PATH', programs);
    const gone = join(folder, 'Films/2024/Trip');
    // Without an owner the three dialogs run side by side, and none ends another.
    const begun = await Promise.all(
      [openFile, openFolder, saveFile].map((choose) => choose({ start: gone })),
    );
    const films = `--filename=${folder}/Films/`;
    expect(begun).toEqual([films, films, `${films}Trip`]);
  },
);

test.runIf(process.platform === 'linux').each([
  ['the system’s own', 'exec sleep 60'],
  ['our', null],
])('%s dialog goes when it is asked for again, and with its window', async (name, script) => {
  const { openFile, shown, show, raise } = dialogs([new Promise(() => {}), new Promise(() => {})]);
  const programs = join(folder, name);
  mkdirSync(programs);
  const begun = join(programs, 'begun');
  if (script) {
    const file = join(programs, 'zenity');
    // Each start adds one line break to the file, so its length is the number of starts. PATH is
    // set again because sleep is not in the stubbed one.
    writeFileSync(file, `#!/bin/sh\necho >>'${begun}'\nPATH=/usr/bin:/bin ${script}`, { mode: 0o755 });
    vi.stubEnv('PATH', programs);
  }
  const count = () => (script ? existsSync(begun) && readFileSync(begun).length : shown.length);
  const owner = new EventEmitter() as unknown as HostWindow & EventEmitter;
  const first = openFile({ start: folder, owner });
  // The first must be on show before the second is asked for. Ended any earlier, it would never be
  // shown, and the count would not reach two.
  await vi.waitFor(() => expect(count()).toBe(1), 30_000);
  const second = openFile({ start: folder, owner });
  expect(await first).toBeNull();
  await vi.waitFor(() => expect(count()).toBe(2), 30_000);
  raise(owner);
  // Only our own window can be raised, and only the second dialog's, as the first has been
  // replaced.
  expect(show).toHaveBeenCalledTimes(script ? 0 : 1);
  owner.emit('closed');
  expect(await second).toBeNull();
});
