/** The shapes that a mask can be chosen as, and the line around each. */
import { isAudioSource } from '#core/clips/playback.ts';
import { maskBounds, regularMask } from '#core/effects/looks/mask.ts';
import type { Mask, PicturePoint } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';

/** Polygons that are offered ready-made, by their number of corners. */
const READY_MADE = { triangle: 3, diamond: 4, hexagon: 6 } as const;
type ReadyMade = keyof typeof READY_MADE;
export type MaskChoice = 'none' | 'rectangle' | 'ellipse' | ReadyMade | 'polygon';

const FIRST_BOX = { x: 0.25, y: 0.25, width: 0.5, height: 0.5 };
/** Two corners that are nearer than this are the same one. */
const SAME = 1e-6;
const ELLIPSE_POINTS = 48;

/** What the list shows for a mask. A polygon that somebody else has drawn is just that. */
export function maskChoice(mask: Mask | undefined): MaskChoice {
  if (mask?.shape !== 'polygon') return mask?.shape ?? 'none';
  const bounds = maskBounds(mask);
  const names = Object.keys(READY_MADE) as ReadyMade[];
  return names.find((name) => isSame(mask.points, regularMask(READY_MADE[name], bounds).points)) ?? 'polygon';
}

function isSame(points: readonly PicturePoint[], others: readonly PicturePoint[]): boolean {
  return (
    points.length === others.length &&
    points.every(([u, v], index) => {
      const [otherU, otherV] = others[index]!;
      return Math.abs(u - otherU) <= SAME && Math.abs(v - otherV) <= SAME;
    })
  );
}

/** Another shape in the place of a mask, with the same edge. */
export function reshapedMask(mask: Mask | undefined, choice: MaskChoice): Mask | undefined {
  if (choice === 'none') return undefined;
  if (choice === 'polygon') return mask;
  const { feather, expand, invert } = mask ?? {};
  const edge = { ...(feather && { feather }), ...(expand && { expand }), ...(invert && { invert }) };
  const box = mask ? maskBounds(mask) : FIRST_BOX;
  if (choice === 'rectangle' || choice === 'ellipse') return { shape: choice, ...box, ...edge };
  return { ...regularMask(READY_MADE[choice], box), ...edge };
}

/** The edge of a mask's shape in fractions of the picture, as far as it isn't softened or pushed out. */
export function maskOutline(mask: Mask): PicturePoint[] {
  if (mask.shape === 'polygon') return mask.points;
  const { x, y, width, height } = mask;
  if (mask.shape === 'rectangle') {
    return [
      [x, y],
      [x + width, y],
      [x + width, y + height],
      [x, y + height],
    ];
  }
  return Array.from({ length: ELLIPSE_POINTS }, (_, index): PicturePoint => {
    const angle = (index / ELLIPSE_POINTS) * 2 * Math.PI;
    return [x + (width / 2) * (1 + Math.cos(angle)), y + (height / 2) * (1 + Math.sin(angle))];
  });
}

/** Whether parts of a clip's picture can be painted away. */
export function canBrushMask(clip: Layer | undefined): boolean {
  return Boolean(
    clip && !clip.sprite && !clip.video && !clip.lamp && !clip.focus && !isAudioSource(clip.src),
  );
}
