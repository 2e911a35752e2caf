import { beforeAll, expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { control, popups, qs } from '../../kit/elements.ts';
import { detach, dock } from '../../kit/windows/panel-windows.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { renderTimeline } from '../../session/refresh.ts';
import { clip, openProject } from '../../session/testing.ts';
import { measureTimeline, timelineSeconds } from '../space.ts';
import { putTimelineIntoPage } from '../testing.ts';
import { dropOverlay, setDragFlag, showDropPreview } from './drop-signs.ts';
import { edgeSpeed } from './edge-scroll.ts';

let installed: Panels;

beforeAll(() => {
  setLocale('ko');
  putTimelineIntoPage();
  installed = { ...panels };
});

const bar = (id: string) => qs(`[data-range-id="display"][data-layer-id="${id}"]`)!;
const shown = (name: string) => {
  const part = qs(`.timeline-${name}`);
  return part && !part.hidden ? part.getBoundingClientRect() : null;
};

function expectOverClip(id: string): void {
  showDropPreview(bar(id), 1, 3, { name: 'new' });
  dropOverlay.snap(1);
  dropOverlay.flush();
  const own = bar(id).getBoundingClientRect();
  const landing = shown('drop-preview')!;
  expect([landing.left, landing.right]).toEqual([expect.closeTo(own.left, 0), expect.closeTo(own.right, 0)]);
  expect(landing.top).toBeGreaterThanOrEqual(own.top - 2);
  const { left, width } = measureTimeline()!;
  expect(shown('snap')!.left + 1).toBeCloseTo(left + width / timelineSeconds(), 0);
}

test('a landing is shown on its row, in whichever window the timeline is', () => {
  openProject([clip('a', 1, 3), clip('b', 0, 2)], {}, installed);
  renderTimeline();
  expectOverClip('a');
  const panel = qs('.timeline-card')!;
  detach('timeline', panel, { title: () => 'Timeline', width: 900, height: 400 });
  expectOverClip('a');
  expect(popups.get('timeline')!.win.document.querySelector('.timeline-snap')).not.toBeNull();
  dock('timeline');
  expectOverClip('a');
  setDragFlag('snap', false);
  dropOverlay.flush();
  expect([shown('snap'), shown('drop-preview') !== null]).toEqual([null, true]);
  setDragFlag('snap', true);
  dropOverlay.clear();
  expect([shown('snap'), shown('drop-preview')]).toEqual([null, null]);
});

test('a row that lies under the docked section shows nothing there', () => {
  openProject(
    Array.from({ length: 20 }, (_, index) => clip(`c${index}`, 0, 2)),
    {},
    installed,
  );
  renderTimeline();
  const hidden = Array.from(document.querySelectorAll<HTMLElement>('.layer-head > .timeline-track')).at(-1)!;
  showDropPreview(hidden, 0, 1);
  dropOverlay.flush();
  expect(shown('drop-preview')).toBeNull();
  control('effectTimeline').scrollTop = 1e6;
  dropOverlay.flush();
  expect(shown('drop-preview')).not.toBeNull();
  dropOverlay.clear();
});

test('the nearer the edge, the faster it scrolls', () => {
  const speeds = [-50, 100, 124, 148, 500, 876, 950].map((at) => edgeSpeed(at, 100, 900));
  expect(speeds).toEqual([-22, -22, -11, 0, 0, 11, 22]);
  // Also a low view has a middle where nothing moves.
  expect(edgeSpeed(50, 0, 100)).toBe(0);
});
