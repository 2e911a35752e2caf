/** Makes a sprite of chosen pictures, and puts it onto the timeline. */
import { t } from '#core/language/i18n.ts';
import { control } from '../../kit/elements.ts';
import { chooseFiles } from '../../kit/file-picker.ts';
import { importFiles } from '../../library/import-job.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { playheadTime } from '../../session/session.ts';
import { showError, status } from '../../session/status.ts';
import { packFrames } from './pack-frames.ts';

/** Returns what lets the person choose them. */
export function installFrameChooser(): () => void {
  const chooser = control<HTMLInputElement>('spriteFrameFiles');
  chooser.addEventListener('change', () => {
    const files = Array.from(chooser.files ?? []);
    // An empty choice does nothing. The import isn't awaited here, so its failures must be caught
    // and shown.
    if (files.length) void importFrames(files).catch(showError);
  });
  return () => chooseFiles(chooser);
}

async function importFrames(files: readonly File[]): Promise<void> {
  status(t('프레임 {0}장을 시트로 합치는 중…', files.length));
  // Read before the waiting starts, so that the sheet lands where the playhead was when the files
  // were chosen, even if it moves meanwhile.
  const at = playheadTime();
  const { file, sprite } = await workOut(() => packFrames(files));
  // The grid and count travel with the placement, as the packed file is just a PNG.
  const placed = await importFiles([file], { placement: { at, auto: true, sprite } });
  // An empty result means nothing was placed, which gets its own message.
  status(
    placed.length
      ? t('프레임 {0}장으로 스프라이트를 만들었습니다.', files.length)
      : t('스프라이트 시트를 타임라인에 놓지 못했습니다.'),
  );
}
