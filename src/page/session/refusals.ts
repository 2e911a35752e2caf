/**
 * Documents and packages refuse in words for programs, since agents make the same edits. Here stands what a person reads
 * of the refusals that they can meet.
 */
import { MAX_MARKERS } from '#core/document/markers.ts';
import { archiveRefusal } from '#core/formats/zip-reader.ts';
import { t } from '#core/language/i18n.ts';
import { clipById } from './selection-sets.ts';

const clipName = (id: string) => clipById(id)?.name ?? t('클립');

/** What a refusal begins with, and its text. `named` stands where the pattern has a group: the id of a clip, or a file. */
const REFUSALS: readonly (readonly [pattern: RegExp, text: (named: string) => string])[] = [
  [/^Clips inside a group cannot be ripple-deleted/, () => t('그룹 안에서는 쓸 수 없습니다.')],
  [
    /^Clip (\S+) spans a removed range/,
    (id) =>
      t(
        '“{0}” 클립이 지울 구간에 걸쳐 있어 뒤 클립을 당길 수 없습니다. 그 부분도 함께 선택하세요. 더 긴 클립은 먼저 나누세요.',
        clipName(id),
      ),
  ],
  [/^A clip with no end/, () => t('끝 시간이 정해지지 않은 클립입니다. 먼저 길이를 정하세요.')],
  [/^Hold duration is seconds/, () => t('정지 길이는 0초보다 크게 입력하세요.')],
  [
    /^A frame hold needs a plain video clip/,
    () => t('그룹 안의 영상에는 정지 프레임을 넣을 수 없습니다. 먼저 그룹을 해제하세요.'),
  ],

  [
    /^Unknown (?:scene|clip|marker|group)/,
    () => t('프로젝트에 없는 항목입니다. 그사이 삭제되었을 수 있습니다.'),
  ],
  [/^Scene asset is missing/, () => t('이 씬의 에셋이 보관함에 없습니다. 새 씬 에셋으로 저장하세요.')],
  [/^The playhead is already inside a scene/, () => t('재생 위치가 이미 씬 안에 있습니다.')],
  [/^No space for a scene here/, () => t('여기에는 씬을 넣을 자리가 없습니다.')],
  [/^Use width x height/, () => t('1920x1080/30처럼 너비x높이/FPS로 입력하세요.')],
  [/^Scenes cannot overlap/, () => t('씬끼리 겹칠 수 없습니다.')],
  [/^Scene (member|movement) exceeds/, () => t('씬을 그 시간으로 옮길 수 없습니다.')],
  [/^Invalid scene$/, () => t('씬의 이름과 시작·끝 시간을 확인하세요.')],
  [
    /^Clip lies outside its scene: (\S+)/,
    (id) => t('“{0}” 클립은 씬 밖으로 나갈 수 없습니다.', clipName(id)),
  ],
  [/^Already belongs to another scene: (.+)/, (name) => t('“{0}” 클립은 다른 씬에 속해 있습니다.', name)],
  [
    /^(?:Cannot (?:paste into a different scene|move members between)|Select clips with the same scene)/,
    () => t('서로 다른 씬의 클립은 한곳에 모을 수 없습니다.'),
  ],

  [/^Select clips from the same group level/, () => t('같은 그룹 안에 있는 클립끼리만 묶을 수 있습니다.')],
  [/^Invalid group time range/, () => t('타임라인이 시작하기 전에 시작하는 클립은 묶을 수 없습니다.')],
  [
    /^Moving this clip would exceed/,
    () => t('옮기면 클립이 화면에서 제자리를 지킬 수 없어 그대로 두었습니다.'),
  ],
  [
    /^This clip is entirely before the main timeline/,
    () => t('타임라인이 시작하기 전에 끝나는 클립은 그룹에서 꺼낼 수 없습니다.'),
  ],
  [/^Turn off looping before moving preroll out/, () => t('반복을 끈 뒤 그룹에서 꺼내세요.')],
  [
    /^Group duration would make a member shorter/,
    () => t('그룹 안의 클립이 한 프레임보다 짧아져 바꾸지 않았습니다.'),
  ],
  [
    /^Group duration would exceed video speed limits/,
    () => t('그룹 안의 배속이 0.25~8배를 벗어나 바꾸지 않았습니다.'),
  ],
  [/^Group exceeds timeline limit/, () => t('배속·자르기를 적용하면 트랙이 지원하는 시간 범위를 넘습니다.')],

  [/^Invalid markers$/, () => t('마커는 {0}개까지 넣을 수 있습니다.', MAX_MARKERS)],

  [
    /^(?:Missing project entry|Invalid ZIP size|Invalid uncompressed size): (.+)/,
    (file) => t('프로젝트 파일이 손상되었습니다: ') + file,
  ],
  [/^Missing project media: (.+)/, (file) => t('미디어가 없습니다: ') + file],
];

/** Browsers say in English what went wrong, each in its own words. What a person reads of it, by the names of its errors. */
const BROWSER_ERRORS: Readonly<Record<string, () => string>> = {
  NotFoundError: () => t('파일이나 폴더를 찾을 수 없습니다. 옮기거나 이름을 바꾼 것 같습니다.'),
  NotAllowedError: () => t('브라우저가 허용하지 않았습니다.'),
  SecurityError: () => t('브라우저가 허용하지 않았습니다.'),
  NoModificationAllowedError: () => t('다른 창이나 프로그램이 쓰고 있는 파일입니다.'),
  NotReadableError: () => t('파일을 읽지 못했습니다.'),
  QuotaExceededError: () => t('브라우저 저장 공간이 부족합니다. 디스크 공간을 비운 뒤 다시 시도하세요.'),
  UnknownError: () => t('브라우저가 처리하지 못했습니다.'),
  EncodingError: () => t('손상된 파일이라 읽을 수 없습니다.'),
};

/** What a browser says when a page asks for something impossible. The diagnostics keep it. */
const FAILED_CALL = /^Failed to execute '|^Array buffer allocation failed|^Invalid (typed )?array length/;
const DAMAGED_PICTURE = /^The source image (could not|cannot) be decoded/;
const FAILED_REQUEST = /^(Failed to fetch|NetworkError when|Load failed)/;

/** What a person reads of an error. Messages that are for people already stay as they are. */
export function messageForPeople(error: unknown): string {
  const { name = '', message = String(error) } = error instanceof Error ? error : {};
  if (error instanceof DOMException && Object.hasOwn(BROWSER_ERRORS, name)) return BROWSER_ERRORS[name]!();
  if (DAMAGED_PICTURE.test(message)) return BROWSER_ERRORS.EncodingError!();
  if (FAILED_REQUEST.test(message)) return t('연결하지 못했습니다. 다시 시도하세요.');
  if (FAILED_CALL.test(message)) return t('브라우저가 처리하지 못했습니다.');
  const refusal = archiveRefusal(message);
  if (refusal) return refusal;
  for (const [pattern, text] of REFUSALS) {
    const found = pattern.exec(message);
    if (found) return text(found[1] ?? '');
  }
  return message;
}
