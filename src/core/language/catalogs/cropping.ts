/*
 * Translates what the user reads while cropping an image or video: the size line, the reasons why
 * a clip is refused, the progress and the outcome. Keys are the Korean sentences and values are
 * English and Japanese, in that order. The data is constant and nothing runs here apart from
 * building the object.
 */
import type { Texts } from './texts.ts';

/**
 * Numbered marks are filled by position, so the cropped size comes first and the source size
 * second: 640, 360, 1920 and 1080 give "640 × 360 px (source 1920 × 1080)". Progress has two keys,
 * one without a number that mentions the converter download and one with `{0}` for the percentage.
 */
export const cropping: Texts = {
  '영상 자르기': ['Crop video', '動画の切り抜き'],
  '{0} × {1} px (원본 {2} × {3})': ['{0} × {1} px (source {2} × {3})', '{0} × {1} px（元 {2} × {3}）'],
  '이미지나 영상 클립을 선택하세요.': [
    'Select an image or video clip.',
    '画像または動画のクリップを選択してください。',
  ],
  '스프라이트 시트는 자를 수 없습니다. 먼저 “스프라이트 시트로 쓰기”를 끄세요.': [
    'A sprite sheet can’t be cropped. Turn off “Use as a sprite sheet” first.',
    'スプライトシートは切り抜けません。先に「スプライトシートとして使う」をオフにしてください。',
  ],
  '투명 영상은 아직 자를 수 없습니다.': [
    'Transparent videos can’t be cropped yet.',
    '透明な動画はまだ切り抜けません。',
  ],
  '영상을 읽지 못했습니다.': ['Could not read the video.', '動画を読み込めませんでした。'],
  '자를 영역을 골라 주세요. 지금은 전체가 선택되어 있습니다.': [
    'Choose an area to crop. The whole picture is selected now.',
    '切り抜く領域を選んでください。今は全体が選択されています。',
  ],
  '자른 이미지를 만들지 못했습니다.': [
    'Could not create the cropped image.',
    '切り抜いた画像を作れませんでした。',
  ],
  '영역이 너무 작습니다.': ['The area is too small.', '領域が小さすぎます。'],
  '영상을 자르는 중… (처음에는 변환 엔진을 내려받습니다)': [
    'Cropping the video… (the converter is downloaded on first use)',
    '動画を切り抜いています…（初回は変換エンジンをダウンロードします）',
  ],
  '영상을 자르는 중… {0}%': ['Cropping the video… {0}%', '動画を切り抜いています… {0}%'],
  '영상을 자르지 못했습니다.': ['Could not crop the video.', '動画を切り抜けませんでした。'],
  '자른 결과를 새 에셋으로 저장하고 클립을 바꿨습니다.': [
    'Saved the cropped result as a new asset and switched the clip to it.',
    '切り抜いた結果を新しいアセットとして保存し、クリップを切り替えました。',
  ],
};
