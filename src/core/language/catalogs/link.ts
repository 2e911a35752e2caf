/*
 * Holds the wording for a project that lives in a folder and is edited from more than one side.
 * The texts follow its course: reaching the project's service, opening and reloading, changes to
 * files in the work folder, media work on this computer, and finally choosing between two changes
 * to the same value. index.ts files each Korean key with its English text in one map and its
 * Japanese text in the other. The groups below only help the reader, as the joined maps do not
 * keep them.
 */
import type { Texts } from './texts.ts';

export const link: Texts = {
  // What a conflict is about.
  시간: ['Time', '時間'],
  '{0}–{1}초': ['{0}–{1}s', '{0}～{1}秒'],

  // Reaching the project's service.
  '프로젝트 주소가 올바르지 않습니다.': [
    'The project address is not valid.',
    'プロジェクトのアドレスが正しくありません。',
  ],
  '프로젝트는 이 컴퓨터(127.0.0.1)의 주소만 열 수 있습니다.': [
    'Only projects on this computer (127.0.0.1) can be opened.',
    'このコンピューター（127.0.0.1）のプロジェクトだけを開けます。',
  ],
  '프로젝트 폴더에 연결하지 못했습니다. 프로젝트 창을 닫았다가 다시 열어 주세요.': [
    'The project folder could not be reached. Close the project window and open it again.',
    'プロジェクトフォルダーに接続できませんでした。プロジェクトのウィンドウを閉じて、もう一度開いてください。',
  ],
  '프로젝트 요청 실패: ': ['The project refused a request: ', 'プロジェクトへの要求に失敗しました: '],
  '폴더를 그 폴더 안으로 옮길 수 없습니다.': [
    'A folder can’t be moved into itself.',
    'フォルダーをそのフォルダー自身の中へは移動できません。',
  ],
  '폴더가 비어 있지 않습니다.': ['The folder isn’t empty.', 'フォルダーが空ではありません。'],
  '프로젝트나 되돌리기 기록에서 쓰는 파일입니다.': [
    'The project or its undo history uses this file.',
    'プロジェクトまたは変更履歴で使われているファイルです。',
  ],
  '이 항목은 그사이 프로젝트에서 지워졌습니다.': [
    'This item has been deleted from the project since.',
    'この項目はその間にプロジェクトから削除されました。',
  ],
  '이 변경은 지금의 프로젝트에 더는 맞지 않습니다.': [
    'This change no longer fits the project as it is now.',
    'この変更は現在のプロジェクトにはもう適用できません。',
  ],
  '영상이나 음성이 들어 있지 않은 파일입니다.': [
    'The file holds neither video nor sound.',
    'ファイルに映像も音声も含まれていません。',
  ],
  '처리를 취소했습니다.': ['Canceled.', 'キャンセルしました。'],
  '변환하지 못했습니다. 파일이 손상되지 않았는지 확인하세요.': [
    'It could not be converted. Check that the file isn’t damaged.',
    '変換できませんでした。ファイルが壊れていないか確認してください。',
  ],
  '변환 엔진을 내려받지 못했습니다. 인터넷 연결을 확인하세요.': [
    'The conversion engine could not be downloaded. Check your internet connection.',
    '変換エンジンをダウンロードできませんでした。インターネット接続を確認してください。',
  ],
  '파일이 너무 큽니다.': ['The file is too large.', 'ファイルが大きすぎます。'],
  '프로젝트 파일이 없어졌거나 다른 프로그램이 바꿨습니다. 바뀐 내용은 프로젝트를 다시 열면 보입니다.': [
    'The project file is gone, or another program has changed it. Open the project again to see the changes.',
    'プロジェクトファイルが見つからないか、別のアプリが変更しました。プロジェクトを開き直すと変更後の内容が表示されます。',
  ],
  '저장하는 동안 다른 프로그램이 프로젝트를 바꿨습니다.': [
    'Another program changed the project while it was being saved.',
    '保存中に別のアプリがプロジェクトを変更しました。',
  ],
  '프로젝트에서 쓰는 미디어 파일이 없거나 손상되었습니다.': [
    'A media file of this project is missing or damaged.',
    'このプロジェクトのメディアファイルが見つからないか、壊れています。',
  ],
  '프로젝트 파일을 쓸 권한이 없습니다.': [
    'The project file is write-protected.',
    'プロジェクトファイルに書き込む権限がありません。',
  ],
  '디스크에 남은 공간이 없습니다.': ['The disk is full.', 'ディスクの空き容量がありません。'],
  '저장한 뒤 폴더의 프로젝트가 바뀌었습니다.': [
    'The project in the folder has changed since it was saved.',
    '保存後にフォルダーのプロジェクトが変更されました。',
  ],
  '프로젝트 연결 실패': ['Project not connected', 'プロジェクトに接続できません'],
  '프로젝트 연결 끊김': ['Project disconnected', 'プロジェクトとの接続が切れました'],
  '눌러서 다시 연결': ['Click to reconnect', 'クリックして再接続'],
  '연결 재시도': ['Try again', '再接続'],

  // Opening and reloading.
  '링크 프로젝트': ['Linked project', 'リンクのプロジェクト'],
  '작업 폴더({0})': ['the work folder ({0})', '作業フォルダー（{0}）'],
  '프로젝트 열기를 취소했습니다.': [
    'The project was not opened.',
    'プロジェクトを開くのをキャンセルしました。',
  ],
  '프로젝트를 열지 못했습니다: ': ['The project could not be opened: ', 'プロジェクトを開けませんでした: '],
  '프로젝트 파일에 오류가 있어 열지 못했습니다. AI에게 고쳐 달라고 하세요.': [
    'The project file has an error and could not be opened. Ask the AI to fix it.',
    'プロジェクトファイルに誤りがあり開けませんでした。AIに修正を頼んでください。',
  ],
  '기존 프로젝트를 임시로 열었습니다. 파일 메뉴에서 VBRV로 변환하세요.': [
    'Opened an older project from a temporary copy. Convert it to VBRV in the “File” menu.',
    '以前のプロジェクトを一時的に開きました。「ファイル」メニューでVBRVに変換してください。',
  ],
  '{0}에 연결했습니다. 편집하면 그곳에 자동 저장되고, AI가 고치면 바로 불러옵니다.': [
    'Connected to {0}. Your edits are saved there automatically, and changes by the AI appear at once.',
    '{0}に接続しました。編集は自動的にそこへ保存され、AIの変更はすぐに読み込まれます。',
  ],
  '외부 변경을 반영했습니다.': ['Changes from outside were applied.', '外部の変更を反映しました。'],
  '외부 변경을 반영했습니다. 되돌리기로 이전 상태로 갈 수 있습니다.': [
    'Changes from outside were applied. You can undo them.',
    '外部の変更を反映しました。元に戻せます。',
  ],
  '저장 전 편집 {0}곳이 바깥 변경과 겹쳐 내 편집을 유지했습니다.': [
    'In {0} {0|place|places}, unsaved edits overlapped changes from outside. Yours were kept.',
    '保存前の編集{0}か所が外部の変更と重なったため、自分の編集を残しました。',
  ],
  '외부 변경을 먼저 확인하세요.': [
    'Look at the changes from outside first.',
    '先に外部の変更を確認してください。',
  ],
  '텍스트 이미지를 만들지 못했습니다.': [
    'The text could not be drawn.',
    'テキスト画像を作成できませんでした。',
  ],
  'VBRV 파일을 저장했습니다: ': ['Saved VBRV file: ', 'VBRVファイルを保存しました: '],

  // The project's folder.
  '폴더에 쓸 파일 이름을 정하지 못했습니다: ': [
    'No free file name was found in the folder: ',
    'フォルダーで使えるファイル名が見つかりませんでした: ',
  ],
  '작업 폴더의 파일을 확인하지 못했습니다: ': [
    'The files of the work folder could not be checked: ',
    '作業フォルダーのファイルを確認できませんでした: ',
  ],
  '작업 폴더에 새 파일이 생겨 에셋에 추가했습니다: {0}': [
    'New files in the work folder were added to the assets: {0}',
    '作業フォルダーの新しいファイルをアセットに追加しました: {0}',
  ],
  '파일 이름이 바뀌었습니다: {0}': ['Files were renamed: {0}', 'ファイル名が変わりました: {0}'],
  '파일 내용이 바뀌어 새로 불러왔습니다: {0}': [
    'Changed files were loaded again: {0}',
    '内容が変わったファイルを読み込み直しました: {0}',
  ],
  '작업 폴더에서 파일이 지워져 에셋 목록에서도 뺐습니다: {0}': [
    'Files deleted from the work folder were removed from the assets: {0}',
    '作業フォルダーから削除されたファイルをアセットからも外しました: {0}',
  ],
  '작업 폴더에서 파일이 지워졌지만 클립에 쓰이고 있어 편집기에 남겨 두었습니다. 저장하면 다시 넣습니다: {0}':
    [
      'Files were deleted from the work folder but clips use them, so the editor keeps them. Saving puts them back: {0}',
      '作業フォルダーからファイルが削除されましたが、クリップで使用中のためエディターに残しました。保存すると元に戻ります: {0}',
    ],
  '작업 폴더에서 클립에 쓰이는 파일이 지워졌습니다. 같은 이름으로 다시 넣으면 이어서 쓸 수 있습니다: {0}': [
    'Files that clips use were deleted from the work folder. Put them back under the same names to keep using them: {0}',
    '作業フォルダーからクリップで使用中のファイルが削除されました。同じ名前で戻すと続けて使えます: {0}',
  ],
  '작업 폴더에 파일을 넣지 못했습니다: ': [
    'Files could not be put into the work folder: ',
    '作業フォルダーにファイルを入れられませんでした: ',
  ],
  '작업 폴더에 {0}을(를) 넣었습니다. 저장하면 프로젝트에도 반영됩니다.': [
    '{0} is now in the work folder. Saving adds it to the project.',
    '作業フォルダーに{0}を入れました。保存するとプロジェクトにも反映されます。',
  ],

  // The desktop's work on media files.
  '로컬 변환 엔진 다운로드 중': ['Downloading the converter', '変換エンジンをダウンロード中'],
  '로컬에서 미디어 확인 중': ['Checking the media file', 'メディアを確認中'],
  '로컬 변환 중': ['Converting on this computer', 'このコンピューターで変換中'],
  '스크럽 미리보기 준비 중': ['Preparing fast seeking', '高速シークを準備中'],
  '음성 호환성 자동 복구 완료': ['Sound made playable', '音声を再生できるようにしました'],
  '로컬 처리 완료': ['Done', '完了'],
  '로컬 처리 실패 · 다시 시도할 수 있습니다': ['Failed · You can try again', '失敗 · 再試行できます'],
  '처리 취소': ['Cancel', '処理をキャンセル'],
  '로컬 처리를 완료하지 못했습니다. ': [
    'This computer could not finish the work. ',
    'このコンピューターで処理を完了できませんでした。 ',
  ],
  '로컬 처리 재시도': ['Try again', '再試行'],
  '브라우저에서 변환': ['Convert in the editor', 'ブラウザーで変換'],

  // Two sides changed the same value.
  '⚠\uFE0E 충돌 {0}개': ['⚠︎ {0} {0|conflict|conflicts}', '⚠︎ 衝突 {0}件'],
  '같은 값을 나와 AI가 동시에 바꿨어요. 지금은 내 편집이 적용돼 있어요. 비교해 보고 고르세요.': [
    'You and the AI changed the same value at once. Yours is in place now. Compare the two and choose.',
    '同じ値をあなたとAIが同時に変更しました。今はあなたの編集が適用されています。見比べて選んでください。',
  ],
  '같은 값을 두 AI가 따로 바꿨어요. 지금 값과 비교해 보고 고르세요.': [
    'Two AIs changed the same value, each in its own way. Compare the present one with the other and choose.',
    '同じ値を2つのAIが別々に変更しました。現在の値と見比べて選んでください。',
  ],
  '지금 값 (적용 중)': ['Present value (in place)', '現在の値（適用中）'],
  '지금 값 유지': ['Keep the present value', '現在の値を維持'],
  '내 편집 (적용 중)': ['My edit (in place)', '自分の編集（適用中）'],
  'AI 변경': ['AI change', 'AIの変更'],
  '외부 변경': ['Outside change', '外部の変更'],
  '내 편집 유지': ['Keep my edit', '自分の編集を維持'],
  '현재 항목과 편집 내용을 유지합니다.': [
    'Keeps the item and your edit as they are.',
    '現在の項目と編集内容を維持します。',
  ],
  '이 항목 삭제 적용': ['Delete the item', 'この項目の削除を適用'],
  '현재 항목을 삭제합니다.': ['Deletes the item.', '現在の項目を削除します。'],
  '{0} 적용': ['Apply: {0}', '{0}を適用'],
  '이 항목에 제안된 변경을 적용합니다.': [
    'Applies the change that was proposed for this item.',
    'この項目に提案された変更を適用します。',
  ],
  '충돌을 처리하지 못했습니다: ': ['The conflict could not be settled: ', '衝突を処理できませんでした: '],
  '{0}: AI 변경을 적용했습니다.': ['{0}: the AI change was applied.', '{0}: AIの変更を適用しました。'],
  '{0}: 내 편집을 유지했습니다.': ['{0}: your edit was kept.', '{0}: 自分の編集を維持しました。'],
  '{0}: 지금 값을 유지했습니다.': ['{0}: the present value was kept.', '{0}: 現在の値を維持しました。'],
  순서: ['order', '順序'],
  '없음 (삭제)': ['none (deleted)', 'なし（削除）'],
  '{0}개 항목': ['{0} {0|item|items}', '{0}項目'],
  '{0}개 설정': ['{0} {0|setting|settings}', '{0}件の設定'],
  '효과 레인 {0}개': ['{0} effect {0|track|tracks}', 'エフェクトトラック{0}本'],
  항목: ['Item', '項目'],
};
