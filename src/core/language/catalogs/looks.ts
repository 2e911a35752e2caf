/*
 * Gives the English and Japanese wording for Korean interface text about masks, lights, shadows,
 * blend modes, picture outlines and colour tables. The Korean sentence is itself the key, and its
 * value is a pair with English first and Japanese second. The object holds only constant strings,
 * so it keeps no changing state and the order of its groups has no effect on a lookup by key. Its
 * type comes from a type-only import, which leaves nothing to load at run time.
 */
import type { Texts } from './texts.ts';

/**
 * A key has to match the Korean text character for character, so rewording a Korean message means
 * changing its key too. Keys that end in a colon and a space, such as the two range errors, are
 * openings for a detail that follows, and both translations keep that ending. The LUT limits (2 to
 * 129 entries a side, 8 LUTs) are typed into the key and both translations, so a new limit touches
 * three strings. Short keys such as 밝게 carry one sense, here the blend mode “Lighten”; the same
 * word in another sense needs a different key.
 */
export const looks: Texts = {
  // What a refused record says.
  '마스크 설정 오류': ['Invalid mask settings', 'マスクの設定が正しくありません'],
  '빛 설정 오류': ['Invalid light settings', '光の設定が正しくありません'],
  '빛 색 오류': ['Invalid light color', '光の色が正しくありません'],
  '빛 설정 범위 오류: ': ['Light setting out of range: ', '光の設定が範囲外です: '],
  '빛 효과 설정 오류': ['Invalid light effect settings', '光エフェクトの設定が正しくありません'],
  '광원 설정 오류': ['Invalid light source settings', '光源の設定が正しくありません'],
  '그림자 설정 오류': ['Invalid shadow settings', '影の設定が正しくありません'],
  '그림자 색 오류': ['Invalid shadow color', '影の色が正しくありません'],
  '그림자 설정 범위 오류: ': ['Shadow setting out of range: ', '影の設定が範囲外です: '],
  '알 수 없는 합성 방식': ['Unknown blend mode', '不明な描画モードです'],

  // Outlines of pictures.
  '이미지가 커서 윤곽을 분석할 수 없습니다. 원본 사각형을 사용합니다.': [
    'The image is too large to find its outline. Its whole rectangle is used.',
    '画像が大きすぎて輪郭を解析できません。元の四角形を使います。',
  ],
  '윤곽 분석을 완료하지 못했습니다.': [
    'Could not finish finding the outline.',
    '輪郭の解析を完了できませんでした。',
  ],

  // Colour tables.
  '1D LUT는 지원하지 않습니다. 3D .cube 파일을 사용하세요.': [
    '1D LUTs are not supported. Use a 3D .cube file.',
    '1D LUTには対応していません。3Dの.cubeファイルを使用してください。',
  ],
  'LUT 파일 형식 오류': ['Invalid LUT file', 'LUTファイルの形式が正しくありません'],
  'LUT 크기는 2~129입니다.': ['LUT size must be 2 to 129.', 'LUTのサイズは2～129です。'],
  'LUT 점 개수가 크기와 맞지 않습니다.': [
    'The number of LUT entries does not match its size.',
    'LUTの点の数がサイズと一致しません。',
  ],
  'LUT는 최대 8개입니다.': ['A project can hold at most 8 LUTs.', 'LUTは最大8個です。'],
  'LUT 정보 오류': ['Invalid LUT data', 'LUTのデータが正しくありません'],
  'LUT 용량이 너무 큽니다.': ['The LUTs are too large.', 'LUTの容量が大きすぎます。'],

  // Blend modes.
  곱하기: ['Multiply', '乗算'],
  스크린: ['Screen', 'スクリーン'],
  오버레이: ['Overlay', 'オーバーレイ'],
  어둡게: ['Darken', '比較（暗）'],
  밝게: ['Lighten', '比較（明）'],
  '색상 닷지': ['Color dodge', '覆い焼きカラー'],
  '색상 번': ['Color burn', '焼き込みカラー'],
  '하드 라이트': ['Hard light', 'ハードライト'],
  '소프트 라이트': ['Soft light', 'ソフトライト'],
  차이: ['Difference', '差の絶対値'],
  제외: ['Exclusion', '除外'],
  더하기: ['Add', '加算'],

  // Ready-made lights.
  햇빛: ['Sunlight', '日差し'],
  '따뜻한 빛이 한쪽에서': ['Warm light from one side', '片側から暖かい光'],
  '역광 림': ['Back rim', '逆光リム'],
  '가장자리만 밝게': ['Only the edges lit', '縁だけを明るく'],
  스튜디오: ['Studio', 'スタジオ'],
  '입체감 있는 조명': ['Light with depth', '立体感のある照明'],
  '푸른 가장자리 빛': ['Blue edge glow', '青い縁の光'],
  '해 지나가기': ['Passing sun', '太陽の通過'],
  '빛 방향이 천천히 이동': ['Direction slowly sweeps', '光の向きがゆっくり移動'],
  '빛 돌기': ['Orbiting light', '回る光'],
  '빛이 클립 주위를 빙글': ['Light circles the clip', '光がクリップの周りを一周'],
  '네온 레인보우': ['Neon rainbow', 'ネオンレインボー'],
  '색이 무지개로 바뀜': ['Cycles through the rainbow', '色が虹のように変化'],
  '깜빡이는 네온': ['Flickering neon', '点滅するネオン'],
  '불규칙하게 깜빡': ['Flickers unevenly', '不規則に点滅'],
  번쩍: ['Flash', 'フラッシュ'],
  '밝아졌다 어두워짐 반복': ['Brightens and dims in a beat', '明るくなったり暗くなったり'],
  경찰차: ['Police lights', 'パトカー'],
  '빨강·파랑 번갈아': ['Red and blue in turn', '赤と青が交互に'],

  // Ready-made lamps.
  '빛 망울': ['Glow', '光の玉'],
  '부드럽게 빛나는 점': ['A soft point of light', '柔らかく光る点'],
  햇살: ['Sunburst', '陽光'],
  '사방으로 뻗는 빛줄기': ['Beams in every direction', '四方に伸びる光の筋'],
  '반짝 별': ['Sparkle', 'きらめく星'],
  '네 갈래로 반짝임': ['A four-point twinkle', '四方向のきらめき'],
  빛내림: ['Light shafts', '光芒'],
  '물체 사이로 쏟아지는 빛줄기': ['Shafts pouring between objects', '物の間から差し込む光'],
  '렌즈 플레어': ['Lens flare', 'レンズフレア'],
  '가로 빛줄기와 반사 고리': ['A streak and reflection rings', '横の光の筋と反射の輪'],
};
