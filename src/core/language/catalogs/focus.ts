import type { Texts } from './texts.ts';

/** The editor of focus areas. */
export const focus: Texts = {
  '끌어서 초점 영역 옮기기': ['Drag to move the focus area', 'ドラッグしてフォーカス範囲を移動'],
  '끌어서 초점 크기 조절': ['Drag to resize the focus area', 'ドラッグしてフォーカス範囲の大きさを調整'],
  '시작 초점': ['Start focus', '開始のフォーカス'],
  '끝 초점': ['End focus', '終了のフォーカス'],
  '끝 초점 크기': ['End focus size', '終了のフォーカスの大きさ'],
  '초점 클립을 그룹 표시 구간 안에 놓으세요.': [
    'Place the focus clip inside the group’s visible range.',
    'フォーカスクリップをグループの表示範囲の中に置いてください。',
  ],
  '부분 초점 클립을 추가했습니다. 아래 트랙의 화면에 적용됩니다.': [
    'Added a partial focus clip. It affects the tracks below.',
    '部分フォーカスのクリップを追加しました。下のトラックの画面に適用されます。',
  ],
};
