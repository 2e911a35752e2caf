/*
 * Holds the editor's messages about times, undo steps, selection, tracks, clips, groups and
 * refused edits, in three languages. The Korean sentence is itself the key, and its value is a
 * pair with English first and Japanese second. Nothing is computed here: a numbered slot such as
 * {0} stands for a value that is filled in elsewhere, and it keeps its number in all three
 * languages even where the word order differs. As a property lookup is exact, rewording a Korean
 * key, down to a space or a full stop, also means changing the text used to look it up.
 */
import type { Texts } from './texts.ts';

/**
 * A slot like {1|frame|frames} carries an English singular and plural for the number in slot 1: 1
 * gives “1 frame”, 24 gives “24 frames”. Korean and Japanese use the plain slot. Some entries are
 * fragments, so their edge spaces matter: the hour and minute texts end in a space to join what
 * follows, and the English “ added. Right-click…” starts with one because a name goes before it,
 * while Japanese needs none. The marker limit arrives through {0}, but the speed limits 0.25 and 8
 * are written into key and translations, so a changed limit must be edited in all three.
 */
export const session: Texts = {
  '{0} ~ {1}': ['{0} – {1}', '{0}～{1}'],
  '{0} · {1} ~ {2}': ['{0} · {1} – {2}', '{0} · {1}～{2}'],
  '{0} · {1} ~ {2} · 내용은 {3} ~ {4}에만 있습니다.': [
    '{0} · {1} – {2} · Its contents only last from {3} to {4}.',
    '{0} · {1}～{2} · 内容があるのは{3}～{4}だけです。',
  ],
  '에셋을 가져온 뒤 타임라인으로 끌어 놓으세요.': [
    'Import assets, then drag them onto the timeline.',
    'アセットを読み込んでからタイムラインにドラッグしてください。',
  ],
  '예시 이미지를 읽지 못했습니다.': [
    'Could not load the sample images.',
    'サンプル画像を読み込めませんでした。',
  ],

  // Times.
  초: ['s', '秒'],
  '{0}초({1}프레임)': ['{0}s ({1}f)', '{0}秒（{1}フレーム）'],
  '{0} / {1}초 · {2}f': ['{0} / {1}s · {2}f', '{0} / {1}秒 · {2}f'],
  '{0}시간 ': ['{0}h ', '{0}時間 '],
  '{0}분 ': ['{0}min ', '{0}分 '],
  '{0}초': ['{0}s', '{0}秒'],
  '출력 영상 길이 {0} ({1}프레임)': [
    'Output length {0} ({1} {1|frame|frames})',
    '出力の長さ {0}（{1}フレーム）',
  ],
  '출력 구간 {0} ~ {1} ({2})': ['Output range {0} – {1} ({2})', '出力範囲 {0}～{1}（{2}）'],

  // Undo steps.
  변경: ['Change', '変更'],
  '내역 지운 뒤 상태': ['State after clearing history', '履歴を消去した後の状態'],
  '저장할 때 변경 내역도 함께 저장합니다.': [
    'Projects are saved with their edit history.',
    '保存するとき、変更履歴も一緒に保存します。',
  ],
  '다음 저장부터 변경 내역은 빼고 현재 상태만 저장합니다.': [
    'From the next save on, only the current state is saved, without the edit history.',
    '次の保存から、変更履歴を除いて現在の状態だけを保存します。',
  ],
  '변경 내역을 지우고 지금 상태만 남길까요? 실행 취소로 되돌릴 수 없습니다.': [
    'Clear the edit history and keep only the current state? This cannot be undone.',
    '変更履歴を消去して現在の状態だけを残しますか？元に戻すことはできません。',
  ],
  '변경 내역을 지웠습니다. 파일에도 반영하려면 저장하세요.': [
    'Cleared the edit history. Save to clear it in the file too.',
    '変更履歴を消去しました。ファイルにも反映するには保存してください。',
  ],

  // Selection.
  '음성 클립은 함께 선택할 수 없습니다.': [
    'Audio clips cannot be part of this selection.',
    '音声クリップは一緒に選択できません。',
  ],
  '클립 {0}개를 선택했습니다.': ['Selected {0} {0|clip|clips}.', 'クリップを{0}個選択しました。'],
  '효과 {0}개를 선택했습니다.': ['Selected {0} {0|effect|effects}.', 'エフェクトを{0}個選択しました。'],

  // Tracks and effect lanes.
  '등장·퇴장을 옮길 효과 트랙 공간이 부족합니다.': [
    'There are not enough effect tracks to move entrances and exits to.',
    '登場・退場を移すエフェクトトラックが足りません。',
  ],
  '기존 효과가 너무 많아 효과 트랙으로 변환할 수 없습니다.': [
    'There are too many effects to move them to effect tracks.',
    '既存のエフェクトが多すぎるため、エフェクトトラックに変換できません。',
  ],
  '같은 그룹 안에서만 트랙 순서를 바꿀 수 있습니다.': [
    'Tracks can only change places within their own group.',
    '同じグループの中でのみトラックの順序を変えられます。',
  ],
  '빈 트랙을 추가했습니다. 이미지·영상 에셋을 이 트랙에 놓으세요.': [
    'Added an empty track. Drop images or videos on it.',
    '空のトラックを追加しました。画像・動画のアセットをこのトラックに置いてください。',
  ],
  '빈 오디오 트랙을 추가했습니다. 음성 에셋을 이 트랙에 놓으세요.': [
    'Added an empty audio track. Drop audio on it.',
    '空のオーディオトラックを追加しました。音声アセットをこのトラックに置いてください。',
  ],
  '을 추가했습니다. 클립을 우클릭해 효과를 추가하면 빈 효과 트랙에 들어갑니다.': [
    ' added. Right-click a clip to add an effect to an available effect track.',
    'を追加しました。クリップを右クリックしてエフェクトを追加すると、空いているエフェクトトラックに入ります。',
  ],
  '먼저 변형 탭에서 클립을 스프라이트 시트로 설정하세요.': [
    'First set the clip up as a sprite sheet in the “Transform” tab.',
    'まず「変形」タブでクリップをスプライトシートに設定してください。',
  ],
  '텍스트 클립을 선택하세요.': ['Select a text clip.', 'テキストクリップを選択してください。'],
  '원본 연결 해제 후 위치·변형 효과를 추가하세요.': [
    'Use “Unlink from the source” before you add effects that move or transform.',
    '「元とのつながりを解除」してから、位置・変形のエフェクトを追加してください。',
  ],
  '음성 클립에는 소리 효과(덕킹 등)만 넣을 수 있습니다.': [
    'Audio clips only take audio effects, such as ducking.',
    '音声クリップには、ダッキングなどのオーディオエフェクトだけを入れられます。',
  ],
  '소리 효과는 음성 클립에만 넣을 수 있습니다.': [
    'Audio effects only go on audio clips.',
    'オーディオエフェクトは音声クリップにのみ入れられます。',
  ],

  // Commands on clips.
  '다음 마커가 없습니다.': ['There is no next marker.', '次のマーカーはありません。'],
  '이전 마커가 없습니다.': ['There is no previous marker.', '前のマーカーはありません。'],
  '재생 위치에서 클립을 나눴습니다. 각 클립의 배속·효과를 따로 편집하세요.': [
    'Split the clip at the playhead. Speed and effects of the two parts are separate now.',
    '再生位置でクリップを分割しました。速度・エフェクトはクリップごとに編集できます。',
  ],
  '삭제하고 뒤 클립을 당겼습니다.': ['Deleted, and closed the gap.', '削除して後ろのクリップを詰めました。'],
  '빈 구간을 닫았습니다.': ['Closed the gap.', '空きを詰めました。'],
  클립: ['Clip', 'クリップ'],
  레이어: ['Clip', 'クリップ'],
  '{0} 이름을 "{1}"(으)로 바꿨습니다.': ['Renamed {0} to “{1}”.', '{0}の名前を「{1}」に変更しました。'],

  // Groups.
  '그룹 합성에는 WebGL2가 필요합니다.': [
    'Groups need WebGL2 to be shown.',
    'グループの表示にはWebGL2が必要です。',
  ],
  '그룹 클립을 만들었습니다. 클립의 화살표로 내부 레이어를 펼치고, 그룹 클립을 선택해 전체 효과를 편집하세요.':
    [
      'Grouped the clips. The group’s arrow shows them; select the group itself to give effects to all of them.',
      'クリップをグループにしました。矢印で中のクリップを開けます。グループを選ぶと全体のエフェクトを編集できます。',
    ],
  '그룹을 해제했습니다. 내부 클립을 복원하고 그룹의 배치·효과를 제거했습니다.': [
    'Ungrouped. The clips inside are back, without the group’s placement and effects.',
    'グループを解除しました。中のクリップを元に戻し、グループの配置・エフェクトを取り除きました。',
  ],
  '그룹을 해제했습니다 ({0}개 클립).': [
    'Ungrouped {0} {0|clip|clips}.',
    'グループを解除しました（クリップ{0}個）。',
  ],
  '그룹 소속을 변경했습니다.': ['Moved between groups.', '所属するグループを変更しました。'],
  '대상 그룹 선택': ['Choose a group', '対象のグループを選択'],
  '트랙 전체를 그룹에서 꺼내기': ['Move the whole track out of the group', 'トラック全体をグループから出す'],
  '트랙을 그룹으로 이동…': ['Move track to group…', 'トラックをグループへ移動…'],

  // Edits that the document refuses.
  '“{0}” 클립이 지울 구간에 걸쳐 있어 뒤 클립을 당길 수 없습니다. 그 부분도 함께 선택하세요. 더 긴 클립은 먼저 나누세요.':
    [
      '“{0}” lies across the deleted time, so later clips can’t close the gap. Select that part of it, too: split it first if it is longer.',
      '「{0}」が削除する範囲にまたがっているため、後ろのクリップを詰められません。その部分も一緒に選択してください。長いクリップは先に分割します。',
    ],
  '끝 시간이 정해지지 않은 클립입니다. 먼저 길이를 정하세요.': [
    'This clip has no end yet. Set its length first.',
    'このクリップは終了時間が決まっていません。先に長さを決めてください。',
  ],
  '그룹 안의 영상에는 정지 프레임을 넣을 수 없습니다. 먼저 그룹을 해제하세요.': [
    'A freeze frame can’t be inserted inside a group. Ungroup it first.',
    'グループ内の動画には静止フレームを挿入できません。先にグループを解除してください。',
  ],
  '프로젝트에 없는 항목입니다. 그사이 삭제되었을 수 있습니다.': [
    'That isn’t in the project. It may have been deleted in the meantime.',
    'プロジェクトにない項目です。その間に削除された可能性があります。',
  ],
  '이 씬의 에셋이 보관함에 없습니다. 새 씬 에셋으로 저장하세요.': [
    'The library doesn’t have this scene’s asset. Save the scene as a new one.',
    'このシーンのアセットはライブラリにありません。新しいシーンアセットとして保存してください。',
  ],
  '재생 위치가 이미 씬 안에 있습니다.': [
    'The playhead is already inside a scene.',
    '再生位置はすでにシーンの中にあります。',
  ],
  '여기에는 씬을 넣을 자리가 없습니다.': [
    'There is no room for a scene here.',
    'ここにはシーンを置く場所がありません。',
  ],
  '씬끼리 겹칠 수 없습니다.': ['Scenes can’t overlap.', 'シーン同士は重ねられません。'],
  '씬을 그 시간으로 옮길 수 없습니다.': [
    'The scene can’t move to that time.',
    'シーンをその時間には移動できません。',
  ],
  '씬의 이름과 시작·끝 시간을 확인하세요.': [
    'Check the scene’s name, start and end.',
    'シーンの名前と開始・終了時間を確認してください。',
  ],
  '“{0}” 클립은 씬 밖으로 나갈 수 없습니다.': [
    '“{0}” can’t leave its scene.',
    '「{0}」はシーンの外に出せません。',
  ],
  '1920x1080/30처럼 너비x높이/FPS로 입력하세요.': [
    'Type width x height / FPS, such as 1920x1080/30.',
    '1920x1080/30のように、幅x高さ/FPSで入力してください。',
  ],
  '“{0}” 클립은 다른 씬에 속해 있습니다.': [
    '“{0}” belongs to another scene.',
    '「{0}」は別のシーンに属しています。',
  ],
  '서로 다른 씬의 클립은 한곳에 모을 수 없습니다.': [
    'Clips of different scenes can’t be put together.',
    '異なるシーンのクリップは一緒にできません。',
  ],
  '같은 그룹 안에 있는 클립끼리만 묶을 수 있습니다.': [
    'Only clips inside the same group can be grouped.',
    'グループにできるのは、同じグループ内のクリップ同士だけです。',
  ],
  '옮기면 클립이 화면에서 제자리를 지킬 수 없어 그대로 두었습니다.': [
    'Not moved: the clip couldn’t keep its place in the picture there.',
    '移動すると画面上の位置を保てないため、そのままにしました。',
  ],
  '타임라인이 시작하기 전에 끝나는 클립은 그룹에서 꺼낼 수 없습니다.': [
    'A clip that ends before the timeline starts can’t leave its group.',
    'タイムラインの開始前に終わるクリップは、グループから出せません。',
  ],
  '반복을 끈 뒤 그룹에서 꺼내세요.': [
    'Turn off “Loop playback”, then take the clip out of the group.',
    '「ループ再生」をオフにしてからグループから出してください。',
  ],
  '타임라인이 시작하기 전에 시작하는 클립은 묶을 수 없습니다.': [
    'Clips that start before the timeline does can’t be grouped.',
    'タイムラインの開始より前に始まるクリップはグループ化できません。',
  ],
  '마커는 {0}개까지 넣을 수 있습니다.': [
    'A project holds up to {0} markers.',
    'マーカーは{0}個まで追加できます。',
  ],
  '그룹 안의 클립이 한 프레임보다 짧아져 바꾸지 않았습니다.': [
    'Not changed: a clip inside the group would get shorter than a frame.',
    'グループ内のクリップが1フレームより短くなるため、変更しませんでした。',
  ],
  '그룹 안의 배속이 0.25~8배를 벗어나 바꾸지 않았습니다.': [
    'Not changed: speeds inside the group must stay between 0.25× and 8×.',
    'グループ内の速度が0.25～8倍を超えるため、変更しませんでした。',
  ],
};
