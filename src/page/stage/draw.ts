/**
 * Draws the frame at the playhead. Everything that follows the frame comes up to date in one pass: media elements, the
 * clips' boxes, overlays, editors and readouts. The GPU picture is only asked for here; it is drawn once a frame.
 */

import { identity, type Matrix, multiply, parseTransform, translate } from '#core/base/matrix.ts';
import { layerBounds, placementTransform } from '#core/clips/placement.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { middleOfFrame } from '#core/clips/time-span.ts';
import { groupActive, groupParent, isGroup } from '#core/document/group-model.ts';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import { groupsPlay } from '#core/mix/clip-sound.ts';
import type { LayerSample } from '#core/records/effects.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { control } from '../kit/elements.ts';
import { shownFrame } from '../session/clock.ts';
import { stageMatrix } from '../session/commands/stages.ts';
import { editors } from '../session/editors.ts';
import { retimeGroupEdit } from '../session/group-upkeep.ts';
import { effPlacement } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { schedulePreview } from '../session/refresh.ts';
import { closedAncestor } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';
import { showError } from '../session/status.ts';
import { readNeededOutlines } from './outlines.ts';
import { updateOutsideNote } from './outside-note.ts';
import { markMultiSelection } from './picked-marks.ts';
import { loadPicture } from './picture-uploads.ts';
import { keepPictures } from './playback/picture-delay.ts';
import { keepScene, previewScene, stagePreview } from './preview.ts';
import { followOffsets } from './shown-offsets.ts';
import { styleMedia } from './style-path.ts';
import { fitCanvas } from './view.ts';

/** `draw`, as the session calls it. */
export function drawStage(): void {
  const began = performance.now();
  try {
    drawFrame();
  } finally {
    // Recorded in `finally`, so a pass that throws is measured too.
    operationPerformance.record('drawUi', performance.now() - began);
  }
}

function drawFrame(): void {
  // A failure here is shown to the user, and the frame is drawn all the same.
  try {
    retimeGroupEdit();
  } catch (error) {
    showError(error);
  }
  const resizing = panels.window?.resizing ?? false;
  if (!resizing && !session.playing) fitCanvas();
  panels.sound?.syncMix();
  // Held in range before clips are sampled: of 100 frames the last is 99, and a duration of 0
  // gives frame 0, not -1.
  session.frame = Math.max(0, Math.min(session.frame, session.state.durationInFrames - 1));
  updateOutsideNote();
  // During a window resize no box, overlay or editor is touched; media, playhead, time and bar
  // still move on.
  if (resizing) {
    playOn();
    panels.timeline?.placePlayhead();
    panels.transport?.updateTime();
    panels.presentation?.syncBar();
    return;
  }
  const scene = drawClips(shownFrame());
  finishMedia();
  panels.timeline?.placePlayhead();
  if (!session.playing && !session.drag) readNeededOutlines();
  drawOverlays(scene);
  schedulePreview();
  panels.presentation?.syncBar();
  drawGuides();
  panels.transport?.updateTime();
  for (const editor of editors()) editor.frameDrawn?.(scene);
  // After the editors' handles, which it keeps clear of.
  if (!session.playing) panels.overlays?.syncToolbar();
  followOffsets();
}

/** Sound and films go on, while the stage shows the picture that it has. */
export function playOn(): void {
  const frame = playedFrame();
  // The same bracket as in drawClips: beginFrame comes before the first clip is synced, and
  // finishMedia flushes the starts after the last.
  panels.media?.beginFrame();
  withProjectIndex(() => {
    for (const clip of session.state.layers) {
      const view = session.views.get(clip.id);
      if (clip.video && view) syncMedia(clip, view, frame);
    }
  });
  finishMedia();
}

/** Where the elements belong. While playing, that is ahead of what is shown. */
const playedFrame = () => (session.playing ? session.frame : shownFrame());

function finishMedia(): void {
  panels.media?.flushStarts();
  keepPictures();
}

function sampleAt(clip: Layer, frame: number): LayerSample {
  const { durationInFrames, fps, tracks } = session.state;
  return sampleLayerEffects(frame, durationInFrames, fps, clip, tracks);
}

function syncMedia(clip: Layer, view: StageView, frame: number, sample = sampleAt(clip, frame)): void {
  const { state } = session;
  // A clip is live only if its own sample is active and the groups around it play at that moment
  // too.
  const isLive = sample.active && groupsPlay(state, clip, middleOfFrame(frame, state.fps));
  panels.media?.sync(clip, view, sample.localFrame, isLive);
}

/** Places every clip's box. Returns the frame's scene where members of groups needed it. */
function drawClips(frame: number): FrameScene | null {
  panels.media?.beginFrame();
  // Cleared before the walk over the clips; the end of this function stores what the walk brought,
  // which may be null again.
  keepScene(frame, null);
  const played = playedFrame();
  let scene: FrameScene | null = null;
  withProjectIndex(() => {
    for (const clip of session.state.layers) {
      const view = session.views.get(clip.id);
      if (!view) continue;
      const sample = sampleAt(clip, frame);
      // The sample belongs to the shown frame. If the played frame differs, undefined makes
      // syncMedia take one of its own.
      if (clip.video) syncMedia(clip, view, played, played === frame ? sample : undefined);
      const time = middleOfFrame(frame, session.state.fps);
      const shown = sample.active && clip.visible !== false && groupActive(session.state, clip, time);
      if (shown) loadPicture(view);
      // Without a stage preview the media elements are styled themselves. placeBox then runs for
      // hidden clips too, as styleMedia needs the placement.
      if (!stagePreview()) {
        styleMedia(clip, view, sample, placeBox(clip, view, shown));
        continue;
      }
      if (!shown) {
        // 'none' marks a box that is already hidden, which saves the write in later frames. It
        // equals no key of placeBox, so a clip that comes back is written in full.
        if (view.boxStyle !== 'none') view.box.style.display = 'none';
        view.boxStyle = 'none';
        continue;
      }
      const placement = placeBox(clip, view, shown);
      const group = groupParent(session.state, clip);
      if (group) {
        // Asked for at the first shown member of a group and reused for the others, so a frame
        // without such members does without it.
        scene ??= previewScene(frame);
        placeInGroup(clip, view, placement, stageMatrix(group, scene));
      } else if (view.box.style.transformOrigin) {
        // placeInGroup leaves its origin at the corner. A clip that has left its group must lose
        // that, or its own transform would turn about the wrong point.
        view.box.style.transformOrigin = '';
      }
      // The members of an open group are picked through it.
      const open = isGroup(clip) && session.expandedGroups.has(clip.id);
      view.box.style.pointerEvents = open ? 'none' : '';
    }
  });
  keepScene(frame, scene);
  return scene;
}

/**
 * Writes the box as if the clip stood directly on the canvas, tells the editors, and returns the
 * placement, with which placeInGroup then overwrites the position of a member.
 */
function placeBox(clip: Layer, view: StageView, shown: boolean): Placement {
  const { box } = view;
  const placement = effPlacement(clip);
  const { left, top, width, height } = layerBounds(clip, placement, session.state);
  const { scaleX = 1, scaleY = 1 } = placement;
  const transform = placementTransform(placement);
  const key = [left, top, width, height, transform, shown, scaleX, scaleY].join('|');
  const alone = stagePreview() && !groupParent(session.state, clip);
  // Only a clip outside groups, under a stage preview, may skip an unchanged key. The styles of
  // other boxes are written elsewhere as well, so they get null for a key and are written again
  // each time.
  if (!alone || key !== view.boxStyle) {
    Object.assign(box.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
      transform,
      display: shown ? 'block' : 'none',
    });
    // Handles keep their size on a stretched clip.
    box.style.setProperty('--hx', String(1 / scaleX));
    // A clip stretched to twice its height gets 0.5 here.
    box.style.setProperty('--hy', String(1 / scaleY));
  }
  view.boxStyle = alone ? key : null;
  for (const editor of editors()) editor.boxPlaced?.(clip, view, { x: left, y: top, width, height });
  const { classList } = box;
  classList.toggle('free-aspect', placement.keepAspect === false || isGroup(clip));
  classList.toggle('group-layer', isGroup(clip));
  classList.toggle('follows-another', clip.followContour !== undefined);
  classList.toggle('flipped-y', Boolean(placement.flipY));
  classList.toggle('closed-member', clip.id !== session.selectedId && closedAncestor(clip) !== null);
  return placement;
}

/** From the stage that clips stand on to the canvas. Those of different groups share none but the canvas. */
export function sharedStageMatrix(clips: readonly Layer[], scene?: FrameScene): Matrix {
  const { state } = session;
  // The set leaves one entry for each different parent. A single group gives its matrix; two
  // groups, a mix of members and free clips, or an empty list give the identity.
  const [group, ...others] = new Set(clips.map((clip) => groupParent(state, clip)));
  return group && !others.length ? stageMatrix(group, scene) : identity();
}

/** A member moves with every group around it, so one matrix places its box on the canvas. */
function placeInGroup(clip: Layer, view: StageView, placement: Placement, parent: Matrix): void {
  const { left, top, width, height } = layerBounds(clip, placement, session.state);
  const turned = parseTransform(placementTransform(placement), width, height);
  const centred = multiply(translate(left + width / 2, top + height / 2), turned);
  // Read from right to left: the box's centre goes to the origin, is turned there, moves to its
  // place in the group, and then follows the group. Unturned, a 40×20 box at (100, 50) shifts by
  // (-20, -10) and then (120, 60), so its corner lands on (100, 50).
  const matrix = multiply(parent, multiply(centred, translate(-width / 2, -height / 2)));
  // The matrix holds the whole position, so left and top must be zero or they would count twice.
  Object.assign(view.box.style, {
    left: '0',
    top: '0',
    transformOrigin: '0 0',
    transform: `matrix(${matrix.join(',')})`,
  });
  // The length of a matrix column is the stretch with all groups included, whatever the turn: (0,
  // 2) has length 2 and gives 0.5. This replaces the value from placeBox, which knows only the
  // clip's own scale.
  view.box.style.setProperty('--hx', String(1 / Math.hypot(matrix[0], matrix[1])));
  view.box.style.setProperty('--hy', String(1 / Math.hypot(matrix[2], matrix[3])));
}

/** While playing, the marks of what is picked follow at most every 250 ms. */
const MARK_INTERVAL = 250;
/**
 * Makes the first pass mark at once, even during playback.
 */
let markedAt = -Infinity;

function drawOverlays(scene: FrameScene | null): void {
  const { overlays } = panels;
  overlays?.drawCanvasHandles();
  const now = performance.now();
  if (!session.playing || now - markedAt > MARK_INTERVAL) {
    markedAt = now;
    markMultiSelection();
  }
  overlays?.drawGroupBox(scene);
  overlays?.drawGroupFrame();
}

/**
 * Whether guide lines may still be on the canvas. After the last guide goes, one more pass removes
 * its line, and later passes leave the canvas alone. It starts as true, so the first pass clears
 * too.
 */
let guidesShown = true;

function drawGuides(): void {
  const { guides } = session;
  if (guides.length || guidesShown) {
    const canvas = control('canvas');
    for (const line of canvas.querySelectorAll('.guide')) line.remove();
    canvas.append(...guides.map(guideLine));
    guidesShown = guides.length > 0;
  }
  const status = control('snapStatus');
  const text = guides.length
    ? t('정렬 위치에 스냅되었습니다.')
    : t('화면·다른 이미지의 가장자리와 중앙에 맞춤 · Alt 키로 일시 해제');
  // Compared first, because this runs in every pass and the text seldom differs.
  if (status.textContent !== text) status.textContent = text;
}

/**
 * A guide on the x axis is a vertical line: a value of 960 puts it 960 px from the left.
 */
function guideLine({ axis, value }: { axis: 'x' | 'y'; value: number }): HTMLElement {
  const line = document.createElement('i');
  line.className = axis === 'x' ? 'guide vertical' : 'guide horizontal';
  line.style.setProperty(axis === 'x' ? 'left' : 'top', `${value}px`);
  return line;
}
