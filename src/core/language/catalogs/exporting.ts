/*
 * Carries the English and Japanese texts of exporting, from the choice of format through progress
 * to the saved file, a cancellation or a failure. Korean source texts serve as keys, and each
 * value puts English before Japanese. The texts cover transparent MOV, MP4, sound alone as WAV or
 * MP3, and a single frame as PNG. Numbers such as sizes, frame counts and times come in through
 * numbered marks, which a translation may place in another order than the Korean does.
 */
import type { Texts } from './texts.ts';

/**
 * Marks go by number, not by place: for frame 12 at 1920×1080 the Korean puts `{0}` before its
 * word for frame, while the English writes "The frame you see now (12) · 1920×1080".
 * `{5|frame|frames}` picks the word by the same count that `{5}` prints. The 20 minutes in the MP3
 * description are fixed text, although the error about long sound takes its limit as `{0}`, so a
 * new limit needs both looked at. Two cancellation keys differ in ending and full stop and are
 * separate entries. The leading space in " 만드는 중…" lets it follow a format name.
 */
export const exporting: Texts = {
  '영상 출력 결과': ['Export result', '書き出しの結果'],
  '출력 준비': ['Preparing export', '書き出しの準備'],
  '출력 결과 닫기': ['Close export result', '書き出しの結果を閉じる'],
  '출력 취소': ['Cancel export', '書き出しをキャンセル'],
  '파일 받기': ['Download file', 'ファイルをダウンロード'],
  '검증 기록': ['Receipt', '検証記録'],
  'PNG 받기': ['Download PNG', 'PNGをダウンロード'],
  '투명 MOV 받기': ['Download transparent MOV', '透過MOVをダウンロード'],
  'MP4 미리보기': ['MP4 preview', 'MP4プレビュー'],
  형식: ['Format', '形式'],
  '투명 MOV (ProRes 4444)': ['Transparent MOV (ProRes 4444)', '透過MOV (ProRes 4444)'],
  '계속 내보내는 중입니다. 파일 메뉴의 “내보내기”에서 다시 보거나 취소할 수 있습니다.': [
    'The export goes on. Choose “Export” in the “File” menu to see or cancel it.',
    '書き出しは続いています。「ファイル」メニューの「書き出す」で確認やキャンセルができます。',
  ],
  '다른 내보내기가 끝난 뒤에 다시 시도하세요.': [
    'Try again when the other export is done.',
    '別の書き出しが終わってから、もう一度お試しください。',
  ],
  '다빈치 리졸브·프리미어·파이널컷 표준 · 투명 배경 그대로 ·': [
    'Standard in DaVinci Resolve, Premiere and Final Cut · keeps transparency ·',
    'DaVinci Resolve・Premiere・Final Cutの標準 · 背景は透明のまま ·',
  ],
  'MP4 (배경 포함)': ['MP4 (with background)', 'MP4（背景付き）'],
  '완성 영상·공유용 · 투명 배경은 아래 색으로 채워집니다': [
    'For finished videos and sharing · transparent areas take the color below',
    '完成した動画・共有用 · 透明な背景は下の色で塗られます',
  ],
  'MP4 화질': ['MP4 quality', 'MP4の画質'],
  '표준 · 작은 파일': ['Standard · small file', '標準 · 小さいファイル'],
  '고화질 · 권장': ['High · recommended', '高画質 · 推奨'],
  '최고 화질 · 큰 파일': ['Maximum · large file', '最高画質 · 大きいファイル'],
  배경색: ['Background color', '背景色'],
  '소리만 WAV': ['Sound only, WAV', '音だけ WAV'],
  '출력 구간의 소리를 그대로(무손실) · 길이 제한 없음': [
    'The sound of the output range as it is (lossless) · any length',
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
    'Made in the browser, exactly as the preview shows it. Your files never leave this computer.',
    'ブラウザーの中で、プレビューと同じ画面を作ります。ファイルがこのコンピューターを離れることはありません。',
  ],
  ' 만드는 중…': [' – exporting…', ' を作成中…'],
  '“{0}” 클립의 이미지를 읽지 못했습니다.': [
    'Could not read the image of the clip “{0}”.',
    'クリップ「{0}」の画像を読み込めませんでした。',
  ],
  '내보내는 동안 “{0}” 클립의 파일이 바뀌었습니다. 다시 내보내세요.': [
    'The file of the clip “{0}” changed during the export. Export again.',
    '書き出し中にクリップ「{0}」のファイルが変わりました。もう一度書き出してください。',
  ],
  'MP3는 {0}분까지 만들 수 있습니다. 더 길면 WAV로 내보내세요.': [
    'MP3 files can last up to {0} minutes. Export longer sound as WAV.',
    'MP3は{0}分まで作れます。それより長い場合はWAVで書き出してください。',
  ],
  'MP3로 바꾸는 중…': ['Converting to MP3…', 'MP3に変換中…'],
  'MP3로 바꾸지 못했습니다. WAV로 내보내 보세요.': [
    'Could not convert to MP3. Try exporting as WAV.',
    'MP3に変換できませんでした。WAVで書き出してみてください。',
  ],
  'PNG를 만들지 못했습니다.': ['Could not make the PNG.', 'PNGを作成できませんでした。'],
  'ProRes 엔진 준비 중 · {0}% (처음 한 번만)': [
    'Preparing the ProRes engine · {0}% (first use only)',
    'ProResエンジンを準備中 · {0}%（初回のみ）',
  ],
  'ProRes 프레임 수가 맞지 않습니다 ({0}/{1}).': [
    'The number of ProRes frames does not match ({0}/{1}).',
    'ProResのフレーム数が一致しません（{0}/{1}）。',
  ],
  '{0} · {1}/{2} 프레임': ['{0} · frame {1} of {2}', '{0} · {1}/{2}フレーム'],
  '{0} 파일로 저장했어요. 이 컴퓨터 안에서만 처리했습니다.': [
    'Saved as {0}. Everything was done on this computer.',
    '{0}に保存しました。すべてこのコンピューターの中で処理しました。',
  ],
  '{0}×{1} · {2}fps · 출력 구간 {3}~{4} ({5}프레임)': [
    '{0}×{1} · {2}fps · output range {3}–{4} ({5} {5|frame|frames})',
    '{0}×{1} · {2}fps · 出力範囲 {3}～{4}（{5}フレーム）',
  ],
  '이 구간 뒤에도 클립이 있습니다. 모두 내보내려면 “처음부터 끝까지”를 누르세요.': [
    'There are clips after this range. To export everything, press “Whole timeline”.',
    'この範囲の後にもクリップがあります。すべて書き出すには、「最初から最後まで」を押してください。',
  ],
  '{0}번 프레임을 투명 PNG로 저장했어요.': [
    'Saved frame {0} as a transparent PNG.',
    'フレーム{0}を透過PNGで保存しました。',
  ],
  '알 수 없는 출력 형식': ['Unknown export format', '不明な形式です'],
  '엔진 준비됨 · 바로 만듭니다': ['Engine ready · starts right away', 'エンジン準備済み · すぐに作成します'],
  '예상 약 {0} · {1} Mbps · 실제 크기는 영상 내용에 따라 달라집니다.': [
    'About {0} · {1} Mbps · the actual size depends on the content.',
    '予想 約{0} · {1} Mbps · 実際のサイズは内容によって変わります。',
  ],
  '완료 · {0}초 걸림': ['Done · took {0}s', '完了 · {0}秒かかりました'],
  '원본 영상 프레임을 읽지 못했습니다.': [
    'Could not read the frames of the original video.',
    '元の動画のフレームを読み込めませんでした。',
  ],
  '음성 합성 중 · {0}/{1}': ['Mixing sound · {0}/{1}', '音声を合成中 · {0}/{1}'],
  '이 브라우저는 MP4 인코딩(WebCodecs)을 지원하지 않습니다. 최신 크롬이나 엣지를 사용하세요.': [
    'This browser cannot encode MP4 (WebCodecs). Use a recent version of Chrome or Edge.',
    'このブラウザーはMP4のエンコード（WebCodecs）に対応していません。最新のChromeまたはEdgeを使用してください。',
  ],
  '지금 보고 있는 {0}번 프레임 · {1}×{2} · 투명 배경': [
    'The frame you see now ({0}) · {1}×{2} · transparent background',
    '今見ているフレーム{0} · {1}×{2} · 透明な背景',
  ],
  '처음 한 번 인코딩 엔진(약 30MB)을 내려받아 브라우저에 저장합니다': [
    'Downloads the encoding engine (about 30MB) once and keeps it in the browser',
    '初回のみエンコードエンジン（約30MB）をダウンロードし、ブラウザーに保存します',
  ],
  '출력 구간에 들리는 소리가 없습니다.': [
    'Nothing can be heard in the output range.',
    '出力範囲に音がありません。',
  ],
  '출력 실패': ['Export failed', '書き出しに失敗しました'],
  '출력을 취소했습니다.': ['Export canceled.', '書き出しをキャンセルしました。'],
  '출력을 취소했어요': ['Export canceled', '書き出しをキャンセルしました'],
  '출력이 끝났어요. 파일을 받아 주세요.': [
    'The export is done. Download your file.',
    '書き出しが終わりました。ファイルをダウンロードしてください。',
  ],
  '투명 MOV': ['Transparent MOV', '透過MOV'],
  '현재 기기에서는 이 해상도와 프레임 속도의 MP4(H.264) 출력을 지원하지 않습니다.': [
    'This device cannot export MP4 (H.264) at this size and frame rate.',
    'この端末では、この解像度とフレームレートのMP4（H.264）を書き出せません。',
  ],
};
