/** The searches of the project that is open, joined with its service, the model and the renderer. */
import { isVideoSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { AUDIO_RATE } from '#core/search/audio-windows.ts';
import { createFrameRenderer } from '../export/frame-renderer.ts';
import { type Bridge, bridge, revisionOf } from '../link/bridge.ts';
import { hasUnsaved } from '../link/save.ts';
import { mediaUrl } from '../media/media-url.ts';
import { project } from '../session/ready.ts';
import { decodeAudioRange } from '../sound/audio-decoder.ts';
import { type AssetSounds, createAssetSounds } from './asset-sounds.ts';
import { embedPictures, embedQuery, embedSound, prepareModel } from './embed.ts';
import { fingerprintOf, vectorKey } from './fingerprints.ts';
import { locate } from './locate.ts';
import { indexPictures } from './picture-index.ts';
import { searchPicture, stillsOf } from './pictures.ts';
import { writePreview } from './previews.ts';
import type { RunStats } from './run-stats.ts';
import { createSoundIndex, type SoundIndexHost } from './sound-index.ts';
import { createTimelineSearch, type TimelineSearch } from './timeline-search.ts';
import type { FramePainter, RenderRequest } from './timeline-search-host.ts';
import { flushVectors, readVectors } from './vectors.ts';

/** No revision reads like this. */
const EDITED = 'edited';

/**
 * Both searches are kept together with the bridge they were made for. Comparing that object tells
 * whether another project has been opened since.
 */
let timeline: { of: Bridge; search: TimelineSearch } | null = null;
let library: { of: Bridge; sounds: AssetSounds } | null = null;

/** The search of the open project's timeline. One for another project ends the run of the last. */
export function timelineSearch(): TimelineSearch {
  const b = openProject();
  if (timeline?.of !== b) {
    // The old run is cancelled before its search is replaced, because afterwards nothing here
    // refers to it any more.
    timeline?.search.cancel();
    timeline = { of: b, search: searchOf(b) };
  }
  return timeline.search;
}

/**
 * Throws a message meant for the person at the screen, so callers can rely on getting a bridge.
 */
export function openProject(): Bridge {
  if (bridge) return bridge;
  throw new Error(t('먼저 프로젝트를 여세요.'));
}

/** The search among the sounds of the library. */
export function assetSounds(): AssetSounds {
  const b = openProject();
  if (library?.of !== b) {
    const { client } = b;
    const sounds = createAssetSounds({
      ...hearing,
      load: client.assetAudioIndex,
      save: client.saveAssetAudioIndex,
      vectors: client.assetAudioVectors,
      saveVectors: client.saveAssetAudioVectors,
      // Once another project is open, the answer is the mark for edited. Unsaved changes are not
      // looked at, unlike in the revision for the timeline below.
      revision: async () => (bridge === b ? (await client.revision()).diskRevision : EDITED),
    });
    library = { of: b, sounds };
  }
  return library.sounds;
}

/**
 * What the sounds of the library and those of the timeline have in common. Each host adds its own
 * revision and its own storage.
 */
const hearing: Pick<SoundIndexHost, 'prepareModel' | 'decode' | 'embed'> = {
  // Asks for the variant of the model that also hears, which is installed apart from the one for
  // pictures and texts.
  prepareModel: (onProgress, signal) => prepareModel({ onProgress, signal }, { hears: true }),
  decode: decodeSearchSound,
  embed: (samples, onProgress, signal) => embedSound(samples, { onProgress, signal }),
};

async function decodeSearchSound(
  clip: Layer,
  from: number,
  to: number,
  signal: AbortSignal,
): Promise<Float32Array<ArrayBuffer>> {
  // The decoder isn't given the signal, so it is checked before the work and again after it. A
  // cancelled run then stops before the samples are converted.
  signal.throwIfAborted();
  const request = { start: from, length: to - from, speed: 1, pitch: 0, rate: AUDIO_RATE };
  const stereo = await decodeAudioRange(clip, request);
  signal.throwIfAborted();
  // Left and right samples alternate, so the result is half as long. Dividing the sum by 65,536
  // takes the mean of both and scales it by 32,768: a pair of 16,384 and 16,384 becomes 0.5.
  return Float32Array.from(
    { length: stereo.length >> 1 },
    (_, index) => (stereo[2 * index]! + stereo[2 * index + 1]!) / 65_536,
  );
}

function searchOf(b: Bridge): TimelineSearch {
  const { client } = b;
  // Both conditions are tested after the service has answered, so an edit or a change of project
  // during the wait is noticed. The mark for edited matches no revision on the disk.
  const revision = async () => {
    const { diskRevision } = await client.revision();
    return bridge === b && !hasUnsaved(b) ? diskRevision : EDITED;
  };
  return createTimelineSearch({
    revision,
    sound: createSoundIndex({
      ...hearing,
      revision,
      load: client.timelineAudioIndex,
      save: client.saveTimelineAudioIndex,
      vectors: client.timelineAudioVectors,
      saveVectors: client.saveTimelineAudioVectors,
    }),
    // The version is read after the project has arrived, since the parts of the object are
    // evaluated in order.
    snapshot: async () => ({ project: await project(), revision: revisionOf(b.version) }),
    // A file that is missing keeps its clip from being found, and nothing else.
    identity: (source) => fingerprintOf(source).catch(() => `missing:${source}`),
    assetKey: vectorKey,
    assetVectors: readVectors,
    indexAssets: indexPictures,
    flushAssets: flushVectors,
    stills: timedStills,
    // Without the option for hearing, this prepares the model for pictures and texts. The sound
    // index above prepares its own variant.
    prepareModel: (onProgress, signal) => prepareModel({ onProgress, signal }),
    renderer: paintFrames,
    savePreview: writePreview,
    picture: searchPicture,
    // One picture goes in as a list of one, so the first vector is the answer.
    embed: async (picture, onProgress, signal) =>
      (await embedPictures([picture], { onProgress, signal }))[0]!,
    query: embedQuery,
    load: client.timelineIndex,
    save: client.saveTimelineIndex,
    vectors: client.timelineVectors,
    saveVectors: client.saveTimelineVectors,
    locate,
  });
}

/**
 * Measures in a finally block, so the time of a failed decode is counted too. The same time goes
 * into the total and into either the video or the image counter, which makes the total the sum of
 * both as far as this method is concerned.
 */
async function timedStills(clip: Layer, times: readonly (number | null)[], stats: RunStats) {
  const began = performance.now();
  try {
    return await stillsOf(clip, times);
  } finally {
    const spent = performance.now() - began;
    stats.decodeMs += spent;
    stats[isVideoSource(clip.src) ? 'videoDecodeMs' : 'imageDecodeMs'] += spent;
  }
}

/** Draws a part of a project's canvas off the screen. */
export function paintFrames(
  shown: Project,
  { size: { width, height }, view, signal, stats }: RenderRequest,
): Promise<FramePainter> {
  return createFrameRenderer(shown, new OffscreenCanvas(width, height), {
    ...{ mediaUrl, view, signal },
    // The same milliseconds enter three counters that overlap, so adding those up would count the
    // time more than once.
    onDecode(milliseconds) {
      if (!stats) return;
      stats.decodeMs += milliseconds;
      stats.videoDecodeMs += milliseconds;
      stats.compositeDecodeMs += milliseconds;
    },
  });
}
