import type { Texts } from './texts.ts';

export const gpu: Texts = {
  'WebGL2를 사용할 수 없는 브라우저입니다.': [
    'This browser does not support WebGL2.',
    'このブラウザーではWebGL2を使用できません。',
  ],
  '그래픽 장치가 다시 준비되는 중입니다.': [
    'The graphics device is getting ready again.',
    'グラフィックデバイスを再準備しています。',
  ],
};
