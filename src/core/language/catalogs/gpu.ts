/*
 * Gives the English and Japanese wording for a browser without WebGL2, a graphics device that
 * stays lost, and one that is coming back.
 */
import type { Texts } from './texts.ts';

export const gpu: Texts = {
  'WebGL2를 사용할 수 없는 브라우저입니다.': [
    'This browser does not support WebGL2.',
    'このブラウザーではWebGL2を使用できません。',
  ],
  '브라우저가 그래픽 장치를 다시 내주지 않습니다. 작업을 저장하고 페이지를 새로 고치세요.': [
    'The browser doesn’t give the graphics card back. Save your work and reload the page.',
    'ブラウザーがグラフィックデバイスを返しません。作業を保存してページを再読み込みしてください。',
  ],
  '그래픽 장치가 다시 준비되는 중입니다.': [
    'The graphics device is getting ready again.',
    'グラフィックデバイスを再準備しています。',
  ],
};
