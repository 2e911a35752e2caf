/** The camera range that the effect tab and the stage edit, and which of its views a gesture changes. */

import { t } from '#core/language/i18n.ts';
import type { FrameZoomView } from '#core/records/effects.ts';
import { holdsPlayhead } from '../../inspector/timing/range-motion.ts';
import { selectedTab } from '../../kit/elements.ts';
import type { Subject } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { effectLane, selectedSegment } from '../../session/live-clips.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import {
  type CameraRange,
  cameraRange,
  isKeyed,
  standsStill,
  type ViewSide,
  viewAt,
  viewsOf,
} from './views.ts';

let side: ViewSide = 'to';

export function editedSide(): ViewSide {
  return side;
}

export function editSide(next: ViewSide): void {
  side = next;
}

export function selectedCamera(): CameraRange | null {
  return cameraRange(selectedSegment());
}

export const editedCamera: Subject<CameraRange> = {
  record: selectedCamera,
  preview: draw,
  commit: recordEdit,
  refuse: showRefusal,
};

/** The selected camera range while the stage belongs to it: it is on, its tab is open, and the playhead stands in it. */
export function cameraOnStage(): CameraRange | null {
  if (session.playing || selectedTab() !== 'effect' || effectLane()?.visible === false) return null;
  const camera = selectedCamera();
  return camera?.range.enabled && isInside(camera) ? camera : null;
}

export const isInside = ({ range }: CameraRange) => holdsPlayhead(range);

/** What the playhead's frame offers to edit. */
export interface Stance {
  side: ViewSide;
  /** Between its ends a moving range only shows what it will look like. */
  isEditable: boolean;
  label: string;
}

export function stanceOf(camera: CameraRange): Stance {
  const simple = side === 'key' ? 'to' : side;
  if (isKeyed(camera)) return { side: 'key', isEditable: true, label: t('키프레임 화면') };
  if (camera.range.effect.viewInstant) return { side: 'to', isEditable: true, label: t('화면') };
  if (standsStill(camera)) return { side: simple, isEditable: true, label: t('화면') };
  if (session.frame === camera.end - 1) return { side: 'to', isEditable: true, label: t('끝 화면') };
  if (session.frame === camera.start) return { side: 'from', isEditable: true, label: t('시작 화면') };
  return { side: simple, isEditable: false, label: t('애니메이션 미리보기') };
}

/** The view that the stage shows while the range is edited. */
export function shownView(camera: CameraRange): FrameZoomView {
  return camera.range.effect.viewInstant && !isKeyed(camera)
    ? viewsOf(camera).to
    : viewAt(camera, session.frame);
}
