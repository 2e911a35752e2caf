/** The animation tab: every effect of the selected clip, and the way to more of them. */
import { clipEnd, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { clipEffects, type PlacedEffect } from '#core/edits/effect-placement.ts';
import { effectLabel } from '#core/effects/effect-defaults.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { showControls } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { effectIcon, icon } from '../../kit/icons.ts';
import { selectRange } from '../../session/selection.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { chooseEffect } from './choose-effect.ts';

/**
 * Every call builds all buttons anew from the session's state, in place of the old ones. With no
 * clip selected the list ends up empty and the hint for an empty list shows.
 */
export function renderClipEffects(): void {
  const clip = active();
  const placed = clip ? clipEffects(session.state, clip.id) : [];
  // Ranges of several lanes are mixed by start time. The sort is stable, so equal starts keep the
  // order of clipEffects, and toSorted leaves its array as it was.
  const inOrder = placed.toSorted((a, b) => a.segment.start - b.segment.start);
  // The assertion holds because placed is empty without a clip, so the callback never runs then.
  control('clipEffects').replaceChildren(...inOrder.map((effect) => effectButton(effect, clip!)));
  // The library's cards are for pictures.
  const isSound = isAudioSource(clip?.src);
  showControls({
    clipEffectsEmpty: {
      hidden: placed.length > 0,
      text: isSound
        ? t('아직 효과가 없습니다. 타임라인에서 클립을 우클릭하면 소리 효과(덕킹 등)를 추가할 수 있습니다.')
        : t('아직 효과가 없습니다. 왼쪽 효과 탭에서 카드를 누르면 재생 위치에 추가됩니다.'),
    },
    openEffectLibrary: { hidden: isSound },
  });
}

function effectButton({ lane, segment }: PlacedEffect, clip: Layer): HTMLButtonElement {
  const { id, start, end, enabled, effect } = segment;
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'clip-effect';
  button.classList.toggle('off', !enabled);
  const name = document.createElement('b');
  name.textContent = effectLabel(effect.preset) ?? effect.preset;
  const time = document.createElement('span');
  // An open range is shown up to the clip's end: start 1.5 in a clip that ends at 8 reads
  // 1.50–8.00s.
  const last = end ?? clipEnd(clip, sceneSeconds());
  time.textContent = `${start.toFixed(2)}–${last.toFixed(2)}s`;
  button.append(icon(effectIcon(effect.preset)), name, time);
  button.addEventListener('click', () => {
    // The segment is the one from when the button was built; chooseEffect looks its id up again
    // and copes with a range that is gone.
    selectRange(clipTrackId(clip), lane.id, segment);
    chooseEffect(id, clip.id);
  });
  return button;
}
