/*
 * Checks in a real browser that the frames of a card start by themselves when the pointer was
 * there before they came. The module that makes previews is mocked, so the test itself decides
 * when pictures arrive.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createResultList } from './result-list.ts';
import type { ShowPreview } from './result-previews.ts';
import type { TimelineHit } from './timeline-search.ts';

let asked: { hits: readonly TimelineHit[]; show: ShowPreview } | undefined;
vi.mock('./result-previews.ts', () => ({
  showPreviews(hits: readonly TimelineHit[], show: ShowPreview) {
    asked = { hits, show };
    // Never settles, so the batch stays open and the card isn't marked as failed.
    return new Promise(() => {});
  },
}));

test('a card that is pointed at before its pictures come shows them in turn', async () => {
  const root = document.createElement('div');
  document.body.replaceChildren(root);
  const found: TimelineHit = {
    ...{ kind: 'scene', id: 's', name: 'Beach', membershipPath: [], sceneId: 's', localTime: 0, time: 0 },
    ...{ frame: 0, range: { start: 0, end: 1 }, score: 1, evidence: 'composite', revision: 'r' },
  };
  createResultList(root, { seek() {}, listen() {} }).show({
    ...{ query: 'sea', revision: 'r', elementMatches: [], sceneMatches: [found], audioMatches: [] },
    pending: [],
  });
  // Previews are asked for only after the observer has reported the card as visible.
  await expect.poll(() => asked).toBeDefined();
  await userEvent.hover(root.querySelector('.hit')!);
  const { hits, show } = asked!;
  const shown = () => root.querySelector('img')!.src;
  // The list finds the card by the identity of the hit, so it must be the very object that was
  // handed over.
  show(hits[0]!, new Blob(['0']));
  const picture = shown();
  show(hits[0]!, new Blob(['0']), [new Blob(['1']), new Blob(['2'])]);
  const first = shown();
  expect(first).not.toBe(picture);
  await expect.poll(shown).not.toBe(first);
});
