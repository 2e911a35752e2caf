/** What the page does for a backup of its work in the browser: the record of a project of 2,000 clips, with one undo step and with a hundred. */
import { backupRecord } from '#page/files/backup-record.ts';
import { commit } from '#page/session/history/history.ts';
import { session } from '#page/session/session.ts';
import { measure, ratio } from './measure.ts';
import { openClips } from './support/whole-page.ts';

openClips(2000);
const one = measure('with one undo step', () => backupRecord(true));
for (let edit = 0; edit < 99; edit++) {
  session.state.layers[edit]!.placement.x += 1;
  commit();
}
const hundred = measure('with a hundred', () => backupRecord(true));
ratio('a hundred against one', hundred, one);
