/** The styles that an open path's end may have. */

import type { ArrowStyle } from '../../records/graphics.ts';

export const ARROW_STYLES: readonly ArrowStyle[] = [
  'none',
  'angle',
  'angle-side',
  'arrow',
  'triangle',
  'triangle-flip',
  'circle',
  'circle-line',
  'square',
  'square-line',
  'diamond',
  'diamond-line',
  'mark',
];
