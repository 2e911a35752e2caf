/** Documents as they come from folders, packages and agents: anybody may have written them. */
import { isRecord } from '#core/base/checks.ts';
import type { StoredProject } from '#core/formats/package.ts';
import { t } from '#core/language/i18n.ts';
import { errorMessage } from '../system/request-error.ts';

const LISTS = ['layers', 'tracks', 'assets', 'fonts'] as const;

/** The first list of a document that is something else; "{}" when the whole of it is no document. */
export function brokenPart(value: unknown): string | undefined {
  if (!isRecord(value)) return '{}';
  return LISTS.find((key) => value[key] != null && !Array.isArray(value[key]));
}

/** Refuses what no editor could open, and tells the person which file it is. */
export function parseSavedDocument(text: string, name: string): StoredProject {
  const damaged = (reason: string) =>
    new Error(`${t('프로젝트 파일이 손상되었습니다: ')}${name} (${reason})`);
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    throw damaged(errorMessage(error));
  }
  const broken = brokenPart(value);
  if (broken) throw damaged(broken);
  return value as StoredProject;
}
