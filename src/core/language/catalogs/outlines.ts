import type { Texts } from './texts.ts';

/** Framing, picking and bending clips by what is visible of them. */
export const outlines: Texts = {
  '윤곽이 너무 복잡해 원본 사각형을 사용합니다.': [
    'The outline is too complex. The source rectangle is used.',
    '輪郭が複雑すぎるため、元の四角形を使います。',
  ],
  '픽셀을 읽을 수 없어 원본 사각형을 사용합니다.': [
    'The pixels cannot be read. The source rectangle is used.',
    'ピクセルを読み取れないため、元の四角形を使います。',
  ],
  '그림이 전부 투명해 원본 사각형을 사용합니다.': [
    'The picture is fully transparent. The source rectangle is used.',
    '絵がすべて透明なため、元の四角形を使います。',
  ],
  '윤곽을 분석하는 중…': ['Analysing the outline…', '輪郭を分析中…'],
  '영상의 투명 영역을 프레임마다 따라갑니다. 색·투명도·선은 만든 도형에서 조절하고 위치·변형은 원본을 따릅니다.':
    [
      'Follows the visible area of the video in every frame. Set colour, opacity and line on the new shape; its place and form follow the source.',
      '動画の見える範囲をフレームごとに追います。色・不透明度・線は作った図形で調整し、位置と変形は元に従います。',
    ],
  '색·선은 독립적으로 조절하고 위치·변형은 원본을 따릅니다.': [
    'Colour and line are set on the shape; its place and form follow the source.',
    '色と線は図形で調整し、位置と変形は元に従います。',
  ],
  '현재 프레임의 모양으로 독립 도형을 만듭니다.': [
    'Makes an independent shape of what this frame shows.',
    '現在のフレームの形で独立した図形を作ります。',
  ],
  '클립이 보이는 프레임에서 윤곽을 만드세요.': [
    'Make the outline at a frame where the clip is visible.',
    'クリップが見えるフレームで輪郭を作ってください。',
  ],
  '윤곽을 찾지 못했습니다.': ['No outline was found.', '輪郭が見つかりませんでした。'],
  '영상 · 윤곽 도형': ['Video · contour shape', '動画 · 輪郭図形'],
  '윤곽 생성과 정확한 클릭 판정에는 WebGL2가 필요합니다.': [
    'Contour shapes and precise picking need WebGL2.',
    '輪郭の作成と正確なクリック判定にはWebGL2が必要です。',
  ],
  '투명 배경 영상의 모양을 프레임마다 따라가는 윤곽 도형을 만듭니다.': [
    'Creates a contour shape that follows a video with a transparent background frame by frame.',
    '背景が透明な動画の形をフレームごとに追う輪郭図形を作ります。',
  ],
  '투명 영역을 분석하는 중…': ['Analysing transparency…', '透明領域を分析中…'],
  '원본 픽셀과 배치는 유지됩니다.': [
    'Source pixels and placement stay unchanged.',
    '元のピクセルと配置は変わりません。',
  ],
  '위치·변형은 원본을 따릅니다.': ['Place and form follow the source:', '位置と変形は元に従います：'],
};
