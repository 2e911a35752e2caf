/** The level meter beside the play button, and the exact readings in the mixer dialog. */
import { t } from '#core/language/i18n.ts';
import { gainToDb } from '#core/sound/audio-dsp.ts';
import type { MeterReading } from '#core/sound/types.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';

/** Decibels of full scale at which a bar is empty. */
const FLOOR = -60;
/** A limiter that takes less than this away does nothing that can be heard. */
const LIMITING = 0.999;

/** How far a bar is filled, from 0 to 1, for a peak as a gain factor. */
export function meterLevel(peak: number): number {
  return Math.max(0, Math.min(1, (gainToDb(peak) - FLOOR) / -FLOOR));
}

export function lufsText(loudness: number): string {
  return Number.isFinite(loudness) ? `${loudness.toFixed(1)} LUFS` : '—';
}

export function showReading(reading: MeterReading): void {
  const { momentary, shortTerm, integrated, peaks, reduction } = reading;
  for (const [index, id] of ['meterL', 'meterR'].entries()) {
    control(id).style.setProperty('--level', String(meterLevel(peaks[index]!)));
  }
  const isLimiting = reduction < LIMITING;
  control('masterMeter').classList.toggle('limiting', isLimiting);
  showControls({ meterText: { text: Number.isFinite(momentary) ? lufsText(momentary) : t('믹서') } });
  if (!control<HTMLDialogElement>('masterDialog').open) return;
  const peak = gainToDb(Math.max(...peaks));
  showControls({
    meterMomentary: { text: lufsText(momentary) },
    meterShort: { text: lufsText(shortTerm) },
    meterIntegrated: { text: lufsText(integrated) },
    meterPeak: { text: `${Number.isFinite(peak) ? peak.toFixed(1) : '−∞'} dBFS` },
    meterReduction: { text: isLimiting ? `${gainToDb(reduction).toFixed(1)} dB` : '0 dB' },
  });
}
