/*
 * Gives the English and Japanese forms of two Korean pointer hints, one for bending a line and one
 * for moving a point.
 */
import type { Texts } from './texts.ts';

/**
 * Double-click and right-click straighten in the first hint but delete in the second, so the two
 * texts can't be swapped or merged.
 */
export const curves: Texts = {
  '위아래로 끌기: 곡선으로 휘기 · 더블클릭/우클릭: 직선': [
    'Drag up or down: bend into a curve · double-click or right-click: straight',
    '上下にドラッグ: 曲げる · ダブルクリック/右クリック: 直線',
  ],
  '끌기: 이동 · 더블클릭/우클릭/Delete: 삭제': [
    'Drag: move · double-click, right-click or Delete: delete',
    'ドラッグ: 移動 · ダブルクリック/右クリック/Delete: 削除',
  ],
};
