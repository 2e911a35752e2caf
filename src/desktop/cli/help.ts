/** The tool's own help, for agents. */
import { AgentFailure } from '#core/agent/failure.ts';
import { appVersion } from '../system/version.ts';
import { HELP_TOPICS } from './help-topics.ts';

/**
 * Answers requests for help from the words of the command line alone, and holds the long usage
 * text. Without a command, or with a help option in its place, helpText gives that whole text. For
 * "help" and a topic it looks in HELP_TOPICS first and then lets usageOf cut the lines about that
 * one command out of the usage text. So that text is also data that gets parsed, and its spacing
 * matters.
 */
const HELP_OPTIONS = ['--help', '-h'];
/**
 * Listed in the failure message only. A command that has just a usage line can be asked for as
 * well, though it isn't named here.
 */
const TOPICS = [...HELP_TOPICS.keys()].join(', ');

/** The text that these arguments ask for, or null when they ask for none. */
export function helpText([command, ...rest]: readonly string[]): string | null {
  if (command === undefined || HELP_OPTIONS.includes(command)) return usage();
  if (command === 'help') {
    const [topic] = rest;
    if (topic === undefined) return usage();
    const text = HELP_TOPICS.get(topic) ?? usageOf(topic);
    if (text !== undefined) return text;
    throw new AgentFailure(`No help for ${topic}. Topics: ${TOPICS}`, 'UNKNOWN_COMMAND');
  }
  // The option counts anywhere behind the command, even after other words and options.
  const isAsked = rest.some((word) => HELP_OPTIONS.includes(word));
  // There is no fallback to usageOf here: a command without a topic gives null even when help was
  // asked for.
  return (isAsked && HELP_TOPICS.get(command)) || null;
}

/** What the usage text says of a command that has no topic of its own. */
function usageOf(command: string): string | undefined {
  // A line can hold several forms parted by " | ", and each counts by its first word. The line
  // with "save | refresh-media [path…] | wait (" therefore answers to save, refresh-media and
  // wait.
  const names = (line: string) =>
    line.split(/vimbrel | \| /).some((form) => form.split(/[\s:]/)[0] === command);
  const lines = usage().split('\n').slice(1);
  const found = lines.flatMap((line, index) => {
    if (!line.startsWith('  vimbrel ') || !names(line)) return [];
    // The number of indented notes below the line. Two follow the line of patch, so findIndex
    // gives 2 and three lines are taken. It gives -1 when nothing less indented comes after, and
    // then the line stands alone.
    const notes = lines.slice(index + 1).findIndex((next) => !next.startsWith('       '));
    return lines.slice(index, index + 1 + Math.max(0, notes));
  });
  return found.length ? found.map((line) => line.slice(2)).join('\n') : undefined;
}

/**
 * usageOf relies on this layout: two spaces before "vimbrel", " | " between forms, and at least
 * seven spaces before a note that belongs to the command above it.
 */
const usage = () => `vimbrel ${appVersion()} — work with projects open in the VIMBREL desktop app

  vimbrel open <file.vbrv | legacy project>     open a project in the app (starts the app if needed)
  vimbrel guide                                  VBRV asset/CLI workflow (no cache-file editing)
  vimbrel projects                               projects open in the app
  vimbrel assets list | inspect <id> | preview <id> [--output <file>]
  vimbrel assets search <words…> [--limit n] [--kind image|video|audio]   find pictures, videos and audio by content (AI search)
  vimbrel assets import <file> [--name <display-name>] | replace <id> <file> | remove <id>
  vimbrel assets deletion-requests | deletion-status <request-id> [--wait]
  vimbrel assets export <id> --output <file>       copy an original asset out of the document
  vimbrel project inspect                         read the saved document as JSON
  vimbrel project export <file.vbrv> [--used-only] [--include-history]
       asset/project commands select the open document with --project <file.vbrv>
  vimbrel validate [project.vimbrel]             check a project file or folder offline (no app needed)
  vimbrel init [file.vbrv | folder]              prepare AGENTS.md and CLI instructions beside the project
  vimbrel layout <s> [--all]                     where each visible clip is drawn at that moment (canvas px boxes, cut edges)
  vimbrel timeline index | status | cancel | search <query> | seek <kind> <id> --time <s>
  vimbrel state [--brief] | frame <s> [--width px] [--revision <hash>] | sheet [from] [to] | media [name…] | audio [clip…] [--axis relative|timeline] [--from s --to s] | show <s> [--note text]
  vimbrel save | refresh-media [path…] | wait (--revision <hash> | --latest)
  vimbrel patch <ops.json | - | '[{"op":…}]'> [--folder <workdir>] (--compare [--time s | --from s --to s --count n] | --comparison <id> | --no-compare | --dry-run)
       edits by id on the current revision: set, effects, add, remove, move, contour, reframe, shift — validated, applied and loaded in one step;
       every result has a text summary of the changes; --compare applies at once when no change can alter a frame
  vimbrel export --format mp4|prores-mov|png-zip|wav|mp3 [--project <file.vbrv>]   the open project's current saved revision
  vimbrel cancel-export
  vimbrel node [script | -] [arguments…]         run a script file, or a module from standard input, on the app's own runtime

Choosing the project: --project <file.vbrv> on a command, or once per shell VIMBREL_PROJECT=<file.vbrv>; otherwise the
project open in (or beside) the current folder, or the only project open in the app.
vimbrel help <command> explains one command (patch, reframe, layout, effects, assets, state, frame, sheet, audio, export, search) with examples;
vimbrel help effects <preset> lists one preset's fields; vimbrel schema [clip|effect|text|shape|placement|track] prints the JSON schema.
Legacy whole-document commands: compare / apply proposal.json (use patch instead).
Enable agent mode in the AI panel, or run vimbrel init, to prepare a workspace guide.`;
