/** Keeps files out that hold nothing, would bring the page down or spoil a film, before the browser or FFmpeg opens them. */
import { claimsTooMuch, lacksIndex } from '#core/formats/mp4-faults.ts';
import { t } from '#core/language/i18n.ts';
import { pictureSize } from '../kit/loaded-image.ts';
import { routeOf } from './file-route.ts';
import { byteSource } from './video-sequence.ts';

/** Begins a list of files for FFmpeg to join. One that names itself keeps the engine busy for good. */
const FILE_LIST = 'ffconcat';
/** More than any camera takes. A few kilobytes can unfold to gigabytes. */
const MOST_PIXELS = 200_000_000;

/** Fails with a message for the person. What is merely unreadable passes: those who read it say so. */
export async function refuseUnusableFile(file: File): Promise<void> {
  if (!file.size) {
    throw new Error(t`${file.name}: 빈 파일입니다. 복사나 내려받기가 끝났는지 확인하세요.`);
  }
  const route = await routeOf(file);
  if (route === 'picture') {
    if ((await pixelsOf(file)) <= MOST_PIXELS) return;
    throw new Error(`${file.name}: ${t('이미지가 너무 큽니다. 해상도를 줄여 주세요.')}`);
  }
  const { read, size } = (await byteSource({ blob: file }))!;
  const isList = (await file.slice(0, FILE_LIST.length).text()) === FILE_LIST;
  const isCutOff = (route === 'video' || route === 'sound') && (await lacksIndex(read, size));
  if (isList || isCutOff || (await claimsTooMuch(read, size))) throw damagedFile(file);
}

export const damagedFile = ({ name }: File): Error =>
  new Error(t`${name}: 손상되었거나 끝까지 복사되지 않은 파일입니다. 원본을 다시 복사하거나 내려받으세요.`);

const pixelsOf = (file: File): Promise<number> =>
  pictureSize(file).then(
    ({ width, height }) => width * height,
    () => 0,
  );
