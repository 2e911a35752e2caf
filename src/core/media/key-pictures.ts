/**
 * Files of camcorders and television have no list of their key pictures. FFmpeg then seeks to between two of them, and shows
 * nothing before the next one. So it has to seek to earlier by the longest way from one to the next.
 */

import type { LocalProbe } from './types.ts';

const WITHOUT_LIST = /^Input #0, mpeg(?:ts)?,/m;

/** By what FFmpeg says of a file. */
export const listsNoKeys = (log: string): boolean => WITHOUT_LIST.test(log);

/** FFmpeg's output that names the key pictures without decoding any. */
export const KEY_LIST = ['-map', '0:V:0', '-c', 'copy', '-bsf:v', 'noise=drop=not(key)', '-f', 'framecrc'];

/** Seconds that make up for rounded times, and pictures that are stored in another order. */
const MORE = 0.5;

/** The facts of such a file, with what its list of key pictures tells. */
export function withKeyDistance<T extends Pick<LocalProbe, 'duration' | 'video'>>(facts: T, list: string): T {
  const { video, duration } = facts;
  const [, ticks = 1, second = 1] = /^#tb 0: (\d+)\/(\d+)/m.exec(list) ?? [];
  const keys = [...list.matchAll(/^0, *(-?\d+),/gm)].map(([, time]) => (Number(time) * +ticks) / +second);
  if (!video || !keys.length) return facts;
  const ways = [...keys, keys[0]! + duration].map((time, at) => time - (keys[at - 1] ?? time));
  return { ...facts, video: { ...video, lead: Math.max(...ways) + MORE } };
}
