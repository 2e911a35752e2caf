/*
 * Translates the words of the editor's frame: light and dark mode, theme names, panel titles, the
 * dividers between panels, and panels opened in windows of their own. Each Korean key leads to an
 * English and a Japanese text, which index.ts sorts into one map per language. A key written
 * without quotes, such as 설정, is the same plain string as a quoted one.
 */
import type { Texts } from './texts.ts';

/**
 * Keys must match to the character, including the curly quotes, the middle dots and the single
 * ellipsis sign. "(으)로" carries both forms of a Korean particle, since the name put in {0} may end
 * in a vowel or a consonant. Translations may move the mark: '{0} 이름 변경' with "Intro" becomes
 * "Rename Intro".
 */
export const kit: Texts = {
  '라이트 모드': ['Light mode', 'ライトモード'],
  '다크 모드': ['Dark mode', 'ダークモード'],
  '라이트 모드로 전환': ['Switch to light mode', 'ライトモードに切り替え'],
  '다크 모드로 전환': ['Switch to dark mode', 'ダークモードに切り替え'],
  '클린 슬레이트 (기본 라이트)': ['Clean Slate (default light)', 'クリーンスレート（標準ライト）'],
  '카본 다크 (기본 다크)': ['Carbon Dark (default dark)', 'カーボンダーク（標準ダーク）'],
  '솔라라이즈드 라이트 (웜샌드/블루)': [
    'Solarized Light (Warm Sand/Blue)',
    'ソーラライズドライト（ウォームサンド/ブルー）',
  ],
  '로즈 파인 던 (로즈/아이리스)': ['Rosé Pine Dawn (Rose/Iris)', 'ロゼパインドーン（ローズ/アイリス）'],
  '캣푸친 라떼 (라벤더/모브)': [
    'Catppuccin Latte (Lavender/Mauve)',
    'キャットプチーノラテ（ラベンダー/モーブ）',
  ],
  '도쿄 나이트 (인디고/네온)': ['Tokyo Night (Indigo/Neon)', '東京ナイト（インディゴ/ネオン）'],
  '드라큘라 (다크플럼/핑크)': ['Dracula (Dark Plum/Pink)', 'ドラキュラ（ダークプラム/ピンク）'],
  '에셋 미리보기': ['Asset preview', 'アセットプレビュー'],
  타임라인: ['Timeline', 'タイムライン'],
  에셋: ['Assets', 'アセット'],
  설정: ['Settings', '設定'],
  '{0} · VIMBREL 편집실': ['{0} · VIMBREL Video Editor', '{0} · VIMBREL 編集室'],
  '팝업이 차단됐습니다. 브라우저 주소창에서 이 사이트의 팝업을 허용해 주세요.': [
    'The popup was blocked. Allow popups for this site in your browser’s address bar.',
    'ポップアップがブロックされました。ブラウザーのアドレスバーでこのサイトのポップアップを許可してください。',
  ],
  '⧉ 분리했던 창 {0}개 다시 열기': [
    '⧉ Reopen {0} detached {0|panel|panels}',
    '⧉ 分離していたウィンドウ{0}個を開き直す',
  ],
  '원래 자리로 되돌리기': ['Put the panel back in its place', '元の場所に戻す'],
  '이 패널을 별도 창으로 분리': ['Open this panel in a separate window', 'このパネルを別ウィンドウに分離'],
  일시정지: ['Pause', '一時停止'],
  '에셋 패널 너비 조절': ['Resize the assets panel', 'アセットパネルの幅を調整'],
  '끌어서 에셋 패널 너비 조절': ['Drag to resize the assets panel', 'ドラッグしてアセットパネルの幅を調整'],
  '미리보기와 사이드바 너비 조절': ['Resize the preview and the sidebar', 'プレビューとサイドバーの幅を調整'],
  '끌어서 사이드바 너비 조절 · 방향키 이동 · 더블클릭 초기화': [
    'Drag to resize the sidebar · arrow keys to adjust · double-click to reset',
    'ドラッグしてサイドバーの幅を調整 · 矢印キーで調整 · ダブルクリックでリセット',
  ],
  '미리보기와 타임라인 높이 조절': [
    'Resize the preview and the timeline',
    'プレビューとタイムラインの高さを調整',
  ],
  '끌어서 타임라인 높이 조절 · 방향키 이동 · 더블클릭 초기화': [
    'Drag to resize the timeline · arrow keys to adjust · double-click to reset',
    'ドラッグしてタイムラインの高さを調整 · 矢印キーで調整 · ダブルクリックでリセット',
  ],
  '준비 중…': ['Preparing…', '準備中…'],
  '테마를 “{0}”(으)로 바꿨습니다.': ['Changed the theme to “{0}”.', 'テーマを「{0}」に変更しました。'],
  확인: ['OK', 'OK'],
  '{0} 이름 변경': ['Rename {0}', '{0}の名前を変更'],
};
