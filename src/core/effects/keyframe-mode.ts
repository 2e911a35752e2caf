/** Whether saved keyframes drive an effect, in place of its simple start and end settings. */
import { viewControl } from './frame-zoom.ts';
import { pinControl } from './pin-deform.ts';
import type { Effect } from './types.ts';

export function keyframeModeOn(e: Effect): boolean {
  if (e.preset === 'pin') return pinControl(e) === 'keys';
  if (e.preset === 'frameZoom') return viewControl(e) === 'keys';
  return Object.values(e.animation ?? {}).some((keys) => keys.length > 0);
}
