/** The divider between the list and the large view, in the panel's own window: beside each other, or one above the other. */
import { startDrag } from '../kit/drag.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';

/** In pixels. */
const LEAST_REST = 160;
/**
 * How far one press of an arrow key moves the divider, in pixels.
 */
const KEY_STEP = 40;

/**
 * Each layout sets its own custom property and stores its own size, so a height chosen while
 * stacked never overwrites the list's width.
 */
const DIRECTIONS = {
  stacked: { property: '--agent-view-h', stored: 'vimbrel.agentViewHeight', least: 120 },
  beside: { property: '--agent-list', stored: 'vimbrel.agentList', least: 160 },
} as const;

export function installAgentSplit(panel: HTMLElement, split: HTMLElement): void {
  for (const { property, stored } of Object.values(DIRECTIONS)) {
    const size = Number(readPreference(stored));
    // Without a stored size, or with text that isn't a number, the test fails and the property
    // stays unset.
    if (size > 0) panel.style.setProperty(property, `${size}px`);
  }
  const body = split.parentElement!;
  // A divider wider than it is high lies between stacked parts. It is measured anew on each use,
  // since the layout may change while the panel is open.
  const isStacked = () => split.offsetWidth > split.offsetHeight;

  /** Takes the place of the divider's middle, from the body's edge. */
  function place(position: number): number {
    const { property, least } = DIRECTIONS[isStacked() ? 'stacked' : 'beside'];
    const size = isStacked() ? body.clientHeight : body.clientWidth;
    // In a body 600 wide, 50 becomes 160 and 590 becomes 440. The least size is applied last, so
    // it wins when the body is too small for both.
    const value = Math.round(Math.max(least, Math.min(size - LEAST_REST, position)));
    panel.style.setProperty(property, `${value}px`);
    return value;
  }
  function remember(value: number): void {
    storePreference(DIRECTIONS[isStacked() ? 'stacked' : 'beside'].stored, String(value));
  }

  split.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    // Stays null until the pointer moves, so a mere click on the divider stores nothing.
    let last: number | null = null;
    split.classList.add('dragging');
    startDrag(press, {
      passesKeys: true,
      move(event) {
        const { left, top } = body.getBoundingClientRect();
        last = place(isStacked() ? event.clientY - top : event.clientX - left);
      },
      end() {
        split.classList.remove('dragging');
        if (last !== null) remember(last);
      },
    });
  });

  split.addEventListener('keydown', (event) => {
    const keys = isStacked() ? ['ArrowUp', 'ArrowDown'] : ['ArrowLeft', 'ArrowRight'];
    const direction = keys.indexOf(event.key);
    if (direction < 0) return;
    event.preventDefault();
    const [list, , view] = Array.from(body.children) as HTMLElement[];
    // The middle child is the divider itself. Stacked, the stored size is the view's height;
    // beside, it is the list's width.
    const now = isStacked() ? view!.offsetHeight : list!.offsetWidth;
    remember(place(now + (direction ? KEY_STEP : -KEY_STEP)));
  });
}
