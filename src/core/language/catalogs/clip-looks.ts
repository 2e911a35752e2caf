import type { Texts } from './texts.ts';

export const clipLooks: Texts = {
  '좌상 꼭짓점': ['Top left corner', '左上の頂点'],
  '우상 꼭짓점': ['Top right corner', '右上の頂点'],
  '우하 꼭짓점': ['Bottom right corner', '右下の頂点'],
  '좌하 꼭짓점': ['Bottom left corner', '左下の頂点'],
  '꼭짓점 이동은 -150~150% 범위로 입력하세요.': [
    'Enter corner offsets from −150 to 150%.',
    '頂点の移動は-150~150%の範囲で入力してください。',
  ],
  '꼭짓점이 꼬이거나 겹쳐 적용할 수 없습니다.': [
    'The corners would cross or overlap, so this cannot be applied.',
    '頂点が交差するか重なるため、適用できません。',
  ],
};
