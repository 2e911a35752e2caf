import type { Texts } from './texts.ts';

export const document: Texts = {
  // The canvas and the document as a whole.
  '캔버스 가로·세로는 64~4096 정수 픽셀이어야 합니다': [
    'Canvas width and height must be whole pixels from 64 to 4096',
    'キャンバスの幅と高さは64〜4096の整数ピクセルで指定してください',
  ],
  '프레임 속도는 1 이상의 정수로 입력하세요': [
    'Enter the frame rate as a whole number of at least 1',
    'フレームレートは1以上の整数で入力してください',
  ],
  '길이는 1프레임 이상이며 지원하는 시간 범위 안이어야 합니다': [
    'The length must be at least one frame and within the supported time range',
    '長さは1フレーム以上で、対応する時間の範囲内にしてください',
  ],
  '출력 구간 오류': ['Invalid output range', '出力範囲が正しくありません'],
  '마스터 설정 오류': ['Invalid master settings', 'マスター設定が正しくありません'],

  // Clips.
  'PNG · JPG · WebP, 지원하는 영상 또는 음성이 포함된 프로젝트가 필요합니다': [
    'The project must contain PNG, JPG or WebP pictures, or supported video or audio',
    'PNG・JPG・WebP、または対応する動画・音声を含むプロジェクトが必要です',
  ],
  '클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.': [
    'The clip id "{0}" is used twice. Every clip needs an id of its own.',
    'クリップID「{0}」が2回使われています。クリップごとに異なるIDが必要です。',
  ],
  '이미지 레이어 ID 오류': ['Invalid clip ID', 'クリップIDが正しくありません'],
  '이미지 크기 정보 오류': ['Invalid picture size', '画像サイズの情報が正しくありません'],
  '이미지 표시 설정 오류': ['Invalid clip visibility', 'クリップの表示設定が正しくありません'],
  '이미지 배치 설정 오류': ['Invalid placement', '配置設定が正しくありません'],
  '이미지 배치 범위 오류: ': ['Placement out of range: ', '配置が範囲外です: '],
  '반전 설정 오류': ['Invalid flip or aspect setting', '反転・縦横比の設定が正しくありません'],
  '영상 트랙 ID 오류': ['Invalid track ID on a clip', 'クリップのトラックIDが正しくありません'],
  '그룹 ID 오류': ['Invalid group ID', 'グループIDが正しくありません'],
  '광원 설정 오류': ['Invalid light source settings', '光源の設定が正しくありません'],
  '원본 미디어 정보 오류': ['Invalid original media', '元のメディアの情報が正しくありません'],
  '스프라이트는 정지 이미지 클립에만 쓸 수 있습니다.': [
    'Sprite sheets only work on still picture clips.',
    'スプライトは静止画クリップでのみ使えます。',
  ],
  '퍼펫 핀은 정적 PNG에 적용할 수 있습니다.': [
    'Puppet pins only work on still PNG pictures.',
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
  '음높이는 -12~12 반음입니다': ['Pitch must be from -12 to 12 semitones', 'ピッチは-12〜12半音です'],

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
};
