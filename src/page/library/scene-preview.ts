/** Plays one project by itself in an element of the page, apart from the live document and its playhead. */
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource, videoSample } from '#core/clips/playback.ts';
import { nearestFrame, projectSeconds } from '#core/clips/time-span.ts';
import { groupActive } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import { audibleClips, clipFxBars, heardSeconds } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { clipGain, clipPitch } from '#core/sound/audio-dsp.ts';
import { createFrameRenderer, type FrameRenderer } from '../export/frame-renderer.ts';
import { windowOf } from '../kit/elements.ts';
import { releaseVideo } from '../media/video-lifecycle.ts';
import { createPreviewMixer } from '../sound/preview-mixer.ts';

export interface ScenePreview {
  /** Plays or pauses. */
  toggle(): void;
  /** The clock stays where it is. */
  pause(): void;
  dispose(): void;
}

export interface ScenePreviewOptions {
  mediaUrl?: (source: string) => string;
  /** Is told when the scene begins to play. */
  onPlay?: () => void;
  /** Is told what fails while the scene plays. */
  onError?: (error: unknown) => void;
  signal?: AbortSignal;
}

/** An element that is further off than this is moved, in seconds. One that is about to start can be moved unheard. */
const DRIFT = 0.12;
const START_DRIFT = 0.05;
/** Sounds load when they begin within so many seconds: a browser forgets some of very many. */
const PREROLL = 5;

/** Fails where the project's media can't be loaded, and then leaves nothing in the host. */
export async function createScenePreview(
  project: Project,
  host: HTMLElement,
  { mediaUrl = (source) => source, onPlay = () => {}, onError = () => {}, signal }: ScenePreviewOptions = {},
): Promise<ScenePreview> {
  const { fps, durationInFrames, output } = project;
  const start = output?.start ?? 0;
  const end = output?.end ?? projectSeconds(project);
  // What reaches out of a scene goes on behind its end, where the rest is gone.
  const lastFrame = Math.min(durationInFrames, Math.max(1, nearestFrame(end, fps))) - 1;
  const stop = new AbortController();
  const ended = signal ? AbortSignal.any([signal, stop.signal]) : stop.signal;
  const { canvas, strip, button, slider, readout } = createControls(host, project, { start, end });

  const mixer = createPreviewMixer();
  const sounds = audibleClips(project).map((clip) => createSound(clip, mediaUrl));
  let clock = start;
  let last = 0;
  let playing = false;
  let closed = false;
  let isDue = true;
  let drawn = -1;
  let drawing: Promise<unknown> = Promise.resolve();

  // Who presses while the scene still loads sees it play as soon as it can.
  function toggle(): void {
    if (playing) {
      pause();
      return;
    }
    if (clock >= end) clock = start;
    playing = true;
    last = 0;
    button.textContent = t('일시정지');
    mixer.resume();
    onPlay();
  }
  button.addEventListener('click', toggle);
  slider.addEventListener('input', () => {
    clock = Number(slider.value);
    isDue = true;
    last = 0;
    for (const { element } of sounds) element.pause();
  });
  let renderer: FrameRenderer;
  try {
    renderer = await createFrameRenderer(project, canvas, { mediaUrl, signal: ended });
    ended.throwIfAborted();
  } catch (error) {
    stop.abort();
    free();
    throw error;
  }
  mixer.setMaster(project.master);
  for (const { id, gain, pan } of project.tracks ?? []) mixer.setTrack(id, { gain, pan });
  for (const { clip, element } of sounds) mixer.attach(clip.id, element, clipTrackId(clip));

  function free(): void {
    mixer.dispose();
    for (const { element } of sounds) releaseVideo(element);
    host.querySelector('canvas')?.remove();
    strip.remove();
  }

  function pause(): void {
    playing = false;
    button.textContent = t('재생');
    for (const { element } of sounds) element.pause();
  }

  function fail(error: unknown): void {
    // A pause breaks off the start of a sound that still loads.
    if (closed || (error as Error).name === 'AbortError') return;
    pause();
    onError(error);
  }

  function syncSound({ clip, address, element }: Sound): void {
    const video = clip.video!;
    const time = clock - clipStart(clip);
    const isNear = time > -PREROLL && clock <= clipEnd(clip);
    if (isNear !== element.hasAttribute('src')) {
      if (isNear) element.src = address;
      else releaseVideo(element);
    }
    const isOn =
      playing && time >= 0 && clock < clipEnd(clip) && groupActive(project, clip, clock, { audio: true });
    const sample = videoSample(Math.round(time * fps), fps, video);
    // An element that has ended would start over.
    if (!isOn || sample.ended) {
      element.pause();
      mixer.setGain(clip.id, 0, { smooth: true });
      return;
    }
    const bars = clipFxBars(project, clip);
    const gain = video.volume * clipGain(video, time, heardSeconds(clip, project));
    const isPitched = isAudioSource(clip.src) && Boolean(video.pitch || video.pitchKeys?.length);
    mixer.setGain(clip.id, gain, { smooth: true });
    mixer.setPan(clip.id, video.pan ?? 0);
    mixer.setPitch(clip.id, isPitched ? clipPitch(video, time) : null, { smooth: true });
    mixer.setFx(clip.id, bars.length ? bars : null);
    mixer.setFxClock(clip.id, time);
    element.playbackRate = video.speed;
    const wanted = sample.time + mixer.delay(clip.id) * video.speed;
    const tolerance = element.paused ? START_DRIFT : DRIFT;
    if (Number.isFinite(element.duration) && Math.abs(element.currentTime - wanted) > tolerance) {
      element.currentTime = wanted;
    }
    // One that was a little early has ended before its clip.
    if (element.paused && !element.ended) element.play().catch(fail);
  }

  async function tick(now: number): Promise<void> {
    if (closed) return;
    const passed = last ? (now - last) / 1000 : 0;
    last = now;
    if (playing) {
      clock = Math.min(end, clock + passed);
      isDue = true;
      if (clock >= end) pause();
    }
    for (const sound of sounds) syncSound(sound);
    slider.value = String(clock);
    readout.textContent = `${clock.toFixed(2)} / ${end.toFixed(2)}`;
    const frame = Math.min(lastFrame, Math.round(clock * fps));
    if (isDue && frame !== drawn) {
      isDue = false;
      drawing = renderer.render(frame).then(() => {
        drawn = frame;
      }, fail);
      await drawing;
    }
    // One picture at a time: a slow machine shows fewer of them.
    requestTick();
  }

  function requestTick(): void {
    if (!closed) windowOf(strip).requestAnimationFrame((now) => void tick(now));
  }

  requestTick();

  return {
    toggle,
    pause,
    dispose() {
      if (closed) return;
      closed = true;
      pause();
      stop.abort();
      free();
      // What is being drawn still needs the renderer.
      void drawing.then(() => renderer.dispose());
    },
  };
}

interface Sound {
  clip: Layer;
  address: string;
  element: HTMLAudioElement;
}

function createSound(clip: Layer, mediaUrl: (source: string) => string): Sound {
  const element = new Audio();
  Object.assign(element, { crossOrigin: 'anonymous', preload: 'auto', preservesPitch: true });
  return { clip, address: mediaUrl(clip.src), element };
}

function createControls(
  host: HTMLElement,
  { width, height, fps }: Project,
  range: { start: number; end: number },
) {
  const page = host.ownerDocument;
  const canvas = page.createElement('canvas');
  Object.assign(canvas, { width, height });
  const strip = page.createElement('div');
  strip.className = 'scene-controls';
  const button = page.createElement('button');
  button.type = 'button';
  button.textContent = t('재생');
  const slider = page.createElement('input');
  const limits = { min: String(range.start), max: String(range.end), step: String(1 / fps) };
  Object.assign(slider, { type: 'range', ...limits, value: String(range.start) });
  slider.ariaLabel = t('씬 재생 위치');
  const readout = page.createElement('output');
  strip.append(button, slider, readout);
  host.append(canvas, strip);
  return { canvas, strip, button, slider, readout };
}
