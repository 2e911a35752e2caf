/** What people call the fields of a document. */
import { TIMES } from '#core/clips/clip-times.ts';
import { ORDER } from '#core/document/project-merge.ts';
import { localized, t } from '#core/language/i18n.ts';

/**
 * One flat table serves records of every kind, so a key such as `name` or `src` reads the same
 * wherever it occurs. Labels are not unique: `volume` and `gain` both give 볼륨, and `speed` and
 * `groupSpeed` both give 속도, so a label can't be turned back into its field. `fieldName` looks
 * only at own keys, so a field called `constructor` comes back as it is.
 */
const NAMES: Readonly<Record<string, string>> = localized(() => ({
  [ORDER]: t('순서'),
  [TIMES]: t('시간'),
  name: t('이름'),
  layers: t('클립'),
  tracks: t('트랙'),

  fps: t('프레임 속도'),
  durationInFrames: t('길이'),
  width: t('가로'),
  height: t('세로'),
  output: t('출력 구간'),
  master: t('마스터'),

  groupId: t('그룹'),
  trackId: t('트랙'),
  visible: t('표시'),
  blend: t('합성 방식'),
  mask: t('마스크'),
  shadow: t('그림자'),
  shape: t('도형'),
  transitionIn: t('트랜지션 인'),
  src: t('파일'),

  video: t('미디어'),
  start: t('시작'),
  end: t('끝'),
  speed: t('속도'),
  groupSpeed: t('속도'),
  loop: t('반복'),
  reverse: t('역재생'),
  muted: t('소리 끔'),
  audioMuted: t('소리 끔'),
  volume: t('볼륨'),
  gain: t('볼륨'),
  volumeKeys: t('볼륨 곡선'),
  pitchKeys: t('음높이 곡선'),
  pan: t('좌우 위치'),
  fadeIn: t('페이드 인'),
  fadeOut: t('페이드 아웃'),
  time: t('시간'),
  timing: t('시간'),

  text: t('텍스트'),
  content: t('문구'),
  fontFamily: t('글꼴'),
  fontSize: t('글자 크기'),
  color: t('색'),
  align: t('정렬'),

  effect: t('효과'),
  strength: t('강도'),
}));

/** A field that has no name in the interface is called as in the document. */
export const fieldName = (field: string): string => (Object.hasOwn(NAMES, field) ? NAMES[field]! : field);
