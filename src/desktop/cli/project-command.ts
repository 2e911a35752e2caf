/** Reading the saved document, and writing the open project into a new package. */
import { resolve } from 'node:path';
import { AgentFailure } from '#core/agent/failure.ts';
import { withEffectIds } from '#core/agent/patch-records.ts';
import { isFiniteNumber, roundTo } from '#core/base/checks.ts';
import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { controlRequest } from '../system/control-socket.ts';
import { chosenProject } from './open-projects.ts';
import { optionValue, PROJECT_OPTIONS, readOptions, WrongArguments } from './options.ts';
import { readSavedProject } from './service-client.ts';
import type { Command } from './surroundings.ts';

/**
 * Five minutes, in milliseconds, since a package with all its media can take long to write.
 */
const EXPORT_MS = 300_000;

/**
 * Arguments are checked completely before a project is looked up, so a mistyped export fails
 * without asking the application for anything.
 */
export const projectCommand: Command = async ([operation, ...args]) => {
  if (operation === 'inspect') return inspect(args);
  const usage = 'Use project export <file.vbrv> [--used-only] [--include-history]';
  if (operation !== 'export') throw new WrongArguments(usage);
  const options = readOptions(args, {
    switches: ['--used-only', '--include-history'],
    values: PROJECT_OPTIONS,
  });
  const [file, ...others] = options.words;
  if (file === undefined) throw new WrongArguments(usage);
  refuseWords(others);
  const project = await chosenProject(options);
  // The path is made absolute here, because a relative one counts from the folder of this process,
  // which the receiver of the request needn't share.
  const body = {
    projectId: project.projectId,
    target: resolve(file),
    usedOnly: options.switches.has('--used-only'),
    includeHistory: options.switches.has('--include-history'),
  };
  const written = await controlRequest<object>('POST', '/export-project', { body, timeout: EXPORT_MS });
  // Commands that name no project mean the one that lies in the current folder, and that may be the copy now.
  const meant = await chosenProject(options).catch(() => null);
  // A lookup that fails counts like one that finds another project: in both cases the answer
  // carries the `--project` to add from now on.
  if (meant?.projectId === project.projectId) return written;
  const open = JSON.stringify(project.projectFile ?? project.root);
  return { ...written, next: `from this folder add --project ${open}: without it commands mean the copy` };
};

/**
 * Looks at the first word alone, which is enough to refuse the command; an empty list passes.
 */
function refuseWords([word]: readonly string[]): void {
  if (word !== undefined) throw new WrongArguments(`Unknown option: ${word}`);
}

/**
 * Without `--clip` the answer is the whole saved document as it is. With it, the answer is the one
 * clip together with its effect ranges, its track and, if one has the same `src`, its asset.
 */
async function inspect(args: string[]): Promise<object> {
  const options = readOptions(args, { values: [...PROJECT_OPTIONS, '--clip'] });
  refuseWords(options.words);
  const project = await chosenProject(options);
  const { document, revision } = await readSavedProject(project);
  const { projectId } = project;
  const id = optionValue(options, '--clip');
  if (id === undefined) return { projectId, revision, project: document };
  // Effects stored without an id get one here, so that the answer can name them.
  const clip = withEffectIds(document).layers?.find((layer) => layer.id === id);
  if (!clip) {
    const ids = (document.layers ?? []).map((layer) => layer.id);
    throw new AgentFailure(`No clip ${JSON.stringify(id)}. Clips: ${ids.join(', ')}`, 'NOT_FOUND');
  }
  const asset = document.assets?.find(({ src }) => src === clip.src);
  return {
    ...{ projectId, revision, clip, effectRanges: rangesOf(document, clip), track: trackOf(document, clip) },
    ...(asset && { asset: { id: asset.id, name: asset.name, dimensions: asset.dimensions } }),
  };
}

/** Everything that acts on a clip, and why some of it doesn't. */
function rangesOf({ tracks = [] }: StoredProject, clip: Layer): object[] {
  // A missing `enabled` counts as on; only an explicit false switches the range off.
  const own = (clip.effects ?? []).map((range) => ({
    ...range,
    stored: 'on the clip',
    active: range.enabled !== false,
  }));
  // The lanes of all tracks are searched, not just those of the clip's own, because a range names
  // its clip by `clipId`.
  const onLanes = tracks.flatMap((track) =>
    (track.effectTracks ?? []).flatMap((lane) =>
      (lane.effects ?? [])
        .filter((range) => range.clipId === clip.id)
        .map((range) => {
          // A hidden lane is named before a disabled range, so when both hold, showing the lane
          // reveals the second reason.
          const inactive =
            lane.visible === false ? 'lane hidden' : range.enabled === false ? 'range disabled' : undefined;
          return {
            ...range,
            lane: lane.id,
            track: track.id,
            ...timesInClip(range, clip),
            active: inactive === undefined,
            ...(inactive && { inactive }),
          };
        }),
    ),
  );
  return [...own, ...onLanes];
}

/**
 * Lane ranges are stored in project time and told from the clip's start: a range from 1.5 to 2 on
 * a clip that starts at 1 gives `at` 0.5 and `duration` 0.5. Without a finite start there are no
 * times, without a finite end no duration.
 */
function timesInClip({ start, end }: EffectSegment, clip: Layer): object {
  if (!isFiniteNumber(start)) return {};
  const at = roundTo(start - clipStart(clip), 1000);
  return { at, ...(isFiniteNumber(end) && { duration: roundTo(end - start, 1000) }) };
}

/**
 * Gives null when no stored track has the clip's track id. `ranges` counts everything on a lane,
 * including what belongs to other clips.
 */
function trackOf({ tracks = [] }: StoredProject, clip: Layer): object | null {
  const track = tracks.find(({ id }) => id === clipTrackId(clip));
  if (!track) return null;
  const lanes = (track.effectTracks ?? []).map(({ id, name, visible, effects = [] }) => ({
    id,
    name,
    visible,
    ranges: effects.length,
  }));
  return { id: track.id, name: track.name, visible: track.visible, lanes };
}
