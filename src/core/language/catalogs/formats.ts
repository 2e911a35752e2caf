/*
 * Holds the messages shown when a project, ZIP, AAC, MOV or MP4 file cannot be read or written. It
 * is plain data: each Korean text is a key, and its pair gives the English and then the Japanese
 * wording. index.ts spreads these pairs into its two lookup maps, so a message raised elsewhere
 * finds its translation only by its exact Korean text.
 */
import type { Texts } from './texts.ts';

/**
 * The first key ends in a colon and a space, as do both translations, so a detail can follow
 * directly. Texts that look alike, such as the two on ZIP entry sizes, are separate keys.
 */
export const formats: Texts = {
  '프로젝트 파일이 인터넷 주소를 불러오려고 해서 열지 않았습니다: ': [
    'The project was not opened, since its file would load a web address: ',
    'プロジェクトファイルがウェブのアドレスを読み込もうとするため、開きませんでした: ',
  ],
  'ZIP 항목 크기 오류': ['Invalid size of a ZIP entry', 'ZIP項目のサイズが正しくありません'],
  'ZIP 항목 크기가 맞지 않습니다.': [
    'A ZIP entry does not have its declared size.',
    'ZIP項目のサイズが一致しません。',
  ],
  '빔브렐 프로젝트 파일이 아니거나 손상되었습니다.': [
    'This is not a VIMBREL project file, or it is damaged.',
    'VIMBRELのプロジェクトファイルではないか、破損しています。',
  ],
  '빔브렐 프로젝트가 들어 있지 않은 파일입니다.': [
    'The file holds no VIMBREL project.',
    'VIMBRELのプロジェクトが入っていないファイルです。',
  ],
  '파일의 뒷부분이 없습니다. 내려받기나 복사가 중간에 끊긴 것 같으니 다시 받거나 복사하세요.': [
    'The end of the file is missing. A download or a copy was probably cut off: download or copy it again.',
    'ファイルの後半がありません。ダウンロードやコピーが途中で切れたようです。もう一度ダウンロードするかコピーしてください。',
  ],
  '이미 닫힌 ZIP입니다.': ['This ZIP file is already finished.', 'このZIPファイルはすでに閉じられています。'],
  '파일 위치가 지원 범위를 넘었습니다.': [
    'The file is larger than supported.',
    'ファイルが対応範囲を超えています。',
  ],
  '파일 이름이 너무 깁니다.': ['The file name is too long.', 'ファイル名が長すぎます。'],
  'AAC 구간 형식이 다릅니다.': ['The AAC segments differ in format.', 'AACの形式が一致しません。'],
  'MOV로 묶을 프레임이 없습니다.': [
    'There are no frames to write to the MOV file.',
    'MOVにまとめるフレームがありません。',
  ],
  'MP4로 묶을 영상 데이터가 없습니다.': [
    'There is no video data to write to the MP4 file.',
    'MP4にまとめる映像データがありません。',
  ],
  '대용량 MP4는 디스크 스트리밍으로 저장하세요.': [
    'Save large MP4 files by streaming them to disk.',
    '大容量のMP4はディスクへのストリーミングで保存してください。',
  ],
  '오디오 구간 형식이 다릅니다.': ['The audio segments differ in format.', '音声の形式が一致しません。'],
};
