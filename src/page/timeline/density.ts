/** Whether the timeline's rows are low until they are selected, or always tall. */
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { showControl } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { setIcon } from '../kit/icons.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { renderTimeline } from '../session/refresh.ts';

const KEY = 'vimbrel.timeline-density';

/**
 * Read once, when the module loads. With nothing stored the rows are compact; a stored value other
 * than 'compact' means expanded.
 */
let compact = (readPreference(KEY) ?? 'compact') === 'compact';

export function timelineCompact(): boolean {
  return compact;
}

/**
 * The variable changes first, because syncTimelineDensity reads it and takes no argument.
 */
export function setTimelineCompact(value: boolean): void {
  compact = value;
  storePreference(KEY, value ? 'compact' : 'expanded');
  syncTimelineDensity();
  renderTimeline();
}

export function syncTimelineDensity(): void {
  // The class sits on the timeline's parent. With the second argument, toggle sets the state
  // instead of flipping it, so repeated calls do no harm.
  control('effectTimeline').parentElement?.classList.toggle('timeline-compact', compact);
  const button = control('timelineDensity');
  showControl(button, {
    pressed: compact,
    title: compact
      ? t('타임라인 행 높이: 컴팩트(선택 시 펼침) · 클릭하면 항상 펼침')
      : t('타임라인 행 높이: 항상 펼침 · 클릭하면 컴팩트(선택 시 펼침)'),
  });
  const label = compact ? t('행 높이: 컴팩트') : t('행 높이: 항상 펼침');
  if (button.ariaLabel !== label) button.ariaLabel = label;
  const text = button.querySelector<HTMLElement>('.label');
  if (text) showControl(text, { text: compact ? t('컴팩트') : t('펼침') });
  setIcon(button, compact ? 'rows-compact' : 'rows-expanded');
}

export function installTimelineDensity(): void {
  control('timelineDensity').addEventListener('click', () => setTimelineCompact(!compact));
  // The button's texts are translated when they are written, so a change of language has to write
  // them again.
  onLocaleChange(syncTimelineDensity);
}
