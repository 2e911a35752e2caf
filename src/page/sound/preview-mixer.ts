/**
 * The preview's sound. Media elements keep their own timing; their sound runs through the page's audio graph, where
 * each clip gets its level, pitch, effects and place, then its track's, then the master's:
 * element → pitch → effects → clip gain and pan → track gain and pan → master gain → limiter and meter → speakers.
 */
import type { Master } from '#core/records/project.ts';
import { dbToGain, MASTER_DEFAULTS } from '#core/sound/audio-dsp.ts';
import type { FxBar } from '#core/sound/audio-fx.ts';
import { createPitchShifter } from '#core/sound/audio-pitch.ts';
import { LIMITER_LOOKAHEAD } from '#core/sound/limiter.ts';
import type { MeterReading } from '#core/sound/types.ts';
import type { MixerChange, PreviewMixer } from '../session/mixer-handle.ts';
import type { ClipMessage, FxMessage, MasterMessage } from './worklets.ts';
import workletAddress from './worklets.ts?worker&url';

export type WorkletName = 'vimbrel-master' | 'vimbrel-pitch' | 'vimbrel-fx';

export interface PreviewMixerOptions {
  createContext?: () => AudioContext;
  createWorklet?: (context: AudioContext, name?: WorkletName) => AudioWorkletNode;
}

/** Milliseconds after which an audio graph that doesn't run is taken to be refused. */
const LONGEST_WAKING = 1000;
/** Milliseconds after the end of a playback until the audio graph rests. Reverbs have faded by then. */
const REST_AFTER = 30_000;
/** Seconds in which a gliding value covers two thirds of its way. */
const GLIDE = 0.015;

interface Bus {
  gain: GainNode;
  panner: StereoPannerNode;
}

interface Chain extends Bus {
  element: HTMLMediaElement;
  source: MediaElementAudioSourceNode;
  /** What the element's sound comes in by. */
  input: GainNode;
  trackId: string | undefined;
  gainValue: number;
  panValue: number;
  semitones: number | null;
  pitch: AudioWorkletNode | null;
  bars: readonly FxBar[] | null;
  /** The bars as text, to tell a change. */
  barsKey: string;
  fx: AudioWorkletNode | null;
}

interface Graph {
  context: AudioContext;
  master: GainNode;
  /** Null until the processors are loaded, and for good where they can't be. */
  meter: AudioWorkletNode | null;
  pitchDelay: number;
}

function newWorklet(context: AudioContext, name: WorkletName = 'vimbrel-master'): AudioWorkletNode {
  return new AudioWorkletNode(context, name, {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [2],
    // Of surround sound the processors would read the first two channels, without the voices in the middle.
    channelCount: 2,
    channelCountMode: 'explicit',
  });
}

function change(param: AudioParam, value: number, now: number, { smooth = false }: MixerChange = {}): void {
  if (smooth) {
    param.setTargetAtTime(value, now, GLIDE);
  } else {
    param.cancelScheduledValues(now);
    param.setValueAtTime(value, now);
  }
}

export function createPreviewMixer({
  createContext = () => new AudioContext(),
  createWorklet = newWorklet,
}: PreviewMixerOptions = {}): PreviewMixer {
  let graph: Graph | null = null;
  /** When the graph was last made or woken, in milliseconds of the page's clock, and its own time then. */
  let woken = { at: -Infinity, time: 0 };
  let rest: ReturnType<typeof setTimeout> | undefined;
  let master: Master = { ...MASTER_DEFAULTS };
  let listener: ((reading: MeterReading) => void) | null = null;
  /** An element can be wrapped once in its life, and sounds only through the graph from then on. */
  const sources = new WeakMap<HTMLMediaElement, MediaElementAudioSourceNode>();
  const chains = new Map<string, Chain>();
  const buses = new Map<string | undefined, Bus>();
  const tracks = new Map<string | undefined, { gain: number; pan: number }>();

  function openGraph(): Graph {
    if (graph) return graph;
    const context = createContext();
    woken = { at: performance.now(), time: context.currentTime };
    const gain = context.createGain();
    gain.gain.value = dbToGain(master.gain);
    gain.connect(context.destination);
    graph = { context, master: gain, meter: null, pitchDelay: 0 };
    if (context.audioWorklet) void loadProcessors(graph);
    return graph;
  }

  async function loadProcessors(opened: Graph): Promise<void> {
    const { context } = opened;
    try {
      await context.audioWorklet.addModule(workletAddress);
      if (graph !== opened) return;
      const meter = createWorklet(context, 'vimbrel-master');
      meter.port.onmessage = ({ data }: MessageEvent<MeterReading>) => listener?.(data);
      opened.meter = meter;
      tellMaster({ limiter: master.limiter });
      opened.master.disconnect();
      opened.master.connect(meter).connect(context.destination);
      opened.pitchDelay = createPitchShifter({ rate: context.sampleRate }).latency / context.sampleRate;
      for (const chain of chains.values()) wire(chain);
    } catch (error) {
      console.warn('Preview limiter and meter unavailable.', error);
    }
  }

  function tellMaster(message: MasterMessage): void {
    graph?.meter?.port.postMessage(message);
  }

  /** A gain and a place after it. Two channels always: mono sound is spread before it is placed, as in the export. */
  function createBus({ context }: Graph, gain: number, pan: number): Bus {
    const bus = { gain: context.createGain(), panner: context.createStereoPanner() };
    bus.gain.gain.value = gain;
    bus.panner.channelCount = 2;
    bus.panner.channelCountMode = 'explicit';
    bus.panner.pan.value = pan;
    bus.gain.connect(bus.panner);
    return bus;
  }

  function trackBus(trackId: string | undefined): Bus {
    const known = buses.get(trackId);
    if (known) return known;
    const opened = openGraph();
    const { gain, pan } = tracks.get(trackId) ?? { gain: 0, pan: 0 };
    const bus = createBus(opened, dbToGain(gain), pan);
    bus.panner.connect(opened.master);
    buses.set(trackId, bus);
    return bus;
  }

  function drop(node: AudioWorkletNode | null): null {
    node?.disconnect();
    node?.port.postMessage({ ended: true } satisfies ClipMessage);
    return null;
  }

  /** Puts the processors that the clip needs between its element and its gain, and takes out the others. */
  function wire(chain: Chain): void {
    const { input, gain } = chain;
    if (!graph) return;
    const { context, meter } = graph;
    const wantsPitch = meter !== null && chain.semitones !== null;
    const wantsFx = meter !== null && chain.bars !== null;
    if (wantsPitch === (chain.pitch !== null) && wantsFx === (chain.fx !== null)) return;

    input.disconnect();
    chain.pitch?.disconnect();
    chain.fx?.disconnect();
    if (!wantsPitch) chain.pitch = drop(chain.pitch);
    else if (!chain.pitch) {
      chain.pitch = createWorklet(context, 'vimbrel-pitch');
      chain.pitch.parameters.get('semitones')!.value = chain.semitones!;
    }
    if (!wantsFx) chain.fx = drop(chain.fx);
    else if (!chain.fx) {
      chain.fx = createWorklet(context, 'vimbrel-fx');
      chain.fx.port.postMessage({ bars: chain.bars } satisfies FxMessage);
    }
    let last: AudioNode = input;
    for (const node of [chain.pitch, chain.fx, gain]) if (node) last = last.connect(node);
  }

  /** What brings the element's sound, not connected to anything yet. */
  function sourceOf({ context }: Graph, element: HTMLMediaElement): MediaElementAudioSourceNode {
    const source = sources.get(element) ?? context.createMediaElementSource(element);
    sources.set(element, source);
    source.disconnect();
    return source;
  }

  /** The clip goes on in another element. The one before is heard until that plays. */
  function changeOver(chain: Chain, element: HTMLMediaElement): void {
    const before = chain.source;
    const source = sourceOf(openGraph(), element);
    source.connect(chain.input);
    Object.assign(chain, { element, source });
    const end = () => {
      if (chain.source !== before) before.disconnect();
    };
    if (element.paused) element.addEventListener('playing', end, { once: true });
    else end();
  }

  function attach(clipId: string, element: HTMLMediaElement, trackId: string | undefined): boolean {
    try {
      const known = chains.get(clipId);
      if (known) {
        if (known.element !== element) changeOver(known, element);
        if (known.trackId !== trackId) {
          const bus = trackBus(trackId);
          known.panner.disconnect();
          known.panner.connect(bus.gain);
          known.trackId = trackId;
        }
        return true;
      }
      const opened = openGraph();
      const source = sourceOf(opened, element);
      const input = opened.context.createGain();
      const bus = createBus(opened, 0, 0);
      source.connect(input).connect(bus.gain);
      bus.panner.connect(trackBus(trackId).gain);
      chains.set(clipId, {
        ...bus,
        element,
        source,
        input,
        trackId,
        gainValue: 0,
        panValue: 0,
        semitones: null,
        pitch: null,
        bars: null,
        barsKey: '',
        fx: null,
      });
      return true;
    } catch (error) {
      console.warn('Web Audio preview unavailable; the element plays on its own.', error);
      return false;
    }
  }

  function exchange(clipId: string, otherId: string): void {
    const [chain, other] = [chains.get(clipId), chains.get(otherId)];
    chains.delete(clipId);
    chains.delete(otherId);
    if (chain) chains.set(otherId, chain);
    if (other) chains.set(clipId, other);
  }

  function detach(clipId: string): void {
    const chain = chains.get(clipId);
    if (!chain) return;
    chain.source.disconnect();
    chain.input.disconnect();
    drop(chain.pitch);
    drop(chain.fx);
    chain.gain.disconnect();
    chain.panner.disconnect();
    chains.delete(clipId);
  }

  function detachAll(): void {
    for (const clipId of [...chains.keys()]) detach(clipId);
  }

  const now = () => graph?.context.currentTime ?? 0;

  return {
    get context() {
      return graph?.context ?? null;
    },
    get metering() {
      return Boolean(graph?.meter);
    },
    get latency() {
      if (graph?.context.state !== 'running') return 0;
      const { baseLatency = 0, outputLatency = 0 } = graph.context;
      return baseLatency + outputLatency + (graph.meter && master.limiter ? LIMITER_LOOKAHEAD : 0);
    },
    has: (clipId) => chains.has(clipId),
    attach,
    exchange,
    detach,
    detachAll,
    setGain(clipId, gain, how) {
      const chain = chains.get(clipId);
      if (!chain || chain.gainValue === gain) return;
      chain.gainValue = gain;
      change(chain.gain.gain, gain, now(), how);
    },
    setPan(clipId, pan) {
      const chain = chains.get(clipId);
      if (!chain || chain.panValue === pan) return;
      chain.panValue = pan;
      change(chain.panner.pan, pan, now());
    },
    setTrack(trackId, { gain = 0, pan = 0 }) {
      const known = tracks.get(trackId);
      if (known?.gain === gain && known.pan === pan) return;
      tracks.set(trackId, { gain, pan });
      const bus = buses.get(trackId);
      if (!bus) return;
      change(bus.gain.gain, dbToGain(gain), now());
      change(bus.panner.pan, pan, now());
    },
    setPitch(clipId, semitones, how) {
      const chain = chains.get(clipId);
      if (!chain || chain.semitones === semitones) return;
      chain.semitones = semitones;
      wire(chain);
      if (semitones !== null && chain.pitch) {
        change(chain.pitch.parameters.get('semitones')!, semitones, now(), how);
      }
    },
    setFx(clipId, wanted) {
      const chain = chains.get(clipId);
      // Taking the processor out would click, and cut off its reverb.
      const bars = wanted ?? (chain?.fx ? [] : null);
      const key = bars ? JSON.stringify(bars) : '';
      if (!chain || chain.barsKey === key) return;
      chain.barsKey = key;
      chain.bars = bars;
      const before = chain.fx;
      wire(chain);
      if (chain.fx && chain.fx === before) chain.fx.port.postMessage({ bars } satisfies FxMessage);
    },
    setFxClock(clipId, clipTime) {
      const fx = chains.get(clipId)?.fx;
      fx?.port.postMessage({ clock: { clipTime, at: now() } } satisfies FxMessage);
    },
    delay: (clipId) => (chains.get(clipId)?.pitch ? (graph?.pitchDelay ?? 0) : 0),
    setMaster({ gain = MASTER_DEFAULTS.gain, limiter = MASTER_DEFAULTS.limiter } = {}) {
      if (master.gain === gain && master.limiter === limiter) return;
      master = { gain, limiter };
      if (!graph) return;
      change(graph.master.gain, dbToGain(gain), now());
      tellMaster({ limiter });
    },
    onMeter(next) {
      listener = next;
    },
    resetMeter: () => tellMaster({ reset: true }),
    resume() {
      clearTimeout(rest);
      if (!graph) return;
      if (graph.context.state === 'suspended') woken = { at: performance.now(), time: now() };
      // In some browsers one that has just been told to rest still says that it is running.
      graph.context.resume().catch(() => {});
    },
    restSoon() {
      clearTimeout(rest);
      rest = setTimeout(() => {
        graph?.context.suspend().catch(() => {});
      }, REST_AFTER);
    },
    get waking() {
      // A new context says that it is running long before it does.
      return graph !== null && now() <= woken.time && performance.now() - woken.at < LONGEST_WAKING;
    },
    dispose() {
      clearTimeout(rest);
      detachAll();
      const closing = graph?.context;
      graph = null;
      if (closing && closing.state !== 'closed') closing.close().catch(() => {});
    },
  };
}
