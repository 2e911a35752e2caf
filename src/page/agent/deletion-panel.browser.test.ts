/*
 * Checks in a browser that a double click on a button of the deletion panel calls `resolve` once,
 * though the list is updated between finding the button and clicking it.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { DeletionOutcome, DeletionRequest } from '#core/desktop/project-service.ts';
import { ignoreSecondClicks } from '../kit/second-click.ts';
import { createAssetDeletionPanel } from './deletion-panel.ts';

test('a double click decides on one request, also while the list is read again', async () => {
  ignoreSecondClicks();
  const allowed: string[] = [];
  const panel = createAssetDeletionPanel({
    parent: document.body,
    async resolve(id) {
      allowed.push(id);
      return { request: { status: 'approved' } } as DeletionOutcome;
    },
  });
  const requests = ['a', 'b'].map((id) => ({ id, name: id, status: 'pending' }) as DeletionRequest);
  panel.update(requests);
  // Found before the second update. That one brings equal copies and a denied request, so this
  // element must stay in the page.
  const button = panel.element.querySelector('button')!;
  // As after a decision on another one.
  panel.update([...structuredClone(requests), { id: 'c', status: 'denied' } as DeletionRequest]);
  await userEvent.dblClick(button);
  expect(allowed).toEqual(['a']);
});
