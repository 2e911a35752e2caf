/*
 * Runs backups through the real session, history and schedule, with only the writing replaced.
 * Records are built, restored under new addresses, and counted as fake timers move the schedule
 * on. The schedule remembers its last backup between steps and tests, so within a test each
 * expectation builds on the writes before it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PNG, testClip } from '#core/document/testing.ts';
import { forgetMedia, isKnownMedia, mediaBlob, registerMedia, soundOf } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { commit, MAX_STEPS, markSaved, resetHistory } from '../session/history/history.ts';
import { emptyProject } from '../session/initial-document.ts';
import { session } from '../session/session.ts';
import { type BackupRecord, writeBackup } from './backup.ts';
import { backupRecord, fromBackup } from './backup-record.ts';
import { playbackStopped, projectReplaced, scheduleBackup } from './backup-schedule.ts';

// Resolving to true makes the schedule take each backup as written and remember its state;
// otherwise an unchanged project would be written again.
vi.mock('./backup.ts', () => ({ writeBackup: vi.fn(async () => true) }));

beforeEach(() => {
  resetHistory();
  session.state = emptyProject(90);
});

test('a backup brings files, sounds of films and inline pictures back, each stored once', () => {
  const film = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  const video = { duration: 3 };
  session.state.layers = [
    testClip('film', { src: film, video }),
    testClip('sound', { src: soundOf(film)!, video }),
    testClip('cat', { src: PNG }),
  ];
  commit();
  session.state.layers = session.state.layers.slice(1);
  commit();
  const record = backupRecord(true);
  // The live document no longer shows the film, but the first undo step does. The sound adds no
  // key, since it belongs to the same file.
  expect([...record.blobs.keys()]).toEqual([film]);
  expect(record.media).toEqual({ 'backup-media:0': PNG });
  expect(backupRecord(false)).not.toHaveProperty('history');

  // New blobs stand for what a database would return. The type is passed on because slice() drops
  // it otherwise.
  const copies = new Map(
    Array.from(record.blobs, ([key, file]) => [key, file.slice(0, file.size, file.type)]),
  );
  // The page that restores it has never heard of these addresses.
  forgetMedia([]);
  const { project, history } = fromBackup({ ...record, blobs: copies } as BackupRecord);
  const [restored, sound, cat] = history!.entries[0]!.layers;
  expect(restored!.src).not.toBe(film);
  expect(mediaBlob(restored!.src)!.type).toBe('video/mp4');
  // The sound must follow its film to the new address.
  expect(sound!.src).toBe(soundOf(restored!.src));
  expect(cat!.src).toBe(PNG);
  expect(project.layers.map(({ src }) => src)).toEqual([sound!.src, PNG]);
});

test('changes in a row make one backup, without the history while it plays or stays as it is, and none is made without a change', async () => {
  vi.useFakeTimers();
  const written = vi.mocked(writeBackup);
  // During playback it waits for a moment between two frames.
  const wait = () => vi.advanceTimersByTimeAsync(2500);
  session.backupReady = true;
  for (const id of ['one', 'two', 'three']) {
    session.state.layers = [...session.state.layers, testClip(id)];
    commit();
    scheduleBackup();
    await vi.advanceTimersByTimeAsync(300);
  }
  // The edits took 900 ms, less than the pause of 1200 ms that runs from the first of them.
  expect(written).not.toHaveBeenCalled();
  await wait();
  expect(written).toHaveBeenCalledTimes(1);
  scheduleBackup();
  await wait();
  expect(written).toHaveBeenCalledTimes(1);

  session.playing = true;
  // Changes something beside the undo steps, without which there would be nothing to write.
  markSaved();
  scheduleBackup();
  await wait();
  expect(written).toHaveBeenCalledTimes(2);
  expect(written.mock.lastCall![0]).not.toHaveProperty('history');
  session.playing = false;
  playbackStopped();
  await wait();
  // Nothing was edited since. The history left out during playback is what makes this one due.
  expect(written).toHaveBeenCalledTimes(3);
  expect(written.mock.lastCall![0]).toHaveProperty('history');
  expect(written).toHaveBeenLastCalledWith(expect.anything(), { quick: false });

  session.selectedId = 'two';
  scheduleBackup();
  await wait();
  expect(written).toHaveBeenLastCalledWith(expect.not.objectContaining({ history: expect.anything() }), {
    quick: true,
  });

  // Whoever opens another project and plays it at once must not find the steps of the one before under it.
  projectReplaced();
  session.playing = true;
  // The first write after the replacement isn't quick even though it has no history; the second is
  // again. Each round marks another saved state, so that there is a change to write.
  for (const quick of [false, true]) {
    markSaved(quick ? undefined : null);
    scheduleBackup();
    await wait();
    expect(written).toHaveBeenLastCalledWith(expect.not.objectContaining({ history: expect.anything() }), {
      quick,
    });
  }
  session.playing = false;
  vi.useRealTimers();
});

test('who edits without a pause has backups all the same', async () => {
  vi.useFakeTimers();
  const written = vi.mocked(writeBackup).mockClear();
  session.backupReady = true;
  // An edit every 700 ms would put off a restarted timer of 1200 ms forever. As the first edit
  // sets the time, backups come due at 1200, 2600, 4000, 5400 and 6800 ms.
  for (let edit = 0; edit < 10; edit++) {
    session.state.layers = [...session.state.layers, testClip(`clip-${edit}`)];
    commit();
    scheduleBackup();
    await vi.advanceTimersByTimeAsync(700);
  }
  expect(written.mock.calls.length).toBeGreaterThanOrEqual(4);
  vi.useRealTimers();
});

test('a file goes with the last undo step that shows it, and not before', async () => {
  vi.useFakeTimers();
  session.backupReady = true;
  const film = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  const sound = soundOf(film)!;
  // Waits longer than the pause, so each edit gets its own full backup. Files are only let go
  // after one of those.
  const edit = async (clips: Layer[]) => {
    session.state.layers = clips;
    commit();
    scheduleBackup();
    await vi.advanceTimersByTimeAsync(1500);
  };
  await edit([testClip('film', { src: film, video: { duration: 3 } })]);
  // Together with the film's own step this fills the history to MAX_STEPS, with the film in the
  // oldest. One more edit pushes it out.
  for (let step = 1; step < MAX_STEPS; step++) await edit([testClip(`clip-${step}`)]);
  expect(isKnownMedia(film)).toBe(true);
  await edit([]);
  expect([film, sound].map(isKnownMedia)).toEqual([false, false]);
  vi.useRealTimers();
});
