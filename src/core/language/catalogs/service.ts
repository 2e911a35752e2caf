/*
 * Maps one Korean refusal message to its English and Japanese wording, in that order.
 */
import type { Texts } from './texts.ts';

export const service: Texts = {
  '프로젝트 폴더의 {0}이(가) 보통 파일이 아니어서 열지 않았습니다.': [
    'The project was not opened, since {0} in its folder is not an ordinary file.',
    'プロジェクトフォルダーの{0}が通常のファイルではないため、開きませんでした。',
  ],
};
