/** What the place tab shows for a clip: where it is seen on the canvas, how large it is, and how far both may go. */

import { MAX_SCALE, MIN_SCALE } from '#core/base/limits.ts';
import { placementReach, selectionBounds } from '#core/clips/placement.ts';
import { isGroup } from '#core/document/group-model.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import { type ControlStates, mergeStates } from '../../kit/control-states.ts';

/** A sliding field moves at least over one and a half canvases, whatever the field itself allows. */
const SLIDER_CANVASES = 1.5;
const SLIDER_ROOM = 1.2;

/** As many as can be seen: the sliders and the document are exact. */
const DECIMALS = { x: 2, y: 2, scale: 3 } as const;

function rounded(value: number, decimals: number): number {
  return Number(value.toFixed(decimals));
}

/**
 * The numbers alone, which follow a gesture. `shown` is the placement with the effects at the playhead, `clip` gives the
 * stored one.
 */
export function placementValues(clip: Layer, shown: Placement, canvas: Size): ControlStates {
  const { placement } = clip;
  const { width, height } = selectionBounds(clip, placement, canvas);
  return {
    ...Object.fromEntries(
      (['x', 'y', 'scale'] as const).flatMap((key) => [
        [key, { value: rounded(shown[key], DECIMALS[key]) }],
        [`${key}Range`, { value: shown[key] }],
      ]),
    ),
    mediaWidth: { value: rounded(width * (placement.scaleX ?? 1), 2) },
    mediaHeight: { value: rounded(height * (placement.scaleY ?? 1), 2) },
    mediaRotation: { value: rounded(placement.rotation ?? 0, 2) },
  };
}

/** How far the fields and sliders for the position go. */
export function placementLimits(stored: Placement, canvas: Size): ControlStates {
  const axes = { x: canvas.width, y: canvas.height } as const;
  return Object.fromEntries(
    (['x', 'y'] as const).flatMap((key) => {
      const reach = (axes[key] * placementReach()) / 2;
      const room = Math.max(SLIDER_CANVASES * axes[key], SLIDER_ROOM * Math.abs(stored[key]));
      const span = Math.min(reach, room);
      return [
        [key, { min: -reach, max: reach }],
        [`${key}Range`, { min: -span, max: span }],
      ];
    }),
  );
}

/** The whole section. Without a clip its fields are empty and can't be used. */
export function placementStates(
  clip: Layer | undefined,
  shown: Placement | undefined,
  canvas: Size,
): ControlStates {
  // The outline of a clip that follows another one comes from that clip.
  const disabled = !clip || Boolean(clip.followContour);
  const usable = { disabled };
  const always = {
    x: usable,
    y: usable,
    scale: usable,
    xRange: usable,
    yRange: usable,
    scaleRange: usable,
    mediaWidth: usable,
    mediaHeight: usable,
    mediaRotation: usable,
    resetPlacement: usable,
  };
  if (!clip) {
    return {
      ...always,
      mediaAspectLock: usable,
      flipX: usable,
      flipY: usable,
      groupFrameHint: { hidden: true },
      groupFrameRestore: { hidden: true },
    };
  }
  const { placement } = clip;
  const { width, height } = selectionBounds(clip, placement, canvas);
  const limits = {
    ...placementLimits(placement, canvas),
    mediaWidth: { min: width * MIN_SCALE, max: width * MAX_SCALE },
    mediaHeight: { min: height * MIN_SCALE, max: height * MAX_SCALE },
  };
  return mergeStates(always, limits, placementValues(clip, shown ?? clip.placement, canvas), {
    // Its size comes from the box.
    scaleRow: { hidden: Boolean(clip.text?.box) },
    mediaAspectLock: {
      checked: placement.keepAspect !== false,
      disabled: disabled || Boolean(clip.shape?.regular),
    },
    mediaAspectField: { hidden: isGroup(clip) },
    flipX: { ...usable, pressed: Boolean(placement.flipX) },
    flipY: { ...usable, pressed: Boolean(placement.flipY) },
    groupFrameHint: { hidden: !isGroup(clip) },
    groupFrameRestore: { hidden: !isGroup(clip) || !clip.frame },
  });
}
