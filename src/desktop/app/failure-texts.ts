/** Why a project did not open or could not be changed. For programs it is said in English; here stand the same words for people. */
import { archiveRefusal } from '#core/formats/zip-reader.ts';
import { localized, t } from '#core/language/i18n.ts';

const REASONS = localized(
  (): Record<string, string> => ({
    // An absolute path, or one that leads out by dots or links.
    'Bad path': t('프로젝트 폴더 밖의 파일은 열 수 없습니다'),
    'Outside the project folder': t('프로젝트 폴더 밖의 파일은 열 수 없습니다'),
    'Project file not found': t('프로젝트 파일을 찾을 수 없습니다'),
    'Folder not found': t('폴더를 찾을 수 없습니다'),
    'Open the project folder containing this JSON file': t('이 JSON 파일이 든 프로젝트 폴더를 여세요'),
    'Several .vimbrel files here; name the one to open': t(
      '여기에 .vimbrel 파일이 여러 개 있습니다. 열 파일을 고르세요',
    ),
    'A file with that name exists': t('같은 이름의 파일이 이미 있습니다'),
    'Missing project document': t('프로젝트 문서가 없습니다'),
    'Missing legacy project document': t('프로젝트 문서가 없습니다'),
    'Unsupported project type': t('지원하지 않는 프로젝트 형식입니다'),
    'This project needs a newer version of VIMBREL': t('이 프로젝트에는 더 새로운 VIMBREL이 필요합니다'),
    'Project archive changed while opening': t('여는 동안 프로젝트 파일이 바뀌었습니다'),
    'Damaged project media': t('프로젝트의 미디어가 손상되었습니다'),
    'Damaged project ZIP entry': t('프로젝트 파일이 손상되었습니다'),
    'Editor process stopped while opening the project': t('프로젝트를 여는 동안 편집기가 멈췄습니다'),
    'Asset is now used by the timeline or undo history. Deletion was not allowed.': t(
      '타임라인이나 실행 취소 내역에서 쓰고 있는 에셋이라 삭제하지 않았습니다.',
    ),
    'The project changed while reviewing deletion; review it again.': t(
      '그사이 프로젝트가 바뀌었습니다. 삭제 요청을 다시 확인하세요.',
    ),
  }),
);

/** By the code that a system's error begins with. What follows it says nothing to a person. */
const SYSTEM_FAILURES = localized((): Record<string, string> => {
  const isRefused = t('이 파일이나 폴더를 쓸 권한이 없습니다.');
  const isFull = t('디스크에 남은 공간이 없습니다.');
  return {
    ...{ ENOSPC: isFull, EDQUOT: isFull },
    // A drive may be unplugged, too.
    ENOENT: t('파일이나 폴더를 찾을 수 없습니다. 옮기거나 이름을 바꾼 것 같습니다.'),
    ...{ EACCES: isRefused, EPERM: isRefused, EROFS: isRefused },
  };
});

/** What follows a colon names a file, and stays. */
export function failureForPeople(message: string): string {
  const [reason = ''] = message.split(': ', 1);
  if (Object.hasOwn(SYSTEM_FAILURES, reason)) return SYSTEM_FAILURES[reason]!;
  if (Object.hasOwn(REASONS, reason)) return REASONS[reason] + message.slice(reason.length);
  return archiveRefusal(message) ?? message;
}
