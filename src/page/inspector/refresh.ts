/**
 * Shows the live document and the selection in the inspector. What each control shows is worked out by the `…-values`
 * modules; here their results meet the page. While a gesture runs only the numbers that it changes follow.
 */
import { showControls, showOptions } from '../kit/control-states.ts';
import { control, qsa } from '../kit/elements.ts';
import { effectIcon, setIcon } from '../kit/icons.ts';
import { playheadBounds } from '../session/clock.ts';
import { spokenClip } from '../session/commands/clip-parts.ts';
import { siblingTrackDefinitions } from '../session/commands/tracks.ts';
import { editors } from '../session/editors.ts';
import {
  effectLane,
  effectOffsets,
  effPlacement,
  inspectionLayer,
  motionSegment,
  selectedSegment,
} from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { renderTimeline, updateUndo } from '../session/refresh.ts';
import { deselectRange, selectFirstRange } from '../session/selection.ts';
import { clipById, selectionSet } from '../session/selection-sets.ts';
import { active, sceneSeconds, session } from '../session/session.ts';
import { reconcileEffects } from '../session/track-upkeep.ts';
import { markSelectedBox } from '../stage/selected-box.ts';
import { offsetsShown } from '../stage/shown-offsets.ts';
import { canvasStates, sceneStates, syncCanvasSettings } from './canvas-values.ts';
import { effectDetails } from './effect/effect-details.ts';
import { showEffectPanels } from './effect/effect-panels.ts';
import { entryStates, headStates, loopStates } from './effect/effect-values.ts';
import { placementStates, placementValues } from './place/placement-values.ts';
import { commandStates, emptyText, groupStates, type Selection, selectionLine } from './selection-values.ts';
import { settleTabs } from './tab-strip.ts';
import { effectTimes, rangeChoices, rangeStates, timingStates } from './timing/range-values.ts';
import { curveStates } from './video/curve-controls.ts';
import { syncCurvePickers } from './video/curve-pickers.ts';
import { placeSoundSection } from './video/video-fields.ts';
import { videoStates } from './video/video-values.ts';

/**
 * A press on the timeline that has not moved yet still gets the whole sync; only a real move, a
 * scrub or a drag in `session.drag` takes the short path.
 */
export function syncInspector(): void {
  const { drag, timelineDrag } = session;
  if (drag || timelineDrag?.moved || timelineDrag?.scrub) syncGesture();
  else syncWhole();
}

/**
 * The order matters. Editors, effects and selection are settled first, because `settleSelection`
 * may change `selectedId` and the selected range. Reading `active()` or `effectLane()` before it
 * could fill the controls from a selection that no longer holds.
 */
function syncWhole(): void {
  for (const editor of editors()) editor.refresh?.();
  reconcileEffects();
  settleSelection();
  const { state } = session;
  const clip = active();
  const inspected = inspectionLayer();
  const selection: Selection = {
    project: state,
    clip,
    trackId: session.selectedTrackId,
    lane: effectLane(),
    picked: selectionSet(),
  };

  syncCanvasSettings(state);
  showControls(sceneStates(state, playheadBounds()));
  // The limits come from the stored placement in `clip`, the position and scale from the one with
  // effects.
  showControls(placementStates(clip, clip && effPlacement(clip), state));
  offsetsShown();
  showControls(commandStates(selection, inspected, siblingTrackDefinitions(session.selectedTrackId)));
  showControls(groupStates(selection));
  // The hint on the effective placement needs a clip, a stage with a GPU and offsets from effects;
  // if one is lacking it stays hidden.
  showControls({
    filename: { text: selectionLine(selection) },
    emptyTrackInfo: { hidden: inspected !== undefined, text: emptyText(selection) },
    effectivePlacementHint: { hidden: !clip || !panels.stage?.hasGpu || !effectOffsets(clip) },
  });
  for (const element of qsa<HTMLFieldSetElement>('[data-layer-control]')) element.disabled = !inspected;
  settleTabs();

  // Without a clip these controls are not written at all and keep what they last showed. The same
  // holds for the video controls below when the inspected layer has no video.
  if (clip) {
    showControls(timingStates(clip));
    showControls(entryStates(clip.effect));
  }
  if (inspected?.video) {
    showControls(videoStates(inspected, state, selection.picked));
    // Only the desktop application recognises speech.
    control('autoSubtitleRow').hidden = !panels.autoSubtitles || !spokenClip(inspected);
    placeSoundSection(inspected);
    showControls(curveStates(inspected));
  }
  syncRange();
  markSelectedBox(clip?.id);
  renderTimeline();
  syncEffect();
  panels.overlays?.syncToolbar();
  updateUndo();
}

/** The selected range belongs to the selected lane, and its clip is the selected clip. */
function settleSelection(): void {
  // No lane means no range. A lane whose ranges don't include `selectedEffectId`, say after that
  // range was deleted, falls back to its first one.
  const lane = effectLane();
  if (!lane) deselectRange();
  else if (!lane.effects.some(({ id }) => id === session.selectedEffectId)) selectFirstRange(lane);
  // Looked up only after the range is settled, so that the clip follows the new range. If no clip
  // is found, `selectedId` stays as it is.
  const clip = clipById(selectedSegment()?.clipId);
  if (clip) session.selectedId = clip.id;
}

/** The hidden controls of the selected range, which keys and menus press. */
function syncRange(): void {
  showOptions(control('effectSelect'), rangeChoices(effectLane()));
  const range = selectedSegment();
  showControls(rangeStates(range, active()));
  // Light presets are told apart by their look, so their key joins both parts as `light:` and the
  // look; others match by preset alone. Without a range the key is undefined, and every button
  // ends up unpressed.
  const { preset, lightLook } = range?.effect ?? {};
  const edited = preset === 'light' ? `light:${lightLook}` : preset;
  for (const button of control('presets').querySelectorAll<HTMLElement>('[data-preset]')) {
    button.ariaPressed = String(button.dataset.preset === edited);
  }
}

/**
 * Works from two ranges that may differ: the title's icon, the loop controls and the option panels
 * follow `motionSegment`, while `headStates` gets the selected range as well. Without a motion the
 * panels get an empty list and the icon is left alone.
 */
function syncEffect(): void {
  syncCurvePickers();
  const motion = motionSegment();
  const effect = motion?.effect ?? null;
  showControls(
    headStates({
      clip: active(),
      range: selectedSegment(),
      motion,
      seconds: sceneSeconds(),
      hasGpu: panels.stage?.hasGpu ?? false,
    }),
  );
  if (effect) setIcon(control('effectTitle'), effectIcon(effect.preset));
  showControls(loopStates(effect));
  showEffectPanels((effect && effectDetails[effect.preset]?.options) ?? [], motion);
}

/**
 * Leaves out settling the selection, refreshing the editors, rendering the timeline and updating
 * undo, all of which wait for the next whole sync. Anything a gesture changes beyond the values
 * written here must be added, or it stays stale until then.
 */
function syncGesture(): void {
  reconcileEffects();
  const clip = active();
  if (clip) {
    // Values only: limits, disabled flags and pressed flips are not worked out again here.
    showControls(placementValues(clip, effPlacement(clip), session.state));
    showControls(timingStates(clip));
  }
  // The canvas settings can change only under this kind of drag, so other drags skip them.
  if (session.drag?.canvasResize) {
    syncCanvasSettings(session.state);
    showControls(canvasStates(session.state));
  }
  const range = selectedSegment();
  if (range) {
    showControls(effectTimes(range));
    // What is dragged on the stage may be the range's own guide.
    if (session.drag) showEffectPanels(effectDetails[range.effect.preset]?.options ?? [], range);
  }
  // A scrub that has not set `moved` gets the numbers above but does not reach the timeline from
  // here.
  if (session.timelineDrag?.moved) panels.timeline?.followGesture();
}
