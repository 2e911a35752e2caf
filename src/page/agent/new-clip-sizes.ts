/** How large clips are drawn that an agent is about to add. Only the page knows, since it draws texts and opens files. */
import { isRecord } from '#core/base/checks.ts';
import type { Size } from '#core/records/project.ts';
import { bridge } from '../link/bridge.ts';
import { type TextClip, textSize } from '../media/text-pictures.ts';
import { session } from '../session/session.ts';

/** Null for a clip that can't be measured. The check of the whole document tells what is wrong with it. */
export const newClipSizes = (clips: readonly unknown[]): Promise<(Size | null)[]> =>
  Promise.all(clips.map((clip) => sizeOf(clip).catch(() => null)));

async function sizeOf(clip: unknown): Promise<Size | null> {
  if (!isRecord(clip)) return null;
  const { text, src } = clip;
  if (!text) return bridge?.media.get(`${src}`)?.media.dimensions ?? null;
  const record = typeof text === 'string' ? { content: text } : text;
  return textSize({ text: record } as TextClip, session.state.width);
}
