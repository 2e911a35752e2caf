/** What the home page says about the templates: the words of their tags, and a sentence for each. */
import type { LanguageCode } from '#core/language/locales.ts';
import type { TemplateKey, TemplateTag } from '#core/templates/templates.ts';

/** In the order of the filter's buttons. */
export const tagNames: Readonly<Record<LanguageCode, Readonly<Record<TemplateTag, string>>>> = {
  ko: {
    photo: '사진',
    video: '영상',
    shorts: '쇼츠',
    light: '빛',
    lamp: '광원',
    shape: '도형',
    text: '텍스트',
    group: '그룹',
    camera: '카메라',
    motion: '모션',
  },
  en: {
    photo: 'Photo',
    video: 'Video',
    shorts: 'Shorts',
    light: 'Light',
    lamp: 'Lamps',
    shape: 'Shapes',
    text: 'Text',
    group: 'Groups',
    camera: 'Camera',
    motion: 'Motion',
  },
  ja: {
    photo: '写真',
    video: '動画',
    shorts: 'ショート',
    light: '光',
    lamp: '光源',
    shape: '図形',
    text: 'テキスト',
    group: 'グループ',
    camera: 'カメラ',
    motion: 'モーション',
  },
};

/** In the order of the cards. */
export const templateTexts: Readonly<Record<TemplateKey, Readonly<Record<LanguageCode, string>>>> = {
  'first-light': {
    ko: '사막의 새벽, 숨은 태양이 모래 위로 빛줄기를 드리웁니다.',
    en: 'Dawn over dunes, with beams from a sun just out of frame.',
    ja: '砂丘の夜明け。画面の外の太陽が光の筋を落とします。',
  },
  'shorts-night-market': {
    ko: '네온 거리와 한 단어씩 나타나는 자막의 세로 영상입니다.',
    en: 'A neon street for vertical video, captioned word by word.',
    ja: 'ネオンの通りに、単語ごとに字幕が現れる縦型動画です。',
  },
  'forest-shafts': {
    ko: '아침 안개 사이로 따뜻한 햇살이 천천히 움직입니다.',
    en: 'Warm shafts of sun move slowly through morning mist.',
    ja: '朝もやの森を、暖かな光の筋がゆっくり動きます。',
  },
  'northern-signals': {
    ko: '오로라의 빛이 초록에서 보라로 물들고 별이 떠다닙니다.',
    en: 'An aurora turns from green to violet among drifting stars.',
    ja: '漂う星の中、オーロラの光が緑から紫へ移ります。',
  },
  'lake-trail-peak': {
    ko: '사진 세 장을 한 그룹으로 묶어 카메라 한 대로 훑습니다.',
    en: 'Three photos in one group, followed by a single camera.',
    ja: '3枚の写真を1つのグループにまとめ、1台のカメラで追います。',
  },
  'deep-field': {
    ko: '은하 속으로 천천히 들어가며 작은 빛들이 떠오릅니다.',
    en: 'A slow drift into a galaxy, with small sparks floating by.',
    ja: '小さな光が漂う中、銀河の奥へゆっくり進みます。',
  },
  'breaking-live': {
    ko: '번갈아 켜지는 경광등과 자막 띠의 긴급 속보 화면입니다.',
    en: 'A news flash with alternating lights and a caption band.',
    ja: '交互に光るライトと字幕帯のニュース速報です。',
  },
  'zoom-and-pan': {
    ko: '바다 위를 천천히 떠가며 렌즈 플레어가 화면을 가로지릅니다.',
    en: 'The camera drifts over the sea as a lens flare crosses it.',
    ja: '海の上をゆっくり漂い、レンズフレアが横切ります。',
  },
  'summer-sale': {
    ko: '돌아가는 할인 배지와 차례로 튀어나오는 제목입니다.',
    en: 'A turning badge and titles that pop in one by one.',
    ja: '回る割引バッジと、次々に飛び出すタイトルです。',
  },
  'slow-morning': {
    ko: '커피가 있는 아침 테이블 위에 조용한 글귀를 얹습니다.',
    en: 'A quiet line of type over a morning coffee table.',
    ja: '朝のコーヒーテーブルに、静かな言葉を添えます。',
  },
  'rain-window': {
    ko: '비 내리는 창가의 차가운 빛과 차분한 문장입니다.',
    en: 'Rain on glass, cool light and a few calm words.',
    ja: '雨の窓辺の冷たい光と、落ち着いた言葉です。',
  },
  'form-and-space': {
    ko: '콘크리트 곡선 위에서 선으로 그린 원이 돌며 색을 바꿉니다.',
    en: 'A wire circle turns and changes color over concrete curves.',
    ja: 'コンクリートの曲線の上で、線の円が回りながら色を変えます。',
  },
  'road-trip': {
    ko: '달리는 도로 위로 큰 제목과 화살표가 미끄러져 들어옵니다.',
    en: 'Bold titles and an arrow slide in over an open road.',
    ja: '走る道の上に、大きなタイトルと矢印が滑り込みます。',
  },
  'shake-and-vanish-ending': {
    ko: '구독 버튼으로 마무리하는 짧은 엔딩입니다.',
    en: 'A short ending that closes with a subscribe button.',
    ja: '登録ボタンで締めくくる短いエンディングです。',
  },
  'fade-float-zoom-out': {
    ko: '물속에서 떠다니던 글자가 커지며 스르르 사라집니다.',
    en: 'A floating word under water grows and fades away.',
    ja: '水中に浮かぶ文字が、大きくなって消えていきます。',
  },
  'winter-weekend': {
    ko: '눈 내리는 숲의 푸른 빛이 조금씩 따뜻해집니다.',
    en: 'Snow and pines in a cold blue that slowly warms.',
    ja: '雪の森の青い光が、少しずつ暖かくなります。',
  },
};
