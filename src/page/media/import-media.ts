/** Reads one imported file: as it is where the browser plays or shows it, else converted. */
import { t } from '#core/language/i18n.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { isForeignSubtitles } from '#core/media/import-kinds.ts';
import { releaseMedia } from '#core/media/media-store.ts';
import { browserVideo, SoundAlone } from './browser-import.ts';
import { browserImageConvert } from './convert-picture.ts';
import { decode } from './decode.ts';
import { routeOf, trueEnding } from './file-route.ts';
import type { ImportOptions } from './import-engine.ts';
import { importPicture } from './import-picture.ts';
import { convertSound, importSound } from './import-sound.ts';
import { damagedFile, refuseUnusableFile } from './unusable-files.ts';
import { isDamaged } from './video-lifecycle.ts';

/** Fails with a message for the person. */
export async function importMedia(file: File, options: ImportOptions = {}): Promise<ImportedFile> {
  // Has to stay first: the steps below hand the file to the browser or to FFmpeg.
  await refuseUnusableFile(file);
  const ending = await trueEnding(file);
  switch (await routeOf(file)) {
    case 'sound':
      return importSound(file, ending, options);
    case 'video':
      return importFilm(file, ending, options);
    case 'convert':
      return convertPicture(file, ending, options);
    case 'picture':
      return importPicture(file);
    default:
      // Subtitles of another kind get advice of their own, since the person can convert them.
      if (isForeignSubtitles(file)) throw new Error(t`${file.name}: 자막은 SRT 파일로 바꾼 뒤 가져오세요.`);
      throw new Error(t`${file.name}: 지원하지 않는 파일 형식입니다. 일반적인 사진·영상 파일을 선택하세요.`);
  }
}

/** Voice recorders and browsers write sounds into files of films. */
async function importFilm(file: File, ending: string, options: ImportOptions): Promise<ImportedFile> {
  try {
    // The await is needed: a promise returned as it is would fail outside this try, and SoundAlone
    // would never be caught.
    return await withPoster(file, await browserVideo(file, ending, options));
  } catch (error) {
    if (error instanceof SoundAlone) return convertSound(file, ending, options);
    throw error;
  }
}

async function withPoster(file: File, media: ImportedFile): Promise<ImportedFile> {
  try {
    // Decoding also proves that the film can be read, so a damaged one fails here and not later in
    // the project.
    const { poster } = await decode(media.src);
    return { ...media, ...(poster && { poster }) };
  } catch (error) {
    // Nobody receives these addresses after a failure, so both are given back: the one that plays
    // and, where there is one, the original's.
    for (const source of [media.src, media.originalSrc]) if (source) releaseMedia(source);
    throw isDamaged(error) ? damagedFile(file) : error;
  }
}

async function convertPicture(file: File, ending: string, options: ImportOptions): Promise<ImportedFile> {
  const { src, dimensions } = await convertedPicture(file, ending, options);
  // A converter that already told the size spares decoding the picture.
  if (dimensions) return { src, dimensions };
  const { width, height } = await decode(src);
  return { src, dimensions: { width, height } };
}

type ConvertedPicture = Pick<ImportedFile, 'src'> & Partial<ImportedFile>;

async function convertedPicture(
  file: File,
  ending: string,
  options: ImportOptions,
): Promise<ConvertedPicture> {
  const { onStatus, signal } = options;
  if (await hasConversionServer()) {
    try {
      onStatus?.(t`${file.name} · ${t('이미지 변환')} 중…`);
      // Awaited here so that a failure of the server reaches the catch and the browser takes over.
      return await convertOnServer(file, ending, signal);
    } catch (error) {
      // Whoever gave the import up must not set off a second conversion.
      signal?.throwIfAborted();
      onStatus?.(t`${(error as Error).message} · 브라우저에서 다시 변환합니다…`);
    }
  }
  return browserImageConvert(file, ending, options);
}

const PING_MS = 10_000;
let server: Promise<boolean> | null = null;

/** Whether the page's own address offers to convert pictures. Other hosts answer with a page. */
function hasConversionServer(): Promise<boolean> {
  // The promise itself is kept, so imports that run at once share one request. A failure or
  // timeout is kept as a no until the page is loaded again.
  server ??= fetch('/api/image-jobs/ping', { cache: 'no-store', signal: AbortSignal.timeout(PING_MS) }).then(
    ({ headers }) => headers.get('content-type')?.includes('json') ?? false,
    () => false,
  );
  return server;
}

async function convertOnServer(
  file: File,
  ending: string,
  signal: AbortSignal | undefined,
): Promise<ConvertedPicture> {
  const response = await fetch(`/api/image-convert?ext=${encodeURIComponent(ending)}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/octet-stream' },
    body: file,
    ...(signal && { signal }),
  });
  // Read before the status is looked at, because a failure has its reason in the body. An answer
  // that is no JSON fails here, and the caller falls back in the same way.
  const answer = (await response.json()) as ConvertedPicture & { error?: string };
  if (!response.ok) throw new Error(answer.error || t('이미지 변환') + t(' 실패'));
  return answer;
}
