/** Writes down what is said in the part of its source that a clip plays. The sound never leaves the device. */
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { normalizeVideo } from '#core/clips/playback.ts';
import type { Layer } from '#core/records/project.ts';
import { type LoudnessEnvelope, loudness } from '#core/speech/loudness-envelope.ts';
import type { SpeechChunk } from '#core/speech/transcript-lines.ts';
import {
  WHISPER_RATE,
  type WhisperLanguage,
  type WhisperModelName,
  whisperDtype,
  whisperVariant,
} from '#core/speech/whisper-models.ts';
import { desktop } from '../kit/desktop.ts';
import { type InstallProgress, installedComponent } from '../models/component.ts';
import { ModelError } from '../models/model-error.ts';
import type { SpeechProgress } from '../models/protocol.ts';
import { findDevice, modelRuntime } from '../models/runtime.ts';
import { speech } from '../models/speech.ts';
import { decodeAudioRange } from '../sound/audio-decoder.ts';

/** Times are seconds of the source. */
export interface Transcript {
  from: number;
  to: number;
  /** There is no sound behind `to`: that of a film often ends before its pictures. */
  isSourceOver: boolean;
  envelope: LoudnessEnvelope;
  chunks: SpeechChunk[];
}

export interface SpeechChoice {
  model: WhisperModelName;
  language: WhisperLanguage;
}

export type ListeningProgress = { stage: 'read' } | InstallProgress | SpeechProgress;

export interface ListeningOptions extends SpeechChoice {
  signal: AbortSignal;
  onProgress(progress: ListeningProgress): void;
}

/** What the clip plays of its source, in seconds. */
export function playedRange(clip: Layer): { from: number; to: number } {
  const { start, end, speed } = normalizeVideo(clip.video);
  return { from: start, to: Math.min(end, start + (clipEnd(clip) - clipStart(clip)) * speed) };
}

/** Times closer than this are the same, in seconds. */
const SAME = 0.001;
const MAX_KEPT = 8;
const kept = new Map<string, Transcript>();
const keyOf = ({ src }: Layer, { model, language }: SpeechChoice) => `${src}|${model}|${language}`;

/** What was heard before, if it covers what the clip plays now. */
export function knownTranscript(clip: Layer, choice: SpeechChoice): Transcript | null {
  const known = kept.get(keyOf(clip, choice));
  const { from, to } = playedRange(clip);
  const isCovered = known && known.from <= from + SAME && (known.isSourceOver || known.to >= to - SAME);
  return isCovered ? known : null;
}

function keep(clip: Layer, choice: SpeechChoice, transcript: Transcript): void {
  const key = keyOf(clip, choice);
  kept.delete(key);
  kept.set(key, transcript);
  if (kept.size > MAX_KEPT) kept.delete(kept.keys().next().value!);
}

/** The component of the model with the weights for this device. Fails for a model that the device can't run. */
async function neededComponent(model: WhisperModelName) {
  const device = await findDevice();
  const dtype = whisperDtype(model, device);
  return { key: `whisper-${model}`, variant: whisperVariant(dtype), webgpu: device.webgpu, dtype } as const;
}

/** Whether the model is there already, and how many bytes it has. Null when that can't be told. */
export async function modelStatus(
  model: WhisperModelName,
): Promise<{ installed: boolean; size: number } | null> {
  try {
    const { key, variant } = await neededComponent(model);
    const { installed, sizes } = (await desktop?.aiModel?.status(key)) ?? {};
    const size = sizes?.[variant];
    // An application that was updated while it runs knows other weights.
    return size === undefined ? null : { installed: installed?.[variant] === true, size };
  } catch {
    return null;
  }
}

export async function transcribeClip(clip: Layer, options: ListeningOptions): Promise<Transcript> {
  const { model, language, signal, onProgress } = options;
  const { key, variant, ...device } = await neededComponent(model);
  onProgress({ stage: 'read' });
  const { from, to: end } = playedRange(clip);
  const audio = await speechAudio(clip, signal);
  const to = from + audio.length / WHISPER_RATE;
  // The samples are gone once the worker has them.
  const envelope = loudness(audio, { start: from });
  const status = await installedComponent(key, variant, { onProgress, signal });
  const request = { runtime: modelRuntime(status, device), model, language, audio };
  const { chunks } = await speech.ask(request, { onProgress, signal });
  const transcript: Transcript = {
    ...{ from, to, isSourceOver: to < end - SAME, envelope },
    chunks: chunks.map(({ text, timestamp: [start, end] }) => ({
      text,
      timestamp: [start + from, end === null ? null : end + from],
    })),
  };
  keep(clip, options, transcript);
  return transcript;
}

/** The most seconds that the desktop decodes at once. */
const PIECE = 60;

/**
 * What the clip plays, at normal speed and pitch: changed speech is harder to understand. Only that part of the file is
 * read, which may have many gigabytes.
 */
async function speechAudio(clip: Layer, signal: AbortSignal): Promise<Float32Array<ArrayBuffer>> {
  const { from, to } = playedRange(clip);
  const samples = new Float32Array(Math.ceil((to - from) * WHISPER_RATE));
  let filled = 0;
  for (let at = from; at < to; at += PIECE) {
    if (signal.aborted) throw new ModelError('cancel');
    const length = Math.min(PIECE, to - at);
    const stereo = await decodeAudioRange(clip, {
      start: at,
      length,
      speed: 1,
      rate: WHISPER_RATE,
      pitch: 0,
    });
    const count = Math.min(stereo.length >> 1, samples.length - filled);
    for (let i = 0; i < count; i++) samples[filled + i] = (stereo[2 * i]! + stereo[2 * i + 1]!) / 65_536;
    filled += count;
    if (count < Math.floor(length * WHISPER_RATE)) break;
  }
  return samples.subarray(0, filled);
}
