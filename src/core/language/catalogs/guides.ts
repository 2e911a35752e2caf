/*
 * Supplies the English and Japanese words for the handles and labels used to set size, angle,
 * pivot and path on the picture. The texts with {0} keep that mark in both translations, so a
 * filled value lands in the right place: "Start size {0}" with 120% reads "Start size 120%".
 */
import type { Texts } from './texts.ts';

/**
 * The 15° steps and the Shift and Alt keys are only wording here, so they must be kept in step
 * with how the handles behave, in all three languages.
 */
export const guides: Texts = {
  '끌어서 선택한 시작/끝 크기 조절': [
    'Drag to resize the selected start or end',
    'ドラッグして選択中の開始・終了サイズを調整',
  ],
  '시작 크기 {0}': ['Start size {0}', '開始サイズ {0}'],
  '끝 크기 {0}': ['End size {0}', '終了サイズ {0}'],
  '현재 키프레임 {0}': ['This keyframe {0}', '現在のキーフレーム {0}'],
  '이전 키프레임 {0}': ['Previous keyframe {0}', '前のキーフレーム {0}'],
  '끌어서 회전 중심을 어디로든 옮기기 (Alt: 자석 끄기)': [
    'Drag the pivot anywhere (Alt: no snapping)',
    'ドラッグして回転の中心を自由に移動（Alt: 吸着なし）',
  ],
  '끌어서 시작 각도 정하기 (Shift: 15°씩, Alt: 세밀하게)': [
    'Drag to set the start angle (Shift: 15° steps, Alt: fine)',
    'ドラッグして開始角度を決める（Shift: 15°ずつ、Alt: 細かく）',
  ],
  '끌어서 각도 정하기 (Shift: 15°씩, Alt: 세밀하게)': [
    'Drag to set the angle (Shift: 15° steps, Alt: fine)',
    'ドラッグして角度を決める（Shift: 15°ずつ、Alt: 細かく）',
  ],
  '회전 중심': ['Pivot', '回転の中心'],
  '시작 각도 {0}': ['Start angle {0}', '開始角度 {0}'],
  '끝 각도 {0}': ['End angle {0}', '終了角度 {0}'],
  '끌어서 끝 위치 옮기기': ['Drag to move the end position', 'ドラッグして終了位置を移動'],
  '시작 위치': ['Start position', '開始位置'],
  '끝 위치': ['End position', '終了位置'],
  '경로 점': ['Path point', '経路の点'],
  제어점: ['Control point', '制御点'],
  '시작 위치 · 끌어서 옮기기': ['Start · drag to move', '開始位置 · ドラッグで移動'],
  '끝 위치 · 끌어서 옮기기': ['End · drag to move', '終了位置 · ドラッグで移動'],
  '이동 연동 블러 추가': ['Add motion blur that follows the movement', '移動に連動するぼかしを追加'],
};
