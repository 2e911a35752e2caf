/*
 * Clicks a real picker button while two effects are picked, and checks that the choice reaches the
 * effect that lacks it. The page has just empty holders, which installCurvePickers fills with
 * buttons, so it has to run before the click. The session's selection and bulk mode then decide
 * which effects the click changes.
 */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect } from '#core/records/effects.ts';
import { pickEffect } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, openProject } from '../../session/testing.ts';
import { installCurvePickers } from './curve-pickers.ts';

const PICKERS = [
  ...['lightAngleCurve', 'lightLevelCurve', 'lightColorCurve', 'startCurve', 'endCurve'],
  ...['zoomCurve', 'transitionCurve', 'rotateCurve', 'moveCurve', 'viewCurve'],
];

test('the curve that the selected effect has already can be given to those that are picked with it', () => {
  document.body.innerHTML = PICKERS.map((id) => `<div id="${id}"></div>`).join('');
  installCurvePickers();
  const zoom = (id: string, start: number, curve: Effect['curve']) => ({
    ...{ id, clipId: 'a', start, end: start + 1, enabled: true },
    effect: { ...presetEffect('zoom'), curve },
  });
  // 'one' is the selected effect and has easeOut already, so the click can only make a difference
  // on 'other', which starts as linear.
  const effects = [zoom('one', 0, 'easeOut'), zoom('other', 1, 'linear')];
  openProject([clip('a', 0, 4)], {
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects }] }],
  });
  pickEffect('one');
  session.multiEffects = new Set(['one', 'other'].map((id) => keyOfSegment(findSegment(id)!)));
  session.bulkEdit = 'effect';
  document.querySelector<HTMLElement>('#zoomCurve [data-value="easeOut"]')!.click();
  session.bulkEdit = null;
  expect(findSegment('other')!.seg.effect.curve).toBe('easeOut');
});
