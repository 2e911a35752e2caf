/** The still picture of a lamp, for the timeline, the library and wherever no compositor draws. */

import { LAMP_SIZE, lampPixels, normalizeLamp } from '#core/effects/looks/lamp.ts';
import type { Lamp } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';
import { blankCanvas, contextOf } from './canvas.ts';

export interface LampPicture {
  lamp: Lamp;
  dimensions: Size;
  src: string;
}

export function rasterLamp(value?: Partial<Lamp> | null): LampPicture {
  const lamp = normalizeLamp(value ?? {})!;
  const canvas = blankCanvas(LAMP_SIZE, LAMP_SIZE);
  contextOf(canvas).putImageData(new ImageData(lampPixels(lamp), LAMP_SIZE, LAMP_SIZE), 0, 0);
  return { lamp, dimensions: { width: LAMP_SIZE, height: LAMP_SIZE }, src: canvas.toDataURL('image/png') };
}
