/** The stretch of time that the timeline's view spans. */
import { sceneSeconds } from '../session/session.ts';

/** In seconds. Every position on the timeline is a fraction of it. */
export function timelineSeconds(): number {
  return sceneSeconds();
}
