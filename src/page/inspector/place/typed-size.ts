/** What a number typed for a clip's width, height or turn makes of the clip. */
import { sizeGroupFrame } from '#core/clips/group-frame.ts';
import {
  normalizePlacement,
  preserveSelectionCenter,
  selectionBounds,
  turn,
  withinReach,
} from '#core/clips/placement.ts';
import { isGroup } from '#core/document/group-model.ts';
import { resizeTextBox } from '#core/graphics/text/text-placement.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';

export type TypedField = 'width' | 'height' | 'rotation';

/** What to change on the clip; a `frame` of null shows the whole group. */
export type TypedChange = Pick<Layer, 'placement'> &
  Partial<Pick<Layer, 'text' | 'dimensions'>> & { frame?: Layer['frame'] | null };

const AXES = { width: ['scaleX', 'scaleY'], height: ['scaleY', 'scaleX'] } as const;

/** Throws for a value out of the placement's range. Sizes are canvas pixels. */
export function typedChange(clip: Layer, field: TypedField, value: number, canvas: Size): TypedChange {
  if (field === 'rotation') return { placement: placed(clip, { rotation: value }, canvas) };
  if (isGroup(clip)) return typedFrame(clip, field, value, canvas);
  if (clip.text?.box) return typedTextBox(clip, field, value, canvas);
  const { placement } = clip;
  const [key, other] = AXES[field];
  const scale = value / selectionBounds(clip, placement, canvas)[field];
  const scales: Partial<Placement> = { [key]: scale };
  if (placement.keepAspect !== false) {
    scales[other] = ((placement[other] ?? 1) * scale) / (placement[key] ?? 1);
  }
  return { placement: placed(clip, scales, canvas) };
}

/** The changed placement, with the middle of what can be seen where it was. */
export function placed(clip: Layer, change: Partial<Placement>, canvas: Size): Placement {
  const { placement } = clip;
  const next = preserveSelectionCenter(clip, placement, { ...placement, ...change }, canvas);
  return normalizePlacement({ ...next, ...withinReach(next, canvas) }, canvas);
}

/** A group shows more or less of its stage; its members keep their size and place. */
function typedFrame(clip: Layer, field: 'width' | 'height', value: number, canvas: Size): TypedChange {
  const { placement, frame = null } = clip;
  const { scale, scaleX = 1, scaleY = 1 } = placement;
  const shown = selectionBounds(clip, placement, canvas);
  const size = { width: shown.width / scale, height: shown.height / scale };
  size[field] = value / (scale * (field === 'width' ? scaleX : scaleY));
  return sizeGroupFrame({ placement, frame }, size.width, size.height, canvas);
}

/** The box grows about its middle, and the text flows anew at the same size. */
function typedTextBox(clip: Layer, field: 'width' | 'height', value: number, canvas: Size): TypedChange {
  const { placement } = clip;
  const isWidth = field === 'width';
  const shown = selectionBounds(clip, placement, canvas)[field] * (placement[AXES[field][0]] ?? 1);
  const flipped = isWidth ? placement.flipX : placement.flipY;
  const delta = flipped ? shown - value : value - shown;
  const { cos, sin } = turn(placement);
  const [dx, dy] = isWidth ? [cos * delta, sin * delta] : [-sin * delta, cos * delta];
  const { text, dimensions, placement: next } = resizeTextBox(clip, isWidth ? 'e' : 's', dx, dy, canvas);
  return { text, dimensions, placement: { ...next, x: placement.x, y: placement.y } };
}
