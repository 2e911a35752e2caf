/*
 * Supplies the English and Japanese texts for all that concerns the AI agent: errors in the
 * projects it writes, the log of its work, the files its projects need and the deletions it asks
 * for. Each Korean source text is the key under which its pair of translations is found, so
 * rewording one in the code means changing the key here too. The table is plain data without
 * logic; its order has no effect on a lookup.
 */
import type { Texts } from './texts.ts';

/**
 * Each pair holds English first, then Japanese. {0} and {1} mark values, and a translation must
 * use the same plain ones as its key, in any order; {0|frame|frames} adds a singular and a plural
 * form where English needs them. Keys that end in a blank, such as '미디어가 없습니다: ', have something
 * appended to them, so their translations must keep the blank. A text that is the same in all
 * languages, like 'AI: {0} — {1}', still needs its entry because its key is looked up like the
 * others. A key that another area has as well must have the same translations there.
 */
export const agent: Texts = {
  AI: ['Agent', 'AI'],
  광원: ['Light source', '光源'],
  그룹: ['Group', 'グループ'],
  도형: ['Shape', '図形'],
  '레이어 ID 오류: ': ['Invalid clip id: ', 'クリップIDが正しくありません: '],
  '레이어 형식 오류: ': ['This entry is not a clip: ', 'クリップの形式が正しくありません: '],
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
    'An image fill needs a still image.',
    '画像の塗りには静止画が必要です。',
  ],
  '클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.': [
    'The clip id “{0}” is used twice. Each clip needs an id of its own.',
    'クリップID「{0}」が重複しています。クリップごとに異なるIDが必要です。',
  ],
  '트랙 id "{0}"가 두 번 쓰였습니다. 트랙마다 다른 id가 필요합니다.': [
    'The track id “{0}” is used twice. Each track needs an id of its own.',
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
  'AI가 {0} 프레임을 확인했습니다.': ['The AI looked at frame {0}.', 'AIがフレーム{0}を確認しました。'],
  'AI가 {0}개 프레임을 한 장으로 확인했습니다.': [
    'The AI looked at {0} {0|frame|frames} on one sheet.',
    'AIが{0}フレームを1枚で確認しました。',
  ],
  'AI가 에셋 {0}개를 한 장으로 확인했습니다.': [
    'The AI looked at {0} {0|asset|assets} on one sheet.',
    'AIがアセット{0}個を1枚で確認しました。',
  ],
  'AI가 소리 {0}개를 파형으로 확인했습니다.': [
    'The AI looked at the {0|waveform|waveforms} of {0} {0|sound|sounds}.',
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
    'AIがエディターで書き出しました。',
  ],
  'AI가 편집기에서 출력 중입니다…': ['The AI is exporting in the editor…', 'AIがエディターで書き出し中です…'],
  '편집기 출력 완료': ['Exported', '書き出し完了'],
  'AI 요청을 처리하지 못했습니다.': ['A request of the AI failed.', 'AIの依頼を処理できませんでした。'],
  'AI 요청을 처리하지 못했습니다: ': ['A request of the AI failed: ', 'AIの依頼を処理できませんでした: '],
  '이전·이후 비교 · 수정안은 아직 적용하지 않았습니다.': [
    'Before and after · The proposal is not applied yet.',
    '変更前と変更後の比較 · 修正案はまだ適用していません。',
  ],
  '이전 · 현재 저장본': ['the project now', '変更前 · 現在の保存版'],
  '이후 · 수정안 (미적용)': ['what the AI suggests', '変更後 · 修正案（未適用）'],
  '같은 시간·크기·배경': ['same times, sizes and background', '同じ時間・サイズ・背景'],

  // The panel with an agent's work.
  '이 위치로 이동': ['Go there', 'この位置へ移動'],
  '이전 기록 더 보기': ['Show earlier activity', '以前の記録をもっと見る'],
  '뷰어 닫기': ['Close viewer', 'ビューアーを閉じる'],
  '새 AI 활동': ['New AI activity', '新しいAIの活動'],
  'AI가 봐 달라고 한 장면이 있습니다': [
    'The AI asks you to look at something',
    'AIが見てほしい場面があります',
  ],
  'AI 에셋 삭제 요청 {0}개가 승인을 기다립니다': [
    '{0} asset {0|deletion waits|deletions wait} for your approval',
    'AIからのアセット削除の依頼{0}件が承認を待っています',
  ],
  'AI 에이전트 연결': ['Connect an AI agent', 'AIエージェントを接続'],
  'AI 작업 기록을 별도 창에서 보는 중': [
    'AI activity is open in its own window',
    'AI作業記録を別ウィンドウで表示中',
  ],
  '연결된 AI가 확인하고 바꾼 내용': [
    'What the connected AI looked at and changed',
    '接続したAIが確認・変更した内容',
  ],
  '에이전트 작업 폴더: ': ['Agent workspace: ', 'エージェントの作業フォルダー: '],
  '프로젝트 폴더에 AGENTS.md와 CLI 안내를 준비합니다.': [
    'Prepares AGENTS.md and CLI instructions in the project folder.',
    'プロジェクトフォルダーにAGENTS.mdとCLIの案内を準備します。',
  ],
  '에이전트 시작 안내를 복사했습니다. 작업 폴더에서 에이전트를 열고 붙여 넣으세요.': [
    'Copied the startup instructions. Open your agent in the workspace and paste them.',
    'エージェントの開始案内をコピーしました。作業フォルダーでエージェントを開いて貼り付けてください。',
  ],

  // Projects that an agent has written, and the files that they need.
  '프로젝트에 쓸 파일 연결': ['Connect the files of this project', 'プロジェクトで使うファイルを接続'],
  '이 프로젝트가 아래 파일을 사용합니다. 파일을 선택하거나 편집기에 끌어 놓으면 이름으로 연결합니다.': [
    'This project uses the files below. Choose them or drop them on the editor: they are matched by name.',
    'このプロジェクトは次のファイルを使います。ファイルを選択するか、エディターにドロップすると、名前で接続します。',
  ],
  연결됨: ['Connected', '接続済み'],
  '파일 필요': ['File needed', 'ファイルが必要'],
  '불러오지 못함 · 파일 필요': ['Could not load · file needed', '読み込めません · ファイルが必要'],
  '인터넷에 연결되어 있지 않습니다. 연결한 뒤 프로젝트를 다시 열면 저절로 들어옵니다.': [
    'You are not connected to the internet. Open the project again once you are, and they come by themselves.',
    'インターネットに接続されていません。接続してからプロジェクトをもう一度開くと、自動で読み込まれます。',
  ],
  '{0} 불러오는 중…': ['Loading {0}…', '{0}を読み込み中…'],
  '{0} 읽는 중…': ['Reading {0}…', '{0}を読み取り中…'],
  '이름이 맞지 않는 파일: ': ['Files with other names: ', '名前が一致しないファイル: '],
  '프로젝트에 쓸 파일을 연결하세요.': [
    'Connect the files that the project uses.',
    'プロジェクトで使うファイルを接続してください。',
  ],
  '"{0}" 프로젝트를 열었습니다. ⌘/Ctrl+S로 .vbrv 파일에 저장하세요.': [
    'Opened the project “{0}”. Save it as a .vbrv file with ⌘/Ctrl+S.',
    '「{0}」プロジェクトを開きました。⌘/Ctrl+S で .vbrv ファイルに保存してください。',
  ],

  // Deletions that an agent asks for.
  '에이전트 삭제 요청': ['Agent deletion requests', 'エージェントの削除依頼'],
  '에이전트 삭제 요청 {0}개': ['{0} agent deletion {0|request|requests}', 'エージェントの削除依頼 {0}件'],
  '삭제 요청 처리 결과': ['Deletion request resolved', '削除依頼の結果'],
  '허용하기 전에는 에셋을 삭제하지 않습니다.': [
    'Assets stay until you allow their deletion.',
    '許可するまでアセットは削除されません。',
  ],
  '보관함에서 제거할 미사용 에셋': [
    'Unused asset to remove from the library',
    'ライブラリから削除する未使用のアセット',
  ],
  허용: ['Allow', '許可'],
  비허용: ['Deny', '拒否'],
  '{0} 삭제 허용': ['Allow deletion of {0}', '{0}の削除を許可'],
  '{0} 삭제 비허용': ['Deny deletion of {0}', '{0}の削除を拒否'],
  '삭제를 허용했습니다.': ['Deletion allowed.', '削除を許可しました。'],
  '삭제를 비허용했습니다. 에이전트가 CLI에서 확인할 수 있습니다.': [
    'Deletion denied. The agent can read your decision in the CLI.',
    '削除を拒否しました。エージェントはCLIで確認できます。',
  ],
  '에셋이 변경되어 요청을 취소했습니다.': [
    'The asset changed; this request is no longer valid.',
    'アセットが変更されたため、依頼を取り消しました。',
  ],
};
