/** What a progress record says to the person. */
import type { LoadingProgress } from '#core/desktop/bridge.ts';
import type { LoadingText } from './texts.ts';

export interface ProgressView {
  status: string;
  detail: string;
  /** 0 to 1; null while nothing tells how far it is. */
  bar: number | null;
}

export function progressView(
  progress: LoadingProgress,
  texts: Readonly<Record<LoadingText, string>>,
): ProgressView {
  const { phase = 'prepare', done, total, file, bytesDone = 0, bytesTotal } = progress;
  const stage = texts[phase === 'ready' ? 'prepare' : phase] ?? texts.prepare;
  const bytes = bytesTotal ? `${bytesText(bytesDone)} / ${bytesText(bytesTotal)}` : '';
  return {
    status: total ? `${stage} ${done} / ${total}` : stage,
    detail: [bytes, nameForPeople(file)].filter(Boolean).join(' · '),
    bar: fractionOf(progress),
  };
}

/** Packages call a file by its content; one that has no other name is none that a person knows. */
function nameForPeople(path = ''): string {
  const name = path.split(/[/\\]/).at(-1)!;
  return /^[0-9a-f]{64}\b/.test(name) ? '' : name;
}

function fractionOf({ fraction, done = 0, total, bytesDone = 0, bytesTotal }: LoadingProgress) {
  const value = Number.isFinite(fraction)
    ? fraction!
    : bytesTotal
      ? bytesDone / bytesTotal
      : total
        ? done / total
        : null;
  return value === null ? null : Math.min(1, Math.max(0, value));
}

export function bytesText(bytes: number): string {
  if (bytes >= 1024 ** 3) return `${(bytes / 1024 ** 3).toFixed(1)} GB`;
  if (bytes >= 1024 ** 2) return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
  return `${Math.round(bytes / 1024)} KB`;
}

export function clockText(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const two = (value: number) => String(value).padStart(2, '0');
  return `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`;
}
