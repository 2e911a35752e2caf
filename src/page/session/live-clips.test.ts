/*
 * Checks how live clips are shown and edited: the round trip between a clip's stored placement and
 * where its effects carry it, the limit on effect lanes, the rule for which effect suits which
 * clip, and focus clips standing in for an effect range. Each test opens its own project in the
 * shared `session` and then calls the functions directly on it. Refusals are read back from the
 * shared `messages` list.
 */
import { expect, test } from 'vitest';
import { WAV } from '#core/document/testing.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { type EffectId, presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeFocus } from '#core/effects/looks/focus-clip.ts';
import type { Layer } from '#core/records/project.ts';
import { commit } from './history/history.ts';
import {
  addEffectLane,
  basePlacement,
  effectFits,
  effPlacement,
  inspectionLayer,
  motionSegment,
  selectEffectTrack,
} from './live-clips.ts';
import { panels, type StageHandle } from './panels.ts';
import { session } from './session.ts';
import { clip, layer, messages, openProject, track } from './testing.ts';

test('a clip is shown and edited where its zoom and move effects have carried it', () => {
  openProject([clip('a', 0, 10, { placement: { x: 10, y: 20, scale: 1, rotation: 30, flipX: true } })]);
  // With zoomFrom equal to zoomTo the scale is 2 all through the range, so the expected scale is 1
  // × 2.
  const zoom = { ...presetEffect('zoom'), zoomFrom: 2, zoomTo: 2, zoomAnchor: 'top-left' } as const;
  const move = { ...presetEffect('move'), moveAngle: 0, moveDistance: 100 };
  placeEffect(session.state, layer('a'), zoom, { span: 2 });
  placeEffect(session.state, layer('a'), move, { span: 2 });
  commit();
  session.frame = 90;
  // Without a GPU the boxes show clips where they are stored.
  expect(effPlacement(layer('a'))).toBe(layer('a').placement);

  panels.stage = { hasGpu: true, schedulePreview() {} } as StageHandle;
  const shown = effPlacement(layer('a'));
  expect(shown).toMatchObject({ scale: 2, rotation: 30, flipX: true });
  // The zoom's shift, turned and mirrored with the clip, comes on top of the move, so the distance
  // is more than the move's 100.
  expect(Math.hypot(shown.x - 10, shown.y - 20)).toBeGreaterThan(100);
  // The way back subtracts the same offset. Scale has to match exactly, since an untouched one is
  // taken from the clip, while x and y may differ by rounding.
  expect(basePlacement(layer('a'), shown)).toEqual({
    ...layer('a').placement,
    x: expect.closeTo(10),
    y: expect.closeTo(20),
  });
  // 0.01 / 2 would be stored as 0.005, so the lower limit of 0.05 applies; x is held within reach
  // of the canvas.
  expect(basePlacement(layer('a'), { ...shown, scale: 0.01, x: 1e6 })).toMatchObject({
    scale: 0.05,
    x: 13440,
  });
});

test('lanes: at most 16 on a track, and selecting one shows its ranges', () => {
  openProject([clip('a', 0, 2), clip('b', 0, 2)]);
  session.selectedId = 'a';
  for (let count = 0; count < 17; count++) addEffectLane('b');
  expect(track('b').effectTracks).toHaveLength(16);
  // Sixteen lanes are committed on top of the entry that the opened project has. The 17th call
  // returns before its commit.
  expect(session.history).toHaveLength(17);
  expect(messages.at(-1)).toBe('미디어 트랙당 효과 트랙은 최대 16개입니다.');
  const lane = track('b').effectTracks![3]!;
  selectEffectTrack('b', lane.id);
  expect(inspectionLayer()).toMatchObject({ id: 'b', name: '효과 트랙 4' });
  // The very array of the lane, not a copy, so that edits in the inspector reach the lane.
  expect(inspectionLayer()!.effects).toBe(lane.effects);
  // Without a clip the selected track stands in, with its id and a blank layer's size.
  session.selectedId = null;
  expect(inspectionLayer()).toMatchObject({ id: 'b', dimensions: { width: 1280, height: 720 } });
});

test('each effect goes only on clips that it suits', () => {
  const focus = normalizeFocus({});
  const clips: Record<string, Partial<Layer>> = {
    picture: {},
    sound: { src: WAV, video: { duration: 5 } as Layer['video'] },
    focus: { focus },
    contour: { followContour: { sourceId: 'picture', threshold: 8, tolerance: 1 } },
  };
  openProject([]);
  const cases: [kind: string, preset: EffectId, fits: boolean, says?: string][] = [
    ['picture', 'light:sun', true],
    ['picture', 'pin', true],
    ['picture', 'sprite', false, '먼저 변형 탭에서 클립을 스프라이트 시트로 설정하세요.'],
    ['picture', 'duck', false, '소리 효과는 음성 클립에만 넣을 수 있습니다.'],
    ['sound', 'duck', true],
    ['sound', 'blur', false, '음성 클립에는 소리 효과(덕킹 등)만 넣을 수 있습니다.'],
    ['focus', 'move', true],
    ['focus', 'blur', false],
    ['contour', 'blur', true],
    ['contour', 'move', false, '원본 연결 해제 후 위치·변형 효과를 추가하세요.'],
  ];
  for (const [kind, preset, fits, says] of cases) {
    // Emptied in place, so that the first message belongs to this case and an accepted effect
    // leaves undefined. The focus clip refuses a blur without a message, as the effect tab opens
    // instead.
    messages.length = 0;
    expect([kind, preset, effectFits(clip('a', 0, 1, clips[kind]), preset), messages.at(0)]).toEqual([
      kind,
      preset,
      fits,
      says,
    ]);
  }
});

test('a focus clip is edited like an effect range', () => {
  openProject([clip('f', 1, 3, { focus: normalizeFocus({}) })]);
  session.selectedId = 'f';
  expect(motionSegment()).toMatchObject({ start: 1, end: 3, clipId: 'f' });
  // The same object as the clip's own settings: the effect tab edits the clip itself.
  expect(motionSegment()!.effect).toBe(layer('f').focus);
});
