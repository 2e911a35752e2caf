/**
 * The clips' boxes on the canvas. Each holds the clip's media element, which the GPU preview reads.
 * After every change of structure each clip gets a view anew. Boxes stay where they still fit, and films and sounds keep
 * playing in their elements.
 */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { control } from '../kit/elements.ts';
import { FIRST_PICTURE } from '../media/decode.ts';
import { releaseVideo } from '../media/video-lifecycle.ts';
import { editors } from '../session/editors.ts';
import { isAwaitingShow, whenShown } from '../session/first-show.ts';
import { panels } from '../session/panels.ts';
import { draw, rebuild, schedulePreview } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import type { MediaElement, StageView } from '../session/stage-view.ts';
import { status } from '../session/status.ts';
import { shownAddress } from '../session/undrawn-pictures.ts';
import { resyncAfterSeek } from './draw-requests.ts';
import { outsideNote } from './outside-note.ts';
import { loadPictures } from './picture-uploads.ts';
import { keepPictureFresh } from './playback/fresh-pictures.ts';
import { queueProxies } from './playback/proxies.ts';
import { stagePreview } from './preview.ts';
import { svgElement } from './svg-element.ts';

export function rebuildViews(): void {
  const before = session.views;
  const clips = new Map(session.state.layers.map((clip) => [clip.id, clip]));
  for (const [id, view] of before) {
    // Asking the browser thousands of times for nothing takes long.
    for (const timer of [view.settle, view.rest, view.cue]) if (timer) clearTimeout(timer);
    releaseVideo(view.proxy);
    const clip = clips.get(id);
    if (clip && isReusable(view, clip)) continue;
    releaseMedia(view.image);
    releaseVideo(view.nextPass?.media);
  }
  panels.sound?.detachAll();

  control('layers').replaceChildren();
  session.views = new Map();
  for (const clip of session.state.layers) {
    const view = createView(clip, before.get(clip.id));
    session.views.set(clip.id, view);
  }
  control('stageEmpty').hidden = session.views.size > 0;
  fillCanvas();
  panels.library?.scheduleRefresh();
  if (isAwaitingShow()) void whenShown().then(loadPictures);
  else loadPictures();
  void queueProxies();
}

function fillCanvas(): void {
  const canvas = control('canvas');
  const own = (name: string) => canvas.querySelector(`:scope > .${name}`) ?? element('div', name);
  showChildren(canvas, [
    ...(stagePreview() ? [] : [own('canvas-bg')]),
    ...Array.from(session.views.values(), ({ box }) => box),
    own('canvas-frame'),
    outsideNote(),
    ...editors().flatMap(({ overlays }) => overlays ?? []),
    ...(panels.overlays?.elements() ?? []),
  ]);
}

/** Moves only what isn't in its place: the browser lays out everything that moves. */
function showChildren(parent: Element, children: readonly Element[]): void {
  const wanted = new Set(children);
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove();
  let next = parent.firstElementChild;
  const { activeElement } = parent.ownerDocument;
  for (const child of children) {
    // Who types in one goes on: the others make way.
    if (child.contains(activeElement)) {
      while (next && next !== child) {
        const other = next;
        next = other.nextElementSibling;
        parent.append(other);
      }
    }
    if (child === next) next = next.nextElementSibling;
    else parent.insertBefore(child, next);
  }
}

function element(name: 'div', className: string): HTMLDivElement {
  const made = document.createElement(name);
  made.className = className;
  return made;
}

/** What the clip's element is to play or show: of a sound at another pitch, the copy that was made of it. */
function expectedSource(clip: Layer): string {
  const pitch = fixedPitch(clip);
  return (pitch && panels.sound?.pitchedUrl(clip.src, pitch)) || shownAddress(clip.src);
}

/** The semitones of a sound clip without a pitch curve. A curve runs through the mixer's own processor. */
function fixedPitch(clip: Layer): number {
  if (!isAudioSource(clip.src) || clip.video?.pitchKeys?.length) return 0;
  return clip.video?.pitch ?? 0;
}

function isReusable(view: StageView, clip: Layer): boolean {
  const failed = 'error' in view.image && view.image.error;
  // In the box lies what somebody types. An input method would write the syllable that it is at twice into another one.
  const isTypedInto = clip.id === session.inlineTextId;
  const hasSource = isTypedInto || view.mediaSrc === expectedSource(clip);
  return !failed && hasSource && kindOf(view.image) === mediaKind(clip);
}

function mediaKind(clip: Layer): 'audio' | 'video' | 'img' {
  if (isAudioSource(clip.src)) return 'audio';
  return clip.video ? 'video' : 'img';
}

function kindOf(media: MediaElement): string {
  return media.localName;
}

function releaseMedia(media: MediaElement): void {
  if ('pause' in media) releaseVideo(media as HTMLVideoElement);
  else media.removeAttribute('src');
}

function createView(clip: Layer, old: StageView | undefined): StageView {
  const mediaSrc = expectedSource(clip);
  const kept = old && isReusable(old, clip) ? old : null;
  const image = kept?.image ?? createMedia(clip);
  const view: StageView = {
    ...(kept ? drawnParts(kept) : newParts(clip)),
    image,
    mediaSrc,
    nextPass: kept?.nextPass,
    proxy: null,
    moved: 0,
    settle: 0,
    startedAt: 0,
    playAt: 0,
    waitingAt: 0,
    lastSeek: 0,
    startSeeked: false,
    wasPlaying: false,
    ahead: 0,
  };
  view.box.classList.toggle('focus-clip', Boolean(clip.focus));
  view.box.classList.toggle('audio-layer', isAudioSource(clip.src));
  setUpMedia(view, clip);
  // The browser looks at each film on the page in every frame. So one is there only about the playhead (`clip-media.ts`).
  const isShown = !('play' in image) || image.parentElement;
  if (isShown && image.parentElement !== view.box) view.box.append(image);
  return view;
}

type DrawnParts = Pick<
  StageView,
  'box' | 'filter' | 'boxStyle' | 'stages' | 'key' | 'regionKey' | 'shapeRasterKey'
>;

function drawnParts({
  box,
  filter,
  boxStyle,
  stages,
  key,
  regionKey,
  shapeRasterKey,
}: StageView): DrawnParts {
  return { box, filter, boxStyle, stages, key, regionKey, shapeRasterKey };
}

function newParts({ id }: Layer): DrawnParts {
  const drawn = { boxStyle: 'none', stages: [], key: '', regionKey: '', shapeRasterKey: '' };
  const filter = warpFilter(id);
  return { box: createBox(id, filter), filter, ...drawn };
}

function createBox(clipId: string, filter: SVGFilterElement): HTMLDivElement {
  const box = element('div', 'placement');
  box.dataset.layerId = clipId;
  // Until it is drawn, so that the browser lays out only those at the playhead.
  box.style.display = 'none';
  if (!stagePreview()) box.append(filterHolder(filter));
  return box;
}

function createMedia(clip: Layer): MediaElement {
  const media = document.createElement(mediaKind(clip));
  media.crossOrigin = 'anonymous';
  media.draggable = false;
  return media;
}

/** Listeners are set as properties: a kept element answers to its new view only, and can hand them on (`next-pass.ts`). */
function setUpMedia(view: StageView, clip: Layer): void {
  const { image } = view;
  const isNamed = image.ariaLabel === clip.name;
  // Whatever is written has the browser look at the element's styles, in each of thousands.
  if (!isNamed) image.ariaLabel = clip.name;
  requestPitchedCopy(clip);
  if (!('play' in image)) {
    if (!isNamed) image.alt = clip.name;
    image.onload = schedulePreview;
    if (!view.mediaSrc) image.removeAttribute('src');
    else if (image.hasAttribute('src') && image.getAttribute('src') !== view.mediaSrc)
      image.src = view.mediaSrc;
    return;
  }
  // Films and sounds get their source when the playhead comes near: a file of this machine loads whatever the hint.
  image.preload = 'none';
  image.muted = clip.video?.muted ?? false;
  if ('playsInline' in image) image.playsInline = true;
  image.onloadeddata = () => {
    const { image: film } = view;
    // A film at its very start shows nothing until it is moved.
    if ('videoWidth' in film && film.currentTime === 0) film.currentTime = FIRST_PICTURE;
    draw();
  };
  // Another one may load now.
  image.onerror = draw;
  image.onplaying = () => {
    view.startedAt = performance.now();
    view.waitingAt = 0;
    if ('videoWidth' in view.image && stagePreview()) keepPictureFresh(view.image);
  };
  image.onwaiting = () => {
    view.waitingAt = performance.now();
  };
  image.onstalled = image.onwaiting;
  image.onseeked = () => {
    view.lastSeek = performance.now();
    if ('videoWidth' in view.image && !stagePreview()) showSought(view.image);
    schedulePreview();
    if (!session.playing) resyncAfterSeek();
  };
}

/**
 * Without a GPU the page shows films themselves, and the browser may leave one that has just come onto it at its first picture
 * until somebody asks for the next.
 */
function showSought(film: HTMLVideoElement): void {
  if ('requestVideoFrameCallback' in film) film.requestVideoFrameCallback(() => {});
}

/** Asks for the copies that sounds play at a new pitch, and gives each element what it is to play now. */
export function followPitches(): void {
  let isCurrent = true;
  for (const clip of session.state.layers) {
    if (!clip.video || !isAudioSource(clip.src)) continue;
    requestPitchedCopy(clip);
    const view = session.views.get(clip.id);
    isCurrent &&= !view || view.mediaSrc === expectedSource(clip);
  }
  if (!isCurrent) rebuild();
}

function requestPitchedCopy(clip: Layer): void {
  const pitch = fixedPitch(clip);
  if (!pitch || !panels.sound || panels.sound.pitchedUrl(clip.src, pitch)) return;
  panels.sound.requestPitched(clip.src, pitch, () => {
    status(t('음높이를 바꾼 미리듣기를 준비했습니다.'));
    rebuild();
    draw();
  });
}

/** Where there is no GPU preview, the clip's warps become steps of this filter. */
function warpFilter(clipId: string): SVGFilterElement {
  return svgElement('filter', {
    id: `warp-${clipId}`,
    filterUnits: 'userSpaceOnUse',
    primitiveUnits: 'userSpaceOnUse',
    'color-interpolation-filters': 'sRGB',
  });
}

function filterHolder(filter: SVGFilterElement): SVGSVGElement {
  const holder = svgElement('svg', { width: 0, height: 0, 'aria-hidden': 'true' });
  holder.style.position = 'absolute';
  const definitions = svgElement('defs');
  definitions.append(filter);
  holder.append(definitions);
  return holder;
}
