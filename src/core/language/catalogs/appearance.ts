import type { Texts } from './texts.ts';

/** How texts and shapes are painted. */
export const appearance: Texts = {
  // Rows of any list.
  위로: ['Move up', '上へ'],
  아래로: ['Move down', '下へ'],

  // Gradients.
  '좌표 직접 지정': ['Set coordinates', '座標を指定'],
  '시작 X(%)': ['Start X (%)', '開始X（%）'],
  '시작 Y(%)': ['Start Y (%)', '開始Y（%）'],
  '끝 X(%)': ['End X (%)', '終了X（%）'],
  '끝 Y(%)': ['End Y (%)', '終了Y（%）'],
  '그라데이션 색상점': ['Gradient stops', 'グラデーションの色の点'],
  '위치(%)': ['Position (%)', '位置（%）'],

  // Fills.
  '채우기 유형': ['Fill type', '塗りの種類'],
  단색: ['Solid', '単色'],
  보통: ['Normal', '標準'],
  일반: ['Normal', '標準'],
  '간격(px)': ['Gap (px)', '間隔（px）'],
  '연결된 이미지': ['Linked image', 'リンクされた画像'],
  '이미지 에셋을 먼저 가져오세요.': [
    'Import an image asset first.',
    '先に画像アセットを読み込んでください。',
  ],
  '이미지 에셋': ['Image asset', '画像アセット'],
  '이미지 배치': ['Image placement', '画像の配置'],
  '이미지 정렬': ['Image alignment', '画像の揃え'],
  '가득 채우기': ['Cover', '全体を覆う'],
  맞추기: ['Fit', '収める'],
  늘이기: ['Stretch', '引き伸ばす'],
  '원본 크기': ['Source size', '元のサイズ'],
  '가로 배율': ['Scale X', '横の倍率'],
  '세로 배율': ['Scale Y', '縦の倍率'],
  '가로 위치(px)': ['Offset X (px)', '横の位置（px）'],
  '세로 위치(px)': ['Offset Y (px)', '縦の位置（px）'],
  '가로 반복 간격(px)': ['Tile gap X (px)', '横の繰り返し間隔（px）'],
  '세로 반복 간격(px)': ['Tile gap Y (px)', '縦の繰り返し間隔（px）'],
  '교차 배치 비율': ['Tile stagger ratio', '互い違いの割合'],
  '교차 배치 방향': ['Stagger direction', '互い違いの方向'],
  가로로: ['Horizontally', '横に'],
  세로로: ['Vertically', '縦に'],

  // A person's own styles.
  '현재 스타일 저장': ['Save current style', '現在のスタイルを保存'],
  '스타일 적용': ['Apply style', 'スタイルを適用'],
  '스타일 삭제': ['Delete style', 'スタイルを削除'],
  '스타일 “{0}”을 삭제할까요? 되돌릴 수 없습니다.': [
    'Delete the style “{0}”? This cannot be undone.',
    'スタイル「{0}」を削除しますか？元に戻すことはできません。',
  ],
  '“{0}” 스타일이 이미 있습니다. 현재 스타일로 덮어쓸까요? 되돌릴 수 없습니다.': [
    'There is already a style “{0}”. Replace it with the current one? This cannot be undone.',
    'スタイル「{0}」はすでにあります。現在のスタイルで上書きしますか？元に戻すことはできません。',
  ],
  '저장한 스타일은 최대 24개입니다.': ['You can save up to 24 styles.', '保存できるスタイルは24個までです。'],
  '스타일을 저장하지 못했습니다. 브라우저 저장 공간을 확인하세요.': [
    'Could not save the style. Check the browser’s storage.',
    'スタイルを保存できませんでした。ブラウザーの保存容量を確認してください。',
  ],
};
