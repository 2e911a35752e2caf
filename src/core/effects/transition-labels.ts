/** What people call the transitions between two clips. */
import { localized, t } from '../language/i18n.ts';
import type { TransitionType } from '../records/effects.ts';

/**
 * Pairs each transition type with a text passed through t; the Record type fails type checking
 * until a newly added TransitionType has its label here.
 */
export const transitionLabels: Readonly<Record<TransitionType, string>> = localized(() => ({
  dissolve: t('디졸브'),
  'slide-left': t('왼쪽으로 밀며 등장'),
  'slide-right': t('오른쪽으로 밀며 등장'),
  'slide-up': t('위로 밀며 등장'),
  'slide-down': t('아래로 밀며 등장'),
  'push-left': t('왼쪽으로 밀어내기'),
  'push-right': t('오른쪽으로 밀어내기'),
  'push-up': t('위로 밀어내기'),
  'push-down': t('아래로 밀어내기'),
}));
