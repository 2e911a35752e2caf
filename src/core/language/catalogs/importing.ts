/*
 * Words what the user reads while media is brought in: progress of loading and conversion, reasons
 * why a file was refused, and the results of placing assets on tracks. Korean texts are the keys,
 * and each pair holds English before Japanese, the order in which index.ts takes them apart. Some
 * entries are whole sentences, while others are fragments that begin with a space or end in a
 * colon and a space, meant to be joined to other words. Numbered marks stand for values, and a
 * translation may put them in another order, but it must use the same numbers as its key.
 */
import type { Texts } from './texts.ts';

/**
 * Marks such as {0|asset|assets} choose an English form by the count: 1 reads "Imported 1 asset.
 * Drag it onto the timeline.", 3 reads "Imported 3 assets. Drag them onto the timeline." Korean
 * and Japanese need no such choice. With a name, 2 and 5, the import progress reads "Importing
 * a.png (2/5)". The bracketed hints start with a space in English but with a full-width bracket in
 * Japanese, so trimming them would join words wrongly. Limits such as 8192px and 100MB are mere
 * text here: changing them alters no check, and the key and both translations have to agree.
 */
export const importing: Texts = {
  ' (다른 프로그램에서 PNG로 저장한 뒤 추가해 주세요)': [
    ' (Save it as PNG in another program first)',
    '（別のソフトでPNGとして保存してから追加してください）',
  ],
  ' (HEIC는 사진 앱에서 JPG로 내보낸 뒤 추가해 주세요)': [
    ' (For HEIC, export as JPG from your photo app first)',
    '（HEICは写真アプリからJPGで書き出してから追加してください）',
  ],
  '영상과 소리를 변환하는 도구를 처음 한 번 내려받아야 합니다. 인터넷에 연결한 뒤 다시 시도하세요.': [
    'The tool that converts videos and sound has to be downloaded once. Connect to the internet and try again.',
    '動画と音声を変換するツールを初回だけダウンロードする必要があります。インターネットに接続してからもう一度お試しください。',
  ],
  'ProRes 엔진 오류': ['ProRes engine error', 'ProResエンジンのエラー'],
  'ProRes 엔진을 내려받지 못했습니다 ({0}).': [
    'Could not download the ProRes engine ({0}).',
    'ProResエンジンをダウンロードできませんでした（{0}）。',
  ],
  'ProRes 인코딩 실패: ': ['ProRes encoding failed: ', 'ProResのエンコードに失敗しました: '],
  'ProRes 프레임 구분 실패': ['Could not parse ProRes frames', 'ProResのフレームを分割できませんでした'],
  '{0} · 변환 엔진 준비 중…': ['{0} · Preparing conversion engine…', '{0} · 変換エンジンを準備中…'],
  '{0} · 투명 영상으로 변환 중… {1}%': [
    '{0} · Converting video with transparency… {1}%',
    '{0} · 透明動画に変換中… {1}%',
  ],
  '{0} · 편집용으로 변환 중… {1}%': ['{0} · Converting for editing… {1}%', '{0} · 編集用に変換中… {1}%'],
  '파일이 끝까지 복사되지 않아 일부만 보이는 이미지가 있습니다: {0}.': [
    'Some images show only in part, since their files were not copied to the end: {0}.',
    'ファイルが最後までコピーされていないため、一部しか表示されない画像があります: {0}。',
  ],
  '다른 파일에 있는 이미지나 글꼴은 빠졌습니다: {0}. SVG 안에 포함해 저장하면 보입니다.': [
    'Images or fonts that lie in other files are missing: {0}. They show once they are saved inside the SVG.',
    '別のファイルにある画像やフォントは含まれていません: {0}。SVGの中に埋め込んで保存すると表示されます。',
  ],
  '파일 {0}개 불러오는 중…': ['Loading {0} files…', '{0}個のファイルを読み込み中…'],
  '보관함에 이미 있는 파일입니다: {0}.': [
    'Already in the library: {0}.',
    'ライブラリにすでにあるファイルです: {0}。',
  ],
  '{0}: 손상되었거나 끝까지 복사되지 않은 파일입니다. 원본을 다시 복사하거나 내려받으세요.': [
    '{0}: The file is damaged or was not copied to its end. Copy or download the original again.',
    '{0}: ファイルが破損しているか、最後までコピーされていません。元のファイルをもう一度コピーするか、ダウンロードしてください。',
  ],
  '{0}: 빈 파일입니다. 복사나 내려받기가 끝났는지 확인하세요.': [
    '{0}: The file is empty. Check that it was copied or downloaded completely.',
    '{0}: 空のファイルです。コピーやダウンロードが終わっているか確認してください。',
  ],
  '{0}: 영상 트랙을 찾지 못했습니다.': [
    '{0}: No video track found.',
    '{0}: 映像トラックが見つかりませんでした。',
  ],
  '{0}: 영상을 변환하지 못했습니다. 파일이 손상되지 않았는지 확인하세요.': [
    '{0}: Could not convert video. Check that the file is not damaged.',
    '{0}: 動画を変換できませんでした。ファイルが破損していないか確認してください。',
  ],
  '{0}: 이 형식은 브라우저에서 변환할 수 없어요{1}.': [
    '{0}: This format cannot be converted in your browser{1}.',
    '{0}: この形式はブラウザーで変換できません{1}。',
  ],
  '{0}: 투명 영상을 변환하지 못했습니다.': [
    '{0}: Could not convert video with transparency.',
    '{0}: 透明動画を変換できませんでした。',
  ],
  '파일에 길이가 적혀 있지 않습니다. 다른 프로그램에서 MP4로 저장해 가져오세요.': [
    'The file does not tell how long it is. Save it as an MP4 in another program, and import that.',
    'ファイルに長さが記録されていません。別のプログラムでMP4として保存し、それを読み込んでください。',
  ],
  '영상이 너무 큽니다. 가로·세로 8192px까지 사용할 수 있습니다.': [
    'The video is too large. Each side can have up to 8192px.',
    '動画が大きすぎます。縦横それぞれ8192pxまで使用できます。',
  ],
  '변환 엔진 내려받는 중 {0}% (처음 한 번만)': [
    'Downloading conversion engine: {0}% (first use only)',
    '変換エンジンをダウンロード中 {0}%（初回のみ）',
  ],
  '변환한 이미지가 너무 큽니다. 해상도를 줄여 주세요.': [
    'The converted image is too large. Reduce its resolution.',
    '変換した画像が大きすぎます。解像度を下げてください。',
  ],
  '브라우저 저장 공간이 부족합니다. 디스크 공간을 비운 뒤 다시 시도하세요.': [
    'Not enough browser storage. Free some disk space and try again.',
    'ブラウザーの保存領域が不足しています。ディスクの空きを増やして、もう一度お試しください。',
  ],
  '알 수 없는 작업: ': ['Unknown operation: ', '不明な操作: '],
  '영상 프레임을 읽지 못했습니다.': [
    'Could not read the video frame.',
    '動画のフレームを読み込めませんでした。',
  ],
  '영상을 이어서 읽는 중…': ['Reading the videos…', '動画を読み込んでいます…'],
  '이 탭을 열면 영상을 이어서 읽습니다.': [
    'Reading the videos goes on once this tab is seen.',
    'このタブを表示すると動画の読み込みを続けます。',
  ],
  '영상 정리 중…': ['Preparing video…', '動画を準備中…'],
  '이 브라우저는 디스크 변환을 지원하지 않습니다. 최신 Chrome 또는 Edge를 사용하세요.': [
    'This browser does not support conversion to disk. Use a recent version of Chrome or Edge.',
    'このブラウザーはディスクへの変換に対応していません。最新のChromeまたはEdgeを使用してください。',
  ],
  '이미지는 100MB 이하로 선택하세요.': [
    'Choose an image no larger than 100MB.',
    '画像は100MB以下のものを選んでください。',
  ],
  '편집용으로 변환 중… 0%': ['Converting for editing… 0%', '編集用に変換中… 0%'],
  '{0} 가져오는 중 ({1}/{2})': ['Importing {0} ({1}/{2})', '{0}を読み込み中（{1}/{2}）'],
  '{0} · {1} 중…': ['{0} · {1}…', '{0} · {1}中…'],
  '이미지 변환': ['Image conversion', '画像の変換'],
  ' 실패': [' failed', ' に失敗しました'],
  '{0} · 브라우저에서 다시 변환합니다…': [
    '{0} · Converting again in the browser…',
    '{0} · ブラウザーで変換し直します…',
  ],
  '{0}: 지원하지 않는 파일 형식입니다. 일반적인 사진·영상 파일을 선택하세요.': [
    '{0}: This type of file is not supported. Choose a common image or video file.',
    '{0}: 対応していない形式です。一般的な画像・動画ファイルを選んでください。',
  ],
  '{0}: 자막은 SRT 파일로 바꾼 뒤 가져오세요.': [
    '{0}: Convert these subtitles to an SRT file, then import that.',
    '{0}: 字幕はSRTファイルに変換してから読み込んでください。',
  ],
  '이미지가 너무 큽니다. 해상도를 줄여 주세요.': [
    'The image is too large. Reduce its resolution.',
    '画像が大きすぎます。解像度を下げてください。',
  ],
  '{0}: 이 브라우저에서 읽을 수 없는 이미지입니다.': [
    '{0}: This browser cannot read the image.',
    '{0}: このブラウザーでは読み込めない画像です。',
  ],
  '{0} · 음성 변환 중…': ['{0} · Converting audio…', '{0} · 音声を変換中…'],
  '{0}: 읽을 수 없는 음성 파일입니다.': [
    '{0}: Could not read the audio file.',
    '{0}: 読み込めない音声ファイルです。',
  ],
  '음성 길이를 확인할 수 없습니다.': [
    'Could not read the length of the audio.',
    '音声の長さを確認できません。',
  ],
  '가져오지 못했습니다: {0}': ['Could not import: {0}', '読み込めませんでした: {0}'],
  '가져올 미디어가 없습니다.': ['There is no media to import.', '読み込むメディアがありません。'],
  '폴더에서 가져올 미디어가 없습니다.': [
    'The folder has no media to import.',
    'フォルダーに読み込めるメディアがありません。',
  ],
  '{0}개 에셋을 가져왔습니다. 타임라인으로 끌어 놓으세요.': [
    'Imported {0} {0|asset|assets}. Drag {0|it|them} onto the timeline.',
    'アセットを{0}個読み込みました。タイムラインにドラッグしてください。',
  ],
  '{0}개는 건너뛰었습니다.': ['Skipped {0}.', '{0}個はスキップしました。'],
  '나머지: {0}': ['The others: {0}', 'ほか: {0}'],
  '폴더 안의 미디어를 하위 폴더 구조로 프로젝트에 복사합니다': [
    'Copies the media of a folder into the project, with its subfolders',
    'フォルダー内のメディアをサブフォルダーごとプロジェクトにコピーします',
  ],
  '프레임 이미지로 스프라이트': ['Sprite from frame images', 'フレーム画像からスプライト'],
  '여러 장의 프레임 이미지를 시트 한 장으로 합쳐 재생 위치에 놓습니다': [
    'Joins several frame images into one sheet and places it at the playhead',
    '複数のフレーム画像を1枚のシートにまとめ、再生位置に配置します',
  ],
  '파일을 읽지 못했습니다.': ['Could not read the file.', 'ファイルを読み込めませんでした。'],
  '에셋을 놓을 시간 범위를 초과했습니다.': [
    'The asset would end beyond the supported time.',
    'アセットを配置できる時間の範囲を超えています。',
  ],
  '연결된 음성 에셋이 없습니다. 영상을 다시 가져오세요.': [
    'The linked audio asset is missing. Import the video again.',
    'リンクされた音声アセットがありません。動画を読み込み直してください。',
  ],
  '음성은 오디오 트랙에 놓으세요.': [
    'Drop audio on an audio track.',
    '音声はオーディオトラックに置いてください。',
  ],
  '이미지·영상은 미디어 트랙에 놓으세요.': [
    'Drop images and videos on a media track.',
    '画像・動画はメディアトラックに配置してください。',
  ],
  '영상과 음성을 그룹 클립으로 배치했습니다.': [
    'Placed the video and its audio as a group clip.',
    '動画と音声をグループクリップとして配置しました。',
  ],
  '지금 가져오는 파일 다음에 {0}개를 이어서 가져옵니다.': [
    '{0} {0|file|files} will follow what is being imported now.',
    '読み込み中のファイルに続けて、{0}個を読み込みます。',
  ],
  '에셋 {0}개를 타임라인에 추가했습니다.': [
    'Added {0} assets to the timeline.',
    'アセット{0}個をタイムラインに追加しました。',
  ],
  ' 에셋을 타임라인에 추가했습니다.': [' was added to the timeline.', ' をタイムラインに追加しました。'],
  '에셋을 타임라인의 빈 구간 또는 새 트랙에 놓으세요.': [
    'Drop the asset in an empty space on the timeline or on a new track.',
    'アセットをタイムラインの空いている所か新しいトラックに置いてください。',
  ],
  '미디어 트랙과 오디오 트랙은 서로 순서를 바꿀 수 없습니다.': [
    'Media tracks and audio tracks cannot change places.',
    'メディアトラックとオーディオトラックの順序は入れ替えられません。',
  ],
  '트랙 순서를 변경했습니다. 위쪽 트랙이 화면 앞에 표시됩니다.': [
    'Track order changed. Higher tracks appear in front.',
    'トラックの順序を変更しました。上のトラックほど手前に表示されます。',
  ],
};
