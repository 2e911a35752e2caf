/** Times as people read them. */
import { nearestFrame, type Span } from '#core/clips/time-span.ts';
import { dateLocale, t } from '#core/language/i18n.ts';
import { session } from './session.ts';

interface Named extends Span {
  name: string;
}

/** "1.5초": seconds with at most two decimals. */
export function formatTime(seconds: number): string {
  return `${Number(seconds.toFixed(2))}${t('초')}`;
}

/** "1.5초 ~ 3초" */
export function spanLabel({ start, end }: Span): string {
  return t('{0} ~ {1}', formatTime(start), formatTime(end));
}

/** Menu entries for groups or scenes of one name are told apart by their times. */
export function namesakeTimes(one: Named, all: readonly Named[]): { description?: string } {
  const isShared = all.filter(({ name }) => name === one.name).length > 1;
  return isShared ? { description: spanLabel(one) } : {};
}

/** "1.50초(45프레임)" */
export function timeLabel(seconds: number): string {
  return t('{0}초({1}프레임)', seconds.toFixed(2), nearestFrame(seconds, session.state.fps));
}

/** "3.30s · #99": a frame as agents and people name it to each other. */
export function frameLabel(frame: number, fps: number): string {
  return `${(frame / fps).toFixed(2)}s · #${frame}`;
}

/** "1:05.3": minutes and seconds. */
export function clockTime(seconds: number): string {
  const tenths = Math.round(seconds * 10);
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
}

/** "3:29:05" */
export function timeOfDay(date: Date): string {
  return date.toLocaleTimeString(dateLocale, { hour12: false });
}

/** A time of day as the present language writes it, whichever it was written in. */
export function localTimeOfDay(written: string): string {
  const [hours, minutes, seconds] = (written.match(/\d+/g) ?? []).map(Number);
  return seconds === undefined ? written : timeOfDay(new Date(2000, 0, 1, hours, minutes, seconds));
}
