/** Brings the whole mix, or one clip, to the loudness that the person has chosen. */
import { roundTo } from '#core/base/checks.ts';
import { MAX_VOLUME } from '#core/clips/playback.ts';
import { clipSpan } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Layer } from '#core/records/project.ts';
import { dbToGain, gainToDb, LIMITER_CEILING } from '#core/sound/audio-dsp.ts';
import { dbText } from '../../inspector/video/level-text.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { panels } from '../../session/panels.ts';
import { project, settledProject } from '../../session/ready.ts';
import { messageForPeople } from '../../session/refusals.ts';
import { clipById, remainingClip } from '../../session/selection-sets.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { type Loudness, measureClipLoudness } from '../../sound/export-mix.ts';
import { cancelMeasuring, measuring } from '../../sound/measuring.ts';
import { matchMaster } from './master-match.ts';
import { MAX_MASTER_GAIN, setMaster } from './mix.ts';

const TARGET = 'vimbrel.loudnessTarget';

export function installLoudness(): void {
  const target = control<HTMLSelectElement>('loudnessTarget');
  const stored = readPreference(TARGET);
  // A stored value is taken only if the list still offers it; assigning another would leave the
  // list with nothing selected.
  if (Array.from(target.options).some(({ value }) => value === stored)) target.value = stored!;
  target.addEventListener('change', () => storePreference(TARGET, target.value));
  control('matchMix').addEventListener('click', () => void matchMix());
  control('cancelMatch').addEventListener('click', cancelMeasuring);
  control('clipLoudness').addEventListener('click', () => void matchClip());
}

/** In LUFS. */
const loudnessTarget = () => Number(control<HTMLSelectElement>('loudnessTarget').value);

/**
 * Cancelling arrives as an AbortError, and the person asked for it, so it isn't told as a failure.
 */
const failure = (error: unknown) =>
  (error as Error).name === 'AbortError'
    ? t('측정을 취소했습니다.')
    : t('측정하지 못했습니다: ') + messageForPeople(error);

/** Sets the master gain by the loudness of the output range. */
async function matchMix(): Promise<void> {
  const target = loudnessTarget();
  const say = (text: string) => showControls({ matchInfo: { text } });
  showControls({ matchMix: { disabled: true }, cancelMatch: { hidden: false } });
  say(t('출력 구간을 측정하는 중…'));
  try {
    const measure = async (signal: AbortSignal) => {
      const whole = await settledProject();
      // After a cancel no more progress is written, which would otherwise cover the message about
      // it. With 3 of 8 steps done the line says 38%.
      const onProgress = (done: number, count: number) =>
        signal.aborted || say(t('출력 구간을 측정하는 중… {0}%', Math.round((done / count) * 100)));
      return matchMaster(whole, target, { signal, onProgress });
    };
    const { measured, wanted } = await workOut((givenUp) => measuring(measure, givenUp));
    // Silence has no finite loudness, and no gain could bring it to the target. Returning here
    // leaves the master as it was.
    if (!Number.isFinite(measured.integrated)) {
      say(t('출력 구간에 소리가 없습니다.'));
      return;
    }
    setMaster(session.state, { gain: wanted });
    // Success is told only once the edit has been recorded.
    if (!recordEdit()) return;
    say(mixResult(measured, wanted, masterSettings(session.state).limiter));
    status(t('마스터 음량을 {0} LUFS에 맞췄습니다.', target));
  } catch (error) {
    say(failure(error));
  } finally {
    // Runs after success, silence, a cancel and an error alike, so the button can't stay disabled.
    showControls({ matchMix: { disabled: false }, cancelMatch: { hidden: true } });
  }
}

/** What was measured and set, for a gain of `wanted` decibels. */
export function mixResult({ integrated, peak }: Loudness, wanted: number, limits: boolean): string {
  // The text tells the gain within the limits. If 26 dB are wanted and the limit is 24, it says
  // +24.0 and adds the note on the limit, because the two differ.
  const gain = Math.max(-MAX_MASTER_GAIN, Math.min(MAX_MASTER_GAIN, wanted));
  const peakDb = gainToDb(peak);
  // Only a plus has to be added, since toFixed writes the minus itself.
  const [sign, ...numbers] = [gain > 0 ? '+' : '', integrated, peakDb, gain] as const;
  const [lufs, top, db] = numbers.map((value) => value.toFixed(1)) as [string, string, string];
  // The limiter is mentioned if it is on and the peak after the gain passes its ceiling: a peak of
  // -3 dBFS with 6 dB of gain is compared as 3 dBFS.
  return [
    t('측정 {0} LUFS · 피크 {1} dBFS → 마스터 {2}{3} dB', lufs, top, sign, db),
    gain === wanted ? '' : t(' (±24 dB 한도)'),
    limits && peakDb + gain > LIMITER_CEILING ? t(' · 넘치는 피크는 리미터가 누릅니다.') : '',
  ].join('');
}

/** In frames. */
function lengthOf(clip: Layer): number {
  // Whole frames can be compared exactly, where seconds might differ by a rounding error.
  const { start, end } = clipSpan(clip, sceneSeconds());
  return Math.round((end - start) * session.state.fps);
}

/** Sets the selected clip's volume by its own loudness. */
async function matchClip(): Promise<void> {
  const clip = active();
  if (!clip?.video) return;
  const target = loudnessTarget();
  // If another clip has been selected meanwhile, the text goes to the status line with this clip's
  // name. If the clip is gone, nothing is said.
  const say = (text: string) => {
    // Another clip's panel would seem to tell of that.
    if (active()?.id === clip.id) showControls({ clipLoudnessInfo: { text } });
    else if (clipById(clip.id)) status(`${clip.name}: ${text}`);
  };
  showControls({ clipLoudness: { disabled: true } });
  say(t('측정하는 중…'));
  try {
    // Kept from before the measurement, to notice afterwards whether the clip has been cut or
    // stretched.
    const length = lengthOf(clip);
    const measure = async (signal: AbortSignal) => {
      const whole = await project();
      // Looked up again after the wait for the project, as the clip may have changed by then.
      const { id } = remainingClip(clip.id);
      return measureClipLoudness(whole, whole.layers.find((other) => other.id === id)!, { signal });
    };
    const { integrated } = await workOut((givenUp) => measuring(measure, givenUp));
    // The clip from before the wait may no longer be the one in the project, so the volume is
    // written to the one found now.
    const live = clipById(clip.id);
    if (!live?.video) return;
    // The other part would keep its volume.
    if (lengthOf(live) !== length) throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
    if (!Number.isFinite(integrated)) {
      say(t('소리가 없는 클립입니다.'));
      return;
    }
    // A clip at -20 LUFS with a target of -14 needs 6 dB, a gain of about 2. This replaces the old
    // volume instead of multiplying it.
    const wanted = dbToGain(target - integrated);
    const volume = storedVolume(Math.min(wanted, MAX_VOLUME));
    // Builds a new video record instead of changing the present one in place.
    live.video = { ...live.video, volume };
    recordEdit();
    // A refresh of the inspector, as new ducking brings it, empties the line.
    await panels.sound?.refreshDucks();
    // Compares the gain before it was capped, so the note appears only when the target was out of
    // reach.
    const most = wanted > MAX_VOLUME ? t(' · 최대 +12 dB까지만 올렸습니다.') : '';
    say(t('{0} LUFS → {1} LUFS (볼륨 {2})', integrated.toFixed(1), target, dbText(volume)) + most);
  } catch (error) {
    say(failure(error));
  } finally {
    showControls({ clipLoudness: { disabled: false } });
  }
}

/** In hundredths. Of soft volumes a hundredth is too much to miss a target by, so they are stored finer. */
export function storedVolume(volume: number): number {
  // Takes the coarsest scale on which the volume is at least 50 steps, so rounding is off by 1% at
  // most. 0.8 makes 80 hundredths and stays at two decimals; 0.0234 makes only 2.34 hundredths and
  // 23.4 thousandths, so it is kept in ten-thousandths. Below 0.005 the finest scale is used,
  // where that bound no longer holds for the very softest volumes.
  const steps = [100, 1000, 10_000].find((scale) => volume * scale >= 50) ?? 100_000;
  return roundTo(volume, steps);
}
