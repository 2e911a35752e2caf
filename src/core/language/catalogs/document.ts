/*
 * Holds the English and Japanese wording for messages about the project data itself: rejected
 * canvas, clip, playback, track and library values, refused edits, and the names of undo steps.
 * The Korean sentence is the key and the pair lists English before Japanese. Many keys are short
 * labels for an invalid value, while the refusals of an edit are full sentences that tell the user
 * what stands in the way. Some keys speak of an image where the translations say clip or media, so
 * take the wider meaning from the translations before rewording either side.
 */
import type { Texts } from './texts.ts';

/**
 * Limits are spelled out in the texts: 64 to 4096 pixels, at least 1 frame per second, -12 to 12
 * semitones and 32 fonts. Changing one means editing the key and both translations along with the
 * check. In `{0} {0|item|items}` the same number also picks the English word, so 1 gives "1 item"
 * and 3 gives "3 items"; Korean and Japanese need no such choice. The placement range key ends in
 * a colon and a space because details follow it. A module that imports this object under its own
 * name hides the browser's global `document` there.
 */
export const document: Texts = {
  // The canvas and the document as a whole.
  '캔버스 가로·세로는 64~4096 정수 픽셀이어야 합니다': [
    'Canvas width and height must be whole pixels from 64 to 4096',
    'キャンバスの幅と高さは64～4096の整数ピクセルで指定してください',
  ],
  '프레임 속도는 1 이상의 정수로 입력하세요': [
    'Enter the frame rate as a whole number of at least 1',
    'フレームレートは1以上の整数で入力してください',
  ],
  '길이는 1프레임 이상이며 지원하는 시간 범위 안이어야 합니다': [
    'The length must be at least one frame and within the supported time range',
    '長さは1フレーム以上で、対応する時間の範囲内にしてください',
  ],
  '되살릴 수 있는 클립이 없습니다.': [
    'None of the clips can be restored.',
    '復元できるクリップがありません。',
  ],
  '온전히 되살리지 못한 항목 {0}개: {1}': [
    '{0} {0|item|items} could not be restored whole: {1}',
    '完全には復元できなかった項目 {0}個: {1}',
  ],
  '출력 구간 오류': ['Invalid output range', '出力範囲が正しくありません'],
  '마스터 설정 오류': ['Invalid master settings', 'マスター設定が正しくありません'],

  // Clips.
  'PNG · JPG · WebP, 지원하는 영상 또는 음성이 포함된 프로젝트가 필요합니다': [
    'The project must contain PNG, JPG or WebP images, or supported video or audio',
    'PNG・JPG・WebP、または対応する動画・音声を含むプロジェクトが必要です',
  ],
  '이미지 레이어 ID 오류': ['Invalid clip ID', 'クリップIDが正しくありません'],
  '이미지 크기 정보 오류': ['Invalid image size', '画像サイズの情報が正しくありません'],
  '이미지 표시 설정 오류': ['Invalid clip visibility', 'クリップの表示設定が正しくありません'],
  '이미지 배치 설정 오류': ['Invalid placement', '配置設定が正しくありません'],
  '이미지 배치 범위 오류: ': ['Placement out of range: ', '配置が範囲外です: '],
  '반전 설정 오류': ['Invalid flip or aspect setting', '反転・縦横比の設定が正しくありません'],
  '영상 트랙 ID 오류': ['Invalid track ID on a clip', 'クリップのトラックIDが正しくありません'],
  '그룹 ID 오류': ['Invalid group ID', 'グループIDが正しくありません'],
  '원본 미디어 정보 오류': ['Invalid original media', '元のメディアの情報が正しくありません'],
  '스프라이트는 정지 이미지 클립에만 쓸 수 있습니다.': [
    'Sprite sheets only work on still image clips.',
    'スプライトは静止画クリップでのみ使えます。',
  ],
  '퍼펫 핀은 정적 PNG에 적용할 수 있습니다.': [
    'Puppet pins only work on still PNG images.',
    'パペットピンは静止PNGに適用できます。',
  ],

  // Playing video and sound.
  '영상 길이 정보 오류': ['Invalid media length', 'メディアの長さの情報が正しくありません'],
  '영상 재생 설정 오류': ['Invalid playback settings', '再生設定が正しくありません'],
  '클립 재생 설정 오류': ['Invalid clip playback setting', 'クリップの再生設定が正しくありません'],
  '영상 투명도 설정 오류': ['Invalid video transparency setting', '動画の透明度設定が正しくありません'],
  '역재생·프리즈 설정 오류': [
    'Invalid reverse or freeze setting',
    '逆再生・フリーズの設定が正しくありません',
  ],
  '역재생·프리즈는 영상 클립에만 쓸 수 있습니다.': [
    'Only video clips can play in reverse or freeze.',
    '逆再生・フリーズは動画クリップでのみ使えます。',
  ],
  '페이드 길이 오류': ['Invalid fade length', 'フェードの長さが正しくありません'],
  '볼륨 곡선 오류': ['Invalid volume curve', '音量カーブが正しくありません'],
  '음높이 곡선 오류': ['Invalid pitch curve', 'ピッチカーブが正しくありません'],
  '덕킹 설정 오류': ['Invalid ducking settings', 'ダッキング設定が正しくありません'],
  '좌우 위치(팬) 오류': ['Invalid pan', 'パンの設定が正しくありません'],
  '음높이는 -12~12 반음입니다': ['Pitch must be from -12 to 12 semitones', 'ピッチは-12～12半音です'],

  // Cutting, moving and pasting clips. The range and lane messages are those of effects.
  '클립을 놓을 시간 범위를 초과했습니다.': [
    'The clip exceeds the supported time range.',
    'クリップが対応する時間の範囲を超えています。',
  ],
  '클립을 놓을 공간이 없습니다.': ['No space to place the clip.', 'クリップを置く空きがありません。'],
  '반복을 끈 뒤 영상 구간 안에서 분할하세요.': [
    'Turn off “Loop playback” and split within the video range.',
    '「ループ再生」をオフにして、動画の範囲内で分割してください。',
  ],
  '클립 안에 재생 위치를 놓고 분할하세요.': [
    'Place the playhead inside a clip to split it.',
    '再生位置をクリップの中に置いて分割してください。',
  ],
  '실제 영상이 재생되는 구간에서 분할하세요.': [
    'Split within the portion where the source video plays.',
    '実際に動画が再生される範囲で分割してください。',
  ],
  '배속·자르기를 적용하면 트랙이 지원하는 시간 범위를 넘습니다.': [
    'The speed or trim change exceeds the track’s supported time range.',
    '速度・トリミングを適用すると、トラックが対応する時間の範囲を超えます。',
  ],
  '클립의 트랙을 찾을 수 없습니다.': [
    'Could not find the clip’s track.',
    'クリップのトラックが見つかりません。',
  ],
  '클립에 효과를 넣을 빈 구간이 없습니다.': [
    'No space for an effect within this clip.',
    'クリップにエフェクトを入れる空きがありません。',
  ],
  '클립을 찾을 수 없습니다.': ['Clip not found.', 'クリップが見つかりません。'],
  '트랙을 찾을 수 없습니다.': ['Track not found.', 'トラックが見つかりません。'],
  '음성은 오디오 트랙에만 놓을 수 있습니다.': [
    'Audio can only go on an audio track.',
    '音声はオーディオトラックにのみ置けます。',
  ],
  '이미지·영상은 미디어 트랙에만 놓을 수 있습니다.': [
    'Images and video can only go on a media track.',
    '画像・動画はメディアトラックにのみ置けます。',
  ],
  '같은 그룹 안에서만 클립을 옮길 수 있습니다.': [
    'Clips can only move within their own group.',
    'クリップは同じグループの中でのみ移動できます。',
  ],
  '옮길 트랙의 같은 시간에 다른 클립이 있습니다.': [
    'Another clip is already there at that time on the other track.',
    '移動先のトラックの同じ時間に別のクリップがあります。',
  ],
  '옮길 효과 트랙의 빈 공간이 부족합니다.': [
    'There is not enough room in the destination effect tracks.',
    '移動先のエフェクトトラックに空きが足りません。',
  ],
  '붙여 넣을 시간 범위를 초과했습니다.': [
    'The pasted clips exceed the supported time range.',
    '貼り付けるクリップが対応する時間の範囲を超えています。',
  ],

  // Tracks.
  '트랙 목록 오류': ['Invalid track list', 'トラック一覧が正しくありません'],
  '트랙 ID 오류': ['Invalid track ID', 'トラックIDが正しくありません'],
  '트랙 표시 설정 오류': ['Invalid track visibility', 'トラックの表示設定が正しくありません'],
  '트랙 종류 오류': ['Invalid track kind', 'トラックの種類が正しくありません'],
  '트랙 믹서 설정 오류': ['Invalid track mixer settings', 'トラックのミキサー設定が正しくありません'],

  // The library.
  '에셋 목록 오류': ['Invalid asset list', 'アセット一覧が正しくありません'],
  '에셋 폴더 목록 오류': ['Invalid asset folder list', 'アセットフォルダー一覧が正しくありません'],
  '에셋 폴더 정보 오류': ['Invalid asset folder', 'アセットフォルダーが正しくありません'],
  '음성 연결 ID 오류': ['Invalid linked audio ID', '音声リンクIDが正しくありません'],
  '글꼴은 최대 32개입니다.': ['A project can have at most 32 fonts.', 'フォントは最大32個です。'],
  '글꼴 정보 오류': ['Invalid font', 'フォントの情報が正しくありません'],

  // Undo steps.
  '시작 상태': ['Initial state', '開始時の状態'],
  '씬 편집': ['Edit scene', 'シーンを編集'],
  '캔버스 {0}×{1} · {2}fps': ['Canvas {0}×{1} · {2}fps', 'キャンバス {0}×{1} · {2}fps'],
  '에셋 가져오기': ['Import assets', 'アセットを読み込む'],
  '에셋 삭제': ['Delete asset', 'アセットを削除'],
  '에셋 폴더 정리': ['Organize asset folders', 'アセットフォルダーを整理'],
  'LUT 추가': ['Add LUT', 'LUTを追加'],
  'LUT 삭제': ['Remove LUT', 'LUTを削除'],
  '글꼴 추가': ['Add font', 'フォントを追加'],
  '글꼴 삭제': ['Remove font', 'フォントを削除'],
  '미디어 트랙 추가': ['Add media track', 'メディアトラックを追加'],
  '미디어 트랙 삭제': ['Delete media track', 'メディアトラックを削除'],
  '트랙 표시 변경': ['Change track visibility', 'トラックの表示を変更'],
  '트랙 이름 변경': ['Rename track', 'トラック名を変更'],
  '효과 트랙 추가': ['Add effect track', 'エフェクトトラックを追加'],
  '효과 트랙 삭제': ['Delete effect track', 'エフェクトトラックを削除'],
  '클립 추가·분할': ['Add or split clip', 'クリップを追加・分割'],
  '클립 삭제': ['Delete clip', 'クリップを削除'],
  '효과 트랙 표시 변경': ['Change effect track visibility', 'エフェクトトラックの表示を変更'],
  '효과 트랙 이름 변경': ['Rename effect track', 'エフェクトトラック名を変更'],
  '효과 추가': ['Add effect', 'エフェクトを追加'],
  '효과 삭제': ['Delete effect', 'エフェクトを削除'],
  '효과 설정·구간 편집': ['Edit effect settings or range', 'エフェクトの設定・範囲を編集'],
  '도형 편집': ['Edit shape', '図形を編集'],
  '텍스트 박스 편집': ['Edit text box', 'テキストボックスを編集'],
  '장면 길이 변경': ['Change total length', '全体の長さを変更'],
  '클립 배치·속성 편집': ['Edit clip placement or properties', 'クリップの配置・プロパティを編集'],
  '트랙 순서·이름 편집': ['Edit track order or names', 'トラックの順序・名前を編集'],

  // Moving scenes.
  '씬 밖으로 돌출된 클립이 다른 클립과 겹칩니다.': [
    'Clips that extend beyond the scene overlap another clip.',
    'シーンからはみ出したクリップが他のクリップと重なります。',
  ],
  '같은 트랙에 씬을 옮길 공간이 부족합니다.': [
    'There is not enough room on the same track to move the scene.',
    '同じトラックにシーンを移動する空きがありません。',
  ],
  '클립이 씬보다 길어 안쪽으로 옮길 수 없습니다.': [
    'The clip is longer than the scene and cannot fit inside.',
    'クリップがシーンより長いため、内側に移動できません。',
  ],
  '씬 안에 남길 수 있는 클립 구간이 없습니다.': [
    'No part of the clip can remain inside the scene.',
    'シーン内に残せる部分がクリップにありません。',
  ],
};
