/*
 * Holds the wording for scenes on the timeline: their controls, saving and exporting, and the
 * questions asked when clips cross a scene's edges. Two groups read as dialogs, with a title, a
 * question and the answers to it. One asks whether crossing items join the scene, the other how to
 * free a blocked move, by moving clips inside or trimming them.
 */
import type { Texts } from './texts.ts';

export const sceneLane: Texts = {
  '씬\u2060': ['Scenes', 'シーン'],
  '전역 보기': ['Show everything', '全体表示'],
  '＋ 씬': ['＋ Scene', '＋ シーン'],
  '씬 이름': ['Scene name', 'シーン名'],
  '씬 색상': ['Scene color', 'シーンの色'],
  '씬 시작': ['Scene start', 'シーンの開始'],
  '씬 끝': ['Scene end', 'シーンの終了'],
  '씬 크기 조절': ['Resize scene', 'シーンの大きさを変更'],
  '이 씬에 아직 클립이 없습니다': ['No clips in this scene yet', 'このシーンにクリップはまだありません'],
  '씬을 우클릭해 “영역 클립 등록”을 누르거나, 왼쪽 에셋을 여기로 끌어 놓으세요.': [
    'Right-click the scene and choose “Add clips in this range”, or drag assets here from the left.',
    'シーンを右クリックして「範囲内のクリップを追加」を選ぶか、左のアセットをここにドラッグします。',
  ],
  '영역 클립 등록': ['Add clips in this range', '範囲内のクリップを追加'],
  '“{0}” 씬에 클립 {1}개가 들어 있습니다.': [
    'The scene “{0}” holds {1} {1|clip|clips}.',
    'シーン「{0}」にはクリップが{1}個あります。',
  ],
  '내용에 맞추기': ['Fit to contents', '内容に合わせる'],
  '씬 에셋으로 저장': ['Save as scene asset', 'シーンアセットとして保存'],
  '씬 에셋 업데이트': ['Update scene asset', 'シーンアセットを更新'],
  '“{0}” 씬을 보관함에 저장했습니다.': [
    'Saved the scene “{0}” in the library.',
    'シーン「{0}」をライブラリに保存しました。',
  ],
  '씬 영상 내보내기': ['Export scene video', 'シーンの動画を書き出す'],
  '씬 VBRV 저장': ['Save scene VBRV', 'シーンをVBRVで保存'],
  '씬 삭제': ['Delete scene', 'シーンを削除'],
  '씬 경계에 걸친 클립': ['Clips that cross the scene’s edges', 'シーンの境界にまたがるクリップ'],
  '경계에 걸친 항목도 포함할까요? 포함하면 경계 넘기가 허용됩니다.': [
    'Include items that cross the edges? They will be allowed to cross them.',
    '境界にまたがる項目も含めますか？含めると境界を越えられるようになります。',
  ],
  '포함해서 등록': ['Add all', '含めて追加'],
  '완전히 들어온 항목만 등록': ['Add only those fully inside', '完全に入っている項目だけ追加'],
  '씬 밖의 클립이 이동을 막고 있습니다': [
    'Clips outside the scene are blocking the move',
    'シーンの外のクリップが移動を妨げています',
  ],
  '돌출된 클립을 씬 안쪽으로 옮기거나, 씬 경계에 맞춰 자른 뒤 이동할까요?': [
    'Move the clips that extend beyond the scene inside it, or trim them at its edges, before moving?',
    'はみ出したクリップをシーンの内側に移すか、境界で切ってから移動しますか？',
  ],
  '안쪽으로 이동': ['Move inside', '内側へ移動'],
  '돌출분 자르기': ['Trim at the edges', 'はみ出しを切る'],
  '프로젝트가 변경되었습니다. 씬을 다시 이동해 주세요.': [
    'The project changed. Please move the scene again.',
    'プロジェクトが変更されました。シーンをもう一度移動してください。',
  ],
};
