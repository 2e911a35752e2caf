import { expect, test } from 'vitest';
import { clone } from '#core/base/clone.ts';
import { salvageProject } from '#core/document/salvage.ts';
import { assertScenes } from '#core/document/scene-model.ts';
import { randomSource, savable } from '#core/document/testing.ts';
import { edits } from '#core/edits/testing-edits.ts';
import type { Project } from '#core/records/project.ts';
import { backupRecord, fromBackup } from '../files/backup-record.ts';
import { finishEdit } from './commands/commands.ts';
import { commit, stepHistory } from './history/history.ts';
import { currentEntry } from './history/history-list.ts';
import { session } from './session.ts';
import { clearRefusal } from './status.ts';
import { messages, openProject } from './testing.ts';

const MAX_CLIPS = 40;
/** What follows from an edit for the members of a group can't always be done. */
const MEMBER_REFUSALS = /^(?:그룹 안의 클립이 한 프레임보다 짧아져|“.+” 클립은 씬 밖으로 나갈 수 없습니다)/;

/**
 * The live document takes every edit that the document's own rules allow. After each it can be saved and is settled; undo and
 * redo lead exactly there and back, and so does the browser's backup.
 */
async function workAtRandom(seed: number, steps: number): Promise<number> {
  const random = randomSource(seed);
  const names = Object.keys(edits);
  openProject([]);
  let recorded = 0;
  for (let step = 0; step < steps; step++) {
    const name = session.state.layers.length > MAX_CLIPS ? 'removeClip' : random.pick(names);
    const told = `seed ${seed}, step ${step}: ${name}`;
    const edited = clone(session.state);
    try {
      edits[name]!(edited, random);
      assertScenes(edited);
    } catch {
      continue;
    }
    clearRefusal();
    messages.length = 0;
    try {
      // Every command names its clips.
      for (const clip of edited.layers) clip.name ??= clip.id;
      session.state = edited;
      // As the lane of scenes says it: the clips have moved with their scene.
      session.sceneTimingResolved = name.startsWith('moveScene');
      finishEdit();
      savable(session.state);
      if (MEMBER_REFUSALS.test(messages[0] ?? '')) {
        expect(saved(), 'a refused edit has left something').toEqual(saved(currentEntry()));
        continue;
      }
      expect(messages).toEqual([]);
      const count = session.history.length;
      commit();
      expect(session.history.length, 'a second commit found something to record').toBe(count);
      recorded++;
      if (random.chance(0.2) && session.historyIndex > 0) {
        const after = saved();
        await move(-1);
        finishEdit();
        expect(session.historyIndex, 'undo was followed by a new step').toBe(count - 2);
        await move(1);
        expect(saved()).toEqual(after);
        expect(restored()).toEqual(after);
      }
    } catch (error) {
      throw new Error(told, { cause: error });
    }
  }
  return recorded;
}

/** What is saved of a document, whatever is selected. */
function saved(project: Project = session.state): Project {
  return savable({ ...project, selectedLayerId: null, selectedTrackId: null, selectedEffectTrackId: null });
}

/** What the browser's backup of this moment gives back after a crash. */
function restored(): Project {
  const { project, damaged } = salvageProject(fromBackup(structuredClone(backupRecord())).project);
  expect(damaged).toEqual([]);
  return saved(project);
}

async function move(delta: -1 | 1): Promise<void> {
  const target = session.historyIndex + delta;
  stepHistory(delta);
  await new Promise((resolve) => setTimeout(resolve));
  expect(session.historyIndex, messages.at(-1)).toBe(target);
}

test('whatever is edited, the live document stays whole and undo is exact', async () => {
  for (const seed of [1, 2]) expect(await workAtRandom(seed, 250)).toBeGreaterThan(80);
  // Quick by itself, but the suite leaves it a small part of the machine.
}, 240_000);
