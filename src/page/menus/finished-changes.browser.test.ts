/*
 * Plays through two quick changes and a deletion in a real page, to see where the undo steps are
 * cut. The keys go to a check box within the text panel, because the same key can mean something
 * else outside of it.
 */
import { expect, test } from 'vitest';
import { removeSelected } from '../session/commands/clip-commands.ts';
import { commitLater, stepHistory } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { clip, layer, openProject } from '../session/testing.ts';
import { watchFinishedChanges } from './finished-changes.ts';

test('what is deleted right after it was restyled comes back as it was by then', async () => {
  document.body.innerHTML = '<div data-panel="text"><input type="checkbox"></div>';
  watchFinishedChanges();
  openProject([clip('a', 0, 1), clip('b', 0, 1)]);
  session.selectedId = 'a';
  const press = (key: string) =>
    document.querySelector('input')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const steps = session.history.length;
  layer('a').placement.x = 5;
  commitLater();
  // Tab only leads to the next control, so the burst goes on and both changes share a step.
  press('Tab');
  layer('a').placement.y = 5;
  commitLater();
  // Delete isn't among the keys of a control, so it closes the burst before anything is removed.
  press('Delete');
  removeSelected();
  // One step for x and y together, one for the deletion.
  expect(session.history.length).toBe(steps + 2);
  stepHistory(-1);
  await expect.poll(() => session.state.layers.length).toBe(2);
  expect(layer('a').placement).toMatchObject({ x: 5, y: 5 });
});
