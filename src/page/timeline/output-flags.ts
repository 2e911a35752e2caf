/** The output range on the timeline: a bar with two flags on the ruler, and shades over what lies outside. */
import { contentEnd } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import type { Output } from '#core/records/project.ts';
import { showControl } from '../kit/control-states.ts';
import { control, isElement } from '../kit/elements.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { writeVariable } from '../kit/view.ts';
import { commit } from '../session/history/history.ts';
import { type OutputOptions, outputRange, setOutput } from '../session/output-range.ts';
import { panels } from '../session/panels.ts';
import { playheadTime, session } from '../session/session.ts';
import { formatTime, spanLabel } from '../session/time-format.ts';
import { percent } from './bars/range-bar.ts';
import { timelineSeconds } from './space.ts';

/** What was drawn last, and on which ruler. */
let drawn: { key: string; ruler: Element | null } = { key: '', ruler: null };

/** Places the bar, the flags, the shades and the range's text; without `force` only when something changed. */
export function updateOutputMarkers(force = false): void {
  const { start, end } = outputRange();
  const key = `${timelineSeconds()}|${start}|${end}`;
  if (force || drawn.key !== key || !drawn.ruler?.isConnected) placeOutputMarkers()();
}

/** Measures, and returns what then writes the styles: so several such steps can share one look at the layout. */
export function placeOutputMarkers(): () => void {
  const root = control('effectTimeline');
  const ruler = root.querySelector<HTMLElement>('.timeline-ruler');
  const body = root.querySelector<HTMLElement>('.timeline-body');
  if (!ruler || !body) return () => {};
  const seconds = timelineSeconds();
  const { start, end } = outputRange();
  const box = ruler.getBoundingClientRect();
  const left = box.left - body.getBoundingClientRect().left;
  const a = start / seconds;
  const b = end / seconds;
  return () => {
    drawn = { key: `${seconds}|${start}|${end}`, ruler };
    place(ruler.querySelector('.range-bar'), { left: percent(a), width: percent(b - a) });
    place(ruler.querySelector('.range-edge.start'), { left: percent(a) });
    place(ruler.querySelector('.range-edge.end'), { left: percent(b) });
    const [before, after] = shades(body);
    place(before, { left: `${left}px`, width: `${box.width * a}px` });
    place(after, { left: `${left + box.width * b}px`, width: `${box.width * (1 - b)}px` });
    writeVariable(root, '--out-a', percent(a));
    writeVariable(root, '--out-b', percent(b));
    const text = `${spanLabel({ start, end })} · ${formatTime(end - start)}`;
    showControl(control('outputText'), { text });
  };
}

function place(element: HTMLElement | null, { left, width }: { left: string; width?: string }): void {
  if (!element) return;
  const { style } = element;
  if (style.left !== left) style.left = left;
  if (width !== undefined && style.width !== width) style.width = width;
}

/** Exactly two, whatever a rebuild of the rows left there. */
function shades(body: HTMLElement): [before: HTMLElement, after: HTMLElement] {
  const found = body.querySelectorAll<HTMLElement>(':scope > .out-shade');
  if (found.length === 2) return [found[0]!, found[1]!];
  for (const shade of found) shade.remove();
  const before = body.ownerDocument.createElement('div');
  before.className = 'out-shade before';
  const after = body.ownerDocument.createElement('div');
  after.className = 'out-shade after';
  body.append(before, after);
  return [before, after];
}

/** How near a press must be to a flag, and to the ruler's lower edge, in pixels. */
const REACH = { across: 10, up: 16 };

/** The flag that a press on the ruler's row would grab. */
export function nearRangeEdge({ target, clientX, clientY }: MouseEvent): 'start' | 'end' | null {
  const ruler = isElement(target) && target.closest('.ruler-row')?.querySelector('.timeline-ruler');
  if (!ruler) return null;
  const { left, width, bottom } = ruler.getBoundingClientRect();
  if (clientY < bottom - REACH.up) return null;
  const { start, end } = outputRange();
  const seconds = timelineSeconds();
  const endX = left + (end / seconds) * width;
  const toStart = Math.abs(clientX - (left + (start / seconds) * width));
  const toEnd = Math.abs(clientX - endX);
  if (Math.min(toStart, toEnd) > REACH.across) return null;
  // Flags on top of each other are told apart by the side of the pointer.
  return toEnd < toStart || (toEnd === toStart && clientX > endX) ? 'end' : 'start';
}

/** The buttons are hidden; the menu and the keys press them. */
export function installOutputControls(): void {
  const set = (patch: Partial<Output>, options?: OutputOptions) => {
    if (setOutput(patch, options)) commit();
  };
  control('setIn').addEventListener('click', () => set({ start: playheadTime() }, { release: true }));
  control('setOut').addEventListener('click', () => set({ end: playheadTime() }, { release: true }));
  control('outputAll').addEventListener('click', () => {
    const { state } = session;
    set({ start: 0, end: Math.max(1 / state.fps, contentEnd(state)) });
  });
  const menu = control('outputMenu');
  menu.addEventListener('click', () => {
    const { left, bottom } = menu.getBoundingClientRect();
    panels.menu?.open(left, bottom + 2, outputMenu(), menu.ownerDocument, menu);
  });
  control('effectTimeline').addEventListener('pointermove', (event) => {
    if (session.timelineDrag || !isElement(event.target)) return;
    const ruler = event.target.closest('.ruler-row')?.querySelector('.timeline-ruler');
    ruler?.classList.toggle('near-edge', nearRangeEdge(event) !== null);
  });
}

function outputMenu(): MenuEntry[] {
  const press = (id: string) => () => control(id).click();
  return [
    { title: t('출력 구간') },
    { label: t('재생 위치를 시작으로'), keys: 'I', run: press('setIn') },
    { label: t('재생 위치를 끝으로'), keys: 'O', run: press('setOut') },
    { label: t('처음부터 끝까지'), description: t('마지막 클립 끝까지'), run: press('outputAll') },
  ];
}
