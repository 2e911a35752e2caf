/** What the canvas dialog and the stage's bar say of the project's picture, sound and length. */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { trackById } from '#core/clips/project-index.ts';
import { t } from '#core/language/i18n.ts';
import type { Project } from '#core/records/project.ts';
import { type ControlStates, showControls } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { isSizeTyped } from '../stage/canvas-settings.ts';

/** The length field offers at least this many seconds. */
const LONG_ENOUGH = 60;

/** Whether the export will have sound. */
export function isAudible({ layers, tracks = [] }: Project): boolean {
  return layers.some(({ video, visible, ...clip }) => {
    const heard = video && !video.muted && video.hasAudio && video.volume > 0;
    return heard && visible && trackById(tracks, clipTrackId(clip))?.visible !== false;
  });
}

/** Size and rate: what changes while the canvas is resized on the stage. */
export function canvasStates({ width, height, fps }: Project): ControlStates {
  return {
    ...(!isSizeTyped('canvasWidth') && { canvasWidth: { value: width } }),
    ...(!isSizeTyped('canvasHeight') && { canvasHeight: { value: height } }),
    canvasSummary: { text: `${width}×${height} · ${fps}fps` },
  };
}

export function sceneStates(project: Project, playhead: { min: number; max: number }): ControlStates {
  const { width, height, fps, durationInFrames, output } = project;
  const frame = 1 / fps;
  const seconds = output ? output.end - output.start : durationInFrames / fps;
  const sound = isAudible(project) ? t('원본 오디오 포함') : t('무음');
  return {
    ...canvasStates(project),
    outputInfo: { text: `${width}×${height} · ${fps}fps · ${sound}` },
    frameNumber: playhead,
    duration: { min: frame, value: Number(seconds.toFixed(6)) },
    durationRange: {
      min: frame,
      step: frame,
      max: Math.min(MAX_SECONDS, Math.max(LONG_ENOUGH, 2 * seconds)),
      value: seconds,
    },
  };
}

/** The preset and the rate. A project may have a rate that the list lacks. */
export function syncCanvasSettings({ width, height, fps }: Project): void {
  const sizes = control<HTMLSelectElement>('canvasPreset');
  const size = `${width}x${height}`;
  const rates = control<HTMLSelectElement | HTMLInputElement>('fps');
  if ('options' in rates && !Array.from(rates.options).some(({ value }) => Number(value) === fps)) {
    rates.add(new Option(`${fps}fps`, String(fps)));
  }
  const known = Array.from(sizes.options).some(({ value }) => value === size);
  showControls({ canvasPreset: { value: known ? size : 'custom' }, fps: { value: fps } });
}
