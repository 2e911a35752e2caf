import type { Texts } from './texts.ts';

/** What the inspector works out from the selection: values in words, hints and refusals. */
export const settings: Texts = {
  '{0} 효과를 "{1}"에 추가했습니다 ({2}~{3}초).': [
    'Added {0} to the effect track “{1}” ({2}–{3}s).',
    '{0}をエフェクトトラック「{1}」に追加しました（{2}～{3}秒）。',
  ],
  '원본 오디오 포함': ['With original audio', '元の音声を含む'],
  무음: ['Silent', '無音'],
  '음성 편집': ['Audio editing', '音声編集'],

  '출렁임 크기': ['Distortion amount', '揺れの大きさ'],
  빠르기: ['Speed', '速さ'],
  '변화 강도': ['Intensity', '変化の強さ'],
  '떠오르는 높이': ['Float distance', '浮く高さ'],
  '흔들림 폭': ['Shake distance', '揺れの幅'],
  '그림을 고정하고 당긴 뒤 탄성 있게 복원': [
    'Pin and pull the image, then let it spring back',
    '画像を固定して引っ張り、弾むように戻す',
  ],
  '지난 모습이 시간차로 남음': ['Earlier poses linger behind', '過去の姿が時間差で残る'],
  '가우시안·방향·초점·모션 블러': [
    'Gaussian, directional, focus and motion blur',
    'ガウス・方向・フォーカス・モーションぼかし',
  ],
  밝기·대비·채도·색조·색온도: [
    'Brightness, contrast, saturation, hue and temperature',
    '明るさ・コントラスト・彩度・色相・色温度',
  ],
  '지정한 색을 투명하게 (그린 스크린)': [
    'Make a chosen color transparent (green screen)',
    '指定した色を透明にする（グリーンスクリーン）',
  ],
  '투명도가 바뀌고, 도형은 색도 바뀜': [
    'Changes opacity, and a shape’s colors too',
    '不透明度が変わり、図形は色も変わる',
  ],
  '글자·테두리의 색과 투명도를 키프레임으로 조절': [
    'Animate the color and opacity of text and outline',
    '文字・縁取りの色と不透明度をキーフレームで調整',
  ],
  '효과 구간 동안 나타나기': ['Appear during the effect range', 'エフェクト範囲の間に現れる'],
  '효과 구간 동안 사라지기': ['Disappear during the effect range', 'エフェクト範囲の間に消える'],
  '전체가 눌렸다 늘어나는 탄성 변형': [
    'Elastic squash and stretch of the whole image',
    '全体がつぶれて伸びる弾む変形',
  ],
  '표면이 물결치듯 왜곡': ['The surface ripples like water', '表面が波打つようにゆがむ'],
  '위아래로 천천히 부유': ['Drifts slowly up and down', '上下にゆっくり漂う'],
  '빠른 진동으로 흔들림': ['Shakes with fast vibration', '速い振動で揺れる'],
  '시간에 따라 크기 변화': ['The size changes over time', '時間とともに大きさが変わる'],
  '지정한 각도만큼 회전': ['Rotates by a set angle', '指定した角度だけ回る'],
  '직선 또는 곡선 경로로 이동': ['Moves along a straight or curved path', '直線または曲線の経路で移動'],
  '틀은 그대로, 안쪽 화면만 확대·이동': [
    'The frame stays; only the view inside zooms and pans',
    '枠はそのまま、中の画面だけ拡大・移動',
  ],
  '스프라이트 시트의 동작 재생': ['Plays an action of a sprite sheet', 'スプライトシートの動作を再生'],
  '한쪽에서 비추는 빛': ['Light from one side', '片側から照らす光'],
  '효과 없음': ['No effect', 'エフェクトなし'],

  '아래에서 올라오기': ['Rise from below', '下から上がる'],
  '통통 튀어나오기': ['Pop in', 'ポップに現れる'],
  '아래로 내려가기': ['Sink down', '下へ下がる'],
  '통통 사라지기': ['Pop out', 'ポップに消える'],
  '먼저 타임라인에서 클립을 선택하세요. 클립을 우클릭해도 효과를 추가할 수 있습니다.': [
    'Select a clip on the timeline first. You can also right-click a clip to add effects.',
    'まずタイムラインでクリップを選択してください。クリップを右クリックしてもエフェクトを追加できます。',
  ],
  ' · 선택한 클립의 재생 위치에 추가 (클립 우클릭으로도 추가)': [
    ' · Adds it at the playhead of the selected clip (or right-click the clip)',
    ' · 選択したクリップの再生位置に追加（クリップの右クリックでも追加）',
  ],
  '표시 구간 편집': ['Edit visible range', '表示範囲を編集'],
  '초점 클립의 시작과 길이를 편집합니다.': [
    'Edits the start and length of the focus clip.',
    'フォーカスクリップの開始と長さを編集します。',
  ],
  '부분 초점 클립': ['Partial focus clip', '部分フォーカスのクリップ'],
  '{0} · {1}~{2}초': ['{0} · {1}–{2}s', '{0} · {1}～{2}秒'],
  ' · 꺼짐': [' · off', ' · オフ'],
  '작은 크기에서 통통 튀며 원래 크기로 나타납니다.': [
    'Bounces in from a small size to its own.',
    '小さな大きさから弾みながら元の大きさで現れます。',
  ],
  '크기가 통통 튀며 작아진 뒤 사라집니다.': [
    'Bounces down to a small size, then disappears.',
    '弾みながら小さくなって消えます。',
  ],
  '투명도만 서서히 바뀝니다.': ['Only the opacity changes, slowly.', '不透明度だけがゆっくり変わります。'],
  '선택한 방향에서 들어오거나, 그 방향으로 나갑니다.': [
    'Comes in from the chosen direction, or leaves that way.',
    '選んだ方向から入るか、その方向へ出ます。',
  ],
  '클립 시작에 고정됩니다. 오른쪽 끝으로 등장 시간을 조절하세요.': [
    'Stays at the clip’s start. Drag its right edge to set how long the entrance takes.',
    'クリップの始まりに固定されます。右端で登場時間を調整してください。',
  ],
  '클립 끝에 고정됩니다. 왼쪽 시작점으로 퇴장 시간을 조절하세요.': [
    'Stays at the clip’s end. Drag its left edge to set how long the exit takes.',
    'クリップの終わりに固定されます。左端で退場時間を調整してください。',
  ],

  '왼쪽 {0}': ['Left {0}', '左 {0}'],
  '오른쪽 {0}': ['Right {0}', '右 {0}'],

  '크기는 10~1000% 사이로 입력하세요.': [
    'Enter a size between 10 and 1000%.',
    'サイズは10～1000%の間で入力してください。',
  ],
  '바퀴 수는 0 이상으로 입력하세요. 방향은 위의 버튼으로 고릅니다.': [
    'Enter 0 or more turns. Choose the direction with the buttons above.',
    '回転数は0以上で入力してください。方向は上のボタンで選びます。',
  ],
  '각도는 -10000~10000도 사이로 입력하세요.': [
    'Enter an angle between -10000 and 10000°.',
    '角度は-10000～10000度の間で入力してください。',
  ],
  '중심점은 -2000~2000% 사이로 입력하세요.': [
    'Enter a pivot between -2000 and 2000%.',
    '中心点は-2000～2000%の間で入力してください。',
  ],
  '거리는 0~10000px 사이로 입력하세요.': [
    'Enter a distance between 0 and 10000px.',
    '距離は0～10000pxの間で入力してください。',
  ],

  속도: ['Speed', '速度'],
  '전체 길이(초)': ['Total length (s)', '全体の長さ（秒）'],
  '지속 시간(초)': ['Duration (s)', '継続時間（秒）'],
  '시작 애니메이션 시간(초)': ['Entrance animation duration (s)', '登場アニメーションの時間（秒）'],
  '끝 애니메이션 시간(초)': ['Exit animation duration (s)', '退場アニメーションの時間（秒）'],
  '가로 위치': ['Horizontal position', '横の位置'],
  '세로 위치': ['Vertical position', '縦の位置'],
  '크기 배율': ['Scale', '拡大率'],
  ' 슬라이더': [' slider', ' スライダー'],
  '{0}: {1}~{2} 범위로 입력하세요.': [
    '{0}: Enter a value between {1} and {2}.',
    '{0}: {1}～{2}の範囲で入力してください。',
  ],

  '다른 클립과 겹치지 않고 지원하는 시간 안에 들도록 가능한 범위로 맞췄습니다.': [
    'Adjusted to the closest range that is free and within the supported time.',
    'ほかのクリップと重ならず、対応する時間に収まる範囲に合わせました。',
  ],
  '{0} · {1} · {2}부터 {3} 동안 · 선택한 클립 안에서만 적용': [
    '{0} · {1} · from {2} for {3} · applies only within the selected clip',
    '{0} · {1} · {2}から{3}の間 · 選択したクリップの中だけに適用',
  ],
  '효과 트랙': ['Effect track', 'エフェクトトラック'],
  '효과 선택': ['Select effect', 'エフェクトを選択'],
  '효과 구간은 클립 안에 있어야 하고 같은 효과 트랙의 다른 효과와 겹칠 수 없어 가능한 값으로 맞췄습니다.': [
    'An effect must stay inside its clip and cannot overlap others on its effect track, so it was adjusted to the closest possible value.',
    'エフェクト範囲はクリップの中にあり、同じエフェクトトラックのほかのエフェクトと重ならない必要があるため、可能な値に合わせました。',
  ],
  '시작(프레임)': ['Start (frames)', '開始（フレーム）'],
  '길이(프레임)': ['Length (frames)', '長さ（フレーム）'],
  '출력 끝({0})까지 표시됩니다.': [
    'Shown until the output end ({0}).',
    '出力の終わり（{0}）まで表示されます。',
  ],
  '{0}부터 {1} 동안 · {2}에 끝납니다.': ['From {0} for {1} · ends at {2}.', '{0}から{2}まで · 長さ {1}'],
  '타임라인에서 효과 트랙을 추가하세요': [
    'Add an effect track on the timeline',
    'タイムラインでエフェクトトラックを追加してください',
  ],
  ' (끔)': [' (off)', '（オフ）'],
  '미디어 트랙의 효과 트랙 추가를 누른 뒤, 효과 구간을 선택하세요.': [
    'Press “Add effect track” on a media track, then select an effect.',
    'メディアトラックの「エフェクトトラックを追加」を押してから、エフェクトを選択してください。',
  ],
  '선택한 효과 구간: {0} · {1}부터 {2} 동안 ({3}에 끝). 같은 효과 트랙에서는 겹치지 않습니다. 동시에 적용하려면 다른 효과 트랙을 사용하세요.':
    [
      'Selected effect: {0} · from {1} for {2} (ends at {3}). Effects on one effect track never overlap. To apply some at the same time, use another effect track.',
      '選択したエフェクト: {0} · {1}から{2}の間（{3}に終了）。同じエフェクトトラックでは重なりません。同時に適用するには別のエフェクトトラックを使ってください。',
    ],
  '빈 트랙을 선택했습니다. 이미지·영상 에셋을 이 트랙에 놓으면 클립이 생깁니다. 트랙 아래의 효과 트랙 추가로 효과를 준비할 수 있습니다.':
    [
      'An empty track is selected. Drop images or videos on it to make clips. “Add effect track” below it prepares a place for effects.',
      '空のトラックを選択しました。画像・動画アセットをこのトラックに置くとクリップができます。トラックの下の「エフェクトトラックを追加」でエフェクトを準備できます。',
    ],

  '이미지 가운데': ['Image center', '画像の中央'],
  '왼쪽 위 모서리': ['Top left corner', '左上の角'],
  '위쪽 가장자리': ['Top edge', '上の端'],
  '오른쪽 위 모서리': ['Top right corner', '右上の角'],
  '왼쪽 가장자리': ['Left edge', '左の端'],
  '오른쪽 가장자리': ['Right edge', '右の端'],
  '왼쪽 아래 모서리': ['Bottom left corner', '左下の角'],
  '아래쪽 가장자리': ['Bottom edge', '下の端'],
  '오른쪽 아래 모서리': ['Bottom right corner', '右下の角'],
  '이미지 밖의 점': ['Point outside the image', '画像の外の点'],
  '이미지 안의 점': ['Point inside the image', '画像の中の点'],
  '→ {0}초 동안 돕니다 (1초에 {1}°). 속도를 바꾸면 효과 구간 길이가 맞춰집니다.': [
    '→ Turns for {0}s ({1}° per second). Change the speed, and the effect’s length follows.',
    '→ {0}秒間回ります（1秒に{1}°）。速度を変えるとエフェクト範囲の長さが合わせられます。',
  ],
  '이어서 ({0}°)': ['Continue ({0}°)', '続けて（{0}°）'],
  '키프레임 모드: 재생 위치를 옮긴 뒤 화면의 손잡이를 돌리면 그 시점의 각도가 저장됩니다. 점선 상자는 이전 키프레임의 각도입니다.':
    [
      'Keyframe mode: move the playhead, then turn the handle in the preview to save the angle for that moment. The dashed box shows the previous keyframe.',
      'キーフレームモード: 再生位置を動かしてからプレビューのハンドルを回すと、その時点の角度が保存されます。点線の枠は前のキーフレームの角度です。',
    ],
  '끝 각도가 ±10000°를 넘지 않게 바퀴 수를 줄이세요.': [
    'Use fewer turns, so that the end angle stays within ±10000°.',
    '終了角度が±10000°を超えないように回転数を減らしてください。',
  ],
  '바퀴 수를 먼저 입력하세요.': ['Enter the number of turns first.', '先に回転数を入力してください。'],
  '속도는 0보다 크게 입력하세요.': ['Enter a speed above 0.', '速度は0より大きく入力してください。'],
  '클립 끝이나 다음 효과 때문에 {0}초까지만 늘렸습니다. 속도가 그만큼 빨라집니다.': [
    'The end of the clip or the next effect limits it to {0}s, so it turns faster.',
    'クリップの終わりか次のエフェクトのため、{0}秒までしか延ばせませんでした。その分速くなります。',
  ],

  '{0} · 트랙 선택 · 전체 {1}클립': [
    '{0} · track selected · {1} {1|clip|clips} in all',
    '{0} · トラックを選択中 · 全{1}クリップ',
  ],
  '트랙을 선택했습니다. 이 트랙의 클립을 누르면 설정이 여기에 보입니다.': [
    'A track is selected. Click one of its clips to see its settings here.',
    'トラックを選択しました。このトラックのクリップを押すと、設定がここに表示されます。',
  ],
  '빈 오디오 트랙을 선택했습니다. 음성 에셋을 이 트랙에 놓으면 클립이 생깁니다.': [
    'An empty audio track is selected. Drop audio on it to make clips.',
    '空のオーディオトラックを選択しました。音声アセットをこのトラックに置くとクリップができます。',
  ],
  '{0} · 빈 트랙 선택 · 전체 {1}클립': [
    '{0} · empty track selected · {1} {1|clip|clips} in all',
    '{0} · 空のトラックを選択中 · 全{1}クリップ',
  ],
  트랙: ['Track', 'トラック'],
  '선택 없음 · 클립을 누르면 설정이 보입니다 · 전체 {0}클립': [
    'Nothing selected · click a clip to see its settings · {0} {0|clip|clips} in all',
    '選択なし · クリップを押すと設定を表示 · 全{0}クリップ',
  ],
  '선택: 그룹 {0}개 (Shift+클릭으로 추가·해제)': [
    'Selected: a group with {0} {0|clip|clips} (Shift+click to add or remove)',
    '選択中: クリップ{0}個のグループ（Shift+クリックで追加・解除）',
  ],
  '선택: 클립 {0}개 (Shift+클릭으로 추가·해제)': [
    'Selected: {0} {0|clip|clips} (Shift+click to add or remove)',
    '選択中: クリップ{0}個（Shift+クリックで追加・解除）',
  ],
  '효과 트랙: {0} · {1}개': [
    'Effect track: {0} · {1} {1|clip|clips} in all',
    'エフェクトトラック: {0} · 全{1}クリップ',
  ],
  '선택: {0} · {1}개': ['{0} · 1 of {1} {1|clip|clips}', '{0} · 全{1}クリップ'],
  '그룹 · {0}개': ['Group · {0} {0|clip|clips}', 'グループ · {0}個'],
  '선택한 {0}개': ['{0} selected', '選択した{0}個'],
  '그룹 해제': ['Ungroup', 'グループ解除'],
  '선택 {0}개 합치기': ['Merge {0} selected {0|clip|clips}', '選択した{0}個を結合'],
  '그룹 전체 해제': ['Ungroup all', 'グループ全体を解除'],
  '같은 트랙 끝에 클립 복제': [
    'Duplicate the clip at the end of its track',
    '同じトラックの終わりにクリップを複製',
  ],

  '선택한 영상 구간과 배속에 표시 길이를 맞췄습니다.': [
    'The clip now lasts as long as its trimmed source at this speed.',
    '選んだ動画の範囲と速度に表示の長さを合わせました。',
  ],
  '정지 길이(초)': ['Freeze length (s)', '静止の長さ（秒）'],
  '재생 위치의 프레임을 멈춘 클립을 끼워 넣었습니다. 뒤 클립은 그만큼 밀렸습니다.': [
    'Inserted a freeze frame at the playhead. Later clips moved on by its length.',
    '再生位置に静止フレームを挿入しました。後のクリップはその分ずれました。',
  ],
  '선택한 음성 클립': ['Selected audio clip', '選択した音声クリップ'],
  '원본 {0}초 · {1}': ['Source {0}s · {1}', '元の素材 {0}秒 · {1}'],
  '오디오 있음': ['with audio', 'オーディオあり'],
  '오디오 없음': ['no audio', 'オーディオなし'],
  '선택 {0}초 → {1}× 재생 시 {2}초': ['{0}s selected → {2}s at {1}×', '選択 {0}秒 → {1}×で再生すると{2}秒'],
  '소리 켜기': ['Sound on', '音をオン'],
  ' + {0}초 ({1}회차 일부)': [' + {0}s (part of play {1})', ' + {0}秒（{1}回目の一部）'],
  '반복 켜짐 · {0}회 전체{1}': ['Loop on · {0} full {0|play|plays}{1}', 'ループオン · 全体{0}回{1}'],
  '반복 꺼짐 · 마지막 화면 {0}초 유지': [
    'Loop off · the last frame is held for {0}s',
    'ループオフ · 最後の画面を{0}秒保つ',
  ],
  '반복 켜짐 · 표시 구간에서 1회 재생': [
    'Loop on · plays once within the visible range',
    'ループオン · 表示範囲で1回再生',
  ],
  '클립 · 한 번 재생 후 종료': ['Clip · ends after one play', 'クリップ · 1回再生して終了'],
  ' · 표시 구간 끝에서 {0}초까지만 사용': [
    ' · only the first {0}s are used, up to the end of the visible range',
    ' · 表示範囲の終わりの{0}秒までだけ使用',
  ],

  '가운데를 기준으로 사방으로 커지거나 작아집니다.': [
    'Grows or shrinks in all directions from the center.',
    '中央を基準に四方へ大きくなったり小さくなったりします。',
  ],
  '기준점: {0} — 이 지점은 그대로 두고 반대 방향으로 커지거나 작아집니다.': [
    'Anchor: {0} — this point stays, and the clip grows or shrinks away from it.',
    '基準点: {0} — この点はそのままで、反対の方向へ大きくなったり小さくなったりします。',
  ],
  '키프레임 모드: 재생 위치를 옮긴 뒤 화면의 상자를 끌면 그 시점의 크기가 저장됩니다. 점선 상자는 이전 키프레임의 크기입니다.':
    [
      'Keyframe mode: move the playhead, then drag the box in the preview to save the size for that moment. The dashed box shows the previous keyframe.',
      'キーフレームモード: 再生位置を動かしてからプレビューの枠をドラッグすると、その時点のサイズが保存されます。点線の枠は前のキーフレームのサイズです。',
    ],
  '시작 크기 {0}%에서 {1}%로 바뀝니다. ': [
    'Changes from a start size of {0}% to {1}%. ',
    '開始サイズ{0}%から{1}%に変わります。 ',
  ],
  '끝난 뒤에도 크기와 위치가 유지돼, 뒤의 효과와 퇴장이 그 상태에서 이어집니다.': [
    'Size and position stay afterwards, and later effects and the exit go on from there.',
    '終わった後もサイズと位置が保たれ、後のエフェクトと退場はその状態から続きます。',
  ],
  '구간이 끝나면 직전 상태로 돌아갑니다.': [
    'After the range the clip returns to its state before it.',
    '範囲が終わると直前の状態に戻ります。',
  ],

  반음: ['semitones', '半音'],
  '곡선 숨기기': ['Hide curves', 'カーブを隠す'],
  '점을 삭제했습니다.': ['Deleted the point.', '点を削除しました。'],
  '볼륨 곡선을 지웠습니다.': ['Cleared the volume curve.', '音量カーブを消しました。'],
  '음높이 곡선을 지웠습니다.': ['Cleared the pitch curve.', 'ピッチカーブを消しました。'],
  '곡선 휘기 {0}': ['Bend {0}', 'カーブの曲げ {0}'],
  '볼륨 곡선 {0}개 지점': ['Volume curve: {0} {0|point|points}', '音量カーブ {0}点'],
  '음높이 곡선 {0}개 지점': ['Pitch curve: {0} {0|point|points}', 'ピッチカーブ {0}点'],
  '구간 {0}s → {1}s': ['Segment {0}s → {1}s', '区間 {0}s → {1}s'],

  밝기: ['Brightness', '明るさ'],
  대비: ['Contrast', 'コントラスト'],
  채도: ['Saturation', '彩度'],
  색조: ['Hue', '色相'],
  '색온도 (따뜻하게 +)': ['Temperature (warmer +)', '色温度（暖かく +）'],
  '틴트 (자홍 +)': ['Tint (magenta +)', 'ティント（マゼンタ +）'],
  'LUT 강도': ['LUT strength', 'LUTの強さ'],
  '투명하게 할 범위': ['Keyed range', '透明にする範囲'],
  '가장자리 부드럽게': ['Edge softness', '縁をなめらかに'],
  '색 번짐 제거': ['Spill removal', '色かぶり除去'],
  '이 막대 동안 기준보다 작은 소리(숨소리·잡음)를 줄입니다.': [
    'During this effect, sounds quieter than the threshold (breaths, hiss) are turned down.',
    'このエフェクトの間、基準より小さい音（息・雑音）を下げます。',
  ],
  '이보다 작으면 잡음으로 봄': ['Treat quieter than this as noise', 'これより小さいと雑音とみなす'],
  '잡음 줄이는 양': ['Noise reduction', '雑音を下げる量'],
  '이 막대 동안 저음·중음·고음 크기를 바꿉니다. 웅웅거리면 저음 자르기를 올리세요.': [
    'During this effect, bass, mid and treble are changed. If the sound rumbles, raise the low cut.',
    'このエフェクトの間、低音・中音・高音の大きさを変えます。こもるときは低音カットを上げてください。',
  ],
  '저음 자르기 (0 = 끔)': ['Low cut (0 = off)', '低音カット（0 = オフ）'],
  '저음 (120 Hz)': ['Bass (120 Hz)', '低音（120 Hz）'],
  '중음 (1 kHz)': ['Mid (1 kHz)', '中音（1 kHz）'],
  '고음 (6 kHz)': ['Treble (6 kHz)', '高音（6 kHz）'],
  '이 막대 동안 큰 소리는 누르고 전체를 키워 크기를 고르게 맞춥니다.': [
    'During this effect, loud parts are held down and the whole is raised, for an even level.',
    'このエフェクトの間、大きい音を抑えて全体を上げ、大きさをそろえます。',
  ],
  '기준 크기 (이보다 크면 누름)': [
    'Threshold (louder than this is held down)',
    '基準の大きさ（これより大きいと抑える）',
  ],
  '누르는 정도': ['Ratio', '抑える強さ'],
  '전체 키우기': ['Makeup gain', '全体を上げる'],
  '이 막대 동안 방이나 홀에서 울리는 느낌을 더합니다. 막대가 끝나도 울림은 자연스럽게 사라집니다.': [
    'During this effect, the sound gets the echo of a room or hall, which fades out naturally afterwards.',
    'このエフェクトの間、部屋やホールで響く感じを加えます。終わった後も響きは自然に消えます。',
  ],
  '울림 양': ['Echo amount', '響きの量'],
  '공간 크기': ['Room size', '空間の大きさ'],
  먹먹함: ['Damping', 'こもり'],
  '키프레임으로 조절 중입니다. 키프레임 값을 수정하세요.': [
    'Animated by keyframes. Edit the keyframe values.',
    'キーフレームで調整中です。キーフレームの値を変更してください。',
  ],
  'LUT 파일이 너무 큽니다.': ['The LUT file is too large.', 'LUTファイルが大きすぎます。'],
  'LUT를 가져왔습니다.': ['LUT imported.', 'LUTを読み込みました。'],

  '음성 트랙의 클립에는 덕킹이 동작하지 않습니다. 배경음악·효과음 클립에 넣으세요.': [
    'Ducking does nothing on clips of a “Voice” track. Put it on a music or sound effects clip.',
    '「音声」トラックのクリップではダッキングは働きません。BGM・効果音のクリップに入れてください。',
  ],
  "말소리를 찾을 트랙이 없습니다. 믹서(재생 버튼 옆)에서 대사 트랙의 역할을 '음성'으로 정하세요.": [
    'There is no track to find speech on. In the mixer (beside “Play”), give the dialogue track the role “Voice”.',
    '話し声を探すトラックがありません。ミキサー（「再生」の横）でセリフのトラックの役割を「音声」にしてください。',
  ],
  '꺼져 있습니다.': ['This effect is off.', 'オフになっています。'],
  '이 막대 안의 말소리 {0}구간에서 줄어듭니다.': [
    'Turned down during speech in {0} {0|place|places} inside this effect.',
    'このエフェクトの中の話し声{0}か所で下がります。',
  ],
  '이 막대 안에는 말소리가 없어 지금은 줄어드는 곳이 없습니다.': [
    'There is no speech inside this effect, so nothing is turned down now.',
    'このエフェクトの中には話し声がないので、今は下がるところがありません。',
  ],
};
