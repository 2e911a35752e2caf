/** The system's own dialogs for choosing files, by the programs that show them. */
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { findProgram } from './find-chromium.mjs';
import type { FileQuestion } from './host.ts';

export type FileTask = 'openFile' | 'openFolder' | 'saveFile';

interface Command {
  program: string;
  args: string[];
  /** What scripts read instead of having it written into their text. */
  env?: Record<string, string>;
}

const KDIALOG: Record<FileTask, string> = {
  openFile: '--getopenfilename',
  openFolder: '--getexistingdirectory',
  saveFile: '--getsavefilename',
};

/** Null where the system has no such program. */
export function fileDialogCommand(
  task: FileTask,
  { title = '', start = '', filters = [], isNew = false }: FileQuestion,
  platform: NodeJS.Platform = process.platform,
  find: (name: string) => string | undefined = findProgram,
): Command | null {
  // The extensions `vbrv` and `zip` become `*.vbrv *.zip`. Each program below wraps this pattern
  // in its own syntax.
  const patterns = filters.map(({ name, extensions }) => ({
    name,
    pattern: extensions.map((extension) => `*.${extension}`).join(' '),
  }));
  const env = { VIMBREL_TITLE: title, VIMBREL_START: start };
  if (platform === 'darwin') {
    return { program: 'osascript', args: ['-l', 'JavaScript', '-e', macScript(task, filters)], env };
  }
  if (platform === 'win32') {
    // Windows takes names and patterns in turn, all parted by bars, with semicolons inside a
    // pattern: `Projects|*.vbrv;*.zip`.
    const filter = patterns.map(({ name, pattern }) => `${name}|${pattern.replaceAll(' ', ';')}`).join('|');
    // The dialogs of Windows Forms need a single-threaded apartment, hence `-STA`.
    const args = ['-NoProfile', '-STA', '-Command', windowsScript(task)];
    return { program: 'powershell', args, env: { ...env, VIMBREL_FILTER: filter } };
  }
  const zenity = find('zenity');
  if (zenity) {
    // With `isNew` the command doesn't ask for a confirmation of overwriting, and nothing here
    // checks whether the chosen file exists.
    const saveFile = isNew ? ['--save'] : ['--save', '--confirm-overwrite'];
    const kind = { openFile: [], openFolder: ['--directory'], saveFile }[task];
    const filterArgs = patterns.map(({ name, pattern }) => `--file-filter=${name} | ${pattern}`);
    // A folder to begin in ends with a slash, else it would be selected in its own folder.
    const place = start && task !== 'saveFile' ? `${start.replace(/\/$/, '')}/` : start;
    // To begin in a folder, `/films` and `/films/` both give `/films/`, and `/` stays `/`. For
    // `saveFile` the start is a proposed file, so it gets no slash.
    return {
      program: zenity,
      args: ['--file-selection', `--title=${title}`, `--filename=${place}`, ...kind, ...filterArgs],
    };
  }
  const kdialog = find('kdialog');
  if (!kdialog) return null;
  const filter = patterns.map(({ name, pattern }) => `${name} (${pattern})`).join('\n');
  // An empty filter is left out rather than passed as an empty argument, and choosing a folder
  // takes none.
  const more = task === 'openFolder' || !filter ? [] : [filter];
  // The start is told by its position. Without the `.` in place of an empty one, kdialog would
  // take the filter for the start.
  return { program: kdialog, args: ['--title', title, KDIALOG[task], start || '.', ...more] };
}

const MAC_CALLS: Record<FileTask, string> = {
  openFile: 'chooseFile',
  openFolder: 'chooseFolder',
  saveFile: 'chooseFileName',
};

/**
 * Only the task and the extensions are written into the script, the latter as JSON, which is also
 * a valid JavaScript literal. Title and start are read from the environment when it runs. For
 * `saveFile`, `/films/a.zip` is split into the folder `/films/` and the name `a.zip`. The last
 * expression is the path, which osascript prints.
 */
function macScript(task: FileTask, filters: readonly { extensions: string[] }[]): string {
  const extensions = JSON.stringify(filters.flatMap((filter) => filter.extensions));
  return `ObjC.import('stdlib');
const app = Application.currentApplication();
app.includeStandardAdditions = true;
const start = $.getenv('VIMBREL_START');
const options = { withPrompt: $.getenv('VIMBREL_TITLE') };
const folder = ${task === 'saveFile'} ? start.replace(/[^/]*$/, '') : start;
if (${task === 'saveFile'}) options.defaultName = start.split('/').pop();
if (folder) options.defaultLocation = Path(folder);
if (${task === 'openFile'} && ${extensions}.length) options.ofType = ${extensions};
app.${MAC_CALLS[task]}(options).toString();`;
}

function windowsScript(task: FileTask): string {
  const dialog = {
    openFile: 'OpenFileDialog',
    openFolder: 'FolderBrowserDialog',
    saveFile: 'SaveFileDialog',
  }[task];
  // A folder dialog has no title or filter of its own, so its description carries the title.
  const setup =
    task === 'openFolder'
      ? '$d.Description = $env:VIMBREL_TITLE; $d.SelectedPath = $env:VIMBREL_START'
      : '$d.Title = $env:VIMBREL_TITLE; $d.Filter = $env:VIMBREL_FILTER; ' +
        (task === 'saveFile'
          ? '$d.FileName = $env:VIMBREL_START'
          : '$d.InitialDirectory = $env:VIMBREL_START');
  const answer = task === 'openFolder' ? '$d.SelectedPath' : '$d.FileName';
  // The output is set to UTF-8 because `askNatively` decodes it so; other encodings would garble
  // paths beyond ASCII. A cancelled dialog prints nothing, which becomes null there.
  return (
    'Add-Type -AssemblyName System.Windows.Forms; [Console]::OutputEncoding = [Text.Encoding]::UTF8; ' +
    `$d = New-Object System.Windows.Forms.${dialog}; ${setup}; if ($d.ShowDialog() -eq 'OK') { ${answer} }`
  );
}

/** The chosen path; null when the person cancels, which such programs tell by failing, or the signal closes the dialog. */
export async function askNatively(
  { program, args, env }: Command,
  signal: AbortSignal,
): Promise<string | null> {
  // A signal that has already aborted sends no further event, so the listener below would never
  // close the dialog.
  if (signal.aborted) return null;
  const child = spawn(program, args, {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: { ...process.env, ...env },
    windowsHide: true,
  });
  // Killing the program ends its output, so the reading below finishes with whatever came, usually
  // nothing, and gives null.
  signal.addEventListener('abort', () => child.kill());
  // A program that can't be started sends `error`, which makes the whole call fail. The exit code
  // isn't looked at: empty output is what tells a cancelled dialog.
  const failed = new Promise<never>((_, reject) => child.on('error', reject));
  const answer = await Promise.race([text(child.stdout), failed]);
  // Only the one line end that the program adds is removed, since spaces may belong to the file's
  // name.
  return answer.replace(/\r?\n$/, '') || null;
}
