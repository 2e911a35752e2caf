/** The service gives its reasons in words for programs. Here stands what a person reads of those that they can meet. */
import { localized, t } from '#core/language/i18n.ts';

const FILE_GONE = 'The .vimbrel file changed outside the app; reopen it before saving';

/** What a media job ends with that was canceled. */
const CANCELED = 'The operation was aborted';

const REASONS = localized((): Record<string, string> => {
  const isChanging = t('저장하는 동안 다른 프로그램이 프로젝트를 바꿨습니다.');
  const lacksMedium = t('프로젝트에서 쓰는 미디어 파일이 없거나 손상되었습니다.');
  const isProtected = t('프로젝트 파일을 쓸 권한이 없습니다.');
  return {
    'A file with that name exists': t('같은 이름의 파일이 이미 있습니다'),
    'A folder cannot move inside itself': t('폴더를 그 폴더 안으로 옮길 수 없습니다.'),
    'Folder is not empty': t('폴더가 비어 있지 않습니다.'),
    'The project or its undo history uses this file': t('프로젝트나 되돌리기 기록에서 쓰는 파일입니다.'),
    'Conflict target no longer exists': t('이 항목은 그사이 프로젝트에서 지워졌습니다.'),
    'This value no longer fits the project': t('이 변경은 지금의 프로젝트에 더는 맞지 않습니다.'),
    'The project document on disk is unreadable': t('외부 변경을 먼저 확인하세요.'),
    'The project changed during conflict resolution': isChanging,
    'No usable video or audio stream': t('영상이나 음성이 들어 있지 않은 파일입니다.'),
    'Media needs a known positive duration': t(
      '파일에 길이가 적혀 있지 않습니다. 다른 프로그램에서 MP4로 저장해 가져오세요.',
    ),
    'Media needs dimensions up to 8192 pixels': t(
      '영상이 너무 큽니다. 가로·세로 8192px까지 사용할 수 있습니다.',
    ),
    [CANCELED]: t('처리를 취소했습니다.'),
    'Media conversion failed': t('변환하지 못했습니다. 파일이 손상되지 않았는지 확인하세요.'),
    'Download failed': t('변환 엔진을 내려받지 못했습니다. 인터넷 연결을 확인하세요.'),
    'Too large': t('파일이 너무 큽니다.'),
    [FILE_GONE]: t(
      '프로젝트 파일이 없어졌거나 다른 프로그램이 바꿨습니다. 바뀐 내용은 프로젝트를 다시 열면 보입니다.',
    ),
    'The project changed during save': isChanging,
    'Package changed during save': isChanging,
    'Package changed during append': isChanging,
    'Media changed during save': lacksMedium,
    'Missing media for the package': lacksMedium,
    ENOENT: lacksMedium,
    EACCES: isProtected,
    EPERM: isProtected,
    EROFS: isProtected,
    ENOSPC: t('디스크에 남은 공간이 없습니다.'),
  };
});

/** Null for a reason that no person should meet. Some go on with details behind a colon. */
export function reasonForPeople(reason: string): string | null {
  const known = reason.replace(/^Project save failed: /, '').split(':', 1)[0]!;
  return Object.hasOwn(REASONS, known) ? REASONS[known]! : null;
}

export const isCanceled = (reason: string): boolean => reason.startsWith(CANCELED);

/** Whether a save needs another file: the project's isn't there any more, is no longer as it was left, or is write-protected. */
export function needsOtherFile(error: unknown): boolean {
  const reason = String((error as { reason?: unknown }).reason);
  return reason.includes(FILE_GONE) || /\b(?:EACCES|EPERM|EROFS)\b/.test(reason);
}

/** Whether the reason lies in the file itself, or in the part of the disk that holds it. */
export const isDamageReason = (reason: string): boolean =>
  /^(?:No usable video or audio stream|Media conversion failed|EIO\b)/.test(reason) || isFinalReason(reason);

/** Whether a file can't be used whoever converts it, and however often. */
export const isFinalReason = (reason: string): boolean => reason.startsWith('Media needs ');
