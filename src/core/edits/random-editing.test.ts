import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { historyLabel } from '../document/edit-history.ts';
import { assertScenes } from '../document/scene-model.ts';
import { randomSource, savable, testProject } from '../document/testing.ts';
import { sceneFrame } from '../frame/scene.ts';
import type { Project } from '../records/project.ts';
import { LanesFull } from './effect-placement.ts';
import { edits } from './testing-edits.ts';
import { expectSamePlayback } from './testing-playback.ts';

const MAX_CLIPS = 60;

/**
 * Edits a growing project at random. After each edit the project must be one that can be saved and drawn, and
 * after a refused one the very same as before. Edits that only cut, group or shift clips change nothing that these play.
 */
function editAtRandom(seed: number, steps: number): Set<string> {
  const random = randomSource(seed);
  const names = Object.keys(edits);
  const done = new Set<string>();
  const history: string[] = [];
  let project: Project = testProject([], { tracks: [] });
  for (let step = 0; step < steps; step += 1) {
    const name = project.layers.length > MAX_CLIPS ? 'removeClip' : random.pick(names);
    const edited = clone(project);
    const told = `seed ${seed}, step ${step}: ${name}`;
    try {
      edits[name]!(edited, random);
      // What the editor tests before it records an edit.
      assertScenes(edited);
    } catch (error) {
      // A refusal is an error with a reason; those that JavaScript itself throws are faults of the code.
      const isRefusal = error instanceof LanesFull || (error as Error).constructor === Error;
      if (!isRefusal) throw new Error(told, { cause: error });
      continue;
    }
    try {
      const saved = savable(edited);
      const frame = random.integer(saved.durationInFrames);
      expect(sceneFrame(saved, frame).width).toBe(saved.width);
      historyLabel(project, saved);
      expectSamePlayback(name, project, saved);
      history.push(JSON.stringify(saved));
      project = saved;
    } catch (error) {
      throw new Error(told, { cause: error });
    }
    done.add(name);
    if (random.chance(0.02)) {
      // Undo: an older state is still a whole document.
      const older = history[random.integer(history.length)]!;
      project = savable(JSON.parse(older));
      expect(JSON.stringify(project)).toBe(older);
    }
  }
  return done;
}

test('no run of edits leads to a document that cannot be saved, drawn or undone', () => {
  const done = new Set<string>();
  for (const seed of [1, 2, 3, 4]) for (const name of editAtRandom(seed, 700)) done.add(name);
  // Each kind of edit must have had its chance.
  expect(Object.keys(edits).filter((name) => !done.has(name))).toEqual([]);
  // Quick by itself, but the suite leaves it a small part of the machine.
}, 240_000);
