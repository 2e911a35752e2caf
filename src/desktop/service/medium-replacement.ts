/** Another file in the place of a medium, which every clip that plays it then fits. */
import { clipVideo, withoutSilence } from '#core/agent/clip-media.ts';
import { onWholeProject } from '#core/agent/stored-documents.ts';
import { roundTo } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { partWithin } from '#core/clips/playback.ts';
import { keepShownParts } from '#core/edits/groups/cut-away.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { type StoredProject, withSources } from '#core/files/package.ts';
import { SOUND } from '#core/media/media-store.ts';
import type { Asset, Layer, Project, VideoSettings } from '#core/records/project.ts';
import { RequestError } from '../system/request-error.ts';
import { importedFile } from './edited-form.ts';
import { type MediaFileFacts, probeMedia } from './movie-probe.ts';
import type { Service } from './service.ts';

export interface Replacement {
  /** What an asset has as its source. */
  old: string;
  /** The new file, which is in the project already. */
  src: string;
  /** Names the medium in a refusal. */
  title: string;
  /** Nobody has seen or heard the old file. */
  wasMissing?: boolean;
}

/**
 * Changes it also where clips use only its sound. The sound of a film can be replaced alone, and stays where the new file has
 * none. `warnings` say what the change means for clips, where it isn't what was there.
 */
export async function withMedium(
  service: Service,
  project: StoredProject,
  { old, src, title, wasMissing = false }: Replacement,
): Promise<{ project: StoredProject; warnings: string[] }> {
  const facts = await replacementFacts(service, src);
  const isSound = ({ type }: Partial<MediaFileFacts>) => type?.startsWith('audio/') === true;
  // The file that is replaced may be missing.
  const former = await replacementFacts(service, old).catch((): Partial<MediaFileFacts> => ({}));
  const isHeard = old.endsWith(SOUND) || isSound(former);
  const isSoundFile = isSound(facts);
  if (isHeard ? !isSoundFile && !facts.audio : isSoundFile) {
    const wanted = isHeard ? 'sound' : 'picture';
    throw new RequestError(422, `${title} is a ${wanted}, and the new file has none`);
  }
  const sources = new Map([[old, isHeard && !isSoundFile ? src + SOUND : src]]);
  if (!isHeard && facts.audio) sources.set(old + SOUND, src + SOUND);
  // Beside a clip or an entry of its sound a film stays silent, unless it played its own.
  const isParted = [...mediaItems(project)].some((item) => item.src === old + SOUND);
  const refit = <T extends Layer | Asset>(item: T): T => {
    if (!sources.has(item.src)) return item;
    const { originalSrc: _original, dimensions: _dimensions, poster: _poster, video, ...rest } = item;
    const onlySounds = isHeard || item.src !== old;
    const hasAudio = onlySounds || Boolean(facts.audio && (video?.hasAudio || !isParted));
    return {
      ...rest,
      ...(onlySounds && { dimensions: item.dimensions }),
      ...(facts.duration && video && { video: refitVideo(video, facts, hasAudio) }),
    } as T;
  };
  // The editor finds out what isn't written of a film, and lists its sound only then.
  const gainsSound = !isHeard && !isParted && facts.audio && !former.audio;
  const relisted = (candidate: Asset): Asset => {
    if (candidate.src !== old || (sources.has(old + SOUND) && !gainsSound)) return candidate;
    const { audioAssetId: _sound, video, ...rest } = candidate;
    return { ...rest, ...(video && !gainsSound && { video }) };
  };
  const partsOf = (document: StoredProject) =>
    withShownParts(document, new Set(sources.keys()), facts.duration || Infinity);
  const scenes = (project.assets ?? []).flatMap(({ scene }) => scene ?? []);
  const isInScene = scenes.some((scene) => [...mediaItems(scene)].some((item) => item.src === old));
  const playsItself = ({ src: played, video }: Layer) => played === old && video?.hasAudio === true;
  const isWhole = isInScene || project.layers?.some(playsItself);
  const whole = isWhole && !isHeard && (await importedFile(src, service.media.probe));
  /**
   * With all that the editor would find out: the scenes in a library it takes as they are, and of a film that isn't whole it would make
   * the sound a clip of its own.
   */
  const refitWhole = (clip: Layer): Layer => {
    if (clip.src !== old || !whole) return refit(clip);
    const { dimensions, video } = whole;
    return { ...(video && { video: clipVideo(video) }), ...refit(clip), dimensions } as Layer;
  };
  const refitScene = (scene: Project) => {
    const shown = partsOf(scene) as Project;
    return { ...shown, layers: shown.layers.map(refitWhole) };
  };
  const shown = partsOf(project);
  const refitted: StoredProject = {
    ...shown,
    layers: shown.layers?.map((clip) => (playsItself(clip) ? refitWhole(clip) : refit(clip))),
    assets: shown.assets
      ?.map(relisted)
      .map(refit)
      .map((item) => (item.scene ? { ...item, scene: refitScene(item.scene) } : item)),
  };
  const next = withSources(refitted, (source) => sources.get(source) ?? source);
  const warnings = otherParts(shown, next);
  const heard = wasMissing ? withoutSilence(next, { film: src, sound: old + SOUND }) : next;
  return { project: heard, warnings: [...warnings, ...oldSounds(heard, old)] };
}

function withShownParts(
  project: StoredProject,
  sources: ReadonlySet<string>,
  duration: number,
): StoredProject {
  const copy = clone({ ...project, layers: project.layers ?? [] }) as Project;
  const isChanged = onWholeProject(copy, () => keepShownParts(copy, (src) => sources.has(src), duration));
  return isChanged ? copy : project;
}

/** The clips whose part of the old file is not in the new one. */
function otherParts(before: StoredProject, after: StoredProject): string[] {
  const part = ({ start = 0, end }: VideoSettings) => `${roundTo(start, 1000)}–${roundTo(end, 1000)} s`;
  return (before.layers ?? []).flatMap(({ id, video: old }, index) => {
    const { video } = after.layers![index]!;
    if (!old || !video || old.end === undefined || part(old) === part(video)) return [];
    const why = video.former ? 'which is shorter' : 'as before a shorter one came';
    return `clip ${id} played ${part(old)} of the old file and plays ${part(video)} of the new one, ${why}`;
  });
}

function oldSounds({ layers = [] }: StoredProject, old: string): string[] {
  const heard = layers.filter(({ src }) => src === old + SOUND);
  return heard.map(({ id }) => `clip ${id} goes on with the sound of the old file: the new one has none`);
}

/** What the header tells; FFmpeg is asked about files whose header has no length. */
async function replacementFacts(service: Service, src: string): Promise<Partial<MediaFileFacts>> {
  const facts = await probeMedia(await service.inside(src));
  if (facts.duration || !/^(audio|video)\//.test(facts.type)) return facts;
  const { duration, video, audio } = await service.media.probe(src);
  return { ...facts, duration, video: video && { ...video, depth: 0 }, audio };
}

function refitVideo(
  before: Partial<VideoSettings> = {},
  { duration = 0, video }: Partial<MediaFileFacts>,
  hasAudio: boolean,
): VideoSettings {
  const { former: _, ...rest } = before;
  return {
    ...rest,
    duration,
    fps: video?.fps || 30,
    hasAudio,
    ...partWithin(before, duration),
  } as VideoSettings;
}
