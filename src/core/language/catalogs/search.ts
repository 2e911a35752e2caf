/*
 * Carries the messages of AI search over assets and over the timeline, from setting up the
 * component to showing matches. The texts follow the stages a user sees: checking, downloading and
 * loading, then analysis progress, results and index status, with cancellation and failure worded
 * separately. Some states have two versions, such as a model that loads with WebGPU or on the
 * slower CPU, and results with or without assets still waiting for analysis. Numbers enter through
 * numbered slots, so a translation can place them where its grammar wants them.
 */
import type { Texts } from './texts.ts';

/**
 * Slots go by number, not by position. For 5 assets, 3 analyzed and 1 unreadable, Korean names the
 * total first, but English reads “Analyzed 3 of 5 assets. 1 could not be read.” A choice may hold
 * several words and use any slot: with 1 result and 4 waiting assets, {1|asset is|assets are}
 * gives “1 AI search result · 4 assets are not analyzed yet.” Keep the slot numbers when
 * rewording, or values land in the wrong place. The two “off” texts differ in that one announces a
 * one-time download, with {0}–{1} as its size range in MB.
 */
export const search: Texts = {
  'AI 검색을 취소했습니다.': ['AI search canceled.', 'AI検索をキャンセルしました。'],
  'AI 검색 엔진을 시작하지 못했습니다. 편집기가 새 버전으로 바뀌었을 수 있으니 페이지를 새로고침한 뒤 다시 시도하세요.':
    [
      'Could not start the AI search engine. The editor may have been updated; reload the page and try again.',
      'AI検索エンジンを起動できませんでした。エディターが更新された可能性があります。ページを再読み込みして、もう一度お試しください。',
    ],
  'AI 검색 모델을 불러오지 못했습니다. ⋯ > AI 검색에서 구성요소를 다시 설치하세요.': [
    'Could not load the AI search model. Install the component again under ⋯ > AI search.',
    'AI検索モデルを読み込めませんでした。⋯ > AI検索でコンポーネントを再インストールしてください。',
  ],
  'AI 검색 중 오류가 났습니다.': ['An error occurred during AI search.', 'AI検索中にエラーが発生しました。'],
  'AI 검색을 완료하지 못했습니다.': ['AI search could not be completed.', 'AI検索を完了できませんでした。'],
  '음성 검색을 사용하려면 편집기를 다시 시작하세요.': [
    'Restart the editor to enable audio search.',
    '音声検索を使うには、エディターを再起動してください。',
  ],
  'AI 검색은 데스크톱 앱에서만 쓸 수 있습니다.': [
    'AI search is available in the desktop app only.',
    'AI検索はデスクトップアプリでのみ使えます。',
  ],
  'AI 검색 구성요소를 내려받지 못했습니다. 인터넷 연결을 확인하고 다시 시도하세요.': [
    'Could not download the AI search component. Check your internet connection and try again.',
    'AI検索コンポーネントをダウンロードできませんでした。インターネット接続を確認して、もう一度お試しください。',
  ],
  '디스크에 AI 모델을 설치할 공간이 없습니다. 공간을 비운 뒤 다시 시도하세요.': [
    'The disk has no room for the AI model. Free up some space, then try again.',
    'ディスクにAIモデルをインストールする空き容量がありません。空きを作ってから、もう一度お試しください。',
  ],
  'AI 검색 구성요소 내려받는 중… {0} / {1} MB (처음 한 번만 받습니다)': [
    'Downloading the AI search component… {0} / {1} MB (first time only)',
    'AI検索コンポーネントをダウンロード中… {0} / {1} MB（初回のみ）',
  ],
  'AI 검색 구성요소를 확인하는 중…': ['Checking the AI search component…', 'AI検索コンポーネントを確認中…'],
  'AI 검색 엔진을 불러오는 중…': ['Loading the AI search engine…', 'AI検索エンジンを読み込み中…'],
  'AI 검색 모델을 불러오는 중… (WebGPU)': [
    'Loading the AI search model… (WebGPU)',
    'AI検索モデルを読み込み中…（WebGPU）',
  ],
  'AI 검색 모델을 불러오는 중… (WebGPU 없음: CPU로 실행해 느립니다)': [
    'Loading the AI search model… (no WebGPU: running on the CPU, slower)',
    'AI検索モデルを読み込み中…（WebGPUなし: CPUで実行するため遅くなります）',
  ],
  '임베딩 중… {0} / {1}': ['Analyzing… {0} / {1}', '分析中… {0} / {1}'],
  '임베딩 준비 중…': ['Preparing the analysis…', '分析を準備中…'],
  '찾을 내용을 입력한 뒤 AI 검색을 누르세요.': [
    'Enter what to find, then press “AI search”.',
    '探す内容を入力してから「AI検索」を押してください。',
  ],
  '이름 검색 · Enter는 AI 검색': ['Name search · Enter for AI search', '名前検索 · EnterでAI検索'],
  'AI 검색 결과 {0}개 · 에셋 {1}개는 아직 임베딩하지 않았습니다.': [
    '{0} AI search {0|result|results} · {1} {1|asset is|assets are} not analyzed yet.',
    'AI検索の結果{0}件 · アセット{1}個はまだ分析していません。',
  ],
  'AI 검색 결과 {0}개': ['{0} AI search {0|result|results}', 'AI 検索の結果 {0} 件'],
  '{0} ({1}) · 사진·영상·음성은 이 기기 안에서만 분석합니다': [
    '{0} ({1}) · images, videos and audio are analyzed only on this device',
    '{0}（{1}）· 画像・動画・音声はこのデバイス内だけで分析します',
  ],
  '꺼져 있습니다. 켜면 AI 검색과 장면 검색을 쓸 수 있고 새 에셋도 백그라운드에서 자동으로 분석합니다.': [
    'Off. Turn it on to use AI search and scene search; new assets are then analyzed automatically.',
    'オフです。オンにするとAI検索とシーン検索を使え、新しいアセットもバックグラウンドで自動的に分析します。',
  ],
  '꺼져 있습니다. 임베딩을 시작하면 AI 검색 구성요소(약 {0}–{1} MB)를 한 번 내려받고 에셋을 분석합니다.': [
    'Off. Turning it on downloads the AI search component once (about {0}–{1} MB) and analyzes the assets.',
    'オフです。オンにすると、AI検索コンポーネント（約{0}–{1} MB）を一度ダウンロードしてアセットを分析します。',
  ],
  '켜져 있습니다. 새로 추가하는 에셋도 바로 임베딩합니다.': [
    'On. New assets are analyzed as you add them.',
    'オンです。新しく追加するアセットもすぐに分析します。',
  ],
  '에셋 {0}개 중 {1}개를 임베딩했습니다. {2}개는 읽지 못했습니다.': [
    'Analyzed {1} of {0} {0|asset|assets}. {2} could not be read.',
    'アセット{0}個のうち{1}個を分析しました。{2}個は読み込めませんでした。',
  ],
  '에셋 {0}개를 모두 임베딩했습니다. 새로 추가하는 에셋도 바로 임베딩합니다.': [
    'All assets are analyzed ({0}). New ones are analyzed as you add them.',
    'アセット{0}個をすべて分析しました。新しく追加するアセットもすぐに分析します。',
  ],
  '먼저 프로젝트를 여세요.': ['Open a project first.', '先にプロジェクトを開いてください。'],
  '프로젝트가 바뀌었습니다. 다시 검색하세요.': [
    'The project changed. Search again.',
    'プロジェクトが変わりました。もう一度検索してください。',
  ],
  '프로젝트 저장을 완료한 뒤 다시 시도하세요.': [
    'Let the project finish saving, then try again.',
    'プロジェクトの保存が終わってから、もう一度お試しください。',
  ],
  '클립이 삭제되었습니다.': ['The clip was deleted.', 'クリップが削除されました。'],
  '{0}초 · {1}프레임': ['{0}s · frame {1}', '{0}秒 · {1}フレーム'],
  '음성 구간 {0}–{1}초': ['Audio interval {0}–{1}s', '音声区間 {0}–{1}秒'],
  '요소·장면 일치': ['Thing and scene match', '要素・シーン一致'],
  '요소 미리보기': ['Preview of the thing', '要素のプレビュー'],
  '장면 미리보기': ['Preview of the scene', 'シーンのプレビュー'],
  '미리보기를 만들지 못했습니다.': ['Could not create the preview.', 'プレビューを作成できませんでした。'],
  '미리보기 불러오는 중…': ['Loading preview…', 'プレビューを読み込み中…'],
  '미리 듣기': ['Listen', '試聴'],
  '일치하는 결과가 없습니다.': ['No matching results.', '一致する結果がありません。'],
  '아직 처리하지 않은 대상 {0}개가 있습니다. 색인을 업데이트하세요.': [
    '{0} {0|item is|items are} not indexed yet. Update the index.',
    'まだ索引にない対象が{0}個あります。索引を更新してください。',
  ],
  '요소 일치': ['Matching things', '要素の一致'],
  '장면 일치': ['Matching scenes', 'シーンの一致'],
  '음성 일치': ['Matching audio', '音声の一致'],
  '완료 {0}/{1} · 변경 {2} · 누락 {3}': [
    'Ready {0}/{1} · Changed {2} · Missing {3}',
    '完了 {0}/{1} · 変更 {2} · 不足 {3}',
  ],
  '음성 {0}/{1}': ['Audio {0}/{1}', '音声 {0}/{1}'],
  '모델 준비 중…': ['Preparing model…', 'モデルを準備中…'],
  '모델 다운로드 중…': ['Downloading model…', 'モデルをダウンロード中…'],
  '요소 분석 중…': ['Analyzing things…', '要素を分析中…'],
  '장면 분석 중…': ['Analyzing scenes…', 'シーンを分析中…'],
  '음성 분석 중…': ['Analyzing audio…', '音声を分析中…'],
  '음성 모델 준비 중…': ['Preparing audio model…', '音声モデルを準備中…'],
  '색인 중…': ['Indexing…', '索引中…'],
  '색인을 취소했습니다.': ['Indexing canceled.', '索引をキャンセルしました。'],
  '색인에 실패했습니다.': ['Indexing failed.', '索引に失敗しました。'],
  '색인 상태': ['Index status', '索引の状態'],
};
