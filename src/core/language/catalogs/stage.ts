/*
 * Supplies the English and Japanese wordings for the preview and its surroundings: canvas
 * settings, alignment, playback, zoom, dragging and the full-screen player. Each Korean wording is
 * the key to a pair, English first and Japanese second, and swapping the two would still compile
 * because both are strings. The type treats keys as arbitrary strings, so the compiler checks that
 * a pair is complete but not that a key still matches the text a caller asks for. Tooltips and
 * short labels of one control are often separate entries, as with the previous frame button, whose
 * longer text also names its shortcut.
 */
import type { Texts } from './texts.ts';

/**
 * Translate whole wordings, never word by word: 세로 alone is "Height", but in the size presets it
 * is "Portrait", and 가로 alone is "Width" while the alignment button says "horizontal". Entries
 * that start with a space, such as ' 크기 조절' and ' 회전', are endings put after other text, and their
 * translations must keep that space or the words run together. ' · {0}개' is such an ending too: 1
 * gives " · 1 clip" and 3 gives " · 3 clips" in English, while Japanese needs no plural. Keys
 * without spaces or punctuation can stand unquoted because Korean letters are valid in
 * identifiers.
 */
export const stage: Texts = {
  '“{0}”이(가) 선택되어 있어 다른 클립은 선택되지 않습니다. Esc로 해제한 뒤 누르세요.': [
    '“{0}” stays selected. To select another clip here, press Esc first.',
    '「{0}」が選択されたままです。ほかのクリップはEscで解除してからクリックしてください。',
  ],
  '그룹 “{0}”을 열었습니다. 이제 안의 클립을 화면에서 고를 수 있습니다. 그룹 클립을 더블클릭하거나 ▾를 누르면 다시 닫힙니다.':
    [
      'Opened the group “{0}”. You can now pick its clips in the preview. Double-click the group or click ▾ to close it again.',
      'グループ「{0}」を開きました。中のクリップを画面上で選べます。グループをダブルクリックするか▾を押すと閉じます。',
    ],
  '화면 보기': ['Canvas view', '画面の表示'],
  프로젝트: ['Project', 'プロジェクト'],
  '에셋을 추가해 타임라인에 놓으세요': [
    'Add assets and place them on the timeline',
    'アセットをタイムラインへどうぞ',
  ],
  '정렬 스냅': ['Snap to guides', '整列スナップ'],
  '화면에 정렬': ['Align to canvas', '画面に整列'],
  '왼쪽 정렬': ['Align left', '左揃え'],
  '가로 중앙 정렬': ['Align horizontal center', '左右中央揃え'],
  '오른쪽 정렬': ['Align right', '右揃え'],
  '위쪽 정렬': ['Align top', '上揃え'],
  '세로 중앙 정렬': ['Align vertical center', '上下中央揃え'],
  '아래쪽 정렬': ['Align bottom', '下揃え'],
  '정중앙 정렬': ['Align to center', '中央揃え'],
  '캔버스 설정': ['Canvas settings', 'キャンバス設定'],
  '크기 잠금': ['Lock size', 'サイズをロック'],
  '비율 유지': ['Keep ratio', '比率を維持'],
  캔버스: ['Canvas', 'キャンバス'],
  '여기에 사진이나 영상을 놓으세요': ['Drop images or videos here', 'ここに画像や動画を置いてください'],
  '도형 탭에서 글자와 도형을 더할 수도 있습니다.': [
    'You can also add text and shapes from the “Shapes” tab.',
    '「図形」タブから文字や図形を加えることもできます。',
  ],
  '선택한 클립 빠른 편집': ['Quick edits of the selected clip', '選択したクリップのクイック編集'],
  앞으로: ['Bring forward', '前面へ'],
  뒤로: ['Send backward', '背面へ'],
  '화면·다른 이미지의 가장자리와 중앙에 맞춤 · Alt 키로 일시 해제': [
    'Snaps to the edges and centers of the canvas and of other images · Hold Alt to turn off',
    '画面やほかの画像の端・中央に吸着 · Altキーで一時解除',
  ],
  '장면 검색': ['Scene search', 'シーン検索'],
  프레임: ['Frame', 'フレーム'],
  반복: ['Loop', 'ループ'],
  처음으로: ['Go to start', '先頭へ'],
  처음부터: ['From the start', '最初から'],
  '이전 프레임 (,)': ['Previous frame (,)', '前のフレーム (,)'],
  '이전 프레임': ['Previous frame', '前のフレーム'],
  '재생/일시정지 (Space)': ['Play or pause (Space)', '再生/一時停止 (Space)'],
  재생: ['Play', '再生'],
  '다음 프레임 (.)': ['Next frame (.)', '次のフレーム (.)'],
  '다음 프레임': ['Next frame', '次のフレーム'],
  '확대한 타임라인을 재생 위치가 가운데 오도록 이동합니다.': [
    'Scrolls the zoomed timeline so the playhead is in the middle.',
    '拡大したタイムラインを、再生位置が中央に来るように動かします。',
  ],
  '현재 위치로': ['Go to playhead', '再生位置へ'],
  '켜면 재생 위치가 출력 시작과 끝 사이에서만 움직입니다. 끄면 타임라인 전체를 자유롭게 이동합니다.': [
    'On: the playhead stays between the output start and end. Off: it moves freely across the whole timeline.',
    'オンにすると再生位置は出力の開始と終了の間だけを動きます。オフにするとタイムライン全体を自由に動きます。',
  ],
  '출력 구간 안에서': ['Within output', '出力範囲内で'],
  '믹서: 들리는 음량(LUFS)과 피크. 클릭하면 트랙 볼륨·좌우 위치·솔로와 마스터 볼륨·리미터·음량 맞춤': [
    'Mixer: loudness you hear (LUFS) and peak. Click for track volume, pan and solo, master volume, limiter and loudness matching',
    'ミキサー: 聞こえる音量(LUFS)とピーク。クリックするとトラックの音量・左右位置・ソロと、マスター音量・リミッター・音量合わせ',
  ],
  믹서: ['Mixer', 'ミキサー'],
  '축소 (⌘/Ctrl −)': ['Zoom out (⌘/Ctrl −)', '縮小 (⌘/Ctrl −)'],
  축소: ['Zoom out', '縮小'],
  '화면에 맞춤 (⌘/Ctrl 0)': ['Fit to screen (⌘/Ctrl 0)', '画面に合わせる (⌘/Ctrl 0)'],
  '확대 (⌘/Ctrl +, 미리보기를 클릭한 뒤)': [
    'Zoom in (⌘/Ctrl +, after clicking the preview)',
    '拡大（⌘/Ctrl +、プレビューをクリックした後）',
  ],
  확대: ['Zoom in', '拡大'],
  '전체화면으로 보기 (F)': ['Full screen (F)', '全画面で見る (F)'],
  '전체화면으로 보기': ['Full screen', '全画面で見る'],
  '크기 프리셋': ['Size presets', 'サイズのプリセット'],
  '세로 720p · 720×1280': ['Portrait 720p · 720×1280', '縦 720p · 720×1280'],
  '세로 1080p · 1080×1920': ['Portrait 1080p · 1080×1920', '縦 1080p · 1080×1920'],
  '정사각형 · 1024×1024': ['Square · 1024×1024', '正方形 · 1024×1024'],
  '정사각형 · 1080×1080': ['Square · 1080×1080', '正方形 · 1080×1080'],
  '직접 입력': ['Custom', '直接入力'],
  가로: ['Width', '横'],
  세로: ['Height', '縦'],
  적용: ['Apply', '適用'],
  '프레임 속도': ['Frame rate', 'フレームレート'],
  '전체 장면 길이': ['Total length', '全体の長さ'],
  '출력 구간 밖 · 영상에 들어가지 않는 장면입니다': [
    'Outside the output range · This frame is not exported',
    '出力範囲の外 · 書き出されない場面です',
  ],
  '정렬 위치에 스냅되었습니다.': ['Snapped to an alignment guide.', '整列位置に吸着しました。'],
  '모서리 드래그 · Shift: 현재 비율 유지 · Alt: 중심에서 크기 조절': [
    'Drag to resize · Shift: keep the ratio at a corner · Alt: resize from the center',
    'ドラッグでサイズ変更 · Shift: 角で現在の比率を維持 · Alt: 中心からサイズ変更',
  ],
  ' 크기 조절': [' resize', ' サイズ変更'],
  '끌어서 클립 회전 (Shift: 15°씩, Alt: 세밀하게)': [
    'Drag to rotate the clip (Shift: 15° steps, Alt: fine)',
    'ドラッグしてクリップを回転（Shift: 15°ずつ、Alt: 細かく）',
  ],
  ' 회전': [' rotation', ' 回転'],
  '음높이를 바꾼 미리듣기를 준비했습니다.': [
    'The pitch-shifted preview is ready.',
    'ピッチを変えた試聴を準備しました。',
  ],
  '변환 엔진 내려받는 중 {0}% (처음 한 번만)': [
    'Downloading conversion engine: {0}% (first use only)',
    '変換エンジンをダウンロード中 {0}%（初回のみ）',
  ],
  '스크럽 최적화 중… {0}%': ['Preparing fast seeking… {0}%', '高速シークを準備中… {0}%'],
  'WebGL 미리보기를 사용할 수 없어 기존 방식으로 표시합니다.': [
    'The WebGL preview is not available; the fallback display is used.',
    'WebGLプレビューを使えないため、従来の方法で表示します。',
  ],

  // Gestures and quick actions.
  '끌어서 캔버스 해상도 변경': [
    'Drag to change the canvas resolution',
    'ドラッグしてキャンバスの解像度を変更',
  ],
  '끌어서 그룹 전체 크기 조절': ['Drag to resize the entire group', 'ドラッグしてグループ全体のサイズを変更'],
  선택: ['Selected', '選択'],
  ' · {0}개': [' · {0} {0|clip|clips}', ' · {0}個'],
  '그룹 “{0}” 영역 · 밖은 잘립니다': [
    'Area of the group “{0}” · What lies outside is cut off',
    'グループ「{0}」 · 外側は切り取られます',
  ],
  '회전 중심을 클립 기준으로 정렬했습니다.': [
    'Aligned the rotation pivot to the clip.',
    '回転の中心をクリップに合わせて整列しました。',
  ],
  '확대 고정 위치를 정렬 방향으로 바꿨습니다.': [
    'Moved the zoom anchor to the aligned side.',
    '拡大の固定位置を整列した方向に変えました。',
  ],
  '끝 위치를 캔버스 기준으로 정렬했습니다.': [
    'Aligned the end position to the canvas.',
    '終了位置をキャンバスに合わせて整列しました。',
  ],
  '삭제했습니다.': ['Deleted.', '削除しました。'],
  '"{0}"만 삭제했습니다. 함께 선택한 클립은 그대로입니다.': [
    'Only “{0}” was deleted. The clips selected with it are still there.',
    '「{0}」だけを削除しました。一緒に選択したクリップは残っています。',
  ],

  // The full-screen player.
  '이 브라우저는 전체화면을 지원하지 않습니다.': [
    'This browser does not support full screen.',
    'このブラウザーは全画面表示に対応していません。',
  ],
  '전체화면을 열지 못했습니다.': ['Could not open full screen.', '全画面表示を開けませんでした。'],
  '재생 위치': ['Playhead', '再生位置'],
  '전체화면 끝내기': ['Exit full screen', '全画面表示を終了'],
};
