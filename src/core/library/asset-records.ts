/** Making the library's records: of imported files, of a film's sound, and of clips whose media it doesn't list. */
import { clone, definedOnly } from '../base/clone.ts';
import { derivedId, newId } from '../base/ids.ts';
import { textStart } from '../base/text-start.ts';
import { showsMedia } from '../clips/clips.ts';
import { automaticName, nameFields } from '../clips/names.ts';
import { isAudioSource, normalizeVideo } from '../clips/playback.ts';
import { normalizeProject } from '../document/project.ts';
import { sheetSize } from '../graphics/sprite.ts';
import { t } from '../language/i18n.ts';
import { fileEnding } from '../media/import-kinds.ts';
import { fileSource, mediaType, soundOf } from '../media/media-store.ts';
import type { Asset, Layer, Size, VideoSettings } from '../records/project.ts';
import { mediaExtension } from './asset-names.ts';

/** What reading one file yields. */
export interface ImportedFile {
  src: string;
  /** The untouched file behind a lossy editing copy; exports read it. */
  originalSrc?: string;
  dimensions: Size;
  poster?: string;
  video?: Partial<VideoSettings>;
}

const SOUND_SIZE: Size = { width: 16, height: 16 };

export function importedAsset(name: string, media: ImportedFile, folder = ''): Asset {
  const { src, originalSrc, dimensions, poster, video } = media;
  const isPng = fileEnding(name) === 'png' && !video;
  return definedOnly<Asset>({
    id: newId('asset'),
    name,
    ...{ src, originalSrc, dimensions, poster },
    video: video && normalizeVideo(video),
    alphaSelection: isPng ? { mode: 'image', threshold: 8, padding: 0 } : undefined,
    folder: folder || undefined,
  });
}

/** What the library gets for one file: a film comes after its sound. Fails where no document can hold it. */
export function importedAssets(name: string, media: ImportedFile, folder = ''): Asset[] {
  const asset = importedAsset(name, media, folder);
  const sound = soundAsset(asset);
  const assets = sound ? [sound, asset] : [asset];
  normalizeProject({ durationInFrames: 1, layers: [], assets });
  return assets;
}

/**
 * Adds to a library what it lacks of one file's assets, and gives its own records for all of them. A package keeps equal
 * files once, so that the same film may come again: it is the one that is listed, and gets back a sound that was deleted.
 */
export function joinLibrary(library: Asset[], assets: readonly Asset[]): Asset[] {
  const ids = new Map<string, string>();
  return assets.map((asset) => {
    const place = library.findIndex(({ src, scene }) => src === asset.src && !scene);
    const listed = library[place];
    ids.set(asset.id, listed?.id ?? asset.id);
    let own = listed ?? asset;
    const soundId = asset.audioAssetId && ids.get(asset.audioAssetId);
    if (soundId && !library.some(({ id }) => id === own.audioAssetId))
      own = { ...own, audioAssetId: soundId };
    if (listed) library[place] = own;
    else library.push(own);
    return own;
  });
}

/** Makes the sound of a film an asset of its own, over the same bytes, and mutes the film. Null where there is none. */
export function soundAsset(film: Asset): Asset | null {
  const { video, src, originalSrc, folder } = film;
  const sound = video?.hasAudio && !isAudioSource(src) ? soundOf(src) : null;
  if (!video || !sound) return null;
  const original = originalSrc && soundOf(originalSrc);
  const { duration, fps } = video;
  const asset = definedOnly<Asset>({
    id: newId('asset'),
    ...automaticName('audioFrom', film.autoName ?? film.name),
    src: sound,
    originalSrc: original || undefined,
    dimensions: { ...SOUND_SIZE },
    video: {
      ...{ duration, fps, start: 0, end: duration, speed: 1, loop: false, oneShot: true },
      ...{ muted: false, volume: 1, hasAudio: true },
    },
    folder,
  });
  film.audioAssetId = asset.id;
  film.video = { ...video, muted: true, hasAudio: false };
  return asset;
}

/** The library of a document from before there were libraries: the media of its clips. */
export function clipAssets(clips: readonly Layer[]): Asset[] {
  const assets = new Map<string, Asset>();
  const taken = new Set<string>();
  for (const clip of clips) {
    const { id, src, poster, video } = clip;
    if (!showsMedia(clip) || id.startsWith('demo-') || assets.has(src)) continue;
    const whole = video && { start: 0, end: video.duration, speed: 1, loop: false, oneShot: true as const };
    const own = derivedId(`asset-${id}`);
    const assetId = taken.has(own) ? derivedId(own, `-${taken.size}`) : own;
    taken.add(assetId);
    const asset = definedOnly<Asset>({
      id: assetId,
      ...nameFields(clip),
      src,
      dimensions: sheetSize(clip),
      poster,
      video: video && normalizeVideo({ ...clone(video), ...whole }),
    });
    assets.set(src, asset);
  }
  return [...assets.values()];
}

/** Assets for clips whose media the library has lost. A film is placed with its sound again where that is listed. */
export function restoredAssets(clips: readonly Layer[], listed: readonly Asset[]): Asset[] {
  const restored = clips.map(restoredAsset);
  const all = [...listed, ...restored];
  for (const film of restored) {
    const sound = all.find(({ src }) => src !== film.src && fileSource(src) === film.src);
    if (sound) film.audioAssetId = sound.id;
  }
  return restored;
}

const MAX_RESTORED_NAME = 140;

/** Its name gets the ending of a file. */
function restoredAsset(clip: Layer): Asset {
  const { src, originalSrc, poster, video, sprite, dimensions = SOUND_SIZE } = clip;
  const name = textStart(clip.name.trim() || t('미디어'), MAX_RESTORED_NAME);
  const ending = mediaExtension(name, '') ? '' : `.${mediaExtension(clip.name, mediaType(src)) || 'bin'}`;
  return definedOnly<Asset>({
    id: newId('asset'),
    name: name + ending,
    ...{ src, originalSrc, poster },
    dimensions: sheetSize({ sprite, dimensions }),
    video: clone(video),
  });
}
