/** Which of the two large areas the zoom keys act on: the one where the person was last. Its card is outlined. */
import { isElement, listen, qs } from '../kit/elements.ts';

export type ZoomTarget = 'stage' | 'timeline';

const CARDS: Readonly<Record<ZoomTarget, string>> = { stage: '.stage-card', timeline: '.timeline-card' };

let current: ZoomTarget | null = null;

export function zoomTarget(): ZoomTarget | null {
  return current;
}

/**
 * Passing null takes the outline off both cards. Because every card is toggled against the one
 * name, at most one keeps the class.
 */
export function setZoomTarget(target: ZoomTarget | null): void {
  current = target;
  for (const [name, card] of Object.entries(CARDS)) {
    qs(card)?.classList.toggle('zoom-target', name === target);
  }
}

export function installZoomTarget(): void {
  for (const target of ['stage', 'timeline'] as const) {
    const card = qs(CARDS[target]);
    const choose = () => setZoomTarget(target);
    // The capture phase lets this run before handlers inside the card, so one that stops the event
    // can't hide the press.
    card?.addEventListener('pointerdown', choose, true);
    card?.addEventListener('focusin', choose);
    card?.addEventListener(
      'wheel',
      ({ ctrlKey, metaKey }) => {
        // Plain scrolling over a card leaves the target alone; only a wheel turn with Ctrl or Meta
        // counts.
        if (ctrlKey || metaKey) choose();
      },
      { capture: true, passive: true },
    );
  }
  listen(
    document,
    'pointerdown',
    ({ target }) => {
      // The joined selector is `.stage-card,.timeline-card`, so a press outside both clears the
      // target.
      if (!isElement(target) || !target.closest(Object.values(CARDS).join())) setZoomTarget(null);
    },
    true,
  );
}
