/** The mixer: track mixes, the master stage, loudness and the meter; and the tools that clean up a clip's sound. */

import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Master } from '#core/records/project.ts';
import { signedDb } from '../../inspector/video/level-text.ts';
import { control } from '../../kit/elements.ts';
import { bindFields, type Subject } from '../../kit/fields.ts';
import { showDialog } from '../../kit/windows/show-dialog.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import { cancelMeasuring } from '../../sound/measuring.ts';
import { installLoudness } from './loudness.ts';
import { showReading } from './meter.ts';
import { setMaster } from './mix.ts';
import { syncTrackRows } from './track-rows.ts';
import { installTrimSilence, trimSilence } from './trim-silence.ts';

/** The document has no record while the master stage is neutral, so that its settings are written as a whole. */
const master: Subject<Master> = {
  // Read anew on each call, so the fields follow the session's present state even after it has
  // been replaced.
  record: () => masterSettings(session.state),
  preview: draw,
  commit: recordEdit,
  refuse: showRefusal,
};

export function installMixer(): void {
  const dialog = control<HTMLDialogElement>('masterDialog');
  const masterFields = bindFields(master, {
    numbers: [
      {
        id: 'masterGain',
        initial: 0,
        read: ({ gain }) => gain,
        // The record passed in is ignored, because it may be made up of neutral settings that the
        // document doesn't hold. The change goes to the state itself, naming just the setting that
        // was moved.
        write: (_, gain) => setMaster(session.state, { gain: gain! }),
        output: { id: 'masterGainText', text: signedDb },
      },
    ],
    checks: [
      {
        id: 'masterLimiter',
        read: ({ limiter }) => limiter,
        write: (_, limiter) => setMaster(session.state, { limiter }),
      },
    ],
  });
  const sync = () => {
    // This also runs after each drawn frame, so a closed dialog has to cost nothing.
    if (!dialog.open) return;
    syncTrackRows();
    masterFields.sync();
  };
  control('masterMeter').addEventListener('click', () => {
    // Has to come before the sync, which returns early while the dialog is closed.
    showDialog(dialog);
    sync();
  });
  control('closeMaster').addEventListener('click', () => dialog.close());
  // A measurement still under way belongs to the project that was replaced, so it is cancelled.
  addEditor({ frameDrawn: sync, projectReplaced: cancelMeasuring });

  // Looked up once, here: `panels.sound` must be set before this runs, or the meter gets no
  // readings.
  panels.sound?.mixer.onMeter(showReading);
  panels.clipSound = { trimSilence };
  installLoudness();
  installTrimSilence();
}
