/** The panel of ducking ranges: how far, and how gently, a clip gives way to speech. */
import { clipEnd, clipStart } from '#core/document/clips.ts';
import type { Project } from '#core/document/types.ts';
import type { EffectSegment } from '#core/effects/types.ts';
import { t } from '#core/language/i18n.ts';
import { DUCK_DEFAULTS } from '#core/sound/audio-dsp.ts';
import { duckable, voiceClips } from '#core/sound/ducking.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import { addEffectPanel } from './effect-panels.ts';

/** The longest slopes, in seconds. */
const EASES = { duckAttack: 3, duckRelease: 5 } as const;

export function installDuckPanel(): void {
  addEffectPanel('duck', {
    element: 'duckOptions',
    sync(effect, range) {
      const {
        duckAmount = DUCK_DEFAULTS.amount,
        duckAttack = DUCK_DEFAULTS.attack,
        duckRelease = DUCK_DEFAULTS.release,
      } = effect;
      showControls({
        duckAmount: { value: duckAmount },
        duckAmountText: { text: `${duckAmount} dB` },
        duckAttack: { value: duckAttack },
        duckRelease: { value: duckRelease },
        duckStatus: { text: duckStatus(session.state, range) },
      });
    },
  });

  const amount = control<HTMLInputElement>('duckAmount');
  amount.addEventListener('input', () => {
    const effect = editingEffect();
    if (!effect) return;
    effect.duckAmount = Number(amount.value);
    showControls({ duckAmountText: { text: `${amount.value} dB` } });
    // The preview follows the hand.
    void panels.sound?.refreshDucks();
    draw();
  });
  amount.addEventListener('change', () => setDuck('duckAmount', Number(amount.value)));
  for (const key of ['duckAttack', 'duckRelease'] as const) {
    const field = control<HTMLInputElement>(key);
    field.addEventListener('change', () =>
      setDuck(key, Math.max(0, Math.min(EASES[key], Number(field.value) || 0))),
    );
  }
}

function setDuck(key: 'duckAmount' | 'duckAttack' | 'duckRelease', value: number): void {
  const effect = editingEffect();
  if (!effect) return;
  effect[key] = value;
  recordEdit();
}

/** Times are compared to the millisecond to which they are stored. */
const SAME = 0.001;

/** What the range does now, or why it does nothing. */
export function duckStatus(project: Project, range: EffectSegment): string {
  const clip = project.layers.find(({ id }) => id === range.clipId);
  if (!clip || !duckable(project, clip)) {
    return t('음성 트랙의 클립에는 덕킹이 동작하지 않습니다. 배경음악·효과음 클립에 넣으세요.');
  }
  if (!voiceClips(project).length) {
    return t("말소리를 찾을 트랙이 없습니다. 믹서(재생 버튼 옆)에서 대사 트랙의 역할을 '음성'으로 정하세요.");
  }
  if (!range.enabled) return t('꺼져 있습니다.');
  const offset = clipStart(clip);
  const end = range.end ?? clipEnd(clip, sceneSeconds());
  const inside = clip.video?.duck?.ranges.filter(
    ([from, to]) => from + offset >= range.start - SAME && to + offset <= end + SAME,
  );
  return inside?.length
    ? t('이 막대 안의 말소리 {0}구간에서 줄어듭니다.', inside.length)
    : t('이 막대 안에는 말소리가 없어 지금은 줄어드는 곳이 없습니다.');
}
