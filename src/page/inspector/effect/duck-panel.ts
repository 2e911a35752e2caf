/** The panel of ducking ranges: how far, and how gently, a clip gives way to speech. */
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { t } from '#core/language/i18n.ts';
import { duckable, voiceClips } from '#core/mix/ducking.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { Project } from '#core/records/project.ts';
import { DUCK_DEFAULTS } from '#core/sound/audio-dsp.ts';
import { showControls } from '../../kit/control-states.ts';
import { bindFields, type FieldTable } from '../../kit/fields.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { panels } from '../../session/panels.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import { addEffectPanel } from './effect-panels.ts';

const duckFields: FieldTable<Effect> = {
  numbers: [
    {
      id: 'duckAmount',
      initial: DUCK_DEFAULTS.amount,
      output: { id: 'duckAmountText', text: (amount) => `${amount} dB` },
      // The default stands in only for a missing value; a stored 0 stays 0.
      read: ({ duckAmount = DUCK_DEFAULTS.amount }) => duckAmount,
      write(effect, amount) {
        effect.duckAmount = amount!;
        // The preview follows the hand.
        void panels.sound?.refreshDucks();
      },
    },
    {
      ...{ id: 'duckAttack', live: false, empty: 0 },
      read: ({ duckAttack = DUCK_DEFAULTS.attack }) => duckAttack,
      write(effect, seconds) {
        effect.duckAttack = seconds!;
      },
    },
    {
      ...{ id: 'duckRelease', live: false, empty: 0 },
      read: ({ duckRelease = DUCK_DEFAULTS.release }) => duckRelease,
      write(effect, seconds) {
        effect.duckRelease = seconds!;
      },
    },
  ],
};

export function installDuckPanel(): void {
  // The fields are bound once here, and each refresh of the panel reuses them through sync.
  const fields = bindFields(editedEffect, duckFields);
  addEffectPanel('duck', {
    element: 'duckOptions',
    // The effect argument goes unused because the fields fetch theirs through editedEffect; only
    // the status line needs the range.
    sync(_, range) {
      fields.sync();
      showControls({ duckStatus: { text: duckStatus(session.state, range) } });
    },
  });
}

/** Times are compared to the millisecond to which they are stored. */
const SAME = 0.001;

/** What the range does now, or why it does nothing. */
export function duckStatus(project: Project, range: EffectSegment): string {
  // The checks run from the most basic obstacle to the least, and the first that applies is the
  // answer. A switched-off range on a clip that cannot duck is therefore told about the clip, not
  // about the switch.
  const clip = project.layers.find(({ id }) => id === range.clipId);
  if (!clip || !duckable(project, clip)) {
    return t('음성 트랙의 클립에는 덕킹이 동작하지 않습니다. 배경음악·효과음 클립에 넣으세요.');
  }
  if (!voiceClips(project).length) {
    return t("말소리를 찾을 트랙이 없습니다. 믹서(재생 버튼 옆)에서 대사 트랙의 역할을 '음성'으로 정하세요.");
  }
  if (!range.enabled) return t('꺼져 있습니다.');
  // The clip's duck ranges count from its own start, the effect range from the start of the
  // timeline. For a clip at 10 s, a duck of 2 to 3 s is compared as 12 to 13 s.
  const offset = clipStart(clip);
  const end = range.end ?? clipEnd(clip, sceneSeconds());
  // Only stretches that lie wholly in the range count; one that sticks out at either end by more
  // than the tolerance is left out. A clip without duck data gets the same text as one with no
  // match.
  const inside = clip.video?.duck?.ranges.filter(
    ([from, to]) => from + offset >= range.start - SAME && to + offset <= end + SAME,
  );
  return inside?.length
    ? t('이 막대 안의 말소리 {0}구간에서 줄어듭니다.', inside.length)
    : t('이 막대 안에는 말소리가 없어 지금은 줄어드는 곳이 없습니다.');
}
