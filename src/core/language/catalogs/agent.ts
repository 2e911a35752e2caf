import type { Texts } from './texts.ts';

export const agent: Texts = {
  광원: ['Light source', '光源'],
  그룹: ['Group', 'グループ'],
  도형: ['Shape', '図形'],
  '레이어 ID 오류: ': ['Invalid clip id: ', 'クリップIDが正しくありません: '],
  '레이어 형식 오류: ': ['Not a clip: entry ', 'クリップの形式が正しくありません: '],
  '레이어에 src 또는 text가 필요합니다: ': [
    'A clip needs src or text: ',
    'クリップにはsrcまたはtextが必要です: ',
  ],
  '링크의 프로젝트를 읽지 못했습니다. 주소가 잘리지 않았는지 확인하세요.': [
    'The project in the link could not be read. Check that the address is complete.',
    'リンクのプロジェクトを読み込めませんでした。アドレスが途切れていないか確認してください。',
  ],
  '미디어가 없습니다: ': ['Missing media: ', 'メディアがありません: '],
  '이미지 채우기에는 정지 이미지가 필요합니다.': [
    'An image fill needs a still picture.',
    '画像の塗りには静止画が必要です。',
  ],
  '클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.': [
    'The clip id "{0}" is used twice. Each clip needs an id of its own.',
    'クリップID「{0}」が重複しています。クリップごとに異なるIDが必要です。',
  ],
  '트랙 id "{0}"가 두 번 쓰였습니다. 트랙마다 다른 id가 필요합니다.': [
    'The track id "{0}" is used twice. Each track needs an id of its own.',
    'トラックID「{0}」が重複しています。トラックごとに異なるIDが必要です。',
  ],
  '프로젝트에 layers 목록이 필요합니다.': [
    'A project needs a list of layers.',
    'プロジェクトにはlayersのリストが必要です。',
  ],

  // What the person reads of an agent's work.
  'AI가 현재 재생 위치와 선택을 확인했습니다.': [
    'The AI looked at the playhead and the selection.',
    'AIが現在の再生位置と選択を確認しました。',
  ],
  'AI가 {0} 프레임을 확인했습니다.': ['The AI looked at frame {0}.', 'AIが{0}のフレームを確認しました。'],
  'AI가 {0}개 프레임을 한 장으로 확인했습니다.': [
    'The AI looked at {0} frames on one sheet.',
    'AIが{0}フレームを1枚で確認しました。',
  ],
  'AI가 에셋 {0}개를 한 장으로 확인했습니다.': [
    'The AI looked at {0} assets on one sheet.',
    'AIがアセット{0}個を1枚で確認しました。',
  ],
  'AI가 소리 {0}개를 파형으로 확인했습니다.': [
    'The AI looked at the waveforms of {0} sounds.',
    'AIが音声{0}個を波形で確認しました。',
  ],
  'AI: {0} — {1}': ['AI: {0} — {1}', 'AI: {0} — {1}'],
  'AI가 {0}을(를) 봐 달라고 합니다.': [
    'The AI asks you to look at {0}.',
    'AIが{0}を見てほしいと言っています。',
  ],
  'AI가 “{0}”(으)로 에셋을 찾았습니다 ({1}개).': [
    'The AI searched the assets for “{0}” ({1} found).',
    'AIが「{0}」でアセットを検索しました（{1}件）。',
  ],
  'AI가 편집기의 공식 출력 엔진을 사용했습니다.': [
    'The AI exported with the editor.',
    'AIがエディタの公式出力エンジンを使用しました。',
  ],
  'AI가 편집기에서 출력 중입니다…': ['The AI is exporting in the editor…', 'AIがエディタで出力中です…'],
  '편집기 출력 완료': ['Exported', 'エディタの出力完了'],
  'AI 요청을 처리하지 못했습니다: ': ['A request of the AI failed: ', 'AIの要求を処理できませんでした: '],
  '이전·이후 비교 · 수정안은 아직 적용하지 않았습니다.': [
    'Before and after · The proposal is not applied yet.',
    '変更前と変更後の比較・修正案はまだ適用していません。',
  ],
  '이전 · 현재 저장본': ['Before · as saved', '変更前・現在の保存版'],
  '이후 · 수정안 (미적용)': ['After · proposal (not applied)', '変更後・修正案（未適用）'],
  '같은 시간·크기·배경': ['same times, sizes and background', '同じ時間・サイズ・背景'],
};
