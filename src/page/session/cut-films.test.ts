/*
 * Cuts a grouped film at 4 s, deletes the later half and then edits what is left in several ways,
 * to see that nothing from behind the cut comes back. Each test starts from a fresh cut. `shown`
 * goes through all frames and sounds of the project as it would be saved and tells the latest
 * second of the film that is reached, wherever its clips lie by then.
 */
import { beforeEach, expect, test } from 'vitest';
import { isAudioSource, normalizeVideo } from '#core/clips/playback.ts';
import { isGroup, playedSpan } from '#core/document/group-model.ts';
import { savable, WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { soundingClips } from '#core/mix/clip-sound.ts';
import { splitAtPlayhead } from './commands/clip-commands.ts';
import { keepClipParts } from './commands/clip-parts.ts';
import { copySelection, duplicateSelection, pasteClipboard } from './commands/clipboard.ts';
import { recordEdit, removeClips } from './commands/commands.ts';
import { relocateMembers, ungroup } from './commands/group-commands.ts';
import { select } from './selection.ts';
import { sceneSeconds, session } from './session.ts';
import { clip, layer, openProject } from './testing.ts';

const CUT = 4;
const film = { start: 0, end: 10, loop: false, muted: false };
/** The half of the film that stays. */
let half = '';

/** A film with its sound and a caption near its end, cut at 4 s; what came after that is deleted. */
beforeEach(() => {
  openProject(
    [
      clip('film', 0, 10, { video: { ...film, hasAudio: false } as never }),
      { ...clip('sound', 0, 10, { video: film as never }), src: WAV },
      clip('caption', 7, 9, { text: { content: 'Late' } as never }),
      clip('title', 2, 8, { text: { content: 'Title' } as never }),
    ],
    { durationInFrames: 600 },
  );
  // As films are brought in.
  half = createGroup(session.state, ['film', 'sound', 'caption']).id;
  recordEdit();
  select(half);
  session.frame = CUT * 30;
  splitAtPlayhead();
  // Splitting leaves the later half selected, so this deletes that one and `half` stays the id of
  // the first.
  removeClips([session.selectedId!]);
  recordEdit();
});

/**
 * Groups are opened at any depth, so that clips in nested ones count too.
 */
function nodes(layers: readonly SceneLayer[]): SceneLayer[] {
  return layers.flatMap((node) => [node, ...nodes(node.children?.layers ?? [])]);
}

/** The latest second of the film that is still seen or heard, and whether the caption is. */
function shown() {
  const project = savable(session.state);
  const frames = Array.from({ length: project.durationInFrames }, (_, frame) =>
    nodes(sceneFrame(project, frame).layers),
  ).flat();
  const seen = frames.map(({ videoTime }) => videoTime ?? 0);
  const heard = soundingClips(project)
    .filter(({ src }) => isAudioSource(src))
    .map((sound) => {
      const span = playedSpan(project, sound, sceneSeconds());
      // Turns the end on the timeline into a second of the source, at speed 1. A copy that plays
      // from 12 to 16 gives 0 + 16 - 12 = 4.
      return span ? normalizeVideo(sound.video).start + span.end - sound.timing!.start : 0;
    });
  const captions = frames.filter(({ text }) => text?.content === 'Late');
  // Without any sound left, the maximum is -Infinity, so a lost sound fails the test as well.
  return { seen: Math.max(...seen), heard: Math.max(...heard), captions: captions.length };
}

const edits: Record<string, () => void> = {
  'a title comes into the half and makes it longer': () => relocateMembers(['title'], half),
  'a member is duplicated'() {
    select('film');
    duplicateSelection();
  },
  'a member is copied out of it'() {
    select('sound');
    copySelection();
    pasteClipboard({ at: 12 });
  },
  'the half is ungrouped'() {
    select(half);
    ungroup();
  },
  'its members are grouped'() {
    createGroup(session.state, ['film', 'sound', 'caption']);
    recordEdit();
  },
  'a group in it is ungrouped'() {
    const { id } = createGroup(session.state, ['film', 'sound', 'caption']);
    recordEdit();
    select(id);
    ungroup();
  },
  'members come into a group in it'() {
    const name = 'Inner';
    // The empty group lasts from 1 to 2, less than the members that come into it. Its track gets
    // the parent here, its clip on the next line but one.
    const place = { start: 1, duration: 1, trackFields: { name, groupId: half } };
    const inner = createGroup(session.state, [], place);
    inner.groupId = half;
    recordEdit();
    relocateMembers(['film', 'sound', 'caption'], inner.id);
  },
  'pauses are cut out of its sound'() {
    // Second 1 to 2 goes. The source is still heard up to 4, however the parts are placed.
    const keep: [number, number][] = [
      [0, 1],
      [2, 4],
    ];
    keepClipParts(layer('sound'), keep, true, { with: [layer('film')] });
  },
};

test.each(Object.keys(edits))('what was cut away of a film stays away when %s', (name) => {
  expect(session.state.layers.filter(isGroup)).toHaveLength(1);
  edits[name]!();
  const { seen, heard, captions } = shown();
  expect(seen).toBeLessThan(CUT);
  // The last frame before the cut shows 119 / 30 = 3.97 s, while a sound is measured to its very
  // end.
  expect(seen).toBeGreaterThan(CUT - 0.1);
  expect(heard).toBeCloseTo(CUT);
  expect(captions).toBe(0);
});

test('a copy of a half lies right behind it', () => {
  session.frame = 60;
  select(half);
  splitAtPlayhead();
  duplicateSelection();
  // The half from 0 to 4 is split at 2 s. The copy of its later part, 2 s long, starts where that
  // ends.
  expect(layer(session.selectedId!).timing).toEqual({ start: CUT, end: 6 });
});
