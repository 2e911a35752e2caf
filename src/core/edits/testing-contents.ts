/** For tests: edits at random that bring in what was made elsewhere, on other canvases and of any size. */

import type { RandomSource } from '../document/testing.ts';
import { testClip, testProject } from '../document/testing.ts';
import { lutEntry } from '../effects/looks/lut.ts';
import { normalizeText } from '../graphics/text/text.ts';
import { layoutText, type MeasureText, refuseCutOff } from '../graphics/text/text-layout.ts';
import { placementForText } from '../graphics/text/text-placement.ts';
import type { Project } from '../records/project.ts';
import { type ClipsPayload, copyClips, pasteClips } from './clipboard.ts';
import { anyClip, anyTime, type Edit, someIds } from './testing-picks.ts';

const measure: MeasureText = (text, { fontSize }, spacing) => text.length * (fontSize / 2) + spacing;

/** On a canvas of its own, with a cropped group, a font and a colour table that no other project has. */
function otherProject(random: RandomSource): Project {
  const size = { width: 4096, height: 64 + random.integer(4000) };
  const font = { id: 'userfont-other', name: 'Other', src: 'data:font/ttf;base64,AAAA' };
  const lut = lutEntry({ name: 'Film', size: 2, data: new Uint8Array(24) });
  const text = { content: 'Text', fontFamily: font.id } as never;
  const timing = { start: 0, end: 2 };
  const grade = { id: 'grade', ...timing, effect: { preset: 'color', lut: lut.id } };
  const frame = { x: 3000, y: 0, width: 1000, height: 60 };
  return testProject(
    [
      testClip('title', { timing, trackId: 'title', text, placement: { x: 40_000, y: 0, scale: 1 } }),
      testClip('group', { timing, group: true, dimensions: size, frame }),
      testClip('member', { timing, groupId: 'group', trackId: 'inner', effects: [grade] as never }),
    ],
    {
      ...{ ...size, fonts: [font], luts: [lut] },
      tracks: [{ id: 'title' }, { id: 'group' }, { id: 'inner', groupId: 'group' }] as never,
    },
  );
}

/** What each run has copied so far. */
const copied = new WeakMap<RandomSource, ClipsPayload[]>();

export const contentEdits: Record<string, Edit> = {
  /** What was copied long ago or elsewhere: clips, tracks, fonts and the canvas itself may be others by now. */
  pasteEarlier(project, random) {
    const copies = copied.get(random) ?? [copyClips(otherProject(random), ['group', 'title'])!];
    const now = copyClips(project, someIds(project, random));
    copied.set(random, now && random.chance(0.3) ? [copies[0]!, ...copies.slice(-4), now] : copies);
    pasteClips(project, random.pick(copies), anyTime(project, random), { sameTrack: random.chance(0.5) });
  },
  setText(project, random) {
    const clip = anyClip(project, random, (other) => other.text);
    const words = random.pick(['word ', 'line\n', 'あいうえおかき']).repeat(1 + random.integer(300));
    const text = normalizeText({ ...clip.text, content: words, fontSize: 12 + random.integer(229) });
    const layout = layoutText(text, project.width, measure);
    refuseCutOff(layout, () => layoutText(clip.text, project.width, measure));
    const { width, height } = layout;
    const placement = placementForText({ width, height }, project, { position: 'keep', layer: clip });
    Object.assign(clip, { text, dimensions: { width, height }, placement });
  },
};
