/**
 * Turns a stored or hand-written project into the editor's document, and back. It loads nothing itself: callers
 * import every medium and draw every text first, and hand over what that gave.
 */

import { isId, isRecord } from '../base/checks.ts';
import { textStart } from '../base/text-start.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { clipTiming } from '../clips/clip-times.ts';
import { showsMedia } from '../clips/clips.ts';
import { automaticName } from '../clips/names.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { GROUP_SOURCE, type Grouped, groupWindow } from '../document/group-model.ts';
import { absoluteEffectRanges, isSavedFilm } from '../document/project-validation.ts';
import { framesWithScenes, scenesEnd } from '../document/scene-model.ts';
import { mixOf, soundId, splitSound } from '../edits/split-sound.ts';
import { FOCUS_PLACEHOLDER } from '../effects/looks/focus-clip.ts';
import { LAMP_PLACEHOLDER, LAMP_SIZE } from '../effects/looks/lamp.ts';
import type { MediaProject } from '../files/media-items.ts';
import { liveSources, mediaNames, type StoredFields } from '../files/package.ts';
import { mapGraphicSources } from '../graphics/graphic-paint.ts';
import { shownSize } from '../graphics/sprite.ts';
import { normalizeText } from '../graphics/text/text.ts';
import { placementForText, redrawnPlacement } from '../graphics/text/text-placement.ts';
import { t } from '../language/i18n.ts';
import { fileSource, SOUND } from '../media/media-store.ts';
import { projectError, readClip } from '../records/diagnostics.ts';
import type { Effect, TimeRange, TrimmedEffect } from '../records/effects.ts';
import type { Layer, Project, Size, Track } from '../records/project.ts';
import { laidOverPreset } from './agent-effects.ts';
import {
  type AgentAsset,
  type AgentClip,
  type AgentProject,
  calledBefore,
  checkSpec,
  mediaFileName,
} from './agent-form.ts';
import { createLanes } from './agent-lanes.ts';
import {
  clipVideo,
  createSources,
  type ImportedSource,
  type Sources,
  stillSource,
  withinFile,
} from './clip-media.ts';

export interface TextPicture {
  src: string;
  dimensions: Size;
}

export interface ExpansionInput {
  /** By the source that a media request names. */
  media?: ReadonlyMap<string, ImportedSource>;
  /** By the ids that `textsToDraw` gives. */
  texts?: ReadonlyMap<string, TextPicture>;
  /** What the library called files that it may not list any more, by the same source. */
  formerNames?: ReadonlyMap<string, string>;
}

const sceneTextId = (asset: AgentAsset, clip: AgentClip) => `${asset.id}/${clip.id}`;

/** A scene in the library comes with the pictures of its texts, unless an agent has stored it. */
const lacksPicture = ({ text, src }: AgentClip) => !!text && !src;

/** The texts whose pictures have to be drawn before a form can open, each under an id of its own, with the width of its canvas. */
export function textsToDraw<Clip extends AgentClip>({
  layers = [],
  width,
  assets = [],
}: {
  layers?: readonly Clip[] | undefined;
  width?: number | undefined;
  assets?: readonly AgentAsset[] | undefined;
}): { clip: Clip & { id: string }; width: number | undefined }[] {
  const own = layers.flatMap((clip, index) =>
    clip.text ? [{ clip: { ...clip, id: clip.id ?? `layer-${index + 1}` }, width }] : [],
  );
  const inScenes = assets.flatMap((asset) =>
    ((asset.scene?.layers ?? []) as AgentClip[]).filter(lacksPicture).map((clip) => ({
      clip: { ...(clip as Clip), id: sceneTextId(asset, clip) },
      width: asset.scene!.width,
    })),
  );
  return [...own, ...inScenes];
}

/** A document that nobody has checked yet: `normalizeProject` takes it. */
export type ExpandedProject = { layers: readonly unknown[] } & Readonly<Record<string, unknown>>;

const UNKNOWN_SIZE: Size = { width: 1024, height: 576 };
/** What a document without a length lasts when it holds nothing that ends. */
export const USUAL_SECONDS = 5;

/** When what is seen of a document ends. What a group has cut off of its members makes the film no longer. */
export function lastSeenEnd(
  project: Grouped & { scenes?: unknown },
  endOf: (clip: Layer) => number = ({ timing }) => timing?.end ?? 0,
): number {
  return withProjectIndex(() => {
    const ends = project.layers.map((clip) => Math.min(endOf(clip), groupWindow(project, clip).end));
    return Math.max(scenesEnd(project), ...ends);
  });
}

export function expandAgentProject(
  input: unknown,
  { media: given = new Map(), texts = new Map(), formerNames = new Map() }: ExpansionInput = {},
) {
  checkSpec(input);
  const spec = absoluteEffectRanges(input) as AgentProject;
  const { name: _name, duration, ...fields } = spec;
  const canvas = canvasConfig(spec);
  const media = withOriginals(spec, given);
  const sources = createSources(media);
  const names = new Map([...mediaNames(spec as MediaProject), ...formerNames]);
  const clipIds = new Set(spec.layers.map((clip) => clip.id));
  const lanes = createLanes(spec.tracks ?? [], canvas.fps);
  const layers: AgentClip[] = [];
  const trackOrder = new Map<string, AgentClip>();
  const mixes = new Map<string, Partial<Track>>();
  const ends = new Map<unknown, number>();

  const place = (clip: AgentClip) => {
    layers.push(clip);
    if (!trackOrder.has(clip.trackId!)) trackOrder.set(clip.trackId!, clip);
  };
  for (const [index, written] of spec.layers.entries()) {
    const id = written.id ?? `layer-${index + 1}`;
    if (!isId(id)) throw new Error(t('레이어 ID 오류: ') + id);
    const clip = readClip(index, id, () =>
      expandClip({ ...written, id }, canvas, { sources, names }, texts.get(id)),
    );
    const isSplit = clipIds.has(soundId(id)) || isSavedFilm(written);
    const sound = !isSplit && splitSound(clip, sources.soundOf(written.src));
    if (sound) {
      place(sound);
      mixes.set(sound.trackId!, mixOf(spec.tracks, clip.trackId!));
    }
    place(clip);
    const ranges = lanes.take(clip, written.effects ?? [], index);
    ends.set(clip, Math.max(clip.timing?.end ?? 0, ...ranges.map((range) => range.end ?? 0)));
  }

  const lastSeen = () => lastSeenEnd({ ...spec, layers } as Grouped, (clip) => ends.get(clip) ?? 0);
  const seconds =
    spec.durationInFrames !== undefined
      ? spec.durationInFrames / canvas.fps
      : (duration ?? (lastSeen() || USUAL_SECONDS));
  const expanded: ExpandedProject = {
    ...fields,
    ...(spec.fonts && {
      fonts: spec.fonts.map((font) => ({ ...font, src: media.get(font.src)?.src ?? font.src })),
    }),
    version: 2,
    ...canvas,
    layers,
    tracks: lanes.tracks(trackOrder, mixes),
    assets: expandLibrary(spec, media, { sources, names, texts, formerNames }),
    durationInFrames: spec.durationInFrames ?? framesWithScenes(spec, seconds, canvas.fps),
    transparent: true,
  };
  return expanded;
}

interface ClipFiles {
  sources: Sources;
  /** What the library calls them. */
  names: ReadonlyMap<string, string>;
}

function expandClip(
  written: AgentClip & { id: string },
  canvas: Size & { fps: number },
  { sources, names }: ClipFiles,
  textPicture: TextPicture | undefined,
): AgentClip & { timing: TimeRange } {
  const picture = clipPicture(written, canvas, sources, textPicture);
  if (!picture) throw new Error(t('미디어가 없습니다: ') + (written.src ?? written.id));
  const {
    effects: _effects,
    shape,
    ...fields
  } = mapGraphicSources(written, (source) => stillPicture(source, sources, written.id));
  const dimensions = written.text
    ? picture.dimensions
    : (written.dimensions ?? shownSize(picture.dimensions ?? UNKNOWN_SIZE, written.sprite));
  const video = picture.video && clipVideo(picture.video, written.video);
  const originalSrc = originalOf(written, picture, sources);
  const poster = written.poster ?? picture.poster;
  const isCalledByWords = written.text && written.name === undefined;
  return {
    name: written.autoName && !isCalledByWords ? undefined : defaultName(written, { sources, names }),
    ...fields,
    // The words may be others than those of the text from which it was copied or cut.
    ...(isCalledByWords && { autoName: undefined }),
    // A shape fills its clip's picture exactly.
    ...(shape !== undefined && { shape: isRecord(shape) ? { ...dimensions, ...shape } : shape }),
    trackId: written.trackId ?? written.id,
    src: picture.src,
    dimensions,
    effect: written.effect ?? { preset: 'none' },
    ...(originalSrc && { originalSrc }),
    ...(poster && { poster }),
    placement: written.text
      ? textPlace(written, dimensions!, canvas)
      : (written.placement ?? { x: 0, y: 0, scale: 1 }),
    ...(video && { video }),
    ...(written.trimmedEffects && { trimmedEffects: written.trimmedEffects.map(completeTrimmed) }),
    timing: clipTiming(written.timing, video),
  };
}

/** What the editor has trimmed lay on a lane, and is complete. */
const completeTrimmed = (range: TrimmedEffect): TrimmedEffect =>
  range.lane === undefined ? { ...range, effect: laidOverPreset(range.effect) as Effect } : range;

function clipPicture(
  { src, text, focus, lamp, group, shape, dimensions }: AgentClip,
  canvas: Size,
  sources: Sources,
  textPicture: TextPicture | undefined,
): ImportedSource | null | undefined {
  const { width, height } = canvas;
  if (focus) return { src: FOCUS_PLACEHOLDER, dimensions: { width, height } };
  if (text) return textPicture;
  if (lamp && !src) return { src: LAMP_PLACEHOLDER, dimensions: { width: LAMP_SIZE, height: LAMP_SIZE } };
  if (group && !src) return { src: GROUP_SOURCE, dimensions: { width, height } };
  if (shape && !src) {
    return { src: GROUP_SOURCE, dimensions: dimensions ?? shapeSize(shape) };
  }
  return sources.get(src);
}

/** How large a shape is when neither it nor its clip says so. */
export function shapeSize({ width = 200, height = 200 }: Partial<Size>): Size {
  return { width, height };
}

/**
 * Nothing in a playable copy says which file it was made from, but who plays it does. So what else uses the copy, such as a
 * library that has lost that file, finds the same one.
 */
function withOriginals(
  { layers, assets = [] }: AgentProject,
  media: ReadonlyMap<string, ImportedSource>,
): ReadonlyMap<string, ImportedSource> {
  const whole = new Map(media);
  for (const { src, originalSrc } of [...layers, ...assets]) {
    const copy = src !== undefined && originalSrc !== src && whole.get(src);
    if (copy && originalSrc) whole.set(src, { ...copy, originalSrc: fileItself(originalSrc, media) });
  }
  return whole;
}

/** Also where another clip names it to be played and so has got a copy of it. */
function fileItself(
  source: string,
  media: { get(source: string): ImportedSource | null | undefined },
): string {
  const medium = media.get(source);
  return medium?.originalSrc ?? medium?.src ?? source;
}

function originalOf(
  { src, originalSrc }: { src?: string; originalSrc?: string },
  played: ImportedSource,
  sources: Sources,
): string | undefined {
  const isNamed = originalSrc && (originalSrc !== src || !played.originalSrc);
  return isNamed ? fileItself(originalSrc, sources) : played.originalSrc;
}

/** Fills and icons can only show pictures that stand still. */
function stillPicture(source: string, sources: Sources, layerId: string): string {
  const medium = sources.get(source);
  if (!medium) throw new Error(t('미디어가 없습니다: ') + source);
  const still = stillSource(medium);
  if (still !== null) return still;
  const place = { path: 'layers.0', field: 'src', value: source, layerId };
  throw projectError(t('이미지 채우기에는 정지 이미지가 필요합니다.'), place);
}

function defaultName(
  { src, text, focus, lamp, group, shape }: AgentClip,
  { sources, names }: ClipFiles,
): string {
  if (focus) return 'Focus';
  if (text) return textStart(String(text.content).trim().split('\n')[0]!, 40);
  if (lamp && !src) return t('광원');
  if (group && !src) return t('그룹');
  if (shape && !src) return t('도형');
  const file = mediaFileName(sources.get(fileSource(src))?.path ?? src!);
  return calledBefore(file, names.get(fileSource(src!)));
}

function textPlace(written: AgentClip, drawn: Size, canvas: Size) {
  const subtitle = normalizeText(written.text).role === 'subtitle';
  return { ...placementForText(drawn, canvas, { subtitle }), ...redrawnPlacement(written, drawn, canvas) };
}

/** The form's library, and the files that only clips use. */
function expandLibrary(spec: AgentProject, media: ReadonlyMap<string, ImportedSource>, files: LibraryFiles) {
  const { sources, names, formerNames } = files;
  const written = spec.assets ?? [];
  const sounds = new Set(written.map((asset) => asset.src).filter((src) => src?.endsWith(SOUND)));
  const ids = new Set(written.map((asset) => asset.id));
  const listed: AgentAsset[] = written.flatMap((asset) => {
    const medium = sources.get(asset.src);
    if (!medium) return [];
    // An entry that says nothing of its film was written by a program. The editor's own imports have their sound.
    const isBare = !asset.video && !sounds.has(asset.src + SOUND);
    const film = { name: mediaFileName(asset.src!), ...expandAsset(asset, medium, files) };
    return withSound(film, isBare ? sources.soundOf(asset.src) : null, ids);
  });
  const projects: AgentProject[] = [spec, ...written.flatMap((asset) => asset.scene ?? [])];
  const shown = new Set(projects.flatMap(({ layers }) => layers.map((clip) => clip.src)));
  const known = new Set<unknown>([
    ...written.map((asset) => asset.src),
    // Whoever uses only the sound of a film may have taken the film itself out of the library.
    ...[...sounds].map(fileSource).filter((film) => !shown.has(film)),
    ...[...spec.layers, ...written].map((item) => item.originalSrc),
    // Fonts, and the pictures of clips that show no medium, belong to the project or to a scene, never to the library.
    ...projects.flatMap(({ fonts = [], layers }) => [
      ...fonts.map((font) => font.src),
      ...layers.filter((clip) => !showsMedia(clip as Partial<Layer>)).map((clip) => clip.src),
    ]),
  ]);
  const library = [...listed];
  for (const [source, medium] of media) {
    if (known.has(source)) continue;
    const file = mediaFileName(medium.path ?? source);
    const name = formerNames.get(source) ?? calledBefore(file, names.get(source));
    const id = freeAssetId(file, ids);
    ids.add(id);
    const sound = known.has(source + SOUND) ? null : sources.soundOf(source);
    library.push(...withSound({ id, name, ...importedFields(medium) }, sound, ids));
  }
  return library;
}

/** A film in the library, and before it its sound as an entry of its own. */
function withSound(
  film: AgentAsset,
  sound: ImportedSource | null,
  taken: Set<string | undefined>,
): AgentAsset[] {
  if (!sound) return [film];
  const { id, name, folder, video } = film;
  const own = soundId(id!, 70);
  let audioAssetId = own;
  for (let number = 2; taken.has(audioAssetId); number++) audioAssetId = `${own}-${number}`;
  taken.add(audioAssetId);
  return [
    { id: audioAssetId, ...automaticName('audioFrom', name!), ...sound, ...(folder && { folder }) },
    { ...film, audioAssetId, video: { ...video, muted: true, hasAudio: false } },
  ];
}

function importedFields({ src, dimensions, video, poster, originalSrc }: ImportedSource): AgentAsset {
  return {
    src,
    dimensions: dimensions ?? UNKNOWN_SIZE,
    ...(video && { video }),
    ...(poster && { poster }),
    ...(originalSrc && { originalSrc }),
  };
}

interface LibraryFiles extends ClipFiles {
  texts: ReadonlyMap<string, TextPicture>;
  /** What the library has called its files, also those that it has lost since. */
  formerNames: ReadonlyMap<string, string>;
}

function expandAsset(
  asset: AgentAsset,
  medium: ImportedSource,
  { sources, texts }: LibraryFiles,
): AgentAsset {
  const { video, scene } = asset;
  const live = (source: string) => sources.get(source)?.src ?? source;
  const poster = asset.poster ?? medium.poster;
  const originalSrc = originalOf(asset, medium, sources);
  return {
    ...asset,
    src: medium.src,
    dimensions: asset.dimensions ?? medium.dimensions ?? UNKNOWN_SIZE,
    ...(medium.video && {
      video: withinFile({ ...medium.video, ...video }, medium.video.duration),
    }),
    ...(poster && { poster }),
    ...(originalSrc && { originalSrc }),
    ...(scene && {
      scene: withTexts(liveSources(scene, live), (clip) => texts.get(sceneTextId(asset, clip))),
    }),
  };
}

function withTexts(scene: Project, pictureOf: (clip: Layer) => TextPicture | undefined): Project {
  const layers = scene.layers.map((clip) => {
    const picture = lacksPicture(clip) && pictureOf(clip);
    if (!picture) return clip;
    const placement = textPlace(clip, picture.dimensions, canvasConfig(scene)) as Layer['placement'];
    return { ...clip, ...picture, placement };
  });
  return { ...scene, layers };
}

function freeAssetId(name: string, taken: ReadonlySet<unknown>): string {
  const stem = name.replace(/[^a-zA-Z0-9_-]+/g, '-').slice(0, 60) || 'media';
  let id = `asset-${stem}`;
  for (let number = 2; taken.has(id); number++) id = `${id.replace(/-\d+$/, '')}-${number}`;
  return id;
}

/** The short form of an editor's project; `nameOf` gives the name under which a medium is written. */
export function toAgentProject(
  project: Project & { selectedEffectId?: unknown } & StoredFields,
  { name, nameOf }: { name?: string; nameOf: (src: string) => string },
): AgentProject {
  const {
    assets: _assets,
    selectedLayerId: _layer,
    selectedTrackId: _track,
    selectedEffectTrackId: _lane,
    selectedEffectId: _effect,
    format: _format,
    formatVersion: _version,
    savedAt: _savedAt,
    layers,
    fonts,
    ...fields
  } = project;
  return {
    ...(name && { name }),
    ...fields,
    // Whatever draws itself has no file that anybody could bring back.
    layers: layers.map(({ poster: _poster, effects: _effects, src, originalSrc: _original, ...clip }) => ({
      ...mapGraphicSources(clip, (picture) => (picture.startsWith('data:') ? picture : nameOf(picture))),
      ...(showsMedia(clip) && { src: nameOf(src) }),
    })),
    ...(fonts && { fonts: fonts.map((font) => ({ ...font, src: font.name })) }),
  };
}
