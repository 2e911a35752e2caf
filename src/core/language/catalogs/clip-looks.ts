/*
 * Supplies English and Japanese wordings, in that order, for moving the corners of a clip and for
 * sizing, dragging and aligning its shadow. The Korean text is the key, so changing even its
 * spacing or punctuation makes a different key.
 */
import type { Texts } from './texts.ts';

/**
 * The corner range of -150 to 150% is written out in the key and in both translations, so a new
 * limit means editing three strings. The entry that begins with " · " is a fragment to put after
 * other text, and its leading space belongs to the key as well as to the translations.
 */
export const clipLooks: Texts = {
  '좌상 꼭짓점': ['Top left corner', '左上の頂点'],
  '우상 꼭짓점': ['Top right corner', '右上の頂点'],
  '우하 꼭짓점': ['Bottom right corner', '右下の頂点'],
  '좌하 꼭짓점': ['Bottom left corner', '左下の頂点'],
  '꼭짓점 이동은 -150~150% 범위로 입력하세요.': [
    'Enter corner offsets from −150 to 150%.',
    '頂点の移動は-150～150%の範囲で入力してください。',
  ],
  '꼭짓점이 꼬이거나 겹쳐 적용할 수 없습니다.': [
    'The corners would cross or overlap, so this cannot be applied.',
    '頂点が交差するか重なるため、適用できません。',
  ],
  '끌어서 그림자 크기 조절 (Alt: 세밀하게)': [
    'Drag to resize the shadow (Alt: finely)',
    'ドラッグして影のサイズを調整（Alt: 細かく）',
  ],
  '그림자 크기': ['Shadow size', '影のサイズ'],
  '그림자 · 끌어서 이동 (Shift: 가로·세로, Alt: 스냅 끄기) · 정렬 버튼은 원본 기준': [
    'Shadow · drag to move (Shift: straight, Alt: no snap) · aligns to its clip',
    '影 · ドラッグで移動（Shift: 縦横、Alt: 吸着なし） · 元のクリップ基準で整列',
  ],
  ' · 그림자를 원본 기준으로': [' · the shadow to its clip', ' · 影を元のクリップ基準で'],
  '그림자 조절 끝내기': ['Finish adjusting the shadow', '影の調整を終える'],
  '그림자를 원본 클립 기준으로 정렬했습니다.': [
    'Aligned the shadow to its clip.',
    '影を元のクリップに合わせて整列しました。',
  ],
};
