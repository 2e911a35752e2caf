/** Keeps files out that would bring the page down or spoil a film, before the browser or FFmpeg opens them. */
import { claimsTooMuch } from '#core/formats/mp4-reader.ts';
import { t } from '#core/language/i18n.ts';
import { pictureSize } from '../kit/loaded-image.ts';
import { routeOf } from './file-route.ts';
import { byteSource } from './video-sequence.ts';

/** Begins a list of files for FFmpeg to join. One that names itself keeps the engine busy for good. */
const FILE_LIST = 'ffconcat';
/** More than any camera takes. A few kilobytes can unfold to gigabytes. */
const MOST_PIXELS = 200_000_000;

/** Fails with a message for the person. What is merely unreadable passes: those who read it say so. */
export async function refuseHostileFile(file: File): Promise<void> {
  if ((await routeOf(file)) === 'picture') {
    if ((await pixelsOf(file)) <= MOST_PIXELS) return;
    throw new Error(`${file.name}: ${t('이미지가 너무 큽니다. 해상도를 줄여 주세요.')}`);
  }
  const { read, size } = (await byteSource({ blob: file }))!;
  if ((await file.slice(0, FILE_LIST.length).text()) === FILE_LIST || (await claimsTooMuch(read, size))) {
    throw damagedFile(file);
  }
}

export const damagedFile = ({ name }: File): Error =>
  new Error(t`${name}: 손상된 파일이라 가져올 수 없습니다.`);

const pixelsOf = (file: File): Promise<number> =>
  pictureSize(file).then(
    ({ width, height }) => width * height,
    () => 0,
  );
