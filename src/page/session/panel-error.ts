/** Why a value can't be taken: in the panel, where the person is looking, and in the status line. */
import { showControls } from '../kit/control-states.ts';
import { messageForPeople } from './refusals.ts';
import { clearRefusal, showRefusal } from './status.ts';

export interface PanelError {
  show(error: unknown): void;
  clear(): void;
}

/** `id` names the panel's own line for messages. */
export function panelError(id: string): PanelError {
  return {
    show(error) {
      showControls({ [id]: { text: messageForPeople(error), hidden: false } });
      showRefusal(error);
    },
    clear() {
      showControls({ [id]: { text: '', hidden: true } });
      clearRefusal();
    },
  };
}
