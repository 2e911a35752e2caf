/**
 * Copies of sounds at another pitch, for the preview: a media element can't change the pitch without the speed. The
 * export moves the pitch while it decodes. Each copy is made once, one after the other.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { localMediaFor, sourceBlob } from '#core/media/media-store.ts';
import { FIRST_SOUND, pitchFilters } from '#core/sound/sound-filters.ts';
import { startDedicatedEngine } from '../media/engine.ts';
import { onNewContent } from '../media/kept-files.ts';

interface Copy {
  url?: string;
  failed?: true;
}

export interface PitchedOptions {
  onReady?: ((source: string, semitones: number) => void) | undefined;
}

/** A source at a pitch stays here once it was asked for, so that each gets one attempt. */
const copies = new Map<string, Copy>();
onNewContent((source) => {
  for (const key of copies.keys()) if (key.startsWith(keyOf(source, ''))) copies.delete(key);
});
const making = createSerialQueue();

const keyOf = (source: string, semitones: number | '') => `${source}@${semitones}`;

/** The address of a copy that is ready, else null. */
export function pitchedUrl(source: string, semitones: number): string | null {
  return (semitones && copies.get(keyOf(source, semitones))?.url) || null;
}

export function requestPitched(source: string, semitones: number, { onReady }: PitchedOptions = {}): void {
  const key = keyOf(source, semitones);
  if (!semitones || copies.has(key)) return;
  const copy: Copy = {};
  copies.set(key, copy);
  void making.run(async () => {
    try {
      // The desktop's service makes its copy when the address is first read.
      copy.url =
        localMediaFor(source)?.pitched(semitones) ?? URL.createObjectURL(await makeCopy(source, semitones));
      onReady?.(source, semitones);
    } catch (error) {
      copy.failed = true;
      console.warn('Pitched preview unavailable; the preview plays the original pitch.', error);
    }
  });
}

async function makeCopy(source: string, semitones: number): Promise<Blob> {
  const data = await sourceBlob(source);
  const name = `in.${endingOf(data.type)}`;
  const engine = await startDedicatedEngine();
  try {
    const { code, outputs } = await engine.call({
      type: 'run',
      files: [{ name, data }],
      args: [
        ...['-hide_banner', '-i', name, ...FIRST_SOUND, '-af', pitchFilters(semitones)],
        ...['-c:a', 'aac', '-b:a', '160k', 'out.m4a'],
      ],
      outputs: ['out.m4a'],
      disk: true,
    });
    const made = outputs['out.m4a'];
    if (code !== 0 || !made) throw new Error('pitch encode failed');
    return made instanceof Blob ? made : new Blob([made], { type: 'audio/mp4' });
  } finally {
    engine.terminate();
  }
}

function endingOf(type: string): string {
  const [, subtype = ''] = type.split('/');
  return subtype.replace('mpeg', 'mp3').replace(/^x-/, '') || 'bin';
}
