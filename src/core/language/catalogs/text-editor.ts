/*
 * Provides the English and Japanese wordings for editing text boxes, managing fonts, importing and
 * exporting SRT subtitles, and copying a style to other boxes on a track. The Korean sentence
 * serves as the key, and the pair beside it holds the translations. Several messages quote the
 * name of a panel or checkbox, so renaming such a control means updating the sentences that
 * mention it, in each language. The translations carry the meaning rather than each word, and some
 * English ones are shorter than the Korean.
 */
import type { Texts } from './texts.ts';

/**
 * The first key holds a line break between a short title and its explanation, and both
 * translations keep exactly one break in the same role. A plural choice follows the number it
 * names and may cover more than a noun: {0|box uses|boxes use} also changes the verb. Two choices
 * in one sentence are independent, so 2 and 1 give "Copies the 2 ticked aspects to 1 other text
 * box on this track." The speed limits 0.25 and 8 are written into the key and both translations,
 * so a new range has to be entered in all three.
 */
export const textEditor: Texts = {
  '텍스트 박스\n재생 위치에 텍스트 박스를 더하고 화면에 바로 입력합니다.': [
    'Text box\nAdds a text box at the playhead. Type right in the preview.',
    'テキストボックス\n再生位置にテキストボックスを加え、プレビューに直接入力します。',
  ],
  '화면에 바로 입력': ['Type right in the preview', 'プレビューに直接入力'],
  '텍스트 박스를 추가했습니다. 오른쪽 “텍스트 박스” 패널에서 문구와 서식을 바꾸면 화면에 바로 반영됩니다.': [
    'Added a text box. Change its words and style in the “Text box” panel on the right.',
    'テキストボックスを追加しました。右の「テキストボックス」パネルで文言や書式を変えると、すぐ画面に反映されます。',
  ],
  '텍스트 박스 {0}개를 선택했습니다. 바꾸는 서식이 모두에 적용됩니다.': [
    'Selected {0} text {0|box|boxes}. Style changes apply to all of them.',
    'テキストボックスを{0}個選択しています。書式の変更はすべてに適用されます。',
  ],
  '문구가 박스를 넘칩니다. 박스를 키우거나 글자 크기를 줄이세요.': [
    'The words don’t fit the box. Enlarge the box or make the letters smaller.',
    '文字がボックスからはみ出しています。ボックスを広げるか文字を小さくしてください。',
  ],
  '(현재 아이콘)': ['(current icon)', '（現在のアイコン）'],
  문구: ['Words', '文言'],
  '화면에 보이지 않는 텍스트 박스에는 입력할 수 없습니다. 숨겨져 있거나 출력 구간 밖에 있지 않은지 확인하세요.':
    [
      'You can type only into a text box that shows on the canvas. This one may be hidden or outside the output range.',
      '画面に表示されていないテキストボックスには入力できません。非表示になっているか、出力範囲の外にないか確認してください。',
    ],
  '편집할 텍스트 박스를 선택하세요.': [
    'Select a text box to edit.',
    '編集するテキストボックスを選択してください。',
  ],
  '뷰포트에서 텍스트 박스를 더블클릭해 바로 입력합니다. Enter로 줄을 바꾸고 Esc로 마칩니다.': [
    'Double-click a text box in the preview to type. Enter starts a new line, Esc finishes.',
    'プレビューのテキストボックスをダブルクリックすると直接入力できます。Enterで改行、Escで終了します。',
  ],
  '선택한 글자에 서식이 적용됩니다.': [
    'Styles apply to the selected characters.',
    '選択した文字に書式が適用されます。',
  ],
  '글자를 선택하면 선택한 글자에, 선택하지 않으면 전체 문구에 서식이 적용됩니다.': [
    'Styles apply to the selected characters, or to all the words when none are selected.',
    '書式は選択した文字に、選択がなければ文言全体に適用されます。',
  ],

  '기본 글꼴': ['Built-in fonts', '標準フォント'],
  '추가한 글꼴': ['Added fonts', '追加したフォント'],
  '(이 프로젝트에 없는 글꼴)': ['(font not in this project)', '（このプロジェクトにないフォント）'],
  '글꼴 “{0}”을 추가했습니다. 프로젝트 파일에 함께 저장됩니다.': [
    'Added the font “{0}”. It is saved with the project.',
    'フォント「{0}」を追加しました。プロジェクトと一緒に保存されます。',
  ],
  '이 글꼴을 쓰는 텍스트 박스가 {0}개 있습니다. 다른 글꼴로 바꾼 뒤 삭제하세요.': [
    '{0} text {0|box uses|boxes use} this font. Choose another font there before you delete it.',
    'このフォントを使うテキストボックスが{0}個あります。別のフォントに変えてから削除してください。',
  ],
  '글꼴 “{0}”을 프로젝트에서 삭제할까요?': [
    'Delete the font “{0}” from the project?',
    'フォント「{0}」をプロジェクトから削除しますか？',
  ],
  '글꼴 “{0}”을 삭제했습니다. 실행 취소로 되돌릴 수 있습니다.': [
    'Deleted the font “{0}”. You can undo this change.',
    'フォント「{0}」を削除しました。元に戻せます。',
  ],

  '작업이 변경되었습니다. 다시 시도하세요.': [
    'The project has changed meanwhile. Try again.',
    'プロジェクトが変更されました。もう一度お試しください。',
  ],
  '자막을 가져오는 중입니다. 잠시 후 다시 시도하세요.': [
    'Subtitles are being imported. Try again in a moment.',
    '字幕を読み込んでいます。しばらくしてからもう一度お試しください。',
  ],
  '{0} 외 {1}개': ['{0} and {1} more', '{0}ほか{1}件'],
  '배속은 0.25~8, 이동 시간은 숫자로 입력하세요.': [
    'Enter a speed from 0.25 to 8 and a number of seconds to shift by.',
    '速度は0.25～8、移動時間は数値で入力してください。',
  ],
  '이동 시간 때문에 0초보다 앞에 놓이는 자막이 있습니다. 이동 시간을 확인하세요.': [
    'The offset would put a subtitle before 0 seconds. Check the offset.',
    '移動時間によって0秒より前に置かれる字幕があります。移動時間を確認してください。',
  ],
  'SRT 자막을 가져왔습니다. 자막을 선택하면 오른쪽 “텍스트 박스” 패널에서 편집할 수 있습니다.': [
    'Imported the SRT subtitles. Select one to edit it in the “Text box” panel on the right.',
    'SRT字幕を読み込みました。字幕を選択すると、右の「テキストボックス」パネルで編集できます。',
  ],
  'SRT에 포함할 자막이 없습니다. 텍스트 박스를 선택하거나 “텍스트 박스” 패널에서 자막으로 사용을 선택하세요.':
    [
      'There are no subtitles to export as SRT. Select text boxes, or turn on “Use as subtitle” in the “Text box” panel.',
      'SRTに含める字幕がありません。テキストボックスを選択するか、「テキストボックス」パネルで「字幕として使う」をオンにしてください。',
    ],
  '선택한 텍스트 박스 {0}개를 SRT로 내보냈습니다. 문구와 시간만 저장됩니다.': [
    'Exported {0} text {0|box|boxes} as SRT. The file holds only words and times.',
    '選択したテキストボックス{0}個をSRTに書き出しました。保存されるのは文言と時間だけです。',
  ],
  'SRT에는 문구와 시간만 저장됩니다. 스타일·효과는 프로젝트에 저장하세요.': [
    'An SRT file holds only words and times. Save the project to keep styles and effects.',
    'SRTに保存されるのは文言と時間だけです。スタイルやエフェクトはプロジェクトに保存してください。',
  ],

  '(다른 텍스트 박스 {0}개)': ['({0} other text {0|box|boxes})', '（ほかのテキストボックス{0}個）'],
  '(같은 트랙에 다른 텍스트 박스가 없습니다)': [
    '(no other text boxes on this track)',
    '（同じトラックにほかのテキストボックスはありません）',
  ],
  '선택한 {0}개 항목을 같은 트랙의 다른 텍스트 박스 {1}개에 적용합니다.': [
    'Copies the {0} ticked {0|aspect|aspects} to {1} other text {1|box|boxes} on this track.',
    '選んだ{0}項目を、同じトラックのほかのテキストボックス{1}個に適用します。',
  ],
  '다른 텍스트 박스 {0}개는 화면 배율이 달라 글자 크기를 맞춰도 화면에서는 다르게 보입니다. “화면 배율·회전”을 체크하면 같은 크기로 보입니다.':
    [
      '{0} other text {0|box is|boxes are} scaled differently, so the same text size looks different there. Tick “Scale and rotation on screen” to make them match.',
      'ほかのテキストボックス{0}個は画面での倍率が違うため、文字サイズをそろえても違って見えます。「画面上の倍率・回転」を選ぶと同じ大きさで見えます。',
    ],
  '같은 트랙의 텍스트 박스 {0}개에 적용했습니다. 실행 취소로 되돌릴 수 있습니다.': [
    'Applied to {0} text {0|box|boxes} on this track. You can undo this change.',
    '同じトラックのテキストボックス{0}個に適用しました。元に戻せます。',
  ],
  '그중 {0}개는 문구가 박스를 넘쳐 잘립니다.': [
    'In {0} of them the words no longer fit the box and are cut off.',
    'そのうち{0}個は文言がボックスに収まらず、途中で切れます。',
  ],
};
