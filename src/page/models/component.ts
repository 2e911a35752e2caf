/** Installing AI models: the page's side of it. */
import type { AiComponentKey, AiComponentStatus } from '#core/desktop/ai-components.ts';
import { desktop } from '../kit/desktop.ts';
import { ModelError } from './model-error.ts';

export interface InstallProgress {
  stage: 'install';
  /** Bytes. Without a total the files there are being checked. */
  loaded: number;
  total: number;
}

export interface InstallOptions {
  onProgress?: ((progress: InstallProgress) => void) | undefined;
  signal?: AbortSignal | undefined;
}

/** A virus scanner that takes the files away must not have them downloaded for ever. */
const MOST_INSTALLS = 3;

/** The component's status once the variant is installed. */
export async function installedComponent(
  key: AiComponentKey,
  variant: string,
  { onProgress, signal }: InstallOptions = {},
): Promise<AiComponentStatus> {
  const requests = desktop?.aiModel;
  if (!requests) throw new ModelError('desktop');
  let status = await requests.status(key);
  if (!Object.hasOwn(status.installed, variant)) throw new ModelError('outdated');
  if (status.installed[variant]) return status;
  const stopListening = desktop?.on?.('ai-model-progress', (news) => {
    if (news.component !== key || news.done || news.error !== undefined) return;
    onProgress?.({ stage: 'install', loaded: news.loaded, total: news.total });
  });
  const stop = () => void requests.cancel(key);
  signal?.addEventListener('abort', stop);
  onProgress?.({ stage: 'install', loaded: 0, total: 0 });
  try {
    // An install of another variant, which another window has started, answers first.
    for (let installs = 0; !status.installed[variant]; installs++) {
      if (signal?.aborted) throw new ModelError('cancel');
      if (installs === MOST_INSTALLS)
        throw new ModelError('install', 'The files are gone after their download');
      status = await requests.install(key, variant);
    }
    return status;
  } catch (error) {
    if (error instanceof ModelError) throw error;
    const message = error instanceof Error ? error.message : String(error);
    const isFull = /\b(?:ENOSPC|EDQUOT)\b/.test(message);
    throw new ModelError(isFull ? 'full' : /cancelled/i.test(message) ? 'cancel' : 'install', message);
  } finally {
    stopListening?.();
    signal?.removeEventListener('abort', stop);
  }
}
