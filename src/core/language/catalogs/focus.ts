import type { Texts } from './texts.ts';

/** The editor of focus areas. */
export const focus: Texts = {
  '끌어서 초점 영역 옮기기': ['Drag to move the focus area', 'ドラッグして焦点の領域を移動'],
  '끌어서 초점 크기 조절': ['Drag to resize the focus area', 'ドラッグして焦点の大きさを調整'],
  '시작 초점': ['Start focus', '開始の焦点'],
  '끝 초점': ['End focus', '終了の焦点'],
  '끝 초점 크기': ['End focus size', '終了の焦点の大きさ'],
  '초점 클립을 그룹 표시 구간 안에 놓으세요.': [
    'Place the focus clip inside the group’s visible range.',
    '焦点クリップをグループの表示区間の中に置いてください。',
  ],
  '부분 초점 클립을 추가했습니다. 아래 트랙의 화면에 적용됩니다.': [
    'Added a partial focus clip. It affects the tracks below.',
    '部分焦点クリップを追加しました。下のトラックの画面に適用されます。',
  ],
};
