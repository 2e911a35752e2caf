import type { Texts } from './texts.ts';

export const exporting: Texts = {
  '영상 출력 결과': ['Export result', '動画の出力結果'],
  '출력 준비': ['Preparing export', '出力の準備'],
  '출력 결과 닫기': ['Close export result', '出力結果を閉じる'],
  '출력 취소': ['Cancel export', '出力をキャンセル'],
  '파일 받기': ['Download file', 'ファイルを受け取る'],
  '검증 기록': ['Receipt', '検証記録'],
  'PNG 받기': ['Download PNG', 'PNGを受け取る'],
  '투명 MOV 받기': ['Download transparent MOV', '透過MOVを受け取る'],
  'MP4 미리보기': ['MP4 preview', 'MP4プレビュー'],
  형식: ['Format', '形式'],
  '투명 MOV (ProRes 4444)': ['Transparent MOV (ProRes 4444)', '透過MOV (ProRes 4444)'],
  '다빈치 리졸브·프리미어·파이널컷 표준 · 투명 배경 그대로 ·': [
    'Standard in DaVinci Resolve, Premiere and Final Cut · keeps transparency ·',
    'DaVinci Resolve・Premiere・Final Cutの標準 · 透過背景のまま ·',
  ],
  'MP4 (배경 포함)': ['MP4 (with background)', 'MP4（背景付き）'],
  '완성 영상·공유용 · 투명 배경은 아래 색으로 채워집니다': [
    'For finished videos and sharing · transparent areas take the colour below',
    '完成した動画・共有用 · 透明な背景は下の色で塗られます',
  ],
  'MP4 화질': ['MP4 quality', 'MP4の画質'],
  '표준 · 작은 파일': ['Standard · small file', '標準 · 小さいファイル'],
  '고화질 · 권장': ['High · recommended', '高画質 · 推奨'],
  '최고 화질 · 큰 파일': ['Maximum · large file', '最高画質 · 大きいファイル'],
  배경색: ['Background colour', '背景色'],
  '소리만 WAV': ['Sound only, WAV', '音だけ WAV'],
  '출력 구간의 소리를 그대로(무손실) · 길이 제한 없음': [
    "The output range's sound as it is (lossless) · any length",
    '出力範囲の音をそのまま（無劣化）· 長さの制限なし',
  ],
  '소리만 MP3': ['Sound only, MP3', '音だけ MP3'],
  '작은 파일 · 192 kbps · 20분까지': [
    'Small file · 192 kbps · up to 20 minutes',
    '小さいファイル · 192 kbps · 20分まで',
  ],
  '현재 프레임 PNG': ['Current frame, PNG', '現在のフレーム PNG'],
  '지금 보고 있는 프레임을 투명 PNG 한 장으로': [
    'The frame you see now as one transparent PNG',
    '今見ているフレームを透過PNG 1枚に',
  ],
  '브라우저 안에서 미리보기와 같은 화면으로 만들고, 파일은 이 컴퓨터를 떠나지 않습니다.': [
    'Made in the browser exactly as the preview shows; your files never leave this computer.',
    'ブラウザーの中でプレビューと同じ画面を作ります。ファイルがこのコンピューターを離れることはありません。',
  ],
};
