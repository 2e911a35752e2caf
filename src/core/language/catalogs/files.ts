import type { Texts } from './texts.ts';

export const files: Texts = {
  ' 사본': [' copy', ' のコピー'],
  '{0}이(가) 이 폴더에 이미 있습니다.': [
    '{0} is already in this folder.',
    '{0}はすでにこのフォルダにあります。',
  ],
  '더 새 버전의 편집기에서 저장한 파일입니다.': [
    'This file was saved by a newer version of the editor.',
    '新しいバージョンのエディタで保存されたファイルです。',
  ],
  '빔브렐 프로젝트': ['Vimbrel project', 'Vimbrelプロジェクト'],
  '이 파일은 폴더 프로젝트입니다. 미디어가 있는 폴더를 열어 주세요.': [
    'This file belongs to a project folder. Open the folder that holds its media.',
    'このファイルはフォルダプロジェクトです。メディアのあるフォルダを開いてください。',
  ],
  '저장을 취소했습니다.': ['Saving was canceled.', '保存をキャンセルしました。'],
  '저장할 수 없는 미디어 형식: ': ['This type of media cannot be saved: ', '保存できないメディア形式: '],
  '지원하지 않는 저장 방식입니다.': ['This way of saving is not supported.', '対応していない保存方法です。'],
  '지원하지 않는 프로젝트 미디어 형식입니다.': [
    'The project holds a type of media that is not supported.',
    '対応していないプロジェクトメディア形式です。',
  ],
  '폴더를 선택하지 못했습니다.': ['No folder could be chosen.', 'フォルダを選択できませんでした。'],
  프로젝트: ['Project', 'プロジェクト'],
  '프로젝트 파일이 손상되었습니다: ': [
    'The project file is damaged: ',
    'プロジェクトファイルが破損しています: ',
  ],
};
