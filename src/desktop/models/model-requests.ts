/** Answers the pages' requests for AI components: one install of each at a time, for all windows. */
import type { AiModelProgress, AiModelRequests } from '#core/desktop/ai-components.ts';
import { errorCode, errorMessage } from '../system/request-error.ts';
import {
  AI_COMPONENTS,
  type AiComponent,
  type AiComponents,
  aiComponent,
  type ModelSources,
} from './components.ts';
import { componentStatus, type InstallOptions, installComponent, removeComponent } from './install.ts';

export interface ModelRequestsOptions {
  /** The folder of the components. */
  root: string;
  /** The folder of licence texts that the application ships. */
  licenses: string;
  log(line: string): void;
  /** Tells every window. */
  announce(progress: AiModelProgress): void;
  components?: AiComponents | undefined;
  sources?: ModelSources | undefined;
}

interface RunningInstall {
  result: ReturnType<typeof installComponent>;
  controller: AbortController;
}

const PROGRESS_INTERVAL_MS = 200;

/**
 * Installs are tracked by component key alone, without the variant. A second request for a key
 * that is still installing therefore gets the promise of the first, whichever variant it names.
 */
export function createModelRequests(options: ModelRequestsOptions): AiModelRequests {
  const { root, licenses, log, announce, sources, components = AI_COMPONENTS } = options;
  const running = new Map<string, RunningInstall>();

  function throttled(component: AiComponent['key'], variant: string): InstallOptions['onProgress'] {
    // Negative infinity lets the first report through, whatever the clock says.
    let last = Number.NEGATIVE_INFINITY;
    return (progress) => {
      const now = performance.now();
      // A report inside the interval is dropped unless it is the last one, where loaded has
      // reached total. With reports at 0, 150 and 250 ms, the first and the third go out.
      if (now - last < PROGRESS_INTERVAL_MS && progress.loaded < progress.total) return;
      last = now;
      announce({ component, variant, ...progress });
    };
  }

  async function install(component: AiComponent, variant: string, signal: AbortSignal) {
    const { key } = component;
    const onProgress = throttled(key, variant);
    try {
      const status = await installComponent(root, component, {
        ...{ variant, licenses, signal, sources },
        ...(onProgress && { onProgress }),
      });
      log(`ai component installed: ${key} ${variant}`);
      announce({ component: key, variant, done: true });
      return status;
    } catch (error) {
      log(`ai component ${key}: ${errorMessage(error)}`);
      announce({ component: key, variant, error: errorMessage(error), code: errorCode(error) });
      // The windows have heard of the failure through announce; throwing again lets the promise of
      // whoever asked reject too.
      throw error;
    } finally {
      // Runs after success, failure and abort alike, so that the next request starts a new install
      // and doesn't get a settled promise.
      running.delete(key);
    }
  }

  return {
    status: async (key) => componentStatus(root, aiComponent(key, components)),
    async install(key, variant) {
      const component = aiComponent(key, components);
      const other = running.get(key);
      if (other) return other.result;
      const controller = new AbortController();
      const result = install(component, variant, controller.signal);
      running.set(key, { result, controller });
      return result;
    },
    async cancel(key) {
      // Without a running install there is nothing to abort, and the answer is still true.
      running.get(key)?.controller.abort();
      return true;
    },
    async remove(key) {
      const component = aiComponent(key, components);
      const install = running.get(key);
      install?.controller.abort();
      // Waits until the aborted install has settled, so that it can't write files while they are
      // being removed. Its rejection is swallowed here because the request that began it receives
      // it.
      await install?.result.catch(() => {});
      return removeComponent(root, component);
    },
  };
}
