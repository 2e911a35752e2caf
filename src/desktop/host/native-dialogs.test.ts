/*
 * Checks the commands that `fileDialogCommand` builds, without starting any of them. The platform
 * and the lookup of programs are passed in, so the results don't depend on the machine that runs
 * the tests.
 */
import { expect, test } from 'vitest';
import { fileDialogCommand } from './native-dialogs.ts';

const question = {
  title: 'Open "it"',
  start: '/films',
  filters: [{ name: 'Projects', extensions: ['vbrv', 'zip'] }],
};
/**
 * `only('kdialog')` finds `/bin/kdialog` and nothing else, so the search for zenity, which comes
 * first, fails and the second choice is reached.
 */
const only = (name: string) => (asked: string) => (asked === name ? `/bin/${name}` : undefined);

test.each([
  [
    'zenity',
    ['--file-selection', '--title=Open "it"', '--filename=/films/', '--file-filter=Projects | *.vbrv *.zip'],
  ],
  ['kdialog', ['--title', 'Open "it"', '--getopenfilename', '/films', 'Projects (*.vbrv *.zip)']],
])('files are chosen with %s', (program, args) => {
  expect(fileDialogCommand('openFile', question, 'linux', only(program))).toEqual({
    program: `/bin/${program}`,
    args,
  });
});

test('a system without such a program leaves the question to us', () => {
  expect(fileDialogCommand('openFile', question, 'linux', () => undefined)).toBeNull();
});

test.each(['darwin', 'win32'] as const)(
  'on %s nothing of the question becomes part of a script',
  (platform) => {
    const command = fileDialogCommand('saveFile', question, platform)!;
    expect(command.env).toMatchObject({ VIMBREL_TITLE: question.title, VIMBREL_START: '/films' });
    // The title and the path may appear in `env` alone.
    expect(command.args.join()).not.toMatch(/films|"it"/);
  },
);
