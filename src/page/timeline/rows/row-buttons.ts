/** The small buttons of rows and bars. What a click on them does is in row-actions.ts, by their `data-do`. */
import { t } from '#core/language/i18n.ts';
import { CURVE_NAMES, type CurveKind } from '../../inspector/video/sound-curves.ts';
import { iconView, type View, view } from '../../kit/view.ts';

/** Shows or hides a track, a lane or, with sound, mutes it. It tells what a click will do. */
export function visibilityButton(action: string, name: string, isOn: boolean, isAudio = false): View {
  const label = isAudio
    ? isOn
      ? t('{0} 음소거', name)
      : t('{0} 음소거 해제', name)
    : isOn
      ? t('{0} 숨기기', name)
      : t('{0} 보이기', name);
  const shape = isAudio ? 'volume' : 'eye';
  return view(
    'button',
    {
      type: 'button',
      class: isAudio ? 'track-eye track-speaker' : 'track-eye',
      'data-do': action,
      'aria-pressed': String(!isOn),
      'aria-label': label,
      title: label,
    },
    iconView(isOn ? shape : `${shape}-off`),
  );
}

/** Starts typing a name in place of its label. */
export function renameButton(action: string, label: string, className = 'rename-button'): View {
  const text = t('{0} 이름 변경', label);
  return view(
    'button',
    {
      type: 'button',
      class: className,
      'data-do': action,
      'aria-label': text,
      title: t('{0} 이름 변경 (더블클릭으로도 가능)', label),
    },
    '✎',
  );
}

/** Chooses the curve that a sound track shows on its clips. */
export function curveButton(trackName: string, curve: CurveKind | null): View {
  const shown = curve ? CURVE_NAMES[curve]() + t(' 표시 중') : t('볼륨·음높이 곡선 보기');
  const title = shown + t(' · 클릭해서 고르기');
  return view(
    'button',
    {
      type: 'button',
      class: 'curve-button',
      'data-do': 'choose-curve',
      'data-curve': curve ?? 'off',
      'aria-haspopup': 'menu',
      'aria-label': `${trackName} · ${title}`,
      title,
    },
    iconView('curve'),
  );
}
