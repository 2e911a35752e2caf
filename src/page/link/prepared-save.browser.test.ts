/*
 * Checks that `unsavedWork` hands over the whole document when every medium can be written, and
 * falls back to an earlier undo step when a write fails.
 */
import { expect, test } from 'vitest';
import { PNG, testClip } from '#core/document/testing.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { commit, resetHistory } from '../session/history/history.ts';
import { emptyProject } from '../session/initial-document.ts';
import { session } from '../session/session.ts';
import type { Bridge } from './bridge.ts';
import { unsavedWork } from './prepared-save.ts';

/**
 * Any storage but `folder` sends new media through `saveMedia`, so this one callback decides
 * whether a write fails.
 */
const project = (saveMedia: () => Promise<void>) =>
  ({
    info: { apiVersion: 5, storage: 'archive' },
    client: { saveMedia },
    ...{ paths: new Map(), saved: new Set(), renamed: new Map() },
  }) as unknown as Bridge;

test('what can’t be saved is handed over whole, and without its newest steps where those have no room', async () => {
  resetHistory();
  session.state = emptyProject(90);
  session.state.layers = [testClip('first', { src: PNG })];
  commit();
  session.state.layers = [
    ...session.state.layers,
    testClip('new', { src: registerMedia(new Blob(['new'], { type: 'image/png' })) }),
  ];
  commit();
  const names = ({ document }: { document: string }) =>
    JSON.parse(document).layers.map(({ id }: { id: string }) => id);

  const whole = await unsavedWork(project(async () => {}));
  expect([names(whole), whole.lost]).toEqual([['first', 'new'], undefined]);

  // `left--` reads 1 at the first write and 0 at the second, which throws. That ends
  // `prepareSave`, and `unsavedWork` turns to the entry one step back, which has no `new` clip.
  let left = 1;
  const full = await unsavedWork(
    project(async () => {
      if (!left--) throw new Error('No room');
      left = 0;
    }),
  );
  expect([names(full), full.lost]).toEqual([['first'], { steps: 1, reason: 'No room' }]);
});
