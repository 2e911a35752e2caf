/*
 * Words the merge command for the user: its label, the reasons it refuses a selection, and how it
 * ended. Each refusal also says what to do or what is allowed, so the translations carry the rule
 * as well as the error.
 */
import type { Texts } from './texts.ts';

/**
 * {0} is the number of merged images. English needs a plural, so {0|image|images} picks a word by
 * that number: 3 gives “Merged 3 images into one”. Japanese uses the counter 枚 and needs no such
 * choice. The curly apostrophe in “can’t” does not end a single-quoted string.
 */
export const merging: Texts = {
  '한 장으로 합치기': ['Merge into one image', '1枚に結合'],
  '그룹 클립은 내부 레이어를 펼쳐 개별 클립을 선택한 뒤 합치세요.': [
    'Open the group and select single clips in it to merge them.',
    'グループを開いて中のクリップを個別に選択してから結合してください。',
  ],
  '합치기는 이미지 클립만 됩니다. 영상이 섞여 있으면 그룹으로 묶어 함께 움직이세요.': [
    'Only image clips can be merged. To move videos along with them, make a group.',
    '結合できるのは画像クリップだけです。動画も一緒に動かすには、グループにしてください。',
  ],
  '조명과 초점 클립은 다른 클립을 바꾸므로 합칠 수 없습니다.': [
    'Lights and focus clips change other clips, so they can’t be merged.',
    'ライトとフォーカスのクリップは他のクリップを変えるため、結合できません。',
  ],
  '숨긴 클립은 합칠 수 없습니다. 트랙을 보이게 하거나 선택에서 빼세요.': [
    'Hidden clips can’t be merged. Show their track, or take them out of the selection.',
    '非表示のクリップは結合できません。トラックを表示するか、選択から外してください。',
  ],
  '같은 그룹 안의 클립끼리만 합칠 수 있습니다.': [
    'Only clips of the same group can be merged.',
    '同じグループのクリップ同士だけ結合できます。',
  ],
  '합치는 동안 클립이 바뀌어 그대로 두었습니다. 다시 합치세요.': [
    'The clips changed while they were being merged, so they stay as they are. Merge them again.',
    '結合中にクリップが変わったため、そのままにしました。もう一度結合してください。',
  ],
  '이미지 {0}개를 한 장으로 합쳤습니다. 맨 위 클립의 효과는 유지되고 보관함에도 추가했습니다. 실행 취소로 되돌릴 수 있습니다.':
    [
      'Merged {0} {0|image|images} into one and added it to the library. The top clip’s effects are kept. You can undo this change.',
      '画像{0}枚を1枚に結合し、ライブラリにも追加しました。一番上のクリップのエフェクトは残ります。元に戻せます。',
    ],
  '합친 이미지가 너무 큽니다. 크기를 줄여 다시 시도하세요.': [
    'The merged image is too large. Reduce its size and try again.',
    '結合画像が大きすぎます。サイズを小さくしてもう一度お試しください。',
  ],
};
