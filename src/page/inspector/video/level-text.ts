/** Loudness and stereo places as people read them. */
import { t } from '#core/language/i18n.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';

/** "+3.0 dB" of a linear gain. */
export function dbText(gain: number): string {
  const decibels = gainToDb(gain);
  if (!Number.isFinite(decibels)) return '−∞ dB';
  return `${decibels < 0 ? '' : '+'}${decibels.toFixed(1)} dB`;
}

/** "+3.0 dB", "0.0 dB" or "-3.0 dB" of the gain that a track or the master adds. */
export function signedDb(decibels: number): string {
  return `${decibels > 0 ? '+' : ''}${decibels.toFixed(1)} dB`;
}

/** "왼쪽 35" of a pan from −1 to 1. */
export function panText(pan: number): string {
  const amount = Math.round(Math.abs(pan) * 100);
  if (!pan) return t('가운데');
  return pan < 0 ? t('왼쪽 {0}', amount) : t('오른쪽 {0}', amount);
}
