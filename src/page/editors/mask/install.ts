/** Shows only a part of a clip's picture: the mask's settings in the transform tab, and its edge on the canvas. */

import { fitMask, maskBounds, normalizeMask } from '#core/effects/looks/mask.ts';
import { t } from '#core/language/i18n.ts';
import type { Mask } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, selectedTab } from '../../kit/elements.ts';
import { bindFields, type NumberField } from '../../kit/fields.ts';
import { editedClip } from '../../session/commands/subjects.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { active } from '../../session/session.ts';
import { createCanvasOverlay } from '../../stage/canvas-overlay.ts';
import { pictureToCanvas, transformedClip } from '../transform/shown-clip.ts';
import { canBrushMask, type MaskChoice, maskChoice, maskOutline, reshapedMask } from './mask-shapes.ts';

/**
 * The fields write to the edited clip, while the overlay reads the shown one. The outline is drawn
 * after each frame and on each refresh; the controls are brought up to date on a refresh alone,
 * and just while their tab is open.
 */
export function installMaskEditor(): void {
  const fields = bindFields<Layer>(editedClip, {
    texts: [
      {
        id: 'maskShape',
        read: ({ mask }) => maskChoice(mask),
        // Choosing 'none' gives undefined here, which setMask turns into a clip without a mask.
        write: (clip, choice) => setMask(clip, reshapedMask(clip.mask, choice as MaskChoice)),
      },
    ],
    numbers: [
      boxField('maskX', 'x'),
      boxField('maskY', 'y'),
      boxField('maskW', 'width'),
      boxField('maskH', 'height'),
      edgeField('maskFeather', 'feather'),
      edgeField('maskExpand', 'expand'),
    ],
    checks: [
      {
        id: 'maskInvert',
        read: ({ mask }) => Boolean(mask?.invert),
        // Unchecking stores undefined instead of false, so a mask that isn't inverted carries no
        // flag.
        write: (clip, invert) => changeMask(clip, (mask) => ({ ...mask, invert: invert || undefined })),
      },
    ],
  });

  const overlay = createCanvasOverlay('mask-overlay');
  // Both lines get the same points, closed into a loop.
  const outline = [overlay.line('mask-outline below'), overlay.line('mask-outline')];
  function drawOutline(): void {
    const shown = transformedClip();
    const mask = shown?.clip.mask;
    // Without a shown clip or without a mask the overlay is hidden, so no old outline stays on the
    // canvas.
    overlay.show(mask !== undefined);
    if (!shown || !mask) return;
    const points = maskOutline(mask).map(pictureToCanvas(shown));
    for (const line of outline) line.draw(points, true);
  }

  addEditor({
    overlays: [overlay.element],
    frameDrawn: drawOutline,
    refresh() {
      drawOutline();
      // The outline above is drawn before this check because it shows on the canvas whichever tab
      // is open.
      if (selectedTab() !== 'transform') return;
      const clip = active();
      showControls({
        brushMaskOpen: { disabled: !canBrushMask(clip) || !panels.stage?.hasGpu },
        maskFields: { hidden: !clip?.mask },
      });
      // The polygon entry is offered only while the clip has a polygon that matches no ready-made
      // shape. It can't be made from the list: choosing it returns the mask as it is.
      const isOwn = maskChoice(clip?.mask) === 'polygon';
      control('maskShape').querySelector<HTMLOptionElement>('[value="polygon"]')!.hidden = !isOwn;
      fields.sync();
    },
  });
}

/** The record is never changed in place, since copies of a clip may share it. */
function setMask(clip: Layer, mask: Mask | undefined): void {
  clip.mask = normalizeMask(mask);
  // Removes the key itself, so that a clip without a mask has no `mask` property holding
  // undefined.
  if (!clip.mask) delete clip.mask;
}

/**
 * Does nothing on a clip without a mask, so the box and edge fields can change a mask but never
 * create one.
 */
function changeMask(clip: Layer, change: (mask: Mask) => object): void {
  if (clip.mask) setMask(clip, change(clip.mask) as Mask);
}

/** One side of the shape's box, in percent of the picture. */
function boxField(id: string, side: 'x' | 'y' | 'width' | 'height'): NumberField<Layer> {
  return {
    id,
    factor: 100,
    digits: 1,
    live: false,
    refusal: () => t('마스크 설정 오류'),
    read: ({ mask }) => (mask ? maskBounds(mask)[side] : null),
    // Replaces one side of the present box and fits the whole shape to the result, so a polygon's
    // corners move along. Entering 60 as the width stores 0.6 and keeps x, y and the height.
    write: (clip, value) => changeMask(clip, (mask) => fitMask(mask, { ...maskBounds(mask), [side]: value })),
  };
}

function edgeField(id: string, key: 'feather' | 'expand'): NumberField<Layer> {
  return {
    id,
    factor: 100,
    digits: 0,
    initial: 0,
    output: { id: `${id}Text`, text: (value) => `${Math.round(value * 100)}%` },
    // A mask without this key reads as 0, a clip without a mask as null.
    read: ({ mask }) => (mask ? (mask[key] ?? 0) : null),
    write: (clip, value) => changeMask(clip, (mask) => ({ ...mask, [key]: value })),
  };
}
