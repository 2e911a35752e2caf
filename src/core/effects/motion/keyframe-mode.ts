/** Whether saved keyframes drive an effect, in place of its simple start and end settings. */

import type { Effect } from '../../records/effects.ts';
import { pinControl } from '../warp/pin-deform.ts';
import { viewControl } from './frame-zoom.ts';

export function keyframeModeOn(e: Effect): boolean {
  if (e.preset === 'pin') return pinControl(e) === 'keys';
  if (e.preset === 'frameZoom') return viewControl(e) === 'keys';
  return Object.values(e.animation ?? {}).some((keys) => keys.length > 0);
}
