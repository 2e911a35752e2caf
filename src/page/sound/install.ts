/** Gives the page its sound: the mixer that plays every clip, copies at other pitches, and ducking. */
import { masterSettings } from '#core/mix/clip-sound.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { refreshDucks } from './ducking-refresh.ts';
import { pitchedUrl, requestPitched } from './pitched-copies.ts';
import { createPreviewMixer } from './preview-mixer.ts';

/**
 * Fills `panels.sound`, through which other parts of the page reach the one mixer made here.
 */
export function installSound(): void {
  const mixer = createPreviewMixer();
  panels.sound = {
    mixer,
    resume() {
      mixer.resume();
      mixer.resetMeter();
    },
    detachAll: mixer.detachAll,
    // Reads the session at each call, not at installation, so it has to be called again for a
    // changed master or track to be heard. A project without tracks sets the master alone.
    syncMix() {
      const { state } = session;
      mixer.setMaster(masterSettings(state));
      for (const { id, gain, pan } of state.tracks ?? []) mixer.setTrack(id, { gain, pan });
    },
    refreshDucks,
    pitchedUrl,
    // Wraps the bare callback in the options object that `requestPitched` takes.
    requestPitched: (src, semitones, onReady) => requestPitched(src, semitones, { onReady }),
  };
}
