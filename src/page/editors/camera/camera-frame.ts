/** What the stage shows of a camera while it is edited: the clip's frame, a corner to zoom by, and which view it is. */
import { t } from '#core/language/i18n.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { shownView, stanceOf } from './edited-camera.ts';
import type { CameraRange } from './views.ts';

export interface CameraFrame {
  readonly element: HTMLElement;
  readonly corner: HTMLElement;
  /** Null hides it, and gives the stage its own handles back. */
  draw(camera: CameraRange | null, isSnapped: boolean): void;
}

export function createCameraFrame(): CameraFrame {
  const overlay = createCanvasOverlay('camera-frame');
  const outline = [overlay.line('camera-outline below'), overlay.line('camera-outline')];
  const badge = overlay.label('camera-badge');
  const corner = overlay.handle('camera-corner', t('확대 배율'));
  Object.assign(corner, { role: 'slider', ariaValueMin: '10', ariaValueMax: '2000' });
  let isOn = false;

  return {
    element: overlay.element,
    corner,
    draw(camera, isSnapped) {
      const space = camera && clipSpace(camera.clipId);
      if (isOn !== (space !== null)) {
        isOn = !isOn;
        control('stage').classList.toggle('camera-editing', isOn);
      }
      overlay.show(space !== null);
      if (!camera || !space) return;
      const { isEditable, label } = stanceOf(camera);
      const { corners } = space;
      const [topLeft, , bottomRight] = corners;
      for (const line of outline) line.draw(corners, true);
      overlay.element.classList.toggle('preview-only', !isEditable);
      placeOnCanvas(corner, bottomRight);
      placeOnCanvas(badge, { x: (topLeft.x + bottomRight.x) / 2, y: topLeft.y });
      const percent = Math.round(shownView(camera).zoom * 100);
      // A part of a cut range may have neither its first frame nor its last.
      const advice = camera.range.motion ? t('이 구간만 따로 편집') : t('시작·끝 프레임에서 조작');
      const notes = [isEditable ? '' : advice, isSnapped ? t('맞춤') : ''];
      showControl(badge, { text: [label, `${percent}%`, ...notes.filter(Boolean)].join(' · ') });
      corner.ariaValueNow = String(percent);
    },
  };
}
