/** The installable AI models, as the main process tells pages of them. */

export type AiComponentKey = 'search' | 'whisper-base' | 'whisper-small' | 'whisper-turbo';

export interface AiComponentStatus {
  key: AiComponentKey;
  /** Its folder below the application's AI folder, and so below `/ai/` in the page's own origin. */
  name: string;
  dir: string;
  /** By variant: a choice of weights, such as "q4". */
  installed: Record<string, boolean>;
  /** The bytes of all files of each variant, whatever is installed already. */
  sizes: Record<string, number>;
  model: AiModel;
  /** The versions of the code that runs it. */
  runtime: { transformers: string; onnxruntimeWeb: string };
}

export interface AiModel {
  /** The repository of the model in the form that is installed. */
  id: string;
  /** The commit of that repository. */
  revision: string;
  /** The repository of the model that it was made from. */
  base: string;
  license: string;
}

/** What every window is told while a component installs. */
export type AiModelProgress = { component: AiComponentKey; variant: string } & (
  | { loaded: number; total: number; file: string; done?: never; error?: never }
  | { done: true; error?: never }
  | { error: string; code: string | undefined; done?: never }
);

export interface AiModelRequests {
  status(key: AiComponentKey): Promise<AiComponentStatus>;
  /**
   * Downloads what a variant lacks. While the component installs, whoever asks for it gets that install's result, even
   * for another variant: look at `installed` afterwards.
   */
  install(key: AiComponentKey, variant: string): Promise<AiComponentStatus>;
  /** Stops a running install. Finished files stay. */
  cancel(key: AiComponentKey): Promise<true>;
  remove(key: AiComponentKey): Promise<AiComponentStatus>;
}
