/** Edits that lie in the cache since their project's file lacks them: the person opens them, throws them away, or is asked again. */
import { t } from '#core/language/i18n.ts';
import type { Host, HostWindow } from '../host/host.ts';
import { discardEdits, editsOfDeleted } from '../service/packages/deleted-projects.ts';
import type { Log } from './main-log.ts';

export interface EarlierEdits {
  message: string;
  owner?: HostWindow;
  discard(): Promise<unknown>;
  open(): Promise<unknown>;
}

export async function offerEdits(
  { dialogs }: Pick<Host, 'dialogs'>,
  { message, owner, discard, open }: EarlierEdits,
): Promise<void> {
  const answer = await dialogs.ask({
    kind: 'warning',
    message,
    detail: t('새 창에서 열어 확인하고, 필요하면 VBRV로 저장하세요.'),
    buttons: [t('버리기'), t('나중에'), t('이전 편집 열기')],
    main: 2,
    cancel: 1,
    ...(owner && { owner }),
  });
  if (answer === 0) await discard();
  else if (answer === 2) await open();
}

/** Nobody can open a project that was deleted or taken away, so what only the cache has of it is offered by itself. */
export async function offerEditsOfDeleted(
  host: Pick<Host, 'dialogs'>,
  { cache, open, log }: { cache: string; open(place: string): Promise<unknown>; log: Log },
): Promise<void> {
  for (const { name, place } of await editsOfDeleted(cache, log)) {
    await offerEdits(host, {
      message: t('"{0}"을(를) 찾을 수 없지만, 저장하지 못한 편집이 남아 있습니다.', name),
      discard: () => discardEdits(place),
      open: () => open(place),
    });
  }
}
