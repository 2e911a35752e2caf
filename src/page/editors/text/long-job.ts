/** Adding subtitles and sharing styles take a while. One runs at a time. */
import { ready } from '../../session/ready.ts';
import { syncControls } from '../../session/refresh.ts';

let busy = false;

export function isBusy(): boolean {
  return busy;
}

/** Runs a job once the page has started, and shows in the panel that it runs. Does nothing while another one does. */
export async function runAlone(job: () => Promise<void>): Promise<void> {
  if (busy) return;
  busy = true;
  try {
    await ready();
    syncControls();
    await job();
  } finally {
    busy = false;
    syncControls();
  }
}
