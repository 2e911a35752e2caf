/** Why a text can't be so: in the panel, where the person is looking, and in the status line. */
import { showControls } from '../../kit/control-states.ts';
import { showError } from '../../session/status.ts';

export function showTextError(error: unknown): void {
  showControls({
    textError: { text: error instanceof Error ? error.message : String(error), hidden: false },
  });
  showError(error);
}

export function clearTextError(): void {
  showControls({ textError: { text: '', hidden: true } });
}
