/** A person and an agent at work on one project, as it goes to the disk and comes back. */
import { expect, test } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { someOperations } from '#core/agent/testing-operations.ts';
import { clone } from '#core/base/clone.ts';
import { normalizeProject } from '#core/document/project.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { randomSource, savable, testProject } from '#core/document/testing.ts';
import { edits } from '#core/edits/testing-edits.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Layer } from '#core/records/project.ts';
import { expanded, opened, written } from './testing/documents.ts';

/**
 * Above this a person's step can only remove a clip, which keeps the documents small enough for
 * hundreds of steps.
 */
const MAX_CLIPS = 40;

/** The effects of clips that last a frame at least. */
function countRanges({ layers = [], tracks = [], fps = 30 }: StoredProject): number {
  // A clip from 1 to 1.02 seconds has 0.6 of a frame at 30 fps and doesn't count. One without an
  // end lasts for ever here.
  const isShown = ({ timing }: Layer) => !timing || ((timing.end ?? Infinity) - timing.start) * fps >= 1;
  const shown = layers.filter(isShown);
  const ids = new Set<string | undefined>(shown.map(({ id }) => id));
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []).flatMap(({ effects }) => effects);
  return (
    shown.flatMap(({ effects = [] }) => effects).length + lanes.filter(({ clipId }) => ids.has(clipId)).length
  );
}

/**
 * Gives the number of the agent's patches that were applied. The seed settles every choice, so a
 * failure can be repeated from its message.
 */
function workAtRandom(seed: number, steps: number): number {
  const random = randomSource(seed);
  const names = Object.keys(edits);
  let project = opened(written(testProject([], { tracks: [] })));
  let patches = 0;
  for (let step = 0; step < steps; step++) {
    const byAgent = random.chance(0.5);
    const name = project.layers.length > MAX_CLIPS ? 'removeClip' : random.pick(names);
    const operation = random.pick(someOperations(project, random, ['a.png', 'a.mp4', 'a.wav']));
    const told = `seed ${seed}, step ${step}: ${byAgent ? JSON.stringify(operation) : name}`;
    let document: StoredProject;
    try {
      if (byAgent) {
        document = applyPatch(written(project), operation).project;
        // A refused patch leaves `project` as it was, and the next step starts from there.
        if (!validateProjectStructure(document).ok) continue;
        normalizeProject(expanded(document));
        patches++;
      } else {
        // Edited as a copy, since an edit may throw halfway and the step is then skipped.
        const edited = clone(project);
        edits[name]!(edited, random);
        assertScenes(edited);
        document = written(savable(edited));
      }
    } catch (error) {
      // These two mean that code broke. Any other error counts as a refusal of the edit or patch.
      if (error instanceof TypeError || error instanceof RangeError) throw new Error(told, { cause: error });
      continue;
    }
    // Past this point the change was accepted, so every error fails the test.
    try {
      project = opened(document);
      savable(project);
      // Opening may leave out clips shorter than a frame, but no effect of the others.
      expect(countRanges(project), 'effects').toBe(countRanges(document));
      expect(opened(written(project))).toEqual(project);
    } catch (error) {
      throw new Error(told, { cause: error });
    }
  }
  return patches;
}

test('whatever a person and an agent do to a project, it can be saved, and opens as it was', () => {
  // About 150 of the 300 steps fall to the agent. More than 50 must get through, or refusals could
  // make the test pass with little tried.
  for (const seed of [1, 2]) expect(workAtRandom(seed, 300)).toBeGreaterThan(50);
  // Quick by itself, but the suite leaves it a small part of the machine.
}, 240_000);
