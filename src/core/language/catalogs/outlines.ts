import type { Texts } from './texts.ts';

/** Framing, picking and bending clips by what is visible of them. */
export const outlines: Texts = {
  '윤곽이 너무 복잡해 원본 사각형을 사용합니다.': [
    'The outline is too complex, so the whole rectangle is used.',
    '輪郭が複雑すぎるため、元の四角形を使います。',
  ],
  '픽셀을 읽을 수 없어 원본 사각형을 사용합니다.': [
    'The pixels cannot be read, so the whole rectangle is used.',
    'ピクセルを読み取れないため、元の四角形を使います。',
  ],
  '그림이 전부 투명해 원본 사각형을 사용합니다.': [
    'The image is fully transparent, so the whole rectangle is used.',
    '画像がすべて透明なため、元の四角形を使います。',
  ],
  '윤곽을 분석하는 중…': ['Analyzing the outline…', '輪郭を分析中…'],
  '영상의 투명 영역을 프레임마다 따라갑니다. 색·투명도·선은 만든 도형에서 조절하고 위치·변형은 원본을 따릅니다.':
    [
      'Follows the visible area of the video in every frame. Set color, opacity and line on the new shape; its position and transform follow the source.',
      '動画の見える範囲をフレームごとに追います。色・不透明度・線は作った図形で調整し、位置と変形は元に従います。',
    ],
  '색·선은 독립적으로 조절하고 위치·변형은 원본을 따릅니다.': [
    'Color and line are set on the shape; its position and transform follow the source.',
    '色と線は図形で調整し、位置と変形は元に従います。',
  ],
  '현재 프레임의 모양으로 독립 도형을 만듭니다.': [
    'Makes an independent shape of what this frame shows.',
    '現在のフレームの形で独立した図形を作ります。',
  ],
  '클립이 보이는 프레임에서 윤곽을 만드세요.': [
    'Make the outline at a frame where the clip is visible.',
    'クリップが見えるフレームで輪郭を作ってください。',
  ],
  '윤곽을 찾지 못했습니다.': ['No outline was found.', '輪郭が見つかりませんでした。'],
  '영상 · 윤곽 도형': ['Video · contour shape', '動画 · 輪郭図形'],
  '윤곽 생성과 정확한 클릭 판정에는 WebGL2가 필요합니다.': [
    'Contour shapes and precise picking need WebGL2.',
    '輪郭の作成と正確なクリック判定にはWebGL2が必要です。',
  ],
  '투명 배경 영상의 모양을 프레임마다 따라가는 윤곽 도형을 만듭니다.': [
    'Creates a contour shape that follows a video with a transparent background frame by frame.',
    '背景が透明な動画の形をフレームごとに追う輪郭図形を作ります。',
  ],
  '투명 영역을 분석하는 중…': ['Analyzing transparency…', '透明領域を分析中…'],
  '원본 픽셀과 배치는 유지됩니다.': [
    'The source’s pixels and placement stay as they are.',
    '元のピクセルと配置は変わりません。',
  ],
  '위치·변형은 원본을 따릅니다.': ['Position and transform follow the source.', '位置と変形は元に従います。'],

  '윤곽 격자 · 퍼펫 핀': ['Outline mesh · Puppet pin', '輪郭メッシュ · パペットピン'],
  '핀을 움직이는 방식': ['How pins move', 'ピンの動かし方'],
  '스타일 (간단)': ['Style (simple)', 'スタイル（簡単）'],
  '키프레임 (직접)': ['Keyframes (manual)', 'キーフレーム（手動）'],
  '① 격자를 눌러 핀을 놓고 끌어당기세요. ② 아래에서 움직임 스타일을 고르면 그 모양으로 당겨졌다 돌아오는 움직임이 만들어집니다. 핀 우클릭: 삭제':
    [
      '① Press the mesh to place a pin, then drag it. ② Pick a motion style below: the image is pulled that way and springs back. Right-click a pin: delete',
      '① メッシュを押してピンを置き、引っ張ります。② 下で動きのスタイルを選ぶと、その形に引っ張られて戻る動きになります。ピンを右クリック: 削除',
    ],
  '① 격자를 눌러 핀을 놓고 끌어당기세요. ② 재생 위치(빨간 선)를 옮겨 다시 끌면 그 시점의 모양이 저장되어 움직임이 됩니다. 핀 우클릭: 삭제 · 핀 더블클릭: 원래대로':
    [
      '① Press the mesh to place a pin, then drag it. ② Move the playhead (red line) and drag again: each shape is saved for its moment, and together they make the motion. Right-click a pin: delete · Double-click a pin: back to rest',
      '① メッシュを押してピンを置き、引っ張ります。② 再生位置（赤い線）を動かしてまた引っ張ると、その時点の形が保存されて動きになります。ピンを右クリック: 削除 · ピンをダブルクリック: 元に戻す',
    ],
  '새 핀': ['New pins', '新しいピン'],
  '당기는 핀': ['Pull pin', '引っ張るピン'],
  '고정 핀': ['Fixed pin', '固定ピン'],
  '움직임 스타일': ['Motion style', '動きのスタイル'],
  스쿼시·스트레치: ['Squash & stretch', 'スクワッシュ＆ストレッチ'],
  '통통 튕김': ['Bounce', '弾む'],
  '부드럽게 원위치': ['Ease back', 'なめらかに戻る'],
  '당긴 채로 유지': ['Stay pulled', '引っ張ったまま'],
  '스타일 취소': ['Undo style', 'スタイルを取り消す'],
  '스타일을 적용하기 전의 핀 모양으로 되돌립니다.': [
    'Brings the pins back to how they were before the style.',
    'スタイルを適用する前のピンの形に戻します。',
  ],
  '당김 모양': ['Pull shape', '引っ張る形'],
  '부드럽게 (혹)': ['Smooth (bump)', 'なめらか（ふくらみ）'],
  '뾰족하게 (꼬집기)': ['Sharp (pinch)', '鋭く（つまむ）'],
  '선택 핀 {0}': ['Selected pin {0}', '選択中のピン {0}'],
  '격자에서 핀을 선택하세요.': ['Select a pin on the mesh.', 'メッシュでピンを選んでください。'],
  '이 핀 원래대로': ['Reset this pin', 'このピンを戻す'],
  '재생 위치에서 선택한 핀을 원래 자리로 돌립니다. 핀을 두 번 눌러도 됩니다.': [
    'Puts the selected pin back to rest at the playhead. Double-clicking the pin does the same.',
    '再生位置で選択中のピンを元の位置に戻します。ピンをダブルクリックしても戻せます。',
  ],
  '모든 핀 원래대로': ['Reset all pins', 'すべてのピンを戻す'],
  '재생 위치에서 모든 핀을 원래 자리로 돌립니다.': [
    'Puts all pins back to rest at the playhead.',
    '再生位置ですべてのピンを元の位置に戻します。',
  ],
  '핀 고정 전환': ['Fix / free', '固定を切り替え'],
  '선택 핀 삭제': ['Delete pin', 'ピンを削除'],
  '핀 전체 초기화': ['Remove all pins', 'ピンをすべて消す'],
  '누르는 동안 직전 키프레임 보기 (Alt)': [
    'Hold to see the previous keyframe (Alt)',
    '押している間、前のキーフレームを表示 (Alt)',
  ],
  '세부 설정': ['Details', '詳細設定'],
  '복원 방식': ['Return', '戻り方'],
  '탄성 복원': ['Spring back', '弾んで戻る'],
  '당긴 모양 유지': ['Keep the pulled shape', '引っ張った形を保つ'],
  '격자 밀도': ['Mesh density', 'メッシュの密度'],
  '영향 범위(긴 변 %)': ['Reach (% of long side)', '影響範囲（長辺の%）'],
  '당기는 시간(구간 %)': ['Pull time (% of range)', '引く時間（範囲の%）'],
  '복원 진동 횟수': ['Swings on return', '戻るときの揺れの回数'],
  '진동 감쇠': ['Damping', '揺れの減衰'],
  '당김 가로(원본 폭 %)': ['Pull X (% of width)', '引き 横（元の幅の%）'],
  '당김 세로(원본 높이 %)': ['Pull Y (% of height)', '引き 縦（元の高さの%）'],
  '구간 뒤에도 당긴 모양 유지': ['Keep the shape after the range', '範囲の後も形を保つ'],
  '핀 변형에는 WebGL2가 필요합니다.': ['Pins need WebGL2.', 'ピンによる変形にはWebGL2が必要です。'],
  '윤곽 격자를 준비하는 중…': ['Preparing the outline mesh…', '輪郭メッシュを準備中…'],
  '이미지 픽셀을 읽지 못해 핀 변형을 적용할 수 없습니다.': [
    'The pixels of the image could not be read, so pins cannot bend it.',
    '画像のピクセルを読み取れないため、ピンで変形できません。',
  ],
  '핀을 편집하려면 효과를 켜고 클립의 표시 구간을 확인하세요.': [
    'To edit pins, turn the effect on and check when the clip is visible.',
    'ピンを編集するには、エフェクトをオンにしてクリップの表示範囲を確認してください。',
  ],
  '그림이 전부 투명해 핀을 놓을 수 없습니다.': [
    'The image is fully transparent, so there is no place for pins.',
    '画像がすべて透明なため、ピンを置けません。',
  ],
  '그림은 재생 위치의 실제 모습입니다. 격자는 현재 모양(강조색)과 원래 모양(노랑)입니다. Alt를 누르는 동안은 직전 키프레임의 모양이 보이고, 현재 모양은 노랑으로 바뀝니다. 직전 키프레임이 없으면 원본이 보입니다.':
    [
      'You see the image as it is at the playhead. The meshes are its current shape (accent color) and its original one (yellow). While you hold Alt, the previous keyframe’s shape shows and the current one turns yellow; without a previous keyframe the original shows.',
      '画像は再生位置での実際の姿です。メッシュは現在の形（強調色）と元の形（黄色）です。Altを押している間は前のキーフレームの形が表示され、現在の形は黄色になります。前のキーフレームがなければ元の画像が表示されます。',
    ],
};
