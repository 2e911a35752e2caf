/**
 * What the page does to keep its work of 2,000 clips, with one undo step and with a hundred: the record of a backup in the
 * browser, and the longest time for which it answers nobody while a package is written.
 */
import { backupRecord } from '#page/files/backup-record.ts';
import { writeVbrv } from '#page/files/pack-project.ts';
import { wholeHistory } from '#page/files/whole-history.ts';
import { nextTask } from '#page/kit/next-frame.ts';
import { commit } from '#page/session/history/history.ts';
import { session } from '#page/session/session.ts';
import { measure, printMedian, ratio } from './measure.ts';
import { openClips } from './support/whole-page.ts';

async function longestStandstill(): Promise<number> {
  let isWritten = false;
  const writing = writeVbrv(session.state, () => {}, { history: wholeHistory() }).finally(() => {
    isWritten = true;
  });
  let longest = 0;
  for (let last = performance.now(); !isWritten; ) {
    await nextTask();
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  await writing;
  return longest;
}

async function measureSteps(name: string) {
  const record = measure(`a backup with ${name}`, () => backupRecord(true));
  const standstills: number[] = [];
  while (standstills.length < 5) standstills.push(await longestStandstill());
  return { record, standstill: printMedian(`standstill of a save with ${name}`, standstills) };
}

openClips(2000);
const one = await measureSteps('one undo step');
for (let edit = 0; edit < 99; edit++) {
  session.state.layers[edit]!.placement.x += 1;
  commit();
}
const hundred = await measureSteps('a hundred');
ratio('a hundred against one: backup', hundred.record, one.record);
ratio('a hundred against one: save', hundred.standstill, one.standstill);
