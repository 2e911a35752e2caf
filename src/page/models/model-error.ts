import type { ModelErrorCode } from './protocol.ts';

/** A failure of an AI model. The feature that needed it turns the code into a sentence. */
export class ModelError extends Error {
  readonly code: ModelErrorCode;

  constructor(code: ModelErrorCode, message = '') {
    super(message);
    this.code = code;
  }
}
