/** The GPU picture of the stage. The exports' compositor draws it, so a frame looks on the stage as in the film. */
import { isAudioSource } from '#core/clips/playback.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { omitSceneLayer, sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import { createTemporalSources, type TrailSources } from '../export/temporal-sources.ts';
import { withClipName } from '../gpu/clip-error.ts';
import { type Compositor, createCompositor } from '../gpu/compositor.ts';
import { type FrameElement, type FrameSources, hasFrame } from '../gpu/frame-source.ts';
import { desktop } from '../kit/desktop.ts';
import { operationPerformance, previewPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { control } from '../kit/elements.ts';
import { shownFrame } from '../session/clock.ts';
import { editors } from '../session/editors.ts';
import { panels } from '../session/panels.ts';
import { schedulePreview } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';
import { showError } from '../session/status.ts';
import { canvasOrigin, type Origin, stageBox } from './geometry.ts';
import { awaitsPicture, uploadUpcoming } from './picture-uploads.ts';
import { isArriving, PATIENCE } from './playback/arriving-films.ts';
import { delayedPicture } from './playback/picture-delay.ts';

const MiB = 2 ** 20;
/** Milliseconds after which the stage looks for a film that doesn't tell of itself. */
const AWAITED_AGAIN = 100;

export interface StagePreview {
  /** Another one after the GPU was lost. */
  readonly canvas: HTMLCanvasElement;
  /** The checkerboard behind the canvas area. */
  readonly background: HTMLElement;
  readonly compositor: Compositor;
}

/** Null in a browser without WebGL 2, where the clips' own boxes show them. */
let preview: StagePreview | null = null;
/** Past poses of moving pictures, for trails. */
let pastPoses = createTemporalSources();
/** Rises with every render. Work for an earlier one no longer matters. */
let revision = 0;
/** The stage and the canvas's place on it at the last render. */
let presented: { width: number; height: number; origin: Origin } | null = null;
/** The scene that the last `draw` built for the boxes of group members; the next render of its frame takes it. */
let drawn: { frame: number; scene: FrameScene } | null = null;
let lastFailure = '';

export function stagePreview(): StagePreview | null {
  return preview;
}

export function installPreview(): void {
  const canvas = document.createElement('canvas');
  canvas.className = 'gl-preview';
  const background = document.createElement('div');
  background.className = 'canvas-bg view-bg';
  try {
    const retainBytes = (desktop ? 768 : 256) * MiB;
    const compositor = createCompositor(canvas, { retainBytes, onRestore: drawAnew });
    preview = {
      get canvas() {
        return compositor.canvas as HTMLCanvasElement;
      },
      background,
      compositor,
    };
  } catch (error) {
    console.warn(t('WebGL 미리보기를 사용할 수 없어 기존 방식으로 표시합니다.'), error);
    return;
  }
  const stage = control('stage');
  stage.prepend(background, canvas);
  stage.classList.add('gl-active');
  pastPoses = desktop
    ? createTemporalSources({ maxBytes: desktop.resources?.temporalCacheBytes, maxFrames: 192 })
    : createTemporalSources();
}

/** Past poses were on the GPU, and so was the picture of a film that rests: a seek to where it stands brings it again. */
function drawAnew(): void {
  forgetPast();
  presented = null;
  for (const { image } of session.views.values()) {
    if ('videoWidth' in image && image.paused) image.currentTime = Number(image.currentTime);
  }
  schedulePreview();
}

/** The scene of a frame, with what editors show in it for the moment. */
export function previewScene(frame: number): FrameScene {
  const build = editors().reduce(
    (inner, editor) => (editor.withPreview ? () => editor.withPreview!(inner) : inner),
    () => sceneFrame(session.state, frame),
  );
  return build();
}

/** The scene of the frame that the canvas shows now. Built once however many ask; the next render takes it. */
export function shownScene(): FrameScene {
  const frame = shownFrame();
  if (drawn?.frame !== frame) drawn = { frame, scene: previewScene(frame) };
  return drawn.scene;
}

/** Hands the next render of a frame the scene that was built for its boxes. */
export function keepScene(frame: number, scene: FrameScene | null): void {
  drawn = scene && { frame, scene };
}

/** Abandons redraws that wait for past poses: another one is due anyway. */
export function abandonPoses(): void {
  revision++;
}

/** Forgets the poses of a document that is no longer live. */
export function forgetPast(): void {
  revision++;
  pastPoses.dispose();
  // Undo may keep the picture for a moment, another project may not.
  if (session.historyIndex === -1) presented = null;
}

export function renderPreview(): void {
  if (!preview) return;
  if (panels.window?.resizing) {
    positionRetainedPreview();
    return;
  }
  const began = performance.now();
  try {
    renderFrame(preview);
  } finally {
    operationPerformance.record('renderCpu', performance.now() - began);
  }
}

function renderFrame({ canvas, compositor }: StagePreview): void {
  const frame = shownFrame();
  const scene = sceneToRender(frame);
  const sources = stageSources();
  const nodes = sceneLayers(scene);
  if (keepsPicture(compositor, nodes, sources)) {
    positionRetainedPreview();
    forgetOthers(compositor, nodes);
    return;
  }
  const { width, height } = stageBox();
  const density = globalThis.devicePixelRatio || 1;
  // A change of size wipes the canvas, so it happens only right before a render.
  const pixels = [width, height].map((length) => Math.max(1, Math.round(length * density))) as [
    number,
    number,
  ];
  if (canvas.width !== pixels[0]) canvas.width = pixels[0];
  if (canvas.height !== pixels[1]) canvas.height = pixels[1];
  Object.assign(canvas.style, { left: '0', top: '0', width: '100%', height: '100%' });

  const origin = canvasOrigin();
  const ratio = canvas.width / Math.max(1, width);
  const view = { scale: origin.s * ratio, x: origin.x * ratio, y: origin.y * ratio };

  const current = ++revision;
  const render = () => {
    try {
      compositor.render(scene, sources, { view, onMore: schedulePreview });
      lastFailure = '';
    } catch (error) {
      reportFailure(withClipName(error, session.state));
    }
  };
  pastPoses.attach(scene, sources);
  render();
  presented = { width, height, origin: { ...origin } };
  previewPerformance.render(performance.now(), frame, session.playing);
  forgetOthers(compositor, nodes);
  if (session.playing) uploadUpcoming(compositor, frame);

  if (!nodes.some((node) => node.afterimage && node.videoTime != null)) return;
  const isCurrent = () => revision === current;
  pastPoses.prepare(scene, sources, isCurrent).then(
    () => {
      if (isCurrent() && !panels.window?.resizing) render();
    },
    (error) => {
      if (isCurrent()) showError(error);
    },
  );
}

/** Gives pictures free that aren't in the scene. */
function forgetOthers(compositor: Compositor, nodes: readonly SceneLayer[]): void {
  compositor.forget(new Set(nodes.flatMap(({ id, sourceId }) => (sourceId ? [id, sourceId] : id))));
}

let lookAgain = 0;

/**
 * At rest, and where playback waits for a film, the picture before stays until the films and large pictures of the next one
 * are there. So it does while films play on but all of the next ones are still sought, since the page was late at their cut.
 */
function keepsPicture(compositor: Compositor, nodes: readonly SceneLayer[], sources: FrameSources): boolean {
  clearTimeout(lookAgain);
  if (!presented) return false;
  const isFilm = ({ id, sourceId = id }: SceneLayer) => sources.get(sourceId)?.video === true;
  const isMissing = (node: SceneLayer) => {
    const { sourceId = node.id } = node;
    return isFilm(node) && !hasFrame(sources.get(sourceId)!.element) && !compositor.preloaded(sourceId);
  };
  if (session.playing) {
    if (panels.media?.waiting) return nodes.some(isMissing);
    const films = nodes.filter(isFilm);
    return films.length > 0 && films.every((node) => isMissing(node) && isSought(node));
  }
  if (awaitsPicture(compositor, nodes, sources)) return true;
  const isAwaited = nodes.some((node) => {
    const view = session.views.get(node.sourceId ?? node.id);
    return view && (shownVideo(view) === view.image ? isArriving(view) : isMissing(node));
  });
  if (isAwaited) lookAgain = setTimeout(schedulePreview, AWAITED_AGAIN);
  return isAwaited;
}

/** Films that are played backwards are always sought: the stage would stand still with them. */
function isSought({ id, sourceId = id }: SceneLayer): boolean {
  const view = session.views.get(sourceId);
  return view?.wasPlaying === true && performance.now() - view.lastSeek < PATIENCE;
}

/** The rest of the frame is drawn. A clip that keeps failing says so once, not sixty times a second. */
function reportFailure(error: unknown): void {
  const failure = String(error);
  if (failure !== lastFailure) showError(error);
  lastFailure = failure;
}

function sceneToRender(frame: number): FrameScene {
  const scene = drawn?.frame === frame ? drawn.scene : previewScene(frame);
  drawn = null;
  return session.inlineTextId ? omitSceneLayer(scene, session.inlineTextId) : scene;
}

/** What each clip's picture is drawn from now. */
export function stageSources(): TrailSources {
  const sources: TrailSources = new Map();
  for (const clip of session.state.layers) {
    const view = session.views.get(clip.id);
    if (!view || isAudioSource(clip.src)) continue;
    const element = clip.video ? (delayedPicture(clip.id) ?? shownVideo(view)) : view.image;
    sources.set(clip.id, {
      element: element as FrameElement,
      video: Boolean(clip.video),
      address: view.mediaSrc,
      fps: clip.video?.fps,
    });
  }
  return sources;
}

const HAVE_METADATA = 1;
const HAVE_CURRENT_DATA = 2;
/** How near, in seconds, a film must be to the playhead to be shown itself. */
const SETTLED = 0.02;

/** While the playhead is dragged, the copy that seeks fast stands in for the film. */
function shownVideo(view: StageView): HTMLVideoElement {
  const video = view.image as HTMLVideoElement;
  const { proxy, target } = view;
  if (session.playing || !proxy || !view.framed || proxy.readyState < HAVE_METADATA) return video;
  const settled =
    video.readyState >= HAVE_CURRENT_DATA &&
    !video.seeking &&
    (target === undefined || Math.abs(video.currentTime - target) <= SETTLED);
  return settled ? video : proxy;
}

/** Lays the last picture out for where the canvas is now, without rendering. */
export function positionRetainedPreview(): void {
  if (!preview || !presented) return;
  const { width, height, origin } = presented;
  const now = canvasOrigin();
  const ratio = origin.s > 0 ? now.s / origin.s : 1;
  Object.assign(preview.canvas.style, {
    width: `${width * ratio}px`,
    height: `${height * ratio}px`,
    left: `${now.x - origin.x * ratio}px`,
    top: `${now.y - origin.y * ratio}px`,
  });
}
