/** A person and an agent at work on one project, as it goes to the disk and comes back. */
import { expect, test } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { clone } from '#core/base/clone.ts';
import { isGroup } from '#core/document/group-model.ts';
import { normalizeProject } from '#core/document/project.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { type RandomSource, randomSource, savable, testProject } from '#core/document/testing.ts';
import { edits } from '#core/edits/testing-edits.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { expanded, opened, written } from './testing/documents.ts';

const MAX_CLIPS = 40;

/** The effects of clips that last a frame at least. */
function countRanges({ layers = [], tracks = [], fps = 30 }: StoredProject): number {
  const isShown = ({ timing }: Layer) => !timing || ((timing.end ?? Infinity) - timing.start) * fps >= 1;
  const shown = layers.filter(isShown);
  const ids = new Set<string | undefined>(shown.map(({ id }) => id));
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []).flatMap(({ effects }) => effects);
  return (
    shown.flatMap(({ effects = [] }) => effects).length + lanes.filter(({ clipId }) => ids.has(clipId)).length
  );
}

function anyOperation(
  { layers, tracks = [], scenes = [], durationInFrames, fps }: Project,
  random: RandomSource,
): object {
  const time = () => Math.round((random.next() * 1.5 * durationInFrames) / fps);
  const start = time();
  const timing = { start, end: start + 1 + random.integer(8) };
  const clip = random.pick(layers)?.id;
  const other = random.pick(layers)?.id;
  const effects = [
    { at: random.integer(3), duration: 1, effect: { preset: random.pick(['shake', 'fade', 'enter']) } },
  ];
  const text = { content: 'word '.repeat(1 + random.integer(99)), fontSize: 12 + random.integer(200) };
  const size = { width: 64 + random.integer(2000), height: 64 + random.integer(2000) };
  const id = random.id('agent');
  const groupId = random.pick(layers.filter(isGroup))?.id;
  return random.pick<object>([
    { op: 'add', clip: { id, src: random.pick(['a.png', 'a.mp4', 'a.wav']), timing, effects } },
    { op: 'add', clip: { id, text, timing, effects } },
    { op: 'add', clip: { id, text, timing, trackId: random.pick(tracks)?.id } },
    { op: 'add', scene: { id, name: id, ...timing } },
    { op: 'add', marker: { time: start } },
    { op: 'add', clip: { id, src: random.pick(['a.png', 'a.mp4', 'a.wav']), timing, effects, groupId } },
    { op: 'set', clip, value: { timing } },
    { op: 'set', clip: groupId, value: { timing, groupSpeed: random.pick([0.5, 1, 2]) } },
    { op: 'set', clip, value: { groupId: random.pick([groupId, null]) } },
    { op: 'set', clip, value: { text: 'Other words' } },
    { op: 'set', clip, value: { placement: { x: random.integer(900) } } },
    { op: 'set', project: true, value: random.chance(0.5) ? size : { fps: random.pick([24, 25, 60]) } },
    { op: 'effects', clip, effects },
    { op: 'move', clip, by: random.integer(9) - 4 },
    { op: 'move', clip, to: start, track: random.pick(tracks)?.id },
    { op: 'remove', clip, cascade: true, ripple: random.chance(0.3) },
    { op: 'remove', track: random.pick(tracks)?.id, cascade: true },
    { op: 'transition', from: clip, to: other, type: 'dissolve' },
    { op: 'freeze', clip, at: start, duration: 1 },
    { op: 'close-gap', track: random.pick(tracks)?.id },
    { op: 'reframe', ...size },
    { op: 'shift', clips: [clip], x: 50 },
    { op: random.pick(['store', 'remove', 'register']), scene: random.pick(scenes)?.id },
  ]);
}

function workAtRandom(seed: number, steps: number): number {
  const random = randomSource(seed);
  const names = Object.keys(edits);
  let project = opened(written(testProject([], { tracks: [] })));
  let patches = 0;
  for (let step = 0; step < steps; step++) {
    const byAgent = random.chance(0.5);
    const name = project.layers.length > MAX_CLIPS ? 'removeClip' : random.pick(names);
    const operation = anyOperation(project, random);
    const told = `seed ${seed}, step ${step}: ${byAgent ? JSON.stringify(operation) : name}`;
    let document: StoredProject;
    try {
      if (byAgent) {
        document = applyPatch(written(project), operation).project;
        if (!validateProjectStructure(document).ok) continue;
        normalizeProject(expanded(document));
        patches++;
      } else {
        const edited = clone(project);
        edits[name]!(edited, random);
        assertScenes(edited);
        document = written(savable(edited));
      }
    } catch (error) {
      if (error instanceof TypeError || error instanceof RangeError) throw new Error(told, { cause: error });
      continue;
    }
    try {
      project = opened(document);
      savable(project);
      expect(countRanges(project), 'effects').toBe(countRanges(document));
      expect(opened(written(project))).toEqual(project);
    } catch (error) {
      throw new Error(told, { cause: error });
    }
  }
  return patches;
}

test('whatever a person and an agent do to a project, it can be saved, and opens as it was', () => {
  for (const seed of [1, 2]) expect(workAtRandom(seed, 300)).toBeGreaterThan(50);
  // Quick by itself, but the suite leaves it a small part of the machine.
}, 240_000);
