/*
 * Gives Korean error messages about AAC audio their English and Japanese wordings.
 */
import type { Texts } from './texts.ts';

export const sound: Texts = {
  'AAC 데이터 구분 실패': ['Could not split the AAC data', 'AACデータを分割できませんでした'],
  'AAC 프레임 길이 오류': ['Invalid AAC frame length', 'AACフレームの長さが正しくありません'],
  'AAC 프레임이 없습니다.': ['There are no AAC frames.', 'AACフレームがありません。'],
};
