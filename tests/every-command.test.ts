/** Whatever commands are used, a project that was closed opens again as it was. `npm run try-commands` tries more of them. */
import { expect, test, vi } from 'vitest';
import { runCommands } from './every-command/run.ts';
import { shortestList } from './every-command/shortest-list.ts';
import { openWorkplace } from './every-command/workplace.ts';

vi.setConfig({ testTimeout: 1_800_000 });

const workplace = openWorkplace();

test('a project opens again as it was, whatever was done to it', async () => {
  const told: string[] = [];
  // A short sample: one project, seven commands, and a fixed seed for the choices.
  const { held } = await runCommands(workplace, {
    ...{ seed: 1, projects: workplace.projects.slice(0, 1), commands: 7, hasty: true },
    // True only before the first round, so exactly one is played and `held` has to be 1.
    mayGoOn: (rounds) => rounds < 1,
    report: (line) => told.push(line),
  });
  // Checked first, so that a failure shows the reported lines and not just a number.
  expect(told).toEqual([]);
  expect(held).toBe(1);
});

test('a fault is narrowed down to what leads there', async () => {
  // Makes a fault that appears only when all needed letters are in the list, whatever else is
  // there.
  const fails = (needed: string) => async (some: readonly string[]) =>
    [...needed].every((letter) => some.includes(letter));
  expect(await shortestList([...'abcdefgh'], fails('cf'))).toEqual(['c', 'f']);
  expect(await shortestList([...'abcdefgh'], fails('d'))).toEqual(['d']);
  // Here the fault never appears, and nothing may be left.
  expect(await shortestList([...'abc'], fails('x'))).toEqual([]);
});
