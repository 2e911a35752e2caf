/** Pictures that browsers can't draw. */
import { isMisreadTiff, uprightFilters } from '#core/formats/tiff.ts';
import { t } from '#core/language/i18n.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { runWithFiles } from './engine.ts';
import { type ImportOptions, inputName, prepareEngine } from './import-engine.ts';

const LARGEST_PICTURE = 100 * 2 ** 20;
const LARGEST_PNG = 28 * 2 ** 20;

/** OpenEXR holds the light itself. Taken for the values of a screen it would look far too dark. */
const toScreen = (extension: string) => (extension === 'exr' ? ['-apply_trc', 'iec61966_2_1'] : []);

/** Makes a PNG. */
export async function browserImageConvert(
  file: File,
  extension: string,
  options: ImportOptions = {},
): Promise<{ src: string }> {
  if (file.size > LARGEST_PICTURE) throw new Error(t('이미지는 100MB 이하로 선택하세요.'));
  await prepareEngine(file, options);
  const name = inputName(extension);
  const filters = await uprightFilters(file);
  const upright = filters.length ? ['-vf', filters.join()] : [];
  const { code, outputs } = await runWithFiles({
    files: [{ name, data: file }],
    args: [
      ...['-hide_banner', ...toScreen(extension), '-i', name, ...upright],
      ...['-frames:v', '1', '-pix_fmt', 'rgba', 'out.png'],
    ],
    outputs: ['out.png'],
    signal: options.signal,
  });
  const png = outputs['out.png'] as ArrayBuffer | undefined;
  if (code !== 0 || !png || (await isMisreadTiff(file))) {
    throw new Error(t`${file.name}: 이 형식은 브라우저에서 변환할 수 없어요${hintFor(extension)}.`);
  }
  if (png.byteLength > LARGEST_PNG) throw new Error(t('변환한 이미지가 너무 큽니다. 해상도를 줄여 주세요.'));
  return { src: registerMedia(new Blob([png], { type: 'image/png' })) };
}

/** How a picture of this kind can be brought in all the same. */
function hintFor(extension: string): string {
  if (/^(?:heic|heif|hif)$/.test(extension)) return t(' (HEIC는 사진 앱에서 JPG로 내보낸 뒤 추가해 주세요)');
  return /^tiff?$/.test(extension) ? t(' (다른 프로그램에서 PNG로 저장한 뒤 추가해 주세요)') : '';
}
