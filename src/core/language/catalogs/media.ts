/*
 * Pairs three Korean media messages with English and Japanese; {0} takes the detail after the
 * colon.
 */
import type { Texts } from './texts.ts';

export const media: Texts = {
  '등록되지 않은 미디어입니다.': ['This media is not registered.', '登録されていないメディアです。'],
  '미디어 파일이 필요합니다.': ['A media file is needed.', 'メディアファイルが必要です。'],
  '미디어를 읽지 못했습니다: {0}': ['Could not read the media: {0}', 'メディアを読み込めませんでした: {0}'],
};
