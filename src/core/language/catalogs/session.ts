import type { Texts } from './texts.ts';

export const session: Texts = {
  '{0} · {1} ~ {2}': ['{0} · {1} – {2}', '{0} · {1} ~ {2}'],
  '에셋을 가져온 뒤 타임라인으로 끌어 놓으세요.': [
    'Import assets, then drag them onto the timeline.',
    'アセットを読み込んでからタイムラインにドラッグしてください。',
  ],
  '예시 이미지를 읽지 못했습니다.': ['Could not load sample images.', 'サンプル画像を読み込めませんでした。'],

  // Times.
  초: ['s', '秒'],
  '{0}초({1}프레임)': ['{0} s (frame {1})', '{0}秒({1}フレーム)'],
  '{0} / {1}초 · {2}f': ['{0} / {1}s · {2}f', '{0} / {1}秒 · {2}f'],
  '{0}시간 ': ['{0} h ', '{0}時間 '],
  '{0}분 ': ['{0} min ', '{0}分 '],
  '{0}초': ['{0}s', '{0}秒'],
  '출력 영상 길이 {0} ({1}프레임)': ['Output length {0} ({1} frames)', '出力の長さ {0} ({1}フレーム)'],
  '출력 구간 {0} ~ {1} ({2})': ['Output range {0} – {1} ({2})', '出力範囲 {0} ～ {1} ({2})'],

  // Undo steps.
  변경: ['Change', '変更'],
  '내역 지운 뒤 상태': ['State after clearing history', '履歴を消去した後の状態'],
  '저장할 때 변경 내역도 함께 저장합니다.': [
    'Edit history will be included when saving.',
    '保存するとき変更履歴も一緒に保存します。',
  ],
  '다음 저장부터 변경 내역은 빼고 현재 상태만 저장합니다.': [
    'Future saves will include only the current state, without edit history.',
    '次の保存から、変更履歴を除いて現在の状態だけを保存します。',
  ],
  '변경 내역을 지우고 지금 상태만 남길까요? 실행 취소로 되돌릴 수 없습니다.': [
    'Clear edit history and keep only the current state? This cannot be undone.',
    '変更履歴を消去して現在の状態だけを残しますか？ 元に戻すことはできません。',
  ],
  '변경 내역을 지웠습니다. 파일에도 반영하려면 저장하세요.': [
    'Edit history cleared. Save to update the project file too.',
    '変更履歴を消去しました。ファイルにも反映するには保存してください。',
  ],

  // Selection.
  '음성 클립은 함께 선택할 수 없습니다.': [
    'Audio clips cannot be selected together for this operation.',
    '音声クリップは一緒に選択できません。',
  ],
  '클립 {0}개를 선택했습니다.': ['{0} clips selected.', 'クリップを{0}個選択しました。'],
  '효과 {0}개를 선택했습니다.': ['{0} effects selected.', 'エフェクトを{0}個選択しました。'],

  // Tracks and effect lanes.
  '등장·퇴장을 옮길 효과 트랙 공간이 부족합니다.': [
    'Not enough effect tracks to move entrance and exit effects.',
    '登場・退場を移すエフェクトトラックが足りません。',
  ],
  '기존 효과가 너무 많아 효과 트랙으로 변환할 수 없습니다.': [
    'Too many existing effects to convert to effect tracks.',
    '既存のエフェクトが多すぎるため、エフェクトトラックに変換できません。',
  ],
  '같은 그룹 안에서만 트랙 순서를 바꿀 수 있습니다.': [
    'Reorder tracks within the same group level.',
    '同じグループの中でのみトラックの順序を変えられます。',
  ],
  '빈 트랙을 추가했습니다. 이미지·영상 에셋을 이 트랙에 놓으세요.': [
    'Empty track added. Drop image or video assets onto it.',
    '空のトラックを追加しました。画像・動画のアセットをこのトラックに置いてください。',
  ],
  '빈 오디오 트랙을 추가했습니다. 음성 에셋을 이 트랙에 놓으세요.': [
    'Added an empty audio track. Drop audio assets on it.',
    '空のオーディオトラックを追加しました。音声アセットをこのトラックに置いてください。',
  ],
  '을 추가했습니다. 클립을 우클릭해 효과를 추가하면 빈 효과 트랙에 들어갑니다.': [
    ' added. Right-click a clip to add an effect to an available effect track.',
    'を追加しました。クリップを右クリックしてエフェクトを追加すると、空いているエフェクトトラックに入ります。',
  ],
  '먼저 변형 탭에서 클립을 스프라이트 시트로 설정하세요.': [
    'First set the clip as a sprite sheet in the Transform tab.',
    'まず変形タブでクリップをスプライトシートに設定してください。',
  ],
  '텍스트 클립을 선택하세요.': ['Select a text clip.', 'テキストクリップを選択してください。'],
  '원본 연결 해제 후 위치·변형 효과를 추가하세요.': [
    'Unlink the source before adding placement or deformation effects.',
    '元のクリップとの連結を解除してから、位置・変形のエフェクトを追加してください。',
  ],
  '음성 클립에는 소리 효과(덕킹 등)만 넣을 수 있습니다.': [
    'Audio clips take sound effects (such as ducking) only.',
    '音声クリップには音のエフェクト（ダッキングなど）だけを入れられます。',
  ],
  '소리 효과는 음성 클립에만 넣을 수 있습니다.': [
    'Sound effects go on audio clips only.',
    '音のエフェクトは音声クリップにのみ入れられます。',
  ],

  // Commands on clips.
  '다음 마커가 없습니다.': ['No next marker.', '次のマーカーはありません。'],
  '이전 마커가 없습니다.': ['No previous marker.', '前のマーカーはありません。'],
  '재생 위치에서 클립을 나눴습니다. 각 클립의 배속·효과를 따로 편집하세요.': [
    'Split the clip at the playhead. Edit each clip’s speed and effects separately.',
    '再生位置でクリップを分割しました。各クリップの速度・効果は別々に編集できます。',
  ],
  '삭제하고 뒤 클립을 당겼습니다.': [
    'Deleted and pulled later clips left.',
    '削除して後ろのクリップを詰めました。',
  ],
  '빈 구간을 닫았습니다.': ['Closed the gap.', '空いた区間を閉じました。'],
  레이어: ['Layer', 'レイヤー'],
  '{0} 이름을 "{1}"(으)로 바꿨습니다.': ['{0} renamed to "{1}".', '{0}の名前を"{1}"に変えました。'],

  // Groups.
  '그룹 합성에는 WebGL2가 필요합니다.': [
    'Group compositing requires WebGL2.',
    'グループの合成にはWebGL2が必要です。',
  ],
  '그룹 클립을 만들었습니다. 클립의 화살표로 내부 레이어를 펼치고, 그룹 클립을 선택해 전체 효과를 편집하세요.':
    [
      'Group clip created. Use its arrow to expand the members; select the clip to edit effects for the whole group.',
      'グループクリップを作りました。クリップの矢印で中のレイヤーを開き、グループクリップを選んで全体の効果を編集してください。',
    ],
  '그룹을 해제했습니다. 내부 클립을 복원하고 그룹의 배치·효과를 제거했습니다.': [
    'Ungrouped. Member clips were restored; the group placement and effects were removed.',
    'グループを解除しました。中のクリップを元に戻し、グループの配置・効果を取り除きました。',
  ],
  '그룹을 해제했습니다 ({0}개 클립).': [
    'Ungrouped {0} clips.',
    'グループを解除しました（{0}個のクリップ）。',
  ],
  '그룹 소속을 변경했습니다.': ['Group membership updated.', 'グループの所属を変えました。'],
  '대상 그룹 선택': ['Choose a group', '対象のグループを選択'],
  '트랙 전체를 그룹에서 꺼내기': ['Move entire track out of group', 'トラック全体をグループから出す'],
  '트랙을 그룹으로 이동…': ['Move track into group…', 'トラックをグループへ移動…'],
};
