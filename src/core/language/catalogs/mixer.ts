/*
 * Holds the wording for the audio mixer, loudness measurement and silence removal, from track
 * controls through progress to results and errors. Several entries are whole sentences, while
 * others are fragments that begin with a space or end with a colon, meant to be joined to another
 * message. Silence removal has four result texts, chosen by whether the picture is cut too and
 * whether the gaps are closed.
 */
import type { Texts } from './texts.ts';

export const mixer: Texts = {
  '오디오 트랙\u2060': ['Audio tracks', 'オーディオトラック'],
  '오디오 트랙이 없습니다.': ['There are no audio tracks.', 'オーディオトラックがありません。'],
  역할: ['Role', '役割'],
  '역할 없음': ['No role', '役割なし'],
  // The role of a track, not a kind of file.
  '음성\u2060': ['Voice', '音声'],
  배경음악: ['Background music', 'BGM'],
  효과음: ['Sound effects', '効果音'],
  볼륨: ['Volume', '音量'],
  좌우: ['Pan', '左右'],
  '소리 끔': ['Mute', 'ミュート'],
  '이 트랙 소리 끄기': ['Mute this track', 'このトラックをミュート'],
  솔로: ['Solo', 'ソロ'],
  '이 트랙만 듣기 (여러 트랙을 함께 솔로로 둘 수 있음)': [
    'Hear only this track (several tracks can be soloed together)',
    'このトラックだけ聞く（複数のトラックを同時にソロにできます）',
  ],

  '출력 구간을 측정하는 중…': ['Measuring the output range…', '出力範囲を測定中…'],
  '출력 구간을 측정하는 중… {0}%': ['Measuring the output range… {0}%', '出力範囲を測定中… {0}%'],
  '출력 구간에 소리가 없습니다.': ['There is no sound in the output range.', '出力範囲に音がありません。'],
  '측정 {0} LUFS · 피크 {1} dBFS → 마스터 {2}{3} dB': [
    'Measured {0} LUFS · peak {1} dBFS → master {2}{3} dB',
    '測定 {0} LUFS · ピーク {1} dBFS → マスター {2}{3} dB',
  ],
  ' (±24 dB 한도)': [' (±24 dB limit)', '（±24 dBが限度）'],
  ' · 넘치는 피크는 리미터가 누릅니다.': [
    ' · The limiter holds the peaks that go over.',
    ' · はみ出すピークはリミッターが抑えます。',
  ],
  '마스터 음량을 {0} LUFS에 맞췄습니다.': [
    'The master is now at {0} LUFS.',
    'マスターの音量を{0} LUFSに合わせました。',
  ],
  '측정을 취소했습니다.': ['Measurement canceled.', '測定をキャンセルしました。'],
  '측정하지 못했습니다: ': ['Could not measure: ', '測定できませんでした: '],
  '측정하는 중…': ['Measuring…', '測定中…'],
  '소리가 없는 클립입니다.': ['This clip is silent.', '音のないクリップです。'],
  '{0} LUFS → {1} LUFS (볼륨 {2})': ['{0} LUFS → {1} LUFS (volume {2})', '{0} LUFS → {1} LUFS（音量 {2}）'],
  ' · 최대 +12 dB까지만 올렸습니다.': [
    ' · Raised by the maximum of +12 dB only.',
    ' · 最大の+12 dBまで上げました。',
  ],

  '반복을 끈 뒤 무음을 자르세요.': [
    'Turn off “Loop playback” before you remove silence.',
    '「ループ再生」をオフにしてから無音を削除してください。',
  ],
  '무음 구간을 찾는 중…': ['Finding silence…', '無音の範囲を探しています…'],
  '파형을 읽지 못해 무음을 찾을 수 없습니다.': [
    'The waveform could not be read, so no silence can be found.',
    '波形を読み込めないため、無音を探せません。',
  ],
  '클립 전체가 무음입니다. 필요 없으면 클립을 삭제하세요.': [
    'The whole clip is silent. Delete it if you don’t need it.',
    'クリップ全体が無音です。不要なら削除してください。',
  ],
  '잘라낼 무음 구간이 없습니다.': ['There is no silence to remove.', '削除する無音がありません。'],
  '무음 {0}구간({1}초)을 영상 화면과 함께 지우고 남은 부분을 앞으로 붙였습니다.': [
    'Removed {0} silent {0|part|parts} ({1}s) with {0|its|their} picture and closed the gaps.',
    '無音{0}か所（{1}秒）を映像と一緒に削除し、残りを前に詰めました。',
  ],
  '무음 {0}구간({1}초)을 영상 화면과 함께 지웠습니다. 남은 부분은 원래 자리에 있습니다.': [
    'Removed {0} silent {0|part|parts} ({1}s) with {0|its|their} picture. The rest stays in place.',
    '無音{0}か所（{1}秒）を映像と一緒に削除しました。残りは元の位置にあります。',
  ],
  '무음 {0}구간({1}초)을 지우고 남은 소리를 앞으로 붙였습니다.': [
    'Removed {0} silent {0|part|parts} ({1}s) and closed the gaps.',
    '無音{0}か所（{1}秒）を削除し、残りの音を前に詰めました。',
  ],
  '무음 {0}구간({1}초)을 지웠습니다. 남은 소리는 원래 자리에 있습니다.': [
    'Removed {0} silent {0|part|parts} ({1}s). The rest stays in place.',
    '無音{0}か所（{1}秒）を削除しました。残りの音は元の位置にあります。',
  ],
  ' 되돌리려면 ⌘/Ctrl+Z.': [' Undo with ⌘/Ctrl+Z.', ' 元に戻すには⌘/Ctrl+Z。'],
};
