/** The canvas of a project: its size and frame rate. */

import { isIntegerIn } from '../base/checks.ts';
import { t } from '../language/i18n.ts';
import type { Size } from '../records/project.ts';

export interface CanvasConfig extends Size {
  fps: number;
}

export const DEFAULT_CANVAS: Readonly<CanvasConfig> = { width: 1280, height: 720, fps: 30 };

/** The canvas settings of a document, with defaults for those that are absent or null. */
export function canvasConfig(value: { width?: unknown; height?: unknown; fps?: unknown } = {}): CanvasConfig {
  const width = value.width ?? DEFAULT_CANVAS.width;
  const height = value.height ?? DEFAULT_CANVAS.height;
  const fps = value.fps ?? DEFAULT_CANVAS.fps;
  if (!isIntegerIn(width, 64, 4096) || !isIntegerIn(height, 64, 4096)) {
    throw new Error(t('캔버스 가로·세로는 64~4096 정수 픽셀이어야 합니다'));
  }
  if (!isIntegerIn(fps, 1, Number.MAX_SAFE_INTEGER)) {
    throw new Error(t('프레임 속도는 1 이상의 정수로 입력하세요'));
  }
  return { width, height, fps };
}
