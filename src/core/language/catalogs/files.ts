/*
 * Provides the English and Japanese wording for the life of a project file: opening, saving,
 * copies, missing media, the backup kept in the browser and a change of language. Each Korean text
 * is a key whose pair gives English, then Japanese. Besides whole sentences there are status
 * words, button labels and fragments that are joined to other texts. Many messages tell users
 * where their work is now and what was left untouched, so a change in how saving or recovery
 * behaves has to be carried into these texts as well.
 */
import type { Texts } from './texts.ts';

/**
 * Spaces at the ends of keys and translations matter, because fragments are joined as they are.
 * The desktop app hint is three entries: "…open it in the " + "VIMBREL desktop app" + "." make one
 * English sentence, which is why the last is a lone full stop, while Japanese ends with a verb.
 * Backup messages take the time as `{0}` and the project name as `{1}`, which English reverses:
 * "Unsaved work on “Trip” from May 3". The window title sets `{0}{1}` side by side, so any space
 * between them must come with the values. "사본 저장…" also stands in `desktop`; keep both
 * translations equal.
 */
export const files: Texts = {
  '"{0}" 파일을 내려받습니다. 이미지·영상·음성이 모두 이 파일 하나에 들어 있습니다.': [
    'Downloading “{0}”. It holds all images, videos and sounds.',
    '「{0}」をダウンロードします。画像・動画・音声はすべてこのファイルに入っています。',
  ],
  '"{0}" 파일에 쓸 수 없어 새 파일로 내려받습니다. 원래 파일은 예전 그대로입니다.': [
    '“{0}” could not be written, so it is downloaded as a new file. The original file is still the old one.',
    '「{0}」に書き込めないため、新しいファイルとしてダウンロードします。元のファイルは以前のままです。',
  ],
  ' 읽을 수 없는 파일이 있어 그 자리를 비워 두었습니다. 같은 파일을 다시 가져오면 돌아옵니다: {0}': [
    ' Some files can no longer be read, and their places were left blank. Import them again to bring them back: {0}',
    ' 読み込めなくなったファイルの場所は空けてあります。同じファイルをもう一度読み込むと元に戻ります: {0}',
  ],
  '마지막 저장의 일부': ['part of the last save', '最後の保存の一部'],
  '손상되었거나 없는 파일이 있습니다: {0}. 나머지는 그대로 열었습니다.': [
    'Some files are damaged or missing: {0}. Everything else is as it was.',
    '壊れているか見つからないファイルがあります：{0}。ほかはそのまま開きました。',
  ],
  ' 이름에 ?나 ~ 같은 기호가 있거나 프로젝트 폴더 밖에 있는 파일은 브라우저가 열지 못합니다. 편집기에 끌어 놓으면 제자리로 돌아옵니다.':
    [
      ' Browsers open no files outside the project folder, nor any with signs such as ? or ~ in their names. Drop those on the editor to put them back in their places.',
      ' 名前に ? や ~ などの記号があるファイルと、プロジェクトフォルダーの外にあるファイルは、ブラウザーでは開けません。エディターにドロップすると元の場所に戻ります。',
    ],
  '"{0}"은(는) 잃어버린 파일과 내용이 다릅니다. 그 자리에 넣을까요?': [
    '“{0}” is not the same as the lost file of that name. Put it in its place?',
    '「{0}」は、見つからないファイルと内容が異なります。その場所に入れますか？',
  ],
  '그 자리에 넣기': ['Put It There', 'その場所に入れる'],
  '따로 가져오기': ['Import Separately', '別に読み込む'],
  '잃어버린 "{0}"과(와) 크기나 길이가 달라 따로 가져왔습니다.': [
    '“{0}” differs from the lost file in size or length, so it was imported separately.',
    '「{0}」は、見つからないファイルとサイズや長さが異なるため、別に読み込みました。',
  ],
  '읽을 수 없는 파일이 있습니다: {0}. 그 자리를 비운 채로 저장할까요?': [
    'Some files can no longer be read: {0}. Save with their places left blank?',
    '読み込めなくなったファイルがあります: {0}。その場所を空けたまま保存しますか？',
  ],
  '지금 내용 그대로 다른 파일에 사본을 저장할까요?': [
    'Save a copy of your work as it is now in another file?',
    '現在の内容のまま、別のファイルにコピーを保存しますか？',
  ],
  ' 사본': [' copy', ' のコピー'],
  '{0}이(가) 이 폴더에 이미 있습니다.': [
    '{0} is already in this folder.',
    '{0}はすでにこのフォルダーにあります。',
  ],
  '더 새 버전의 편집기에서 저장한 파일입니다.': [
    'This file was saved by a newer version of the editor.',
    '新しいバージョンのエディターで保存されたファイルです。',
  ],
  '빔브렐 프로젝트': ['VIMBREL project', 'VIMBREL プロジェクト'],
  '이 파일은 폴더 프로젝트입니다. 미디어가 있는 폴더를 열어 주세요.': [
    'This file belongs to a project folder. Open the folder that holds its media.',
    'このファイルはフォルダープロジェクトです。メディアのあるフォルダーを開いてください。',
  ],
  '저장을 취소했습니다.': ['Saving canceled.', '保存をキャンセルしました。'],
  '저장할 수 없는 미디어 형식: ': ['This type of media cannot be saved: ', '保存できないメディア形式: '],
  '지원하지 않는 저장 방식입니다.': ['This way of saving is not supported.', '対応していない保存方法です。'],
  '지원하지 않는 프로젝트 미디어 형식입니다.': [
    'The project holds a type of media that is not supported.',
    '対応していないプロジェクトメディア形式です。',
  ],
  '폴더를 선택하지 못했습니다.': ['No folder could be chosen.', 'フォルダーを選択できませんでした。'],
  프로젝트: ['Project', 'プロジェクト'],
  '프로젝트 파일이 손상되었습니다: ': [
    'The project file is damaged: ',
    'プロジェクトファイルが破損しています: ',
  ],

  // Where the work stands.
  '{0}{1} · VIMBREL 편집실': ['{0}{1} · VIMBREL Video Editor', '{0}{1} · VIMBREL 編集室'],
  저장됨: ['Saved', '保存済み'],
  '저장 중…': ['Saving…', '保存中…'],
  '저장 대기': ['Unsaved', '保存待ち'],
  '임시 저장됨': ['Saved temporarily', '一時保存済み'],
  '저장 실패 · 다시 시도': ['Not saved · Try again', '保存失敗 · 再試行'],
  '다시 읽을 수 있게 된 파일이 제자리로 돌아왔습니다: {0}': [
    'Files that can be read again are back in their places: {0}',
    '再び読み込めるようになったファイルが元の場所に戻りました: {0}',
  ],
  '브라우저가 "{0}" 폴더에 쓰는 것을 허용하지 않았습니다.': [
    'The browser did not allow writing to the folder “{0}”.',
    'ブラウザーがフォルダー「{0}」への書き込みを許可しませんでした。',
  ],
  '"{0}"을(를) 찾을 수 없습니다. 옮기거나 이름을 바꾼 것 같습니다.': [
    '“{0}” can’t be found. It seems to have been moved or renamed.',
    '「{0}」が見つかりません。移動したか、名前を変えたようです。',
  ],
  '폴더 다시 선택…': ['Choose the folder again…', 'フォルダーを選び直す…'],
  '브라우저가 허용하지 않았습니다.': ['The browser did not allow this.', 'ブラウザーが許可しませんでした。'],
  '브라우저가 처리하지 못했습니다.': ['The browser could not do this.', 'ブラウザーが処理できませんでした。'],
  '다른 창이나 프로그램이 쓰고 있는 파일입니다.': [
    'Another window or program is using the file.',
    '別のウィンドウかプログラムが使用中のファイルです。',
  ],
  '손상된 파일이라 읽을 수 없습니다.': ['The file is damaged.', '破損したファイルのため読み込めません。'],
  '연결하지 못했습니다. 다시 시도하세요.': [
    'Could not connect. Try again.',
    '接続できませんでした。もう一度お試しください。',
  ],
  '“{0}” 안의 이미지': ['the image in “{0}”', '「{0}」の中の画像'],
  '파일이나 폴더를 찾을 수 없습니다. 옮기거나 이름을 바꾼 것 같습니다.': [
    'The file or folder can’t be found. It seems to have been moved or renamed.',
    'ファイルまたはフォルダーが見つかりません。移動したか、名前を変えたようです。',
  ],
  '저장하지 않은 변경이 있습니다 (⌘/Ctrl+S로 저장 · 브라우저에는 백업하지 못함)': [
    'There are unsaved changes (⌘/Ctrl+S saves them · the browser keeps no backup)',
    '保存していない変更があります（⌘/Ctrl+Sで保存 · ブラウザーにはバックアップできません）',
  ],
  '저장하지 않은 변경이 있습니다 (⌘/Ctrl+S로 저장 · 브라우저에는 자동 백업됨)': [
    'There are unsaved changes (⌘/Ctrl+S saves them · the browser keeps a backup)',
    '保存していない変更があります（⌘/Ctrl+Sで保存 · ブラウザーには自動バックアップ済み）',
  ],
  '곧 작업 폴더에 자동 저장됩니다': [
    'Will be saved to the work folder in a moment',
    'まもなく作業フォルダーに自動保存されます',
  ],
  '작업 폴더에 자동 저장됨': ['Saved to the work folder', '作業フォルダーに自動保存済み'],
  '편집 내용은 작업 폴더에 자동 저장됩니다 (⌘/Ctrl+S로 바로 저장)': [
    'Edits are saved to the work folder automatically (⌘/Ctrl+S saves at once)',
    '編集内容は作業フォルダーに自動保存されます（⌘/Ctrl+Sですぐに保存）',
  ],
  '작업 폴더에 저장하지 못했습니다: ': [
    'Could not save to the work folder: ',
    '作業フォルダーに保存できませんでした: ',
  ],
  '원본은 변경하지 않습니다. VBRV로 변환하여 저장하세요.': [
    'The original stays as it is. Convert to VBRV to save.',
    '元のファイルは変更しません。VBRVに変換して保存してください。',
  ],
  '클릭해서 프로젝트 이름(파일 이름)을 바꿉니다': [
    'Click to rename the project and its file',
    'クリックしてプロジェクト名（ファイル名）を変更します',
  ],
  '프로젝트 이름': ['Project name', 'プロジェクト名'],

  // Installed in the browser.
  '앱으로 설치했습니다. .vbrv 파일을 더블클릭하면 이 앱에서 열립니다.': [
    'Installed as an app. Double-click a .vbrv file to open it here.',
    'アプリとしてインストールしました。.vbrvファイルをダブルクリックすると、このアプリで開きます。',
  ],

  // Saving.
  'VBRV 사본 저장…': ['Save VBRV copy…', 'VBRVのコピーを保存…'],
  'VBRV로 변환…': ['Convert to VBRV…', 'VBRVに変換…'],
  '다른 이름으로 저장…': ['Save as…', '名前を付けて保存…'],
  '새 파일로 저장하고 이어서 편집': [
    'Save to a new file and keep editing there',
    '新しいファイルに保存して編集を続ける',
  ],
  '사본 저장…': ['Save a copy…', 'コピーを保存…'],
  '현재 저장 위치를 유지하고 복사본 만들기': [
    'Make a copy; the project stays where it is',
    '現在の保存先のまま、コピーを作成',
  ],
  '사용한 에셋만 내보내기…': ['Export with used assets only…', '使用中のアセットのみ書き出す…'],
  '패키지로 내보내기…': ['Export as package…', 'パッケージとして書き出す…'],
  '미디어를 모은 .vimbrel.zip · 다른 컴퓨터에서도 열림': [
    '.vimbrel.zip with all media · opens on other computers too',
    'メディアをまとめた.vimbrel.zip · ほかのコンピューターでも開けます',
  ],
  '편집할 때마다 자동 저장됩니다': ['Every edit is saved automatically', '編集するたびに自動保存されます'],
  '현재 파일에 변경 내용 저장': ['Save the changes to the current file', '現在のファイルに変更を保存'],
  '파일 이름과 위치를 정해 저장': ['Choose a file name and location', 'ファイル名と場所を決めて保存'],
  '사본 파일 이름': ['File name of the copy', 'コピーのファイル名'],
  '새 파일 이름': ['New file name', '新しいファイル名'],
  '폴더에 저장 중…': ['Saving to the folder…', 'フォルダーに保存中…'],
  '{0}에 저장했습니다. 미디어는 폴더에 그대로 있고 media.index.json만 갱신했습니다.': [
    'Saved to {0}. The media stay in the folder; only media.index.json was updated.',
    '{0}に保存しました。メディアはフォルダーにそのまま残り、media.index.jsonのみ更新しました。',
  ],
  '"{0}" 사본을 저장했습니다. 현재 프로젝트의 저장 위치는 유지됩니다.': [
    'Saved the copy “{0}”. The project itself stays where it is.',
    'コピー「{0}」を保存しました。現在のプロジェクトの保存先はそのままです。',
  ],
  '"{0}"에 저장했습니다. 이미지·영상·음성이 모두 이 파일 하나에 들어 있습니다.': [
    'Saved to “{0}”. This one file holds all images, videos and audio.',
    '「{0}」に保存しました。画像・動画・音声はすべてこのファイルに入っています。',
  ],
  ' 읽을 수 없는 변경 내역 {0}개는 뺐습니다.': [
    ' Left out {0} {0|entry|entries} of the edit history that could not be read.',
    ' 読み込めない変更履歴{0}件は除きました。',
  ],
  '{0} 파일이 그사이 다른 곳에서 바뀌었습니다. 지금 내용으로 덮어쓸까요? 그쪽 변경은 사라집니다.': [
    '{0} has been changed elsewhere in the meantime. Replace it with what you see now? Those changes will be lost.',
    '{0}はその間に別の場所で変更されました。今の内容で上書きしますか？そちらの変更は失われます。',
  ],
  덮어쓰기: ['Replace', '上書き'],
  '저장하는 동안 바뀐 파일이 있습니다. 다시 저장하세요.': [
    'A file changed while it was being saved. Save again.',
    '保存中に変更されたファイルがあります。もう一度保存してください。',
  ],
  '저장하지 못했습니다: ': ['Could not save: ', '保存できませんでした: '],
  'AI용 프로젝트 JSON을 복사했습니다. 채팅에 붙여 넣고 바꿀 내용을 적으세요.': [
    'Copied the project as JSON for AI. Paste it into a chat and write what to change.',
    'AI用のプロジェクトJSONをコピーしました。チャットに貼り付けて、変更内容を書いてください。',
  ],
  '클립보드를 쓸 수 없어 JSON 파일로 내려받았습니다. 채팅에 첨부하거나 내용을 붙여 넣으세요.': [
    'The clipboard is not available, so a JSON file was downloaded. Attach it to a chat or paste its content.',
    'クリップボードを使えないため、JSONファイルとしてダウンロードしました。チャットに添付するか、内容を貼り付けてください。',
  ],

  // Opening.
  '{0} 여는 중…': ['Opening {0}…', '{0}を開いています…'],
  '{0}을(를) 열었습니다.': ['Opened {0}.', '{0}を開きました。'],
  '{0}을(를) 읽지 못했습니다. 다른 프로그램이 쓰고 있다면 끝난 뒤에 다시 여세요.': [
    'Could not read {0}. If another program is writing it, open it again when that has finished.',
    '{0}を読み込めませんでした。ほかのプログラムが書き込んでいる場合は、終わってから開き直してください。',
  ],
  '이전 프로젝트를 열었습니다. 다른 이름으로 저장하면 VBRV로 변환됩니다.': [
    'Opened a project in an older format. Saving it under a new name converts it to VBRV.',
    '以前の形式のプロジェクトを開きました。名前を付けて保存するとVBRVに変換されます。',
  ],
  '{0} 폴더 프로젝트를 열었습니다. 미디어는 폴더에 그대로 있습니다.': [
    'Opened the folder project {0}. Its media stay in the folder.',
    'フォルダープロジェクト{0}を開きました。メディアはフォルダーにそのまま残ります。',
  ],
  '저장하지 않은 변경이 있습니다. 다른 프로젝트를 열까요? (지금 작업은 저장되지 않습니다)': [
    'There are unsaved changes. Open another project? (The current work will not be saved)',
    '保存していない変更があります。別のプロジェクトを開きますか？（現在の作業は保存されません）',
  ],
  '선택한 프로젝트 파일이 있는 폴더를 선택해 주세요.': [
    'Choose the folder that holds the chosen project file.',
    '選択したプロジェクトファイルがあるフォルダーを選んでください。',
  ],
  '브라우저는 이름에 ?나 ~ 같은 기호가 있는 프로젝트 파일을 열지 못합니다. 이름을 바꾼 뒤 다시 여세요.': [
    'Browsers open no project files with signs such as ? or ~ in their names. Rename it and open it again.',
    '名前に ? や ~ などの記号があるプロジェクトファイルは、ブラウザーでは開けません。名前を変えてから開き直してください。',
  ],
  '프로젝트를 연결해 주세요': ['Connect the project', 'プロジェクトを接続してください'],
  '프로젝트 연결': ['Connect project', 'プロジェクトを接続'],
  '{0} 파일은 미디어를 옆 폴더에 보관하는 프로젝트입니다. 이 파일이 들어 있는 폴더를 한 번 선택하면 편집을 시작할 수 있습니다.':
    [
      '{0} belongs to a project that keeps its media beside it. Choose the folder that holds this file once, and you can start editing.',
      '{0}は、メディアを同じフォルダーに保管するプロジェクトです。このファイルが入っているフォルダーを一度選ぶと、編集を始められます。',
    ],
  ' 이 브라우저는 폴더 접근을 지원하지 않습니다. Chrome·Edge 또는 데스크톱 앱에서 열어 주세요.': [
    ' This browser cannot open folders. Use Chrome, Edge or the desktop app.',
    ' このブラウザーはフォルダーへのアクセスに対応していません。Chrome・Edgeまたはデスクトップアプリで開いてください。',
  ],
  'AI 에이전트(Claude Code·Codex 등)와 함께 편집하려면 ': [
    'To edit together with an AI agent (such as Claude Code or Codex), open it in the ',
    'AIエージェント（Claude Code・Codexなど）と一緒に編集するには、 ',
  ],
  'VIMBREL 데스크톱 앱': ['VIMBREL desktop app', 'VIMBRELデスクトップアプリ'],
  '에서 여세요.': ['.', 'で開いてください。'],

  '디스크에 남은 공간이 없습니다. 공간을 비우거나 다른 디스크에 저장하세요.': [
    'The disk is full. Free some space, or save to another disk.',
    'ディスクの空き容量がありません。空きを増やすか、別のディスクに保存してください。',
  ],

  // The browser's backup.
  '백업이 취소되었습니다.': ['The backup was canceled.', 'バックアップがキャンセルされました。'],
  '브라우저에 백업하지 못했습니다. 저장 공간이 부족할 수 있으니 ⌘/Ctrl+S로 파일에 저장하세요.': [
    'The browser could not keep a backup. Its storage may be full: save to a file with ⌘/Ctrl+S.',
    'ブラウザーにバックアップできませんでした。保存容量が不足している可能性があります。⌘/Ctrl+Sでファイルに保存してください。',
  ],
  '브라우저 백업을 읽지 못해 자동 백업을 멈췄습니다. 기존 백업은 건드리지 않았습니다. 페이지를 새로 고쳐 다시 시도하세요: ':
    [
      'The browser’s backup could not be read, so automatic backups are off. The backup itself was not touched. Reload the page to try again: ',
      'ブラウザーのバックアップを読み込めないため、自動バックアップを停止しました。既存のバックアップはそのままです。ページを再読み込みしてください: ',
    ],
  '{0}에 저장하지 않은 "{1}" 작업이 브라우저에 남아 있습니다.': [
    'Unsaved work on “{1}” from {0} remains in this browser.',
    '{0}の「{1}」の未保存の作業がブラウザーに残っています。',
  ],
  '{0}에 편집하던 "{1}" 작업을 이어서 할 수 있습니다.': [
    'You can go on with “{1}”, which you edited on {0}.',
    '{0}に編集していた「{1}」の作業を続けられます。',
  ],
  '{0}에 파일로 내려받은 "{1}" 작업이 브라우저에도 남아 있습니다.': [
    '“{1}”, downloaded {0}, is also kept in this browser.',
    '{0}にファイルとしてダウンロードした「{1}」の作業がブラウザーにも残っています。',
  ],
  '복구한 프로젝트': ['Restored project', '復元したプロジェクト'],
  '브라우저 백업에서 복구했습니다. ⌘/Ctrl+S로 파일에 저장하세요.': [
    'Restored from the browser’s backup. Save it to a file with ⌘/Ctrl+S.',
    'ブラウザーのバックアップから復元しました。⌘/Ctrl+Sでファイルに保存してください。',
  ],
  '복구하지 못했습니다: ': ['Could not restore: ', '復元できませんでした: '],
  '복구하지 못했습니다. 백업은 그대로 두었습니다: ': [
    'Could not restore. The backup was left as it is: ',
    '復元できませんでした。バックアップはそのままです: ',
  ],
  '백업을 버리고 새로 시작합니다.': [
    'Discarded the backup. You start afresh.',
    'バックアップを破棄して、新しく始めます。',
  ],
  '"{0}" 작업을 버릴까요? 되돌릴 수 없습니다.': [
    'Discard “{0}”? This cannot be undone.',
    '「{0}」を破棄しますか？元に戻すことはできません。',
  ],
  '백업을 버렸습니다.': ['Discarded the backup.', 'バックアップを破棄しました。'],
  '{0}은(는) 이미 열려 있습니다.': ['{0} is open already.', '{0}はすでに開いています。'],
  '편집기를 다 불러오지 못했습니다. 인터넷 연결을 확인한 뒤 다시 불러오세요.': [
    'The editor did not load completely. Check your internet connection, then load it again.',
    'エディターをすべて読み込めませんでした。インターネット接続を確認してから、もう一度読み込んでください。',
  ],
  '다시 불러오기': ['Load again', '再読み込み'],
  '이어서 하려던 작업은 다른 탭에 열려 있습니다. 없으면 저장해 둔 파일에서 여세요.': [
    'The work that you came back to is open in another tab. If it is not, open the file that you saved it to.',
    '続けようとした作業は別のタブで開いています。なければ、保存したファイルから開いてください。',
  ],

  '{0}은(는) 빈 파일입니다. 저장하다가 끊긴 것 같습니다. 저장하지 못한 작업은 브라우저 백업에 남아 있을 수 있습니다.':
    [
      '{0} is empty. A save was probably cut off. The browser’s backup may still have the work that was not saved.',
      '{0}は空のファイルです。保存が途中で切れたようです。保存できなかった作業は、ブラウザーのバックアップに残っている場合があります。',
    ],

  '브라우저가 메모리를 아끼려고 닫아 둔 탭을 다시 열었습니다. 작업은 그대로 유지됩니다.': [
    'The browser had closed this tab to save memory, and has opened it again. Your work is untouched.',
    'ブラウザーがメモリ節約のために閉じたタブを、もう一度開きました。作業内容はそのままです。',
  ],

  '파일을 가져오는 중입니다. 다른 프로젝트를 열까요? (가져오던 파일은 들어오지 않습니다)': [
    'Files are still being imported. Open another project? (Those files will not come in.)',
    'ファイルを読み込み中です。別のプロジェクトを開きますか？（読み込み中のファイルは入りません）',
  ],

  // Changing to the page of another language.
  '언어 변경 중에는 내보내기를 완료하거나 취소하세요.': [
    'Finish or cancel the export before changing the language.',
    '言語を変更する前に、書き出しを完了するかキャンセルしてください。',
  ],
  '가져오기나 내보내기가 끝난 뒤에 언어를 바꾸세요.': [
    'Wait until the import or export has finished before changing the language.',
    '読み込みや書き出しが終わってから、言語を変更してください。',
  ],
  '언어를 바꾸기 전에 백업 복구 여부를 먼저 선택하세요.': [
    'Choose whether to restore the backup before changing the language.',
    '言語を変更する前に、バックアップを復元するかどうかを選んでください。',
  ],
  '언어 변경을 준비하고 있습니다…': ['Preparing to change the language…', '言語の変更を準備しています…'],
  '언어를 변경하지 못했습니다: ': ['Could not change the language: ', '言語を変更できませんでした: '],
  '언어를 바꿨습니다. 작업은 그대로 유지됩니다.': [
    'Changed the language. Your work is untouched.',
    '言語を変更しました。作業内容はそのままです。',
  ],
};
