import type { Texts } from './texts.ts';

export const agent: Texts = {
  광원: ['Light source', '光源'],
  그룹: ['Group', 'グループ'],
  도형: ['Shape', '図形'],
  '레이어 ID 오류: ': ['Invalid clip id: ', 'クリップIDが正しくありません: '],
  '레이어 형식 오류: ': ['Not a clip: entry ', 'クリップの形式が正しくありません: '],
  '레이어에 src 또는 text가 필요합니다: ': [
    'A clip needs src or text: ',
    'クリップにはsrcまたはtextが必要です: ',
  ],
  '링크의 프로젝트를 읽지 못했습니다. 주소가 잘리지 않았는지 확인하세요.': [
    'The project in the link could not be read. Check that the address is complete.',
    'リンクのプロジェクトを読み込めませんでした。アドレスが途切れていないか確認してください。',
  ],
  '미디어가 없습니다: ': ['Missing media: ', 'メディアがありません: '],
  '이미지 채우기에는 정지 이미지가 필요합니다.': [
    'An image fill needs a still picture.',
    '画像の塗りには静止画が必要です。',
  ],
  '클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.': [
    'The clip id "{0}" is used twice. Each clip needs an id of its own.',
    'クリップID「{0}」が重複しています。クリップごとに異なるIDが必要です。',
  ],
  '트랙 id "{0}"가 두 번 쓰였습니다. 트랙마다 다른 id가 필요합니다.': [
    'The track id "{0}" is used twice. Each track needs an id of its own.',
    'トラックID「{0}」が重複しています。トラックごとに異なるIDが必要です。',
  ],
  '프로젝트에 layers 목록이 필요합니다.': [
    'A project needs a list of layers.',
    'プロジェクトにはlayersのリストが必要です。',
  ],
};
