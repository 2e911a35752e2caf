import type { Texts } from './texts.ts';

/** The editors of cameras, lights and lamps. */
export const lights: Texts = {
  '재생 위치(빨간 선)를 옮긴 뒤 화면을 끌어 옮기거나 휠로 확대하면 그 시점의 화면이 저장됩니다. 타임라인의 점으로 저장된 시점을 확인·이동·삭제하세요.':
    [
      'Move the playhead (red line), then drag the preview or zoom it with the wheel: the view is saved for that moment. The dots on the timeline show the saved moments; move or delete them there.',
      '再生位置（赤い線）を動かしてからプレビューをドラッグするかホイールで拡大すると、その時点の画面が保存されます。保存した時点は、タイムラインの点で確認・移動・削除できます。',
    ],
  '이 시점 화면 원래대로 (100%)': ['Reset the view here (100%)', 'この時点の画面を元に戻す（100%）'],
  '키프레임 화면': ['Keyframe view', 'キーフレームの画面'],
  화면: ['View', '表示'],
  '애니메이션 미리보기': ['Animation preview', 'アニメーションのプレビュー'],
  '시작·끝 프레임에서 조작': ['Edit on the first or last frame', '最初か最後のフレームで操作'],
  맞춤: ['Snapped', '吸着'],
  '{0}% → {1}% 로 화면 안쪽만 천천히 확대·이동합니다.': [
    'The picture inside the frame slowly zooms and moves from {0}% to {1}%.',
    '枠の中の画面だけが{0}% → {1}%へゆっくり拡大・移動します。',
  ],
  '구간이 시작되면 화면이 바로 {0}%로 바뀝니다.': [
    'The view changes to {0}% as soon as the range starts.',
    '範囲が始まると、画面がすぐに{0}%に変わります。',
  ],

  '미리보기의 해 손잡이는 클립을 고르기만 해도 재생 위치에 빛이 있으면 나타납니다. 시작→끝이면 손잡이가 둘(시작·끝)입니다(Shift: 15° 단위). 빛 블록이 겹치면 모두 함께 비춥니다(최대 4개). 그림자는 위쪽 효과 트랙의 빛을 따릅니다.':
    [
      'Select a clip that has a light at the playhead, and a sun shows in the preview. A light that turns from start to end has two (Shift: steps of 15°). Up to four lights that overlap shine together. Shadows follow the light on the topmost effect track.',
      'プレビューの太陽のハンドルは、再生位置に光のあるクリップを選ぶだけで現れます。開始→終了の光ではハンドルが2つ（開始・終了）になります（Shift: 15°単位）。重なった光は一緒に照らします（最大4つ）。影は上のエフェクトトラックの光に従います。',
    ],
  '원에서 채워진 해가 시작, 빈 해가 끝 방향입니다.': [
    'On the dial the filled sun is the start, the hollow one the end.',
    '円の中で、塗られた太陽が開始、中空の太陽が終了の方向です。',
  ],
  '없어진 광원': ['Missing light source', 'なくなった光源'],
  '광원 따라가기: {0}': ['Follows a light source: {0}', '光源を追う: {0}'],
  '빛 방향 {0}°': ['Light from {0}°', '光の方向 {0}°'],
  '시계 방향 {0}°': ['clockwise by {0}°', '時計回りに{0}°'],
  '반시계 방향 {0}°': ['counterclockwise by {0}°', '反時計回りに{0}°'],
  '시계 방향 1초에 {0}°': ['clockwise, {0}° per second', '時計回りに1秒{0}°'],
  '반시계 방향 1초에 {0}°': ['counterclockwise, {0}° per second', '反時計回りに1秒{0}°'],
  '밝기 100% → {0}%': ['Brightness 100% → {0}%', '明るさ 100% → {0}%'],
  '색이 바뀜': ['Color changes', '色が変わる'],
  '두 색 번갈아': ['Two colors in turn', '2色を交互に'],
  '페이드 없음': ['No fade', 'フェードなし'],
  '끌어서 빛 방향 조절 (Shift: 15° 단위)': [
    'Drag to turn the light (Shift: steps of 15°)',
    'ドラッグして光の方向を調節（Shift: 15°単位）',
  ],
  '빛 시작 방향': ['Direction at the start', '光の開始方向'],
  '빛 끝 방향': ['Direction at the end', '光の終了方向'],
  시작: ['Start', '開始'],
  끝: ['End', '終了'],

  '↖ 밖': ['↖ Outside', '↖ 外'],
  '↑ 밖': ['↑ Outside', '↑ 外'],
  '↗ 밖': ['↗ Outside', '↗ 外'],
  '← 밖': ['← Outside', '← 外'],
  '화면 안으로': ['Inside', '画面の中へ'],
  '→ 밖': ['→ Outside', '→ 外'],
  '↙ 밖': ['↙ Outside', '↙ 外'],
  '↓ 밖': ['↓ Outside', '↓ 外'],
  '↘ 밖': ['↘ Outside', '↘ 外'],
  '지금 화면 밖에 있습니다. 캔버스 가장자리의 화살표 표시를 끌어 옮길 수 있습니다.': [
    'It is off the canvas now. Drag the mark with the arrow at the canvas’s edge to move it.',
    '今は画面の外にあります。キャンバスの端の矢印の印をドラッグして動かせます。',
  ],
  '화면 밖 광원': ['Light source off the canvas', '画面の外の光源'],
  '숨긴 광원': ['Hidden light source', '隠れた光源'],
  '눌러서 선택, 끌어서 이동': ['Click to select, drag to move', 'クリックで選択、ドラッグで移動'],
};
