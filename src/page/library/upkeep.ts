/** Commands that bring the library and the timeline back together. */
import { t } from '#core/language/i18n.ts';
import { assetKey, type EntryKey } from '#core/library/asset-browsing.ts';
import { restoredAssets } from '#core/library/asset-records.ts';
import { missingProjectMedia } from '#core/library/asset-usage.ts';
import { askConsent } from '../kit/ask-choice.ts';
import { control } from '../kit/elements.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { countUses, unusedAssets } from './asset-uses.ts';
import { deleteSelection } from './delete-assets.ts';
import { finishLibraryEdit } from './library-edit.ts';
import { library } from './library-state.ts';
import { ensureAssets } from './render.ts';

function unusedKeys(): EntryKey[] {
  countUses();
  return unusedAssets().map(({ id }) => assetKey(id));
}

/** Takes out what no clip uses, once the person agrees. */
export async function cleanUpUnused(): Promise<void> {
  const asked = new Set(unusedKeys());
  const text = t(
    '현재 타임라인에서 쓰지 않는 에셋 {0}개를 보관함에서 뺄까요? 클립은 그대로 남고 실행 취소로 되돌릴 수 있습니다.',
    asked.size,
  );
  const page = control('assetPane').ownerDocument;
  if (asked.size && !(await askConsent({ text }, t('보관함에서만 삭제'), page))) return;
  // Another program may use some of them by the time of the answer.
  const keys = unusedKeys().filter((key) => asked.has(key));
  if (!keys.length) {
    status(t('정리할 미사용 에셋이 없습니다.'));
    return;
  }
  library.selection = new Set(keys);
  library.anchor = keys[0]!;
  await deleteSelection();
}

/** Lists the media of clips again that the library has lost. */
export function restoreMissing(): void {
  const clips = missingProjectMedia(session.state);
  if (!clips.length) {
    status(t('프로젝트에서 복원할 미디어가 없습니다.'));
    return;
  }
  const assets = ensureAssets();
  assets.push(...restoredAssets(clips, assets));
  finishLibraryEdit(t('프로젝트에 저장된 미디어 {0}개를 목록에 복원했습니다.', clips.length));
}
