import type { Texts } from './texts.ts';

/** Painted masks and sprite sheets. */
export const pictureTools: Texts = {
  '클립이 보이는 프레임에서 마스크를 편집하세요.': [
    'Edit the mask at a frame where the clip is visible.',
    'クリップが見えるフレームでマスクを編集してください。',
  ],
  '이미지를 읽지 못했습니다.': ['Could not read the image.', '画像を読み込めませんでした。'],
  '붓 마스크 한도에 도달했습니다. 획을 실행 취소하거나 초기화하세요.': [
    'The brush mask is full. Undo strokes or reset it.',
    'ブラシマスクの上限に達しました。ストロークを元に戻すか、リセットしてください。',
  ],
  '칠한 내용을 적용하지 않고 닫을까요? 닫으면 사라집니다.': [
    'Close without applying what you have painted? It will be lost.',
    '塗った内容を適用せずに閉じますか？閉じると失われます。',
  ],
  '프로젝트가 변경되었습니다. 창을 닫고 다시 여세요.': [
    'The project has changed. Close this window and open it again.',
    'プロジェクトが変更されました。ウィンドウを閉じて、もう一度開いてください。',
  ],
  '동작 이름': ['Action name', '動作の名前'],
  '시작 프레임': ['First frame', '最初のフレーム'],
  '끝 프레임': ['Last frame', '最後のフレーム'],
  '동작 {0}': ['Action {0}', '動作 {0}'],
  '한 번 (마지막 프레임 유지)': ['Once (holds the last frame)', '1回（最後のフレームを維持）'],
  '구간이 끝나면 마지막 프레임이 그대로 남습니다. 다른 동작은 다음 구간에서 고르세요.': [
    'When the range ends, its last frame stays. Choose another action in the next range.',
    '範囲が終わっても最後のフレームが残ります。別の動作は次の範囲で選んでください。',
  ],
  '초당 프레임은 1~60 사이로 입력하세요.': [
    'Enter 1 to 60 frames per second.',
    '1秒あたりのフレームは1～60で入力してください。',
  ],
  '프레임이 너무 크거나 많습니다. 시트는 가로·세로 8192px까지입니다.': [
    'The frames are too large or too many. A sheet can be up to 8192px wide and high.',
    'フレームが大きすぎるか多すぎます。シートは縦横8192pxまでです。',
  ],
  '스프라이트 시트를 만들지 못했습니다.': [
    'Could not create the sprite sheet.',
    'スプライトシートを作れませんでした。',
  ],
  '프레임 {0}장을 시트로 합치는 중…': [
    'Combining {0} {0|frame|frames} into a sheet…',
    'フレーム{0}枚をシートにまとめています…',
  ],
  '스프라이트 시트를 타임라인에 놓지 못했습니다.': [
    'Could not place the sprite sheet on the timeline.',
    'スプライトシートをタイムラインに配置できませんでした。',
  ],
  '프레임 {0}장으로 스프라이트를 만들었습니다.': [
    'Made a sprite from {0} {0|frame|frames}.',
    'フレーム{0}枚でスプライトを作りました。',
  ],
};
