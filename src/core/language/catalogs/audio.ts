/*
 * Maps the Korean texts about sound processing, AAC encoding and starting playback to a pair of
 * translations, English first and Japanese second.
 */
import type { Texts } from './texts.ts';

/**
 * `{0}` must stay in both translations, since it marks where the name goes: with "Intro" the
 * English reads "Intro: The sound could not be processed."
 */
export const audio: Texts = {
  '{0}: 음성을 처리하지 못했습니다.': [
    '{0}: The sound could not be processed.',
    '{0}: 音声を処理できませんでした。',
  ],
  'AAC 오디오 인코딩에 실패했습니다.': [
    'Could not encode the AAC audio.',
    'AAC音声のエンコードに失敗しました。',
  ],
  '영상 재생을 시작하려면 재생 버튼을 눌러 주세요.': [
    'Press “Play” to start the video.',
    '動画を再生するには「再生」を押してください。',
  ],
};
