/** The row of scenes below the timeline's ruler. */

import { t } from '#core/language/i18n.ts';
import type { Scene } from '#core/records/project.ts';
import { keyed, type View, view } from '../../kit/view.ts';
import type { RowHalves } from '../../session/panels.ts';
import { classes, timelineRow, timelineTrack } from '../../timeline/rows/row.ts';

/** Colours brighter than this, from 0 to 255, take dark text. */
const BRIGHT = 150;

/**
 * The label cell holds the buttons and the track holds one bar per scene. All positions are shares
 * of `seconds`, so they fit a track of any width.
 */
export function sceneRow(scenes: readonly Scene[], activeId: string | undefined, seconds: number): RowHalves {
  const button = (action: string, className: string, text: string) =>
    view('button', { type: 'button', class: className, [action]: '' }, text);
  const label = view(
    'div',
    { class: 'timeline-label scene-label' },
    view('span', { class: 'section-title' }, t('씬\u2060')),
    activeId !== undefined && button('data-scene-all', 'timeline-add', t('전역 보기')),
    // The timeline's add menu presses it.
    button('data-scene-add', 'scene-add', t('＋ 씬')),
  );
  // The scene's id is the key, so a bar's identity does not depend on its place in the list.
  const bars = scenes.map((scene) => keyed(scene.id, sceneBar(scene, scene.id === activeId, seconds)));
  const row = classes('scene-row', { 'no-scenes': !scenes.length });
  return timelineRow('scenes', row, label, timelineTrack({ class: 'scene-track' }, ...bars));
}

function sceneBar({ id, name, start, end, color }: Scene, isActive: boolean, seconds: number): View {
  // With `seconds` at 10, a scene from 2 to 5 gets `left` 20% and `width` 30%. Nothing is clamped
  // here, unlike in `sceneTint`.
  const percent = (time: number) => `${(time / seconds) * 100}%`;
  const handle = (edge: string) => view('i', { class: `scene-edge ${edge}`, 'data-scene-edge': edge });
  return view(
    'button',
    {
      type: 'button',
      class: 'scene-bar',
      'data-scene-id': id,
      'aria-pressed': String(isActive),
      title: `${name} (${start.toFixed(2)}–${end.toFixed(2)}s)`,
      style: {
        left: percent(start),
        width: percent(end - start),
        ...(color && { '--scene-color': color, color: textOn(color) }),
      },
    },
    handle('start'),
    view('span', { class: 'scene-name' }, name),
    handle('end'),
  );
}

export function textOn(color: string): string {
  // Expects `#` and six hex digits: `#ffcc33` splits into 255, 204 and 51, weighs about 202 and
  // takes dark text, while `#2233aa` weighs about 59 and takes white.
  const value = Number.parseInt(color.slice(1), 16);
  const [red, green, blue] = [value >> 16, (value >> 8) & 255, value & 255] as const;
  return 0.299 * red + 0.587 * green + 0.114 * blue > BRIGHT ? '#111' : '#fff';
}

/** Tints the time of each scene behind all tracks. Null without scenes. */
export function sceneTint(scenes: readonly Scene[], seconds: number): View | null {
  if (!scenes.length) return null;
  // `toSorted` leaves the caller's array alone. The order matters because CSS pushes a stop that
  // lies before an earlier one forward to it.
  const stops = scenes
    .toSorted((a, b) => a.start - b.start)
    .flatMap(({ start, end, color = 'var(--faint)' }) => {
      const [from, to] = [start, end].map((time) => `${Math.max(0, Math.min(1, time / seconds)) * 100}%`);
      const tint = `color-mix(in srgb, ${color} 16%, transparent)`;
      // Two stops at the same place make a hard edge, so the tint starts and ends abruptly and the
      // time between scenes stays transparent.
      return [`#0000 ${from}`, `${tint} ${from}`, `${tint} ${to}`, `#0000 ${to}`];
    });
  const background = `linear-gradient(90deg, ${stops.join(', ')})`;
  return view('div', { class: 'scene-tint', style: { background } });
}
