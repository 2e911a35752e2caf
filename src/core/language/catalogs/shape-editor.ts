import type { Texts } from './texts.ts';

/** The gallery of shapes, their panel, drawing by hand, and SVG files. */
export const shapeEditor: Texts = {
  '텍스트 박스 추가': ['Add text box', 'テキストボックスを追加'],
  '뷰포트에 텍스트를 입력합니다.': ['Type text in the preview.', 'プレビューにテキストを入力します。'],
  '이 도형을 캔버스에 추가합니다.': ['Adds this shape to the canvas.', 'この図形をキャンバスに追加します。'],
  '{0} 추가': ['Add {0}', '{0}を追加'],
  '캔버스를 끌어 자유 도형을 그리세요. 끝점 연결을 끄면 선으로 그립니다. Esc: 취소': [
    'Drag on the canvas to draw a freeform shape. Turn off “Join ends” to draw a line. Esc: cancel',
    'キャンバスをドラッグして自由な図形を描きます。「端をつなぐ」をオフにすると線になります。Esc: キャンセル',
  ],

  // Also the name of a round line end. The rarer meaning carries an invisible word joiner.
  '둥글게\u2060': ['Rounding', '丸み'],
  바깥쪽: ['Outer', '外側'],
  안쪽: ['Inner', '内側'],
  '꼭짓점 {0} 둥글게 하기': ['Round corner {0}', '頂点{0}を丸める'],
  '꼭짓점 {0} 바깥쪽 둥글게': ['Outer rounding of corner {0}', '頂点{0}の外側の丸み'],
  '꼭짓점 {0} 안쪽 둥글게': ['Inner rounding of corner {0}', '頂点{0}の内側の丸み'],
  '공통 둥글기 따르기': ['Use the common rounding', '共通の丸みに従う'],
  '꼭짓점 {0} 공통 둥글기 따르기': [
    'Use the common rounding for corner {0}',
    '頂点{0}を共通の丸みに従わせる',
  ],
  '정을 켜면 직각을 이루는 두 변의 길이가 같아집니다.': [
    '“Regular” makes the two sides at the right angle equally long.',
    '「正多角形」をオンにすると、直角をはさむ2辺の長さが同じになります。',
  ],
  '사각형은 정사각형, 타원은 원, 삼각형·다각형은 정 모양입니다. 크기를 바꿔도 모양을 유지합니다.': [
    'Makes squares, circles, equilateral triangles and regular polygons, which stay so at every size.',
    '四角形は正方形、楕円は円、三角形・多角形は正多角形になります。サイズを変えても形を保ちます。',
  ],
  '밑변 길이는 도형 너비의 10~100%로 입력하세요.': [
    'Set the base length to 10–100% of the shape width.',
    '底辺の長さは図形の幅の10～100%で入力してください。',
  ],

  'SVG의 경로·사각형·원·다각형을 편집 가능한 윤곽 도형으로 변환합니다. 곡선은 점 목록으로 바뀌고 SVG의 스타일·필터는 가져오지 않습니다.':
    [
      'Turns the paths, rectangles, circles and polygons of an SVG into an editable contour shape. Curves become lists of points; styles and filters are not imported.',
      'SVGのパス・四角形・円・多角形を編集できる輪郭図形に変換します。曲線は点のリストになり、SVGのスタイル・フィルターは読み込みません。',
    ],
  'SVG 파일은 4MB 이하만 가져올 수 있습니다.': [
    'SVG files must be 4MB or smaller.',
    '読み込めるSVGファイルは4MBまでです。',
  ],
  '영상 윤곽의 화살표는 아직 SVG로 내보낼 수 없습니다.': [
    'Video contour arrows cannot yet be exported as SVG.',
    '動画の輪郭の矢印は、まだSVGに書き出せません。',
  ],
  'SVG 혼합은 인라인 배경에서 편집기와 달라질 수 있으며 이미지로 삽입하면 적용되지 않을 수 있습니다.': [
    'SVG blending may differ from the editor on inline backgrounds, and may not apply when the SVG is inserted as an image.',
    'SVGの描画モードは、インラインの背景ではエディターと異なることがあり、画像として挿入すると適用されないことがあります。',
  ],
  '이 SVG에는 현재 합성 방식이 포함되지 않습니다.': [
    'This SVG does not include the current blend mode.',
    'このSVGには現在の描画モードが含まれません。',
  ],
  'SVG의 복잡한 외형은 이미지로 포함됩니다.': [
    'Complex appearance is embedded in the SVG as an image.',
    'SVGの複雑な外観は画像として含まれます。',
  ],
  '영상 윤곽의 외형은 현재 프레임 이미지로 포함됩니다.': [
    'The appearance of the video contour is embedded as an image of the current frame.',
    '動画の輪郭の外観は、現在のフレームの画像として含まれます。',
  ],
  '영상의 반투명 가장자리는 이미지 마스크로 포함됩니다.': [
    'Translucent edges of the video are embedded as an image mask.',
    '動画の半透明の縁は画像マスクとして含まれます。',
  ],
  '영상의 현재 프레임을 불투명도 기준으로 벡터 윤곽에 담았습니다.': [
    'Traced the video’s current frame as a vector outline by its opacity.',
    '動画の現在のフレームを、不透明度をもとにベクターの輪郭にしました。',
  ],
};
