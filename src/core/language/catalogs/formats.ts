import type { Texts } from './texts.ts';

export const formats: Texts = {
  'ZIP 항목 크기 오류': ['Invalid size of a ZIP entry', 'ZIP項目のサイズが正しくありません'],
  'ZIP 항목 크기가 맞지 않습니다.': [
    'A ZIP entry does not have its declared size.',
    'ZIP項目のサイズが一致しません。',
  ],
  '빔브렐 프로젝트 파일이 아니거나 손상되었습니다.': [
    'This is not a Vimbrel project file, or it is damaged.',
    'Vimbrelプロジェクトファイルではないか、破損しています。',
  ],
  '이미 닫힌 ZIP입니다.': ['This ZIP file is already finished.', 'このZIPファイルはすでに閉じられています。'],
  '파일 위치가 지원 범위를 넘었습니다.': [
    'The file is larger than supported.',
    'ファイルの位置が対応範囲を超えています。',
  ],
  '파일 이름이 너무 깁니다.': ['The file name is too long.', 'ファイル名が長すぎます。'],
};
