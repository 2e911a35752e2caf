/*
 * Holds the English and Japanese wordings for speech recognition, automatic subtitles and editing
 * a clip by its script. The Korean has no column of its own: it is the key, so rewording a Korean
 * sentence means changing both the key here and the string that callers look up. The object is
 * plain data, and placeholders such as {0} stay in the texts until a caller's values are filled
 * in. The entries roughly follow the user's path: loading a model, recognizing speech and its
 * failures, then the subtitle list, then cutting by sentences.
 */
import type { Texts } from './texts.ts';

export const speech: Texts = {
  '클립의 소리를 읽는 중…': ['Reading the clip’s audio…', 'クリップの音声を読み込み中…'],
  '음성 인식 모델을 확인하는 중…': ['Checking the speech recognition model…', '音声認識モデルを確認中…'],
  '음성 인식 모델 내려받는 중… {0} / {1} MB (처음 한 번만 받아 앱에 설치합니다)': [
    'Downloading the speech recognition model… {0} / {1} MB (only once; it is installed in the app)',
    '音声認識モデルをダウンロード中… {0} / {1} MB（最初の一度だけで、アプリに入れます）',
  ],
  '음성 인식 엔진을 불러오는 중…': [
    'Loading the speech recognition engine…',
    '音声認識エンジンを読み込み中…',
  ],
  '모델을 불러오는 중… (WebGPU)': ['Loading the model… (WebGPU)', 'モデルを読み込み中…（WebGPU）'],
  '모델을 불러오는 중… (WebGPU 없음: CPU로 실행해 느립니다)': [
    'Loading the model… (no WebGPU: it runs on the CPU and is slow)',
    'モデルを読み込み中…（WebGPUなし: CPUで実行するため遅くなります）',
  ],
  '저장된 모델을 불러오는 중…': ['Loading the saved model…', '保存済みのモデルを読み込み中…'],
  '음성 인식 중… {0}%': ['Recognizing speech… {0}%', '音声を認識中… {0}%'],
  '이 모델은 앱에 설치돼 있어 내려받지 않고 바로 시작합니다.': [
    'This model is installed in the app and starts without downloading.',
    'このモデルはアプリに入っているので、ダウンロードせずにすぐ始めます。',
  ],
  '처음 쓰는 모델입니다. 시작하면 약 {0} MB를 한 번 내려받아 앱에 설치합니다.': [
    'This model has not been used yet. Starting downloads about {0} MB once and installs it in the app.',
    '初めて使うモデルです。始めると約{0} MBを一度だけダウンロードしてアプリに入れます。',
  ],
  '음성 인식을 취소했습니다.': ['Speech recognition canceled.', '音声認識をキャンセルしました。'],
  '음성 인식 엔진을 시작하지 못했습니다. 편집기가 새 버전으로 바뀌었을 수 있으니 페이지를 새로고침한 뒤 다시 시도하세요.':
    [
      'Could not start the speech recognition engine. The editor may have been updated; reload the page and try again.',
      '音声認識エンジンを始められませんでした。エディターが新しくなった可能性があるので、ページを再読み込みしてからもう一度お試しください。',
    ],
  '자동 자막과 대본 편집은 데스크톱 앱에서만 쓸 수 있습니다.': [
    'Automatic subtitles and script editing are available in the desktop app only.',
    '自動字幕と台本での編集はデスクトップアプリでだけ使えます。',
  ],
  '음성 인식 모델을 내려받지 못했습니다. 인터넷 연결을 확인하고 다시 시도하세요.': [
    'Could not download the speech recognition model. Check your internet connection and try again.',
    '音声認識モデルをダウンロードできませんでした。インターネット接続を確かめて、もう一度お試しください。',
  ],
  '음성 인식 엔진을 불러오지 못했습니다. 앱을 다시 시작한 뒤 시도하세요.': [
    'Could not load the speech recognition engine. Restart the app and try again.',
    '音声認識エンジンを読み込めませんでした。アプリを再起動してからお試しください。',
  ],
  '음성 인식 모델을 불러오지 못했습니다. 계속 실패하면 빠름 모델로 시도하세요.': [
    'Could not load the speech recognition model. If this happens again, try the “Fast” model.',
    '音声認識モデルを読み込めませんでした。続けて失敗するときは「速い」モデルでお試しください。',
  ],
  '정확 모델은 WebGPU가 필요합니다. 빠름·균형 모델을 고르세요.': [
    'The “Accurate” model needs WebGPU. Choose “Fast” or “Balanced”.',
    '「正確」モデルにはWebGPUが必要です。「速い」か「バランス」を選んでください。',
  ],
  '음성 인식 중 오류가 났습니다.': [
    'An error occurred during speech recognition.',
    '音声認識中にエラーが起きました。',
  ],
  '음성 인식을 완료하지 못했습니다.': [
    'Speech recognition could not finish.',
    '音声認識を終えられませんでした。',
  ],
  '소리가 있는 영상·음성 클립을 선택하세요.': [
    'Select a video or audio clip that has sound.',
    '音のある動画・音声クリップを選んでください。',
  ],
  '클립이 삭제되었습니다.': ['The clip was deleted.', 'クリップが削除されました。'],
  '알아들을 수 있는 말소리를 찾지 못했습니다.': [
    'No recognizable speech was found.',
    '聞き取れる話し声が見つかりませんでした。',
  ],

  '반복을 끈 뒤 자동 자막을 만드세요.': [
    'Turn off “Loop playback” before creating automatic subtitles.',
    '「ループ再生」をオフにしてから自動字幕を作ってください。',
  ],
  '이 자막 듣기': ['Listen to this subtitle', 'この字幕を聞く'],
  '자막 {0} 문구': ['Text of subtitle {0}', '字幕{0}の文'],
  '이 자막 빼기': ['Remove this subtitle', 'この字幕を外す'],
  '다시 만들기': ['Create again', '作り直す'],
  '타임라인에 추가 ({0}개)': ['Add to timeline ({0})', 'タイムラインに追加（{0}個）'],
  '한 자막의 최대 글자 수는 8~120으로 입력하세요.': [
    'Enter 8 to 120 as the maximum number of characters per subtitle.',
    '1つの字幕の最大文字数は8～120で入力してください。',
  ],
  '자막 {0}개를 만들었습니다 ({1}초). 들어 보고 문구를 고친 뒤 “타임라인에 추가”를 누르세요.': [
    'Created {0} {0|subtitle|subtitles} in {1}s. Listen, correct the words, then press “Add to timeline”.',
    '字幕を{0}個作りました（{1}秒）。聞いて文を直したら「タイムラインに追加」を押してください。',
  ],
  '추가할 자막이 없습니다.': ['There are no subtitles to add.', '追加する字幕がありません。'],
  '자동 자막 {0}개를 타임라인에 추가했습니다. 되돌리려면 ⌘/Ctrl+Z.': [
    'Added {0} automatic {0|subtitle|subtitles} to the timeline. Undo with ⌘/Ctrl+Z.',
    '自動字幕を{0}個タイムラインに追加しました。元に戻すには⌘/Ctrl+Z。',
  ],

  '반복을 끈 뒤 대본으로 편집하세요.': [
    'Turn off “Loop playback” before editing by script.',
    '「ループ再生」をオフにしてから台本で編集してください。',
  ],
  '이 문장 듣기': ['Listen to this sentence', 'この文を聞く'],
  '누르면 다시 남깁니다': ['Click to keep it again', '押すと残します'],
  '누르면 지울 문장으로 표시합니다': ['Click to mark it for deletion', '押すと削除する文として印を付けます'],
  '다시 받아쓰기': ['Transcribe again', 'もう一度書き起こす'],
  '지울 문장 {0}개 · 약 {1}초': [
    '{0} {0|sentence|sentences} to delete · about {1}s',
    '削除する文 {0}個 · 約{1}秒',
  ],
  '모든 문장을 지우면 남는 부분이 없습니다. 필요 없으면 클립을 삭제하세요.': [
    'Deleting every sentence leaves nothing. If you do not need the clip, delete it.',
    'すべての文を消すと何も残りません。不要ならクリップを削除してください。',
  ],
  '지울 문장이 클립 안에 없습니다.': [
    'None of the marked sentences are inside the clip.',
    '削除する文がクリップの中にありません。',
  ],
  '같은 파일·같은 시간의 영상 클립이 여러 개라 함께 자를 화면을 정할 수 없습니다. 겹친 복제본을 지운 뒤 다시 시도하세요.':
    [
      'Several video clips use the same part of this file, so it is unclear which picture to cut. Delete the duplicate that overlaps and try again.',
      '同じファイル・同じ時間の動画クリップが複数あり、一緒に切る画面を決められません。重なった複製を消してからもう一度お試しください。',
    ],
  '같은 파일·같은 시간의 영상 클립이 여러 개라 자를 수 없습니다. 겹친 복제본을 지우세요.': [
    'Several video clips use the same part of this file, so this clip cannot be cut. Delete the duplicate that overlaps.',
    '同じファイル・同じ時間の動画クリップが複数あるため切れません。重なった複製を消してください。',
  ],
  '영상 “{0}”의 화면도 같은 구간을 함께 자릅니다.': [
    'The picture of the video “{0}” is cut at the same places.',
    '動画「{0}」の画面も同じ区間を一緒に切ります。',
  ],
  '이 영상 클립의 화면과 소리를 함께 자릅니다.': [
    'Picture and sound of this video clip are cut together.',
    'この動画クリップの画面と音を一緒に切ります。',
  ],
  '이 음성 클립만 자릅니다. 짝이 되는 영상 클립(같은 파일·같은 시간)을 찾지 못했습니다.': [
    'Only this audio clip is cut. No matching video clip (same file and time) was found.',
    'この音声クリップだけを切ります。対になる動画クリップ（同じファイル・同じ時間）は見つかりませんでした。',
  ],
  '“지우고 붙이기”는 같은 그룹의 다른 멤버 {0}개를 옮기지 않으므로 그 뒤로는 시간이 어긋날 수 있습니다.': [
    '“Delete and close gaps” does not move the {0} other {0|clip|clips} of this group, so later parts may no longer match.',
    '「削除して詰める」は同じグループのほかのクリップ{0}個を動かさないため、その後の時間がずれることがあります。',
  ],
  '소리\u2060': ['sound', '音'],
  '화면과 소리': ['picture and sound', '画面と音'],
  '대본에서 {0}문장({1}초)의 {2}를 지우고 남은 부분을 앞으로 붙였습니다.': [
    'Deleted the {2} of {0} {0|sentence|sentences} ({1}s) and closed the gaps.',
    '台本から{0}文（{1}秒）の{2}を消し、残りを前に詰めました。',
  ],
  '대본에서 {0}문장({1}초)의 {2}를 지웠습니다. 남은 부분은 원래 자리에 있습니다.': [
    'Deleted the {2} of {0} {0|sentence|sentences} ({1}s). The rest stays in place.',
    '台本から{0}文（{1}秒）の{2}を消しました。残りは元の位置にあります。',
  ],
  ' 되돌리려면 ⌘/Ctrl+Z.': [' Undo with ⌘/Ctrl+Z.', ' 元に戻すには⌘/Ctrl+Z。'],
};
