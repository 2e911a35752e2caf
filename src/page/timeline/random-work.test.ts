/** A person at work with keys, menus and the pointer, in one project and then in another. */
import { expect, test } from 'vitest';
import { clipStart } from '#core/clips/clips.ts';
import { type RandomSource, randomSource, savable, WAV } from '#core/document/testing.ts';
import { sceneTimelineProject } from '#core/edits/scenes/scene-edit.ts';
import { contentEdits } from '#core/edits/testing-contents.ts';
import type { DragEdge } from '#core/effects/time-range.ts';
import type { PresetId } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { addEffectToClip } from '../session/commands/add-effect.ts';
import {
  closeGapBefore,
  deleteByKey,
  moveTrack,
  removeSelected,
  resetClip,
  rippleDelete,
  splitAtPlayhead,
} from '../session/commands/clip-commands.ts';
import { holdFrame } from '../session/commands/clip-parts.ts';
import { copySelection, duplicateSelection, pasteClipboard } from '../session/commands/clipboard.ts';
import { finishEdit, markerEdit, selectedClipIds } from '../session/commands/commands.ts';
import {
  addInnerTrack,
  makeEmptyGroup,
  makeGroup,
  relocateMembers,
  ungroup,
} from '../session/commands/group-commands.ts';
import { moveToTrack } from '../session/commands/move-to-track.ts';
import { alignClips, mirrorPicked, turnPicked } from '../session/commands/placements.ts';
import {
  addAudioTrack,
  addMediaTrack,
  deleteMediaTrack,
  reorderProjectTrack,
} from '../session/commands/tracks.ts';
import { changeLiveVideo } from '../session/films-in-step.ts';
import { stepHistory } from '../session/history/history.ts';
import { currentEntry } from '../session/history/history-list.ts';
import type { Snapshot } from '../session/history/history-types.ts';
import { same, snapshot } from '../session/history/snapshot.ts';
import { panels, type SceneLaneHandle } from '../session/panels.ts';
import { select, selectRange, selectTogether, toggleMulti } from '../session/selection.ts';
import { clipsOutsideScene, effectRows } from '../session/selection-sets.ts';
import { active, session } from '../session/session.ts';
import { blindStage, clip, layer, messages, openProject } from '../session/testing.ts';
import { dragClip } from './drags/clip-drag.ts';
import { dragRange } from './drags/range-drag.ts';
import type { TimelineDrag } from './drags/timeline-drag.ts';

/**
 * Above this count workAtRandom runs only `remove`, so that the project cannot grow with every
 * paste and split. One command may still pass the limit by several clips.
 */
const MAX_CLIPS = 25;

/** What the timeline offers: while it shows one scene alone, nothing outside of that. */
const shown = (): Project => sceneTimelineProject(session.state, panels.sceneLane?.activeId);
/**
 * Picks from shown(), so with one scene on show a clip of another scene is never the target. There
 * must be a clip to pick, which workAtRandom checks before it runs a command.
 */
const anyClip = (random: RandomSource): Layer => random.pick(shown().layers);
const anyTrack = (random: RandomSource): string => random.pick(shown().tracks!).id;
/**
 * `move` stands twice, which makes it half of all drags, with a quarter for each edge.
 */
const anyEdge = (random: RandomSource): DragEdge => random.pick<DragEdge>(['move', 'move', 'start', 'end']);

/** Some steps of the pointer, and then a release or Escape. */
function dragAtRandom(drag: TimelineDrag | null, random: RandomSource): void {
  // A drag may be refused with null, and then there is nothing to move or let go.
  if (!drag) return;
  // The bound is drawn again before every step, so long drags are rarer than short ones.
  for (let step = 0; step <= random.integer(3); step++) {
    // Half of the moves name no track at all, a quarter give null and a quarter a real track.
    // anyTrack is called whichever is picked, as the list is built first.
    const trackId = random.pick([undefined, undefined, null, anyTrack(random)]);
    // The values are independent of each other and of the step before, so the pointer jumps about.
    // A draw of 0.25 gives a delta of -4, one of 0.75 gives 4.
    drag.move({
      time: random.next() * 20,
      delta: random.next() * 16 - 8,
      reach: random.pick([0, 0.2]),
      grid: random.pick([0, 0.5]),
      altKey: random.chance(0.3),
      under: { trackId },
    });
  }
  if (random.chance(0.2)) drag.revert();
  else drag.end();
}

/**
 * Each command works on whatever selection and clipboard the ones before have left, so it must
 * cope with none. The keys are also the names that the tests count, leave out and report.
 */
const commands: Readonly<Record<string, (random: RandomSource) => void>> = {
  select: (random) => select(anyClip(random).id),
  pick: (random) => toggleMulti(anyClip(random).id),
  selectEffect(random) {
    // A project without effects has no row to pick from, and the command then does nothing.
    const row = random.pick(effectRows(shown()));
    const range = row && random.pick(row.lane.effects);
    if (range) selectRange(row.track.id, row.lane.id, range);
  },
  split: () => splitAtPlayhead(),
  copy: () => copySelection(),
  cut: () => copySelection(true),
  paste: (random) => pasteClipboard({ at: random.next() * 30 }),
  duplicate: () => duplicateSelection(),
  remove(random) {
    // Selects first, so that there is something to remove. The limit on clips depends on this
    // command making the project smaller.
    select(anyClip(random).id);
    removeSelected();
  },
  deleteKey: (random) => deleteByKey({ shiftKey: random.chance(0.5) }),
  ripple: (random) => rippleDelete(selectedClipIds(), random.chance(0.3)),
  closeGap: (random) => closeGapBefore(anyClip(random)),
  reset: () => resetClip(),
  group(random) {
    // The three draws may hit the same clip. The set drops repeats, so one to three clips are
    // grouped.
    selectTogether([...new Set([anyClip(random), anyClip(random), anyClip(random)])]);
    makeGroup();
  },
  emptyGroup: (random) => makeEmptyGroup(random.next() * 10),
  ungroup: () => ungroup(),
  innerTrack(random) {
    const group = active();
    if (group?.group) addInnerTrack(group.id, random.pick(['media', 'audio']));
  },
  relocate(random) {
    // Without a group in sight both choices below are null, and the clip goes to no group.
    const group = random.pick(shown().layers.filter((layer) => layer.group));
    relocateMembers([anyClip(random).id], random.pick([null, group?.id ?? null]), random.chance(0.3));
  },
  turn: (random) => turnPicked(random.pick([90, -90, 33])),
  mirror: (random) => mirrorPicked(random.pick(['x', 'y'])),
  align: (random) => alignClips(random.pick(['left', 'center', 'bottom'])),
  addTrack: (random) => random.pick([addMediaTrack, addAudioTrack])(),
  removeTrack: (random) => deleteMediaTrack(anyTrack(random)),
  orderTracks(random) {
    // Reordering leaves it to the caller to finish the edit, and only when its result says that
    // there is one.
    if (reorderProjectTrack(anyTrack(random), anyTrack(random), random.chance(0.5))) finishEdit();
  },
  moveTrack: (random) => moveTrack(random.pick([1, -1])),
  moveToTrack: (random) => moveToTrack(anyClip(random).id, random.pick([null, anyTrack(random)])),
  effect(random) {
    const presets: PresetId[] = ['shake', 'enter', 'exit', 'zoom', 'move', 'rotate', 'blur', 'light'];
    addEffectToClip(active() ?? undefined, random.pick(presets), random.next() * 10);
  },
  drag: (random) => dragAtRandom(dragClip(anyClip(random).id, anyEdge(random)), random),
  dragEffect(random) {
    const row = random.pick(effectRows(shown()));
    const range = row && random.pick(row.lane.effects);
    if (!range) return;
    // All three ids are needed, since lanes may hold ranges of the same id.
    const address = { trackId: row.track.id, laneId: row.lane.id, id: range.id };
    dragAtRandom(dragRange(address, anyEdge(random)), random);
  },
  /** Some work of an editor on any clip. */
  content(random) {
    const edits = Object.values(contentEdits);
    // These edits change the live project directly. markerEdit around them has to make the step in
    // the history, or the check after each command fails.
    markerEdit(() => random.pick(edits)(session.state, random));
  },
};

/**
 * Clears the selection on a copy, so two states that differ only in what is selected count as the
 * same document.
 */
function saved({ ...project }: Project): Project {
  return savable({ ...project, selectedLayerId: null, selectedTrackId: null, selectedEffectTrackId: null });
}

async function step(delta: 1 | -1): Promise<void> {
  // Taken before the step, since stepHistory moves the index.
  const target = session.historyIndex + delta;
  stepHistory(delta);
  // Waits for a timer, so that promise callbacks already queued by the step run before the index
  // is read.
  await new Promise((resolve) => setTimeout(resolve));
  expect(session.historyIndex, messages.at(-1)).toBe(target);
}

function openAnother(random: RandomSource): void {
  const size = random.pick([
    { width: 1280, height: 720 },
    { width: 1080, height: 1920 },
    { width: 320, height: 320 },
  ]);
  // Clips a and b overlap from 2 to 4 seconds, and both media are longer than their clips: 10
  // seconds of film for 6 on the timeline, 60 of sound for 8.
  const layers = [
    clip('a', 0, 4),
    clip('b', 2, 6),
    clip('film', 3, 9, { video: { duration: 10, speed: 1 } as never }),
    clip('sound', 0, 8, { src: WAV, video: { duration: 60 } as never }),
  ];
  openProject(layers, { ...size, fps: random.pick([24, 30, 60]) }, { stage: blindStage() });
}

/** All steps lead back to the beginning and forth to the end, each to the very document that it was. */
async function expectEveryStep(states: ReadonlyMap<Snapshot, string>): Promise<void> {
  const told = () => JSON.stringify(saved(session.state));
  const steps = session.history as Snapshot[];
  // Collected before the first step back. The text kept when a step was recorded wins over its
  // content now, so a snapshot that was changed in place afterwards shows up as a difference.
  // Steps not in the map, such as the one from opening, are taken as they are.
  const wanted = steps.map((entry) => states.get(entry) ?? JSON.stringify(saved(entry)));
  // With four steps and the index at 3, this checks 2, 1 and 0, and the loop after it 1, 2 and 3.
  // The session ends at its last step, so work can go on from there.
  while (session.historyIndex > 0) {
    await step(-1);
    expect(told()).toBe(wanted[session.historyIndex]);
  }
  while (session.historyIndex < steps.length - 1) {
    await step(1);
    expect(told()).toBe(wanted[session.historyIndex]);
  }
}

async function workAtRandom(seed: number, count: number, done: Set<string>): Promise<void> {
  // Every choice of the run comes from this one source, so the seed in an error message is enough
  // to repeat it.
  const random = randomSource(seed);
  const names = Object.keys(commands);
  openAnother(random);
  /** What each step was when it was recorded. */
  const states = new Map<Snapshot, string>();
  for (let at = 0; at < count; at++) {
    const name = session.state.layers.length > MAX_CLIPS ? 'remove' : random.pick(names);
    try {
      // Moves the playhead before each command, as splitting, for one, depends on where it stands.
      session.frame = random.integer(session.state.durationInFrames);
      const before = currentEntry();
      // With no clips or no tracks left, anyClip and anyTrack would have nothing to pick, so
      // another project is opened instead.
      if (session.state.layers.length && session.state.tracks!.length) commands[name]!(random);
      else openAnother(random);
      const entry = currentEntry()!;
      // The live project must equal the current step. A command that changes something without
      // recording it fails here at once, not at some later undo.
      expect(same(snapshot(), entry), 'something is left that no step holds').toBe(true);
      // Compares the objects themselves: a command that recorded nothing leaves the same entry in
      // place.
      if (entry !== before) {
        // Kept as text, which later edits cannot reach. The map is keyed by the entry itself, so
        // steps of projects opened earlier do no harm.
        states.set(entry, JSON.stringify(saved(entry)));
        done.add(name);
      }
      // About three times in 300 steps the whole history is walked in the middle of the work, so
      // that later commands also run after undo and redo.
      if (random.chance(0.01)) await expectEveryStep(states);
      if (random.chance(0.01)) openAnother(random);
    } catch (error) {
      // Adds what is needed to repeat the failure, and keeps the original error as its cause.
      throw new Error(`seed ${seed}, step ${at}: ${name}`, { cause: error });
    }
  }
  await expectEveryStep(states);
}

// Runs two seeds of 300 steps in any case, and up to eight while some command has not yet counted
// as done: 600 to 2400 steps.
test('whatever a person does, it can be saved, undone to the beginning and redone to the end', async () => {
  const done = new Set<string>();
  // These need not make a step in the history, so they are not waited for.
  const choices = ['select', 'pick', 'selectEffect', 'copy'];
  const left = () => Object.keys(commands).filter((name) => !done.has(name) && !choices.includes(name));
  // Some need what others have made, which seldom comes together.
  for (let seed = 1; seed <= 2 || (left().length && seed <= 8); seed++) await workAtRandom(seed, 300, done);
  // A failure lists the commands by name, so one that has silently stopped doing anything is
  // noticed.
  expect(left()).toEqual([]);
  // Quick by itself, but the suite leaves it a small part of the machine.
}, 240_000);

/** Three scenes on the same tracks, of which the timeline shows one alone, with an effect on each clip. */
function openScene(random: RandomSource): void {
  const video = { duration: 20, speed: 1, loop: false } as Layer['video'];
  // They follow each other without a gap: 0 to 6, 6 to 12 and 12 to 18 seconds.
  const scenes = ['first', 'second', 'third'].map((id, index) => ({
    id,
    name: id,
    start: index * 6,
    end: index * 6 + 6,
  }));
  // Clips of the first scene have plain ids such as `film`, later ones `film-second`. `next`
  // overrides its track and so shares that of `film`: in the third scene it runs from 15 to 16.5
  // seconds.
  const clips = scenes.flatMap(({ id: sceneId, start }, index) => {
    const on = (trackId: string, from: number, to: number, more: Partial<Layer> = {}) =>
      clip(index ? `${trackId}-${sceneId}` : trackId, start + from, start + to, {
        trackId,
        sceneId,
        ...more,
      });
    return [
      on('film', 0, 2, { video }),
      on('next', 3, 4.5, { trackId: 'film', video }),
      on('title', 1, 3),
      on('sound', 0, 4, { src: WAV, video }),
    ];
  });
  openProject(clips, { scenes, durationInFrames: 600 }, { stage: blindStage() });
  // Sound clips are passed over and get no blur.
  for (const { id } of clips.filter(({ src }) => src !== WAV)) addEffectToClip(layer(id), 'blur', 0);
  const { id: activeId } = random.pick(scenes);
  // A stub with just enough for the commands: shown() reads activeId, and the two methods do
  // nothing.
  panels.sceneLane = { activeId, deselect() {}, showAll() {} } as unknown as SceneLaneHandle;
}

test('while the timeline shows one scene, what is outside of it stays as it is, whatever a person does', () => {
  // `content` is left out because it is handed the whole project, not only the scene on show.
  const { content: _, ...others } = commands;
  // These rely on a selected clip, which the loop below provides before each command.
  const more: typeof commands = {
    speed: (random) =>
      markerEdit(() => changeLiveVideo(session.selectedId!, { speed: random.pick([0.8, 2]) })),
    hold: (random) =>
      markerEdit(() => holdFrame(active()!, session.frame / session.state.fps, random.next())),
    // The second removal starts from whatever the first has left selected, which must not be a
    // clip outside the scene.
    deleteTwice() {
      removeSelected();
      removeSelected();
    },
  };
  for (const [name, command] of Object.entries({ ...others, ...more })) {
    for (let seed = 1; seed <= 8; seed++) {
      // Each command gets a fresh source and a fresh project, so under one seed all of them start
      // with the same scene and the same pressed clip.
      const random = randomSource(seed);
      openScene(random);
      const pressed = anyClip(random);
      select(pressed.id);
      // Puts the playhead shortly after the clip's start: for a start at 6 seconds, a draw of 0.5
      // and 30 frames per second, that is frame 195.
      session.frame = Math.round((clipStart(pressed) + random.next()) * session.state.fps);
      // Fixed before the command runs, so clips that it creates are not compared.
      const hidden = clipsOutsideScene();
      // Gathers the hidden clips and the effects that belong to them, by id. One that was deleted
      // is then a missing key, while a new order among the layers makes no difference.
      const told = () => {
        const clips = session.state.layers.filter(({ id }) => hidden.has(id));
        const ranges = effectRows().flatMap(({ lane }) => lane.effects);
        const effects = ranges.filter(({ clipId }) => hidden.has(clipId!));
        return Object.fromEntries([...clips, ...effects].map((item) => [item.id, item]));
      };
      // told() returns the live objects. Without the clone, a change made in place would alter
      // both sides and go unseen.
      const before = structuredClone(told());
      command(random);
      expect(told(), `${name}, seed ${seed}`).toEqual(before);
    }
  }
}, 240_000);
