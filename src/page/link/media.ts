import type { PreparedMedia } from '#core/desktop/project-service.ts';
import { isStillGif } from '#core/formats/gif.ts';
import { t } from '#core/language/i18n.ts';
import { parentFolder } from '#core/library/asset-browsing.ts';
import { mediaExtension, stripExtension } from '#core/library/asset-names.ts';
import { displaySize } from '#core/media/display-size.ts';
import {
  mediaBlob,
  mediaType,
  registerLocalMedia,
  registerMedia,
  registerRemote,
  sourceBlob,
} from '#core/media/media-store.ts';
import type { LocalAdapter, LocalProbe } from '#core/media/types.ts';
import type { Size, VideoSettings } from '#core/records/project.ts';
import { runWithin, type Work } from '../kit/work-panel.ts';
import { readFile } from '../library/read-file.ts';
import { decode } from '../media/decode.ts';
import { importMedia } from '../media/import-media.ts';
import { session } from '../session/session.ts';
import type { BridgeClient } from './client.ts';
import { chooseLocalFallback } from './fallback-dialog.ts';
import type { MediaCache, MediaRecord } from './media-cache.ts';
import { keepPoster, queuePoster } from './posters.ts';
import { isFinalReason } from './refusals.ts';
import { sameContent } from './same-content.ts';
import { baseName, isBridgePath } from './service-address.ts';

export interface BridgeMediaRequest {
  src: string;
  /** As the browser knows the file that it was given: the service tells the type of usual kinds only. */
  type?: string;
  font?: boolean;
  /** Only the file itself is wanted, as the source behind another medium. */
  original?: boolean;
}

export interface BridgeMediaOptions {
  cache: MediaCache;
  /** Ask the person what to do when the desktop can't make a file playable. */
  interactive?: boolean;
  /** Refuse files that the page would have to convert. */
  asTheyAre?: boolean;
  /** A film or sound that isn't loaded yet is only described: the page may be unable to play it. */
  unconverted?: boolean;
  /** What the file is loaded for. */
  work?: Work | undefined;
}

const STREAMED = /\.(?:mp4|m4v|mov|qt|webm|mkv|mp3|wave?|m4a|aac|og[ga]|opus|flac|weba|gif)$/i;
const PLAIN_PICTURE = /\.(?:png|jpe?g|webp)$/i;
const SOUND_SIZE: Size = { width: 16, height: 16 };

/** Everything that the desktop reads of a file, so that the page needn't decode it. */
export function localAdapter(client: BridgeClient, path: string): LocalAdapter {
  return {
    path,
    content: async () => (await client.identity(path)).id,
    frame: ((request: never) => client.frame(path, request)) as LocalAdapter['frame'],
    frames: (request) => client.frames(path, request),
    waveform: (buckets) => client.waveform(path, buckets),
    audio: (range) => client.audio(path, range),
    pitched: (semitones) => client.pitchedUrl(path, semitones),
    async scrub() {
      const copy = await client.scrub(path);
      return copy.ready ? { ...copy, url: client.cacheUrl(copy.key, copy.name) } : { ready: false };
    },
  };
}

/** Whether every browser plays a film at the size that the desktop found, so that nobody has to try. */
export function plainVideo({ proxy, video }: Pick<PreparedMedia, 'proxy' | 'video'>): boolean {
  return (
    !proxy &&
    video !== null &&
    /^(?:h264|vp8|vp9)$/.test(video.codec) &&
    /^yuvj?420p$/.test(video.pixelFormat ?? '') &&
    video.rotation === 0 &&
    video.squarePixels &&
    video.width > 0 &&
    video.height > 0
  );
}

export async function bridgeMedia(
  client: BridgeClient,
  request: BridgeMediaRequest,
  { cache, interactive = true, asTheyAre = false, unconverted = false, work }: BridgeMediaOptions,
): Promise<MediaRecord> {
  const { src: path, font = false, original = false } = request;
  if (!isBridgePath(path)) throw new Error('Invalid bridge media path');
  const { id, size } = await client.identity(path);
  const known = original ? cache.originalMedia : cache.media;
  const cached = known.get(path);
  // A font has no size: who asks for a picture is told that it is none.
  if (cached?.id === id && (font || original || cached.media.dimensions)) return cached.media;
  const keep = (media: MediaRecord) => {
    known.set(path, { id, media });
    if (media.poster) keepPoster(media.src, media.poster);
    return media;
  };

  const isStill = !original && /\.gif$/i.test(path) && (await isStillGif(await client.media(path)));
  if (STREAMED.test(path) && !font && !isStill) {
    const file = { client, path, id, size };
    const described = unconverted && !original && (await describedMedium(file));
    if (described) return described;
    for (;;) {
      try {
        return keep(await (original ? streamedOriginal(file) : streamedMedium(file)));
      } catch (error) {
        const { reason = '' } = error as { reason?: string };
        const asks = interactive && !work?.signal.aborted && !isFinalReason(reason);
        const choice = asks ? await chooseLocalFallback(error as Error) : 'cancel';
        if (choice === 'cancel') throw error;
        if (choice === 'browser') break;
      }
    }
  }
  if (asTheyAre && !font && !original && !isStill && !PLAIN_PICTURE.test(path)) {
    throw new Error('Prepare this media through the bridge before comparing');
  }
  return keep(await wholeMedium(client, request, { cache, interactive, work }));
}

interface StreamedFile {
  client: BridgeClient;
  path: string;
  id: string;
  size: number;
}

/** The address changes with the file, so nothing that was kept of an older one is ever shown. */
function streamedAddress({ client, id }: StreamedFile, path: string): string {
  return `${client.url(path)}?v=${id}`;
}

/** The file as it is, read by the desktop and never played by the page. */
async function registerOriginal(file: StreamedFile): Promise<string> {
  const { client, path, size } = file;
  const { type } = await client.probe(path);
  const address = registerRemote(streamedAddress(file, path), { type, size });
  return registerLocalMedia(address, localAdapter(client, path));
}

function soundOrVideo({ duration, video, audio }: LocalProbe) {
  return {
    ...{ duration, fps: video?.fps || 30, start: 0, end: duration },
    ...{ muted: video !== null, volume: 1, hasAudio: audio !== null },
  };
}

async function streamedOriginal(file: StreamedFile): Promise<MediaRecord> {
  const facts = await file.client.inspect(file.path);
  const { video, audio } = facts;
  return {
    src: await registerOriginal(file),
    sourcePath: file.path,
    dimensions: video ? { width: video.width, height: video.height } : SOUND_SIZE,
    ...((video || audio) && { video: { ...soundOrVideo(facts), speed: 1, loop: false } }),
  };
}

const playback = (facts: LocalProbe): Partial<VideoSettings> => ({
  ...soundOrVideo(facts),
  loop: true,
  ...(facts.alpha && { alpha: true }),
});

/** What a document says of the file once it is loaded. Null when only the browser can tell its size. */
async function describedMedium(file: StreamedFile): Promise<MediaRecord | null> {
  const facts = await file.client.inspect(file.path);
  const { video } = facts;
  if (video && !video.squarePixels) return null;
  const [width, height] = video ? displaySize(video) : [SOUND_SIZE.width, SOUND_SIZE.height];
  return { src: await registerOriginal(file), dimensions: { width, height }, video: playback(facts) };
}

async function streamedMedium(file: StreamedFile): Promise<MediaRecord> {
  const { client, path } = file;
  const found = await playable(file);
  const { prepared, src, dimensions, poster } = found;
  registerLocalMedia(src, localAdapter(client, path));
  const originalSrc = await registerOriginal(file);
  return {
    src,
    sourcePath: prepared.path,
    originalPath: path,
    dimensions,
    ...(poster && { poster }),
    originalSrc,
    video: playback(prepared),
  };
}

interface Playable {
  prepared: PreparedMedia;
  src: string;
  dimensions: Size;
  poster?: string;
}

async function playable(file: StreamedFile, { proxy = false } = {}): Promise<Playable> {
  const prepared = await file.client.prepare(file.path, { proxy });
  const { video, size } = prepared;
  const type = await playedType(file, prepared);
  const src = registerRemote(streamedAddress(file, prepared.path), { type, size });
  if (!video) return { prepared, src, dimensions: SOUND_SIZE };
  if (plainVideo(prepared)) {
    queuePoster(src);
    return { prepared, src, dimensions: { width: video.width, height: video.height } };
  }
  try {
    const { width, height, poster } = await decode(src);
    // A browser that can't decode the pictures of a film plays its sound alone, and reports no error.
    if (!width || !height) throw new Error(t`${baseName(file.path)}: 영상 트랙을 찾지 못했습니다.`);
    return { prepared, src, dimensions: { width, height }, ...(poster && { poster }) };
  } catch (error) {
    if (prepared.proxy) throw error;
    return playable(file, { proxy: true });
  }
}

async function playedType({ client, path }: StreamedFile, { proxy, video, alpha }: PreparedMedia) {
  if (!proxy) return (await client.probe(path)).type;
  if (!video) return 'audio/mp4';
  return alpha ? 'video/webm' : 'video/mp4';
}

async function wholeMedium(
  client: BridgeClient,
  { src: path, type, font, original }: BridgeMediaRequest,
  { cache, interactive, work }: Pick<BridgeMediaOptions, 'cache' | 'interactive' | 'work'>,
): Promise<MediaRecord> {
  const bytes = await client.media(path);
  const name = baseName(path);
  const file = new File([bytes], name, { type: type || bytes.type });
  // An original is never played: its copy is in the project already.
  if (font || original) return { src: registerMedia(file) };

  const held = await heldSource(cache, path, bytes);
  if (held) {
    const { width, height } = await decode(held);
    return { src: held, sourcePath: path, dimensions: { width, height } };
  }
  const imported = interactive
    ? await runWithin(work, t('{0} 불러오는 중…', name), (reading) => readFile(file, reading))
    : await importMedia(file, { fps: session.state.fps });
  const media: MediaRecord = { ...imported, sourcePath: path };
  const made = mediaBlob(media.src);
  if (made && made !== file) {
    // Converted here: the next page finds the copy in the project, and the person its asset where they put the file.
    const extension = mediaExtension('', made.type) || 'bin';
    media.sourcePath = await client.addMedia(`${stripExtension(name)}-editing.${extension}`, made, {
      folder: parentFolder(path),
      reuse: true,
    });
    cache.saved.add(media.sourcePath);
    if (media.originalSrc) media.originalPath = path;
  }
  return media;
}

/** A picture that this page has put there itself stays the same medium, so that nothing flickers. */
async function heldSource(cache: MediaCache, path: string, bytes: Blob): Promise<string | null> {
  for (const [source, place] of cache.paths) {
    if (place !== path) continue;
    if (!mediaType(source).startsWith('image/')) continue;
    if (await sameContent(await sourceBlob(source), bytes)) return source;
  }
  return null;
}
