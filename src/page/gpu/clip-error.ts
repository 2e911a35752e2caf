/** A clip that could not be drawn. The rest of its frame is on the canvas. */
import type { Project } from '#core/records/project.ts';

export interface ClipError extends Error {
  clipId: string;
}

export function clipError(clipId: string, cause: unknown): ClipError {
  const message = cause instanceof Error ? cause.message : String(cause);
  return Object.assign(new Error(message, { cause }), { clipId });
}

/** The error as people should read it: with the clip's name before it. Other errors stay as they are. */
export function withClipName(error: unknown, { layers }: Pick<Project, 'layers'>): unknown {
  if (!(error instanceof Error) || !('clipId' in error)) return error;
  const clip = layers.find(({ id }) => id === error.clipId);
  return clip ? new Error(`${clip.name}: ${error.message}`, { cause: error }) : error;
}
