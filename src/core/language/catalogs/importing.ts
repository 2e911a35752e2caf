import type { Texts } from './texts.ts';

export const importing: Texts = {
  ' (HEIC는 사진 앱에서 JPG로 내보낸 뒤 추가해 주세요)': [
    ' (For HEIC, export as JPG from your photo app first)',
    '（HEICは写真アプリからJPGで書き出してから追加してください）',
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
  '길이를 확인할 수 있는 8192px 이하 영상을 사용하세요.': [
    'Use a video with a readable duration and dimensions up to 8192px.',
    '長さを確認できる8192px以下の動画を使用してください。',
  ],
  '변환 엔진 내려받는 중 {0}% (처음 한 번만)': [
    'Downloading conversion engine: {0}% (first use only)',
    '変換エンジンをダウンロード中 {0}%（初回のみ）',
  ],
  '변환한 이미지가 너무 큽니다. 해상도를 줄여 주세요.': [
    'The converted image is too large. Reduce its resolution.',
    '変換した画像が大きすぎます。解像度を下げてください。',
  ],
  '브라우저 저장 공간이 부족합니다.': [
    'Not enough browser storage.',
    'ブラウザーの保存領域が不足しています。',
  ],
  '알 수 없는 작업: ': ['Unknown operation: ', '不明な操作: '],
  '영상 프레임을 읽지 못했습니다.': [
    'Could not read the video frame.',
    '動画のフレームを読み込めませんでした。',
  ],
  '영상 정리 중…': ['Preparing video…', '動画を整理中…'],
  '이 브라우저는 디스크 변환을 지원하지 않습니다. 최신 Chrome 또는 Edge를 사용하세요.': [
    'This browser does not support conversion to disk. Use a recent version of Chrome or Edge.',
    'このブラウザーはディスクへの変換に対応していません。最新のChromeまたはEdgeを使用してください。',
  ],
  '이미지는 100MB 이하로 선택하세요.': [
    'Choose an image no larger than 100MB.',
    '画像は100MB以下のものを選んでください。',
  ],
  '편집용으로 변환 중… 0%': ['Converting for editing… 0%', '編集用に変換中… 0%'],
};
