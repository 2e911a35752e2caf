/** The keys of effects: their values over time, and the settings that do without keys. */
import { panels } from '../../session/panels.ts';
import { addKeyAt, currentChannel } from './current-channel.ts';
import { keyedRange } from './keyed-range.ts';

export function installMotionEditor(): void {
  panels.motionEditor = { addKeyAt, channelOf: (range) => currentChannel(keyedRange(range)) };
}
