/** For tests: small projects in which clips meet. */
import { type RandomSource, savable } from '#core/document/testing.ts';
import type { StoredProject } from '#core/files/package.ts';
import { registerRemote } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { opened, written } from './documents.ts';

/** As an agent writes it, without what is usual. */
export function shortFilm(random: RandomSource): StoredProject {
  const effect = (at: number, preset: string) => ({ id: 'effect-1', at, duration: 1, effect: { preset } });
  const clips: object[] = [
    { id: 'film', src: 'a.mp4', trackId: 'main', video: { start: 5, end: 9 }, effects: [effect(1, 'zoom')] },
    { id: 'next', src: 'a.png', trackId: 'main', timing: { start: 4, end: 7 } },
    { id: 'title', text: { content: 'Hello' }, timing: { start: 1, end: 5 }, effects: [effect(2, 'shake')] },
    { id: 'talk', src: 'talk.mp4', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } },
    { id: 'box', group: true, trackId: 'box', timing: { start: 1, end: 6 } },
  ];
  const members: object[] = [
    { id: 'inner', src: 'a.mp4', groupId: 'box', timing: { start: 1, end: 5 }, video: { start: 2, end: 6 } },
    { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2, end: 6 }, video: { end: 4 } },
  ];
  const chosen = clips.filter(() => random.chance(0.5));
  if (chosen.includes(clips[4]!)) chosen.push(...members);
  if (!chosen.length) chosen.push(clips[0]!);
  const scenes = random.chance(0.15) && sceneOf(chosen as Layer[], random);
  // A group in a corner of the picture has a stage of its own there.
  if (random.chance(0.3)) Object.assign(clips[4]!, { placement: { x: 200, y: -100, scale: 0.5 } });
  return { layers: chosen, ...scenes } as StoredProject;
}

/** A talk in several parts with their sounds, one after the other, as most films begin. */
export function roughCut(random: RandomSource): StoredProject {
  let end = 0;
  const parts = Array.from({ length: 3 + random.integer(3) }, (_, index) => {
    const start = end;
    end += 2 + random.integer(3);
    // No part goes on where another one ends.
    const video = { start: index * 10, end: index * 10 + end - start };
    return { id: `part${index}`, src: 'talk.mp4', trackId: 'main', timing: { start, end }, video };
  });
  const others: object[] = [
    { id: 'title', text: { content: 'Hello' }, timing: { start: 1, end: 4 } },
    { id: 'music', src: 'a.wav', timing: { start: 0, end }, video: { end } },
  ];
  return { layers: [...parts, ...others.filter(() => random.chance(0.5))] } as StoredProject;
}

/** The same as a person has dropped them: each film lies in a group with its sound. */
export function droppedCut(random: RandomSource): StoredProject {
  const { layers = [] } = roughCut(random);
  const grouped = layers.flatMap((clip) => {
    const { id, trackId, ...film } = clip;
    if (clip.src !== 'talk.mp4') return clip;
    return [
      { id, group: true, trackId, timing: film.timing } as unknown as Layer,
      { ...film, id: `${id}-film`, groupId: id } as Layer,
    ];
  });
  return { layers: grouped } as StoredProject;
}

/** A scene for all that it can hold. */
function sceneOf(clips: Layer[], random: RandomSource): Partial<StoredProject> {
  const end = random.pick([5, 7]);
  for (const clip of clips)
    if (!clip.groupId && (clip.timing?.end ?? Infinity) <= end && random.chance(0.7)) clip.sceneId = 'part';
  return { scenes: [{ id: 'part', name: 'Part', start: 0, end }] };
}

/** With scenes, marks, a font of its own and the like, in which the film has another form once the editor saves it. */
export function furnished(film: StoredProject, random: RandomSource): StoredProject {
  const src = 'letters.woff2';
  registerRemote(src, { type: 'font/woff2', size: 0 });
  const parts: object[] = [
    ...(film.scenes?.length ? [] : [{ scenes: [{ id: 'opening', name: 'Opening', start: 0, end: 4 }] }]),
    { fonts: [{ id: 'userfont-letters', name: 'Letters', src }] },
    { markers: [{ id: 'mark', time: 2 }] },
    ...(film.tracks ? [] : [{ width: 1080, height: 1920 }]),
    { output: { start: 1, end: 4 }, duration: 10 },
  ];
  const whole = Object.assign({ ...film }, ...parts.filter(() => random.chance(0.5)));
  return film.tracks ? savedFilm(whole) : whole;
}

/** As the editor saves it. */
export const savedFilm = (short: StoredProject): StoredProject => written(savable(opened(short)));
