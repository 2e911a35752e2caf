/**
 * What a press on the stage or the timeline settles before anything else hears of it: what copying acts on from now on,
 * and that no button keeps the keys.
 */
import { activeElement, control, isElement, listen } from '../kit/elements.ts';
import { isTyping } from '../kit/typing.ts';
import { session } from '../session/session.ts';
import { CLIP_RANGE } from '../timeline/bars/range-bar.ts';

/** Takes the focus from a button, a check box, a slider or a player, so that Space and the other keys reach the editor again. */
export function releaseControlFocus(): void {
  const focused = activeElement();
  if (!isElement(focused) || isTyping(focused) || !focused.matches('input, button, video, audio')) return;
  focused.blur();
}

export function installLastPress(): void {
  const stage = control('stage');
  const timeline = control('effectTimeline');
  listen(
    document,
    'pointerdown',
    ({ target }) => {
      if (isElement(target) && (stage.contains(target) || timeline.contains(target))) releaseControlFocus();
    },
    true,
  );
  stage.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (isElement(target) && target.closest('[data-layer-id]')) session.selectionKind = 'clip';
    },
    true,
  );
  timeline.addEventListener(
    'pointerdown',
    ({ target }) => {
      const bar = isElement(target) && target.closest<HTMLElement>('.timeline-bar[data-range-id]');
      if (bar) session.selectionKind = bar.dataset.rangeId === CLIP_RANGE ? 'clip' : 'effect';
    },
    true,
  );
}
