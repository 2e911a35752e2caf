/*
 * Translates failures in loading what drawing depends on, namely image fills and font files, from
 * Korean keys into English and Japanese.
 */
import type { Texts } from './texts.ts';

/**
 * The 50MB limit and the list of font types are plain text in three languages and must change
 * together. The image fill message ends in ": " so that a reason can follow directly.
 */
export const draw: Texts = {
  '이미지 채우기를 읽지 못했습니다: ': [
    'Could not read the image fill: ',
    '画像の塗りを読み込めませんでした: ',
  ],
  'TTF · OTF · WOFF · WOFF2 글꼴 파일을 선택하세요.': [
    'Choose a TTF, OTF, WOFF or WOFF2 font file.',
    'TTF・OTF・WOFF・WOFF2のフォントファイルを選択してください。',
  ],
  '글꼴 파일은 50MB 이하만 사용할 수 있습니다.': [
    'Font files can be at most 50MB.',
    '使用できるフォントファイルは50MBまでです。',
  ],
  '글꼴 파일을 읽지 못했습니다. 다른 파일을 선택하세요.': [
    'Could not read the font file. Choose another file.',
    'フォントファイルを読み込めませんでした。別のファイルを選択してください。',
  ],
  '글꼴 “{0}”을 불러오지 못했습니다. 글꼴 파일을 다시 추가하거나 다른 글꼴을 선택하세요.': [
    'Could not load the font “{0}”. Add the font file again or choose another font.',
    'フォント「{0}」を読み込めませんでした。フォントファイルを追加し直すか、別のフォントを選択してください。',
  ],
};
