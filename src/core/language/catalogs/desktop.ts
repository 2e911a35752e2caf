import type { Texts } from './texts.ts';

/** The main process of the desktop application: its menu, its questions and its failures. */
export const desktop: Texts = {
  '프로젝트 열기…': ['Open project…', 'プロジェクトを開く…'],
  '설정…': ['Settings…', '設定…'],
  종료: ['Quit', '終了'],
  새로고침: ['Reload', '再読み込み'],
  '개발자 도구': ['Developer tools', '開発者ツール'],
  '전체 화면': ['Full screen', '全画面表示'],

  '다른 이름으로 저장': ['Save as', '名前を付けて保存'],
  '폴더 경로': ['Folder path', 'フォルダーのパス'],
  '비어 있는 폴더입니다.': ['This folder is empty.', 'このフォルダーは空です。'],
  '폴더를 찾을 수 없습니다.': ['The folder was not found.', 'フォルダーが見つかりません。'],
  '폴더를 만들지 못했습니다.': ['The folder was not created.', 'フォルダーを作成できませんでした。'],
  '바꾸면 지금 있는 파일은 사라집니다.': [
    'Replacing it deletes the file that is there now.',
    '置き換えると、今あるファイルは失われます。',
  ],
  '파일 바꾸기': ['Replace file', 'ファイルを置き換え'],
  'VIMBREL 프로젝트': ['VIMBREL project', 'VIMBREL プロジェクト'],
  '프로젝트를 열지 못했습니다': ['Could not open the project', 'プロジェクトを開けませんでした'],
  '프로젝트 파일을 찾을 수 없습니다': ['Project file not found', 'プロジェクトファイルが見つかりません'],
  '폴더를 찾을 수 없습니다': ['Folder not found', 'フォルダーが見つかりません'],
  '타임라인이나 실행 취소 내역에서 쓰고 있는 에셋이라 삭제하지 않았습니다.': [
    'Asset is now used by the timeline or undo history. Deletion was not allowed.',
    'タイムラインか元に戻す履歴で使われているアセットなので、削除しませんでした。',
  ],
  '그사이 프로젝트가 바뀌었습니다. 삭제 요청을 다시 확인하세요.': [
    'The project changed while reviewing deletion; review it again.',
    'その間にプロジェクトが変わりました。削除依頼をもう一度確認してください。',
  ],
  '이 JSON 파일이 든 프로젝트 폴더를 여세요': [
    'Open the project folder containing this JSON file',
    'このJSONファイルがあるプロジェクトフォルダーを開いてください',
  ],
  '여기에 .vimbrel 파일이 여러 개 있습니다. 열 파일을 고르세요': [
    'Several .vimbrel files here; name the one to open',
    'ここには.vimbrelファイルが複数あります。開くファイルを選んでください',
  ],
  '프로젝트 폴더 밖의 파일은 열 수 없습니다': [
    'Files outside the project folder can’t be opened',
    'プロジェクトフォルダーの外にあるファイルは開けません',
  ],
  '프로젝트 문서가 없습니다': ['Missing project document', 'プロジェクト文書がありません'],
  '지원하지 않는 프로젝트 형식입니다': ['Unsupported project type', '対応していないプロジェクト形式です'],
  '이 프로젝트에는 더 새로운 VIMBREL이 필요합니다': [
    'This project needs a newer version of VIMBREL',
    'このプロジェクトには新しいバージョンのVIMBRELが必要です',
  ],
  '이 파일이나 폴더를 쓸 권한이 없습니다.': [
    'You don’t have permission to use this file or folder.',
    'このファイルまたはフォルダーを使う権限がありません。',
  ],
  '여는 동안 프로젝트 파일이 바뀌었습니다': [
    'Project archive changed while opening',
    '開いている間にプロジェクトファイルが変更されました',
  ],
  '프로젝트 파일이 손상되었습니다': ['The project file is damaged', 'プロジェクトファイルが破損しています'],
  '프로젝트의 미디어가 손상되었습니다': ['Damaged project media', 'プロジェクトのメディアが破損しています'],
  '프로젝트를 여는 동안 편집기가 멈췄습니다': [
    'Editor process stopped while opening the project',
    'プロジェクトを開いている間にエディターが停止しました',
  ],
  '프로젝트 준비 시간이 초과되었습니다. 다시 열어 주세요.': [
    'The project took too long to load. Open it again.',
    'プロジェクトの準備に時間がかかりすぎました。もう一度開いてください。',
  ],
  '마지막 변경을 저장하지 못했습니다.': [
    'Could not save the latest changes.',
    '最後の変更を保存できませんでした。',
  ],
  '그래도 창을 닫을까요?': ['Close the window anyway?', 'それでもウィンドウを閉じますか？'],
  '내보내기가 아직 끝나지 않았습니다.': ['An export is still running.', '書き出しがまだ終わっていません。'],
  '지금 중단하면 파일이 만들어지지 않습니다.': [
    'If you stop it now, there will be no file.',
    '今中止すると、ファイルは作成されません。',
  ],
  '아직 프로젝트에 들어가지 않은 작업이 있습니다.': [
    'Some of your work is not in the project yet.',
    'まだプロジェクトに入っていない作業があります。',
  ],
  '그리던 마스크, 자르던 영상, 타임라인에 추가하지 않은 자막 같은 작업입니다. 지금 닫으면 사라집니다.': [
    'It may be a mask, a crop, or subtitles that are not on the timeline yet. If you close now, it is lost.',
    '描きかけのマスク、切り抜き、タイムラインに追加していない字幕などです。今閉じると失われます。',
  ],
  '가져오기가 아직 끝나지 않았습니다.': ['An import is still running.', '読み込みがまだ終わっていません。'],
  '지금 중단하면 그 파일은 프로젝트에 들어가지 않습니다. 나머지는 모두 저장되었습니다.': [
    'If you stop it now, its files stay out of the project. Everything else is saved.',
    '今中止すると、そのファイルはプロジェクトに入りません。ほかはすべて保存されています。',
  ],
  '가져오기 중단': ['Stop the import', '読み込みを中止'],
  '내보내기 중단': ['Stop the export', '書き出しを中止'],
  '저장하지 않고 닫기': ['Close without saving', '保存せずに閉じる'],
  '이 프로젝트의 이전 작업 복사본에 원본에 없는 편집이 있어 따로 보관했습니다.': [
    'An earlier working copy of this project has edits that its file lacks. It was kept separately.',
    'このプロジェクトの以前の作業コピーには元のファイルにない編集があるため、別に保管しました。',
  ],
  '"{0}"을(를) 찾을 수 없지만, 저장하지 못한 편집이 남아 있습니다.': [
    '“{0}” can’t be found, but edits that were never saved to it are still here.',
    '「{0}」が見つかりませんが、保存できなかった編集が残っています。',
  ],
  '새 창에서 열어 확인하고, 필요하면 VBRV로 저장하세요.': [
    'Look at them in a new window, and save them as VBRV if you need them.',
    '新しいウィンドウで確認し、必要ならVBRVとして保存してください。',
  ],
  버리기: ['Discard', '破棄'],
  '이전 편집 열기': ['Open earlier edits', '以前の編集を開く'],
  '사본에 마지막 변경 {0}개를 넣지 못했습니다.': [
    'The copy lacks {0} of the latest changes.',
    'コピーに最後の変更{0}件を含められませんでした。',
  ],
  '사본 저장…': ['Save a copy…', 'コピーを保存…'],
  '사본에 넣을 미디어를 찾지 못했습니다: {0}': [
    'Media missing from the copy: {0}',
    'コピーに入れるメディアが見つかりませんでした: {0}',
  ],
  '컬러 바와 무음이 대신 들어갔습니다. 클립의 시간과 효과는 그대로입니다.': [
    'Color bars and silence take its place. Your clips keep their timing and effects.',
    '代わりにカラーバーと無音が入っています。クリップの時間とエフェクトはそのままです。',
  ],
  '사본을 저장하지 못했습니다: ': ['Could not save the copy: ', 'コピーを保存できませんでした: '],
  '편집기가 응답하지 않습니다.': ['The editor is not responding.', 'エディターが応答しません。'],
  '사용한 에셋만 내보내기': ['Export used assets only', '使用したアセットのみ書き出す'],
  'VBRV 사본 저장': ['Save VBRV copy', 'VBRVのコピーを保存'],
  '먼저 파일 메뉴에서 VBRV로 변환하세요.': [
    'First convert this project to VBRV in the “File” menu.',
    'まず「ファイル」メニューからVBRVに変換してください。',
  ],
  '프로젝트 이름을 입력하세요': ['Enter a project name', 'プロジェクト名を入力してください'],
  '같은 이름의 프로젝트가 이미 있습니다': [
    'A project with that name already exists',
    '同じ名前のプロジェクトがすでにあります',
  ],
  '같은 이름의 폴더에 이미 파일이 있습니다': [
    'A folder with that name already has files',
    '同じ名前のフォルダーにすでにファイルがあります',
  ],
  '같은 이름의 파일이 이미 있습니다': [
    'A file with that name already exists',
    '同じ名前のファイルがすでにあります',
  ],
  '이름을 바꾸기 전에 현재 변경을 저장하세요': [
    'Save the current edits before renaming',
    '名前を変更する前に現在の変更を保存してください',
  ],
  '에이전트 작업 폴더 준비': ['Prepare agent workspace', 'エージェントの作業フォルダーを準備'],
  '에이전트 작업 공간을 어디에 준비할까요?': [
    'Where should the agent work?',
    'エージェントの作業場所をどこに用意しますか？',
  ],
  '프로젝트 폴더를 선택하면 같은 위치에 새 폴더를 만들고 VBRV를 그 안으로 옮깁니다. 현재 폴더를 선택하면 파일 위치를 유지합니다. 기존 안내 파일은 보존합니다.':
    [
      '“Create project folder” makes a folder beside the VBRV file and moves the file into it. “Use current folder” leaves the file where it is. Existing instruction files are kept.',
      '「フォルダーを作成」を選ぶと、同じ場所の新しいフォルダーへVBRVを移動します。「現在のフォルダー」を選ぶと、ファイルの場所は変わりません。既存の案内ファイルは残します。',
    ],
  '프로젝트 폴더 만들기': ['Create project folder', 'フォルダーを作成'],
  '현재 폴더 사용': ['Use current folder', '現在のフォルダー'],
  '언어 변경은 다음 실행부터 적용됩니다. 지금 재시작할까요?': [
    'The new language applies from the next start. Restart now?',
    '言語の変更は次回の起動から適用されます。今すぐ再起動しますか？',
  ],
  '지금 재시작': ['Restart now', '今すぐ再起動'],
  나중에: ['Later', 'あとで'],
};
