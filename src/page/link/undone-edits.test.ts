/** An agent builds on what the person has done, and they undo that: its work is there as if they had never done so. */
import { expect, test } from 'vitest';
import { Copy } from './testing/copy.ts';
import { savedFilm } from './testing/films.ts';
import type { Form } from './testing/forms.ts';
import { lines, title, zoom } from './testing/met-edits.ts';
import { play } from './testing/orders.ts';
import { undoFault } from './testing/undoing.ts';
import type { Work } from './testing/work-parts.ts';

/**
 * Wraps one order as `Work` that the person has given; the `undone` of each case is made with it.
 * `kind` is a plain string and `args` a plain object, so the compiler notices neither a misspelt
 * kind nor a forgotten argument in a row of the table. The clips in `args` are named by id, which
 * ties each order to the ids of the layers below and to those that earlier orders of the same case
 * bring in.
 */
const person = (kind: string, args: object): Work => ({ kind, byAgent: false, side: 'remote', args });
/**
 * Takes the order that `person` would make and turns only `byAgent` around. The override has to
 * stand behind the spread, or the `false` from `person` would win. `side` stays `'remote'` for the
 * agent as well, so `byAgent` alone tells the two helpers' orders apart. A row can lay further
 * flags on top in the same way, as the one that groups an intro with a sound does with `isByHand:
 * true`.
 */
const agent = (kind: string, args: object): Work => ({ ...person(kind, args), byAgent: true });

/**
 * Uses seconds 5 to 9 of its file and has no `timing`: it is 9 - 5 = 4 seconds long and lies at 0
 * to 4, at the beginning of the project. Points that the orders name inside it, such as 5.2 or
 * 8.533333, are within 5 to 9 and thus count in the file. Moved by 5.2, it lies at 5.2 to 9.2, so
 * a new clip at 3.6 to 5.1 fits before it, yet overlaps its old place from 3.6 to 4.
 */
const film = { id: 'film', src: 'a.mp4', trackId: 'main', video: { start: 5, end: 9 } };
/**
 * A picture of 3 seconds that starts at 4, just where `film` ends on the same track; changing the
 * length of either range breaks the cases in which one lies right behind the other. It has no
 * range in a file, so a cut counts from its own start: `at: 1` gives 4 + 1 = 5, and the rest lies
 * at 5 to 7 with the agent's copy at 7 to 9. Some rows spread it into a `title` at 1 to 5, which
 * overlaps it for one second, enough for a transition of 0.5.
 */
const next = { id: 'next', src: 'a.png', trackId: 'main', timing: { start: 4, end: 7 } };
/**
 * Both ranges are 3 seconds long, so it plays at normal speed, and second 1 of the file is heard
 * at second 2 of the project. Orders address its sound as `talk-audio`, so a new id here has to be
 * carried over to those too. At speed 4 its 3 seconds shrink to 0.75; the row with the copy of the
 * fast film puts that copy at 2.766667, which is 2 plus 23 thirtieths of a second, and ends it
 * another 23 thirtieths later.
 */
const talk = { id: 'talk', src: 'talk.mp4', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } };
/**
 * A flat list in which the members point to their group with `groupId`, while `box` itself keeps
 * no list of them. On one time scale, `inner` lasts 6 - 2 = 4 seconds from 1 to 5, and `music` 4
 * seconds from 2 to 6, so the 1 to 6 of `box` is exactly what both cover together; a change to a
 * member's range calls for a look at that of the box. Rows use the list as it is or spread it, and
 * both share the same objects between cases, so nothing may change them in place.
 */
const group = [
  { id: 'box', group: true, timing: { start: 1, end: 6 } },
  { id: 'inner', src: 'a.mp4', groupId: 'box', timing: { start: 1 }, video: { start: 2, end: 6 } },
  { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2 }, video: { end: 4 } },
];

/** Takes of one recording, which lie in a row. */
const takes = [0, 1, 2, 3].map((at) => ({
  ...{ id: `take-${at}`, src: 'talk.mp4', trackId: 'main' },
  ...{ timing: { start: 2 * at, end: 2 * at + 2 }, video: { start: 10 * at, end: 10 * at + 2 } },
}));

/** The editor has saved, unless another form is named. */
const CASES: { name: string; layers: object[]; undone: Work; built: Work | Work[]; form?: Form }[] = [
  {
    name: 'a deleted sound that is back pauses with its film, which the agent has frozen',
    layers: [talk],
    undone: person('remove', { clip: 'talk-audio' }),
    built: agent('freeze', { clip: 'talk', at: 2.533333, duration: 1 }),
  },
  {
    name: 'a sound that is as long as its film again has moved with that',
    layers: [talk],
    undone: person('trim', { clip: 'talk-audio', edge: 'end', to: 2.266667 }),
    built: agent('move', { clip: 'talk', by: 2.4 }),
  },
  {
    name: 'a film that plays forwards again begins with the file that the agent has put in its place',
    layers: [film],
    undone: person('reverse', { clip: 'film' }),
    built: agent('replace', { clip: 'film', src: 'b.mp4' }),
  },
  {
    name: 'a clip that the agent has taken out of a moved group lies where it did before the move',
    layers: group,
    undone: person('move', { clip: 'box', by: 2 }),
    built: agent('leave', { clip: 'music' }),
  },
  {
    name: 'a clip that is in its group again is as fast as the agent has made that',
    layers: group,
    undone: person('leave', { clip: 'music' }),
    built: agent('groupSpeed', { clip: 'box', speed: 2 }),
  },
  {
    name: 'a clip that is in its group again has moved with that',
    layers: [film, ...group],
    undone: person('leave', { clip: 'music' }),
    built: agent('moveSome', { clips: ['film', 'box'], by: 0.8 }),
  },
  {
    name: 'a group that is back after it was deleted is as it was though the agent has put another clip into the film',
    layers: [talk, ...group],
    undone: person('remove', { clip: 'box' }),
    built: agent('insert', { before: 'talk', id: 'insert', length: 1.2 }),
  },
  {
    name: 'the agent’s copy of a part lies right behind the clip that is whole again',
    layers: [next],
    undone: person('cut', { clip: 'next', at: 1, part: 'rest' }),
    built: agent('duplicate', {
      copied: 'rest',
      written: { ...next, id: 'rest', timing: { start: 5, end: 7 } },
      ...{ track: 'main', id: 'copy', start: 7, end: 9 },
    }),
  },
  {
    name: 'a clip that is outside of a group again is as fast as before, whatever the agent has done to that',
    layers: [...group, { ...talk, src: 'a.mp4' }],
    undone: person('join', { clip: 'talk', group: 'box' }),
    built: agent('groupSpeed', { clip: 'box', speed: 0.5 }),
  },
  {
    name: 'a clip in a group that the agent has made faster is so, too, once it has its own speed again',
    layers: group,
    undone: person('speed', { clip: 'inner', speed: 2 }),
    built: agent('groupSpeed', { clip: 'box', speed: 0.5 }),
  },
  {
    name: 'a clip that the agent has made faster begins where it did before it was trimmed',
    layers: [{ ...talk, src: 'a.mp4' }],
    undone: person('trim', { clip: 'talk', edge: 'start', to: 1.866667 }),
    built: agent('speed', { clip: 'talk', speed: 2 }),
  },
  {
    name: 'what follows a film that is as long again lies right behind that, which the agent has made slower',
    layers: [film, next],
    undone: person('trim', { clip: 'film', edge: 'end', to: 6.666667 }),
    built: agent('speed', { clip: 'film', speed: 0.5 }),
  },
  {
    name: 'a film that is as long again begins with the project though the agent has moved what was left of it',
    layers: [film],
    undone: person('trim', { clip: 'film', edge: 'start', to: 7.066667 }),
    built: agent('move', { clip: 'film', by: -0.4 }),
  },
  {
    name: 'all of a film plays backwards that the agent has turned when it was trimmed',
    layers: [film],
    undone: person('trim', { clip: 'film', edge: 'start', to: 5.866667 }),
    built: agent('reverse', { clip: 'film' }),
  },
  {
    name: 'a film that plays forwards again stands still where the agent has frozen it, with the picture from there',
    layers: [film],
    undone: person('reverse', { clip: 'film' }),
    built: agent('freeze', { clip: 'film', at: 8.533333, duration: 1 }),
  },
  {
    name: 'the gap stays that the agent has left behind a film where what follows is in its old place again',
    layers: [film, next],
    undone: person('move', { clip: 'next', by: 1.2 }),
    built: agent('addRest', { clip: 'film', from: 6.4, to: 7.2, pack: true, id: 'rest' }),
  },
  {
    name: 'a clip goes on taking over from another one that is in its old place again',
    layers: [next, { ...next, id: 'title', trackId: 'title', timing: { start: 1, end: 5 } }],
    undone: person('closeGap', { clip: 'next' }),
    built: agent('transition', { from: 'next', to: 'title', type: 'dissolve', duration: 0.5 }),
  },
  {
    name: 'what a group within a group has held is as slow as the agent has made the outer one',
    layers: group,
    undone: person('group', { clips: ['inner', 'music'], id: 'both' }),
    built: agent('groupSpeed', { clip: 'box', speed: 0.5 }),
  },
  {
    name: 'the agent’s copy of a fast film lies right behind that once it is as slow as before',
    layers: [{ ...talk, src: 'a.mp4' }],
    undone: person('speed', { clip: 'talk', speed: 4 }),
    built: agent('duplicate', {
      copied: 'talk',
      written: { id: 'talk', src: 'a.mp4', video: { start: 1, end: 4, speed: 4 } },
      ...{ track: 'talk', id: 'copy', start: 2.766667, end: 3.533333 },
    }),
  },
  {
    name: 'the rest of a sound begins where the agent has deleted its first part though that pauses no more',
    layers: [talk],
    undone: person('freeze', { clip: 'talk', at: 1.733333, duration: 1, id: 'hold' }),
    built: agent('rippleRemove', { clip: 'talk-audio' }),
  },
  {
    name: 'the sound of a film stays where it is though the agent has moved a part that the person had cut off',
    layers: [talk],
    undone: person('cut', { clip: 'talk', at: 3.6, part: 'rest' }),
    built: agent('move', { clip: 'talk', by: -1.2 }),
  },
  {
    name: 'a clip for which the agent has found no room on a hidden track is seen once that is',
    layers: [next],
    undone: person('hideTrack', { track: 'main', clips: ['next'] }),
    built: agent('newClip', { id: 'new', track: 'main', start: 2.8, end: 5.3 }),
  },
  {
    name: 'a group that is back holds its clips where the agent has put another one before them',
    layers: group,
    undone: person('ungroup', { clip: 'box' }),
    built: agent('insert', { before: 'music', id: 'insert', length: 1.2 }),
  },
  {
    name: 'a sound that is as long as its film again pauses with that though what was left of it plays only behind the still',
    layers: [talk],
    undone: person('trim', { clip: 'talk-audio', edge: 'start', to: 3.066667 }),
    built: agent('freeze', { clip: 'talk', at: 1.333333, duration: 1 }),
  },
  {
    name: 'nothing is lost of a clip that the agent has taken out of one half of a group that is whole again',
    layers: group,
    undone: person('cut', { clip: 'box', at: 2, part: 'half' }),
    built: agent('leave', { clip: 'inner' }),
  },
  {
    name: 'captions that the agent has put over an intro are over the film once that is undone',
    layers: [film],
    undone: person('intro', { id: 'intro', length: 2 }),
    built: agent('captions', {
      captions: [0, 1.2, 2.4].map((start, index) => ({
        ...{ id: `caption-${index}`, content: `${index}` },
        ...{ start, end: start + 1.2 },
      })),
      track: 'captions',
    }),
  },
  {
    name: 'all of a film plays backwards of which the agent has turned the beginning when something was cut out behind that',
    layers: [film],
    undone: person('cutOut', { clip: 'film', from: 5.2, to: 6.4, pack: true, part: 'rest' }),
    built: agent('reverse', { clip: 'film' }),
  },
  {
    name: 'an effect is as long again as its film, though the agent has moved what was left of it',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: zoom }] }],
    undone: person('trim', { clip: 'film', edge: 'start', to: 6.666667 }),
    built: agent('moveEffect', { clip: 'film', effect: zoom, by: 0.4 }),
  },
  {
    name: 'the agent’s clip is where the person had left a gap, and they have theirs back there',
    layers: [film],
    undone: person('move', { clip: 'film', by: 5.2 }),
    built: agent('newClip', { id: 'new', track: 'main', start: 3.6, end: 5.1 }),
  },
  {
    name: 'a clip is as long again as before its group was trimmed, though the agent has taken it out of that',
    layers: group,
    undone: person('trimGroup', { clip: 'box', edge: 'end', to: 2 }),
    built: agent('leave', { clip: 'music' }),
  },
  {
    name: 'clips are as long again as before their group was trimmed, though the agent has put them into one within that',
    layers: group,
    undone: person('trimGroup', { clip: 'box', edge: 'start', to: 2.4 }),
    built: agent('group', { clips: ['music', 'inner'], id: 'both' }),
  },
  {
    name: 'what the agent has put before a clip moves back with that, whatever it has done since',
    layers: [film, talk],
    undone: person('insert', { before: 'talk', id: 'insert', length: 2 }),
    built: [
      agent('insert', { before: 'talk', id: 'new', length: 2 }),
      agent('newClip', { id: 'last', track: 'main', start: 5.2, end: 7.2 }),
    ],
  },
  {
    name: 'a film begins where the agent’s intro ends once the person’s is gone, though it has trimmed a group',
    layers: [film, ...group],
    undone: person('intro', { id: 'intro', length: 2 }),
    built: [
      agent('trimGroup', { clip: 'box', edge: 'end', to: 3.6 }),
      agent('intro', { id: 'new', length: 3 }),
    ],
  },
  {
    name: 'a clip is seen once its track is, though the agent has it take over from another one, in front of that',
    layers: [next, { ...next, id: 'title', trackId: 'title', timing: { start: 1, end: 5 } }],
    undone: person('hideTrack', { track: 'main', clips: ['next'] }),
    built: agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
  },
  {
    name: 'what follows a film goes on behind the still that the agent has put into that while it lay elsewhere',
    layers: [film, next],
    undone: person('move', { clip: 'film', by: 5.2 }),
    built: agent('freeze', { clip: 'film', at: 5.333333, duration: 1 }),
  },
  {
    name: 'a deleted film that is back plays with its sound, before which the agent has put a clip',
    layers: [film, talk],
    undone: person('remove', { clip: 'talk' }),
    built: [
      agent('insert', { before: 'talk-audio', id: 'insert', length: 1.2 }),
      agent('freeze', { clip: 'film', at: 8.133333, duration: 1 }),
    ],
    form: 'live',
  },
  {
    name: 'the agent’s clip stays hidden with its track, which the person had made',
    layers: [talk],
    undone: person('insert', { before: 'talk-audio', id: 'insert', length: 1.2 }),
    built: [
      agent('newClip', { id: 'new', track: 'insert', start: 3.2, end: 5.2 }),
      agent('hideTrack', { track: 'insert', clips: ['insert', 'new'] }),
    ],
  },
  {
    name: 'a clip takes over at the end of a film that is slower again, though the agent has taken that out of its group',
    layers: [next, ...group],
    undone: person('groupSpeed', { clip: 'box', speed: 2 }),
    built: [
      agent('leave', { clip: 'inner' }),
      agent('transition', { from: 'inner', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'a film is back that a trimmed group had cut away when the agent put a clip into that',
    layers: [{ ...next, id: 'title', trackId: 'title', timing: { start: 1, end: 5 } }, ...group],
    undone: person('trimGroup', { clip: 'box', edge: 'start', to: 4 }),
    built: agent('join', { clip: 'title', group: 'box' }),
  },
  {
    name: 'a sound that is outside of a group again plays with its film, which the agent has moved with that',
    layers: [talk, ...group],
    undone: person('join', { clip: 'talk-audio', group: 'box' }),
    built: agent('moveSome', { clips: ['talk', 'box'], by: 0.8 }),
  },
  {
    name: 'subtitles that the agent hides stay hidden when the film is seen again',
    layers: [film],
    undone: person('hideTrack', { track: 'main', clips: ['film'] }),
    built: [
      agent('captions', { captions: lines('line', [0, 1.2, 2.4]), track: 'lines' }),
      agent('hideTrack', { track: 'lines', clips: ['line-0', 'line-1'] }),
    ],
  },
  {
    name: 'a film that was moved back is where the agent has moved it further, which has trimmed another one, too',
    layers: [film, talk],
    undone: person('move', { clip: 'film', by: 1.2 }),
    built: [
      agent('trim', { clip: 'talk', edge: 'end', to: 1.066667 }),
      agent('move', { clip: 'film', by: 1.2 }),
    ],
    form: 'live',
  },
  {
    name: 'a talk that is as slow as before ends where it did though the agent has trimmed its start',
    layers: [next, talk],
    undone: person('speed', { clip: 'talk', speed: 4 }),
    built: agent('trim', { clip: 'talk', edge: 'start', to: 1.866667 }),
  },
  {
    name: 'a copy right behind a film stays there though a clip is gone that was put before a group beside both',
    layers: [film, ...group],
    undone: person('insert', { before: 'box', id: 'insert', length: 2 }),
    built: agent('duplicate', { copied: 'film', written: film, track: 'main', id: 'copy', start: 4, end: 8 }),
  },
  {
    name: 'a film that lies at the beginning again is where the agent has moved it, which has made it faster, too, or is named',
    layers: [film],
    undone: person('move', { clip: 'film', by: 0.4 }),
    built: [agent('move', { clip: 'film', by: 5.2 }), agent('speed', { clip: 'film', speed: 2 })],
    form: 'live',
  },
  {
    name: 'a film that is whole again lies before the next clip though the agent has made it slower',
    layers: [film, next],
    undone: person('cutOut', { clip: 'film', from: 6.4, to: 6.8, pack: true, part: 'part' }),
    built: [
      agent('speed', { clip: 'film', speed: 0.5 }),
      agent('newClip', { id: 'new', track: 'main', start: 8.4, end: 9.4 }),
    ],
  },
  {
    name: 'a clip that the agent hides stays hidden though another track is shown again',
    layers: [next, title],
    undone: person('hideTrack', { track: 'title', clips: ['title'] }),
    built: [
      agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('hideTrack', { track: 'next-front', clips: ['next'] }),
    ],
    form: 'live',
  },
  {
    name: 'what an agent has left of a film is in the group with that once it is back',
    layers: [film, next, ...group],
    undone: person('ungroup', { clip: 'box' }),
    built: [
      agent('rippleRemove', { clip: 'film' }),
      agent('addRest', { clip: 'inner', from: 4.8, to: 5.6, pack: false, id: 'rest' }),
    ],
    form: 'live',
  },
  {
    name: 'a deleted film is back where its sound lies, for which the agent’s intro has made room in a group of both',
    layers: [talk],
    undone: person('remove', { clip: 'talk' }),
    built: [
      { ...agent('intro', { id: 'intro', length: 2 }), isByHand: true },
      { ...agent('group', { clips: ['intro', 'talk-audio'], id: 'group' }), isByHand: true },
    ],
    form: 'live',
  },
  {
    name: 'a deleted sound that is back pauses with its film though the agent has trimmed that behind the still',
    layers: [talk],
    undone: person('remove', { clip: 'talk-audio' }),
    built: [
      agent('freeze', { clip: 'talk', at: 1.733333, duration: 1 }),
      agent('trim', { clip: 'talk-after', edge: 'start', to: 2.266667 }),
    ],
  },
  {
    name: 'a clip whose transition is undone lies behind the film that the agent has made longer on its track',
    layers: [film, next, title],
    undone: person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
    built: [
      agent('freeze', { clip: 'film', at: 5.733333, duration: 1 }),
      agent('newClip', { id: 'new', track: 'new', start: 0.4, end: 2.4 }),
    ],
  },
  {
    name: 'a film that lies at the beginning again begins behind the take with sound that the agent has put before it',
    layers: [film],
    undone: person('move', { clip: 'film', by: 5.2 }),
    built: agent('insertFilm', { before: 'film', id: 'take', length: 1.2 }),
  },
  {
    name: 'a deleted film is back where the agent has moved its sound, of which it has cut off the end',
    layers: [talk],
    undone: person('remove', { clip: 'talk' }),
    built: [
      agent('trim', { clip: 'talk-audio', edge: 'end', to: 3.466667 }),
      agent('move', { clip: 'talk-audio', by: -0.4 }),
    ],
  },
  {
    name: 'subtitles stay one after the other that the agent has put over an intro, though it has reordered the film, too',
    layers: [film, next],
    undone: person('intro', { id: 'intro', length: 3 }),
    built: [
      agent('swap', { clips: ['film', 'next'] }),
      agent('captions', { captions: lines('line', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' }),
    ],
  },
  {
    name: 'a deleted take is back as fast as before though the agent has slowed down the one before it',
    layers: takes,
    undone: person('remove', { clip: 'take-1' }),
    built: agent('speed', { clip: 'take-0', speed: 0.5 }),
  },
  {
    name: 'a deleted take is back where the agent has moved its sound, whatever else there is of the recording',
    layers: takes,
    undone: person('remove', { clip: 'take-3' }),
    built: agent('move', { clip: 'take-3-audio', by: 0.4 }),
  },
  {
    name: 'takes lie as the agent has reordered them where that has put the moved one behind the first again',
    layers: takes,
    undone: person('reorder', { clip: 'take-1', before: 'take-0' }),
    built: agent('reorder', { clip: 'take-1', before: 'take-3' }),
  },
];

// Runs one test per row, and `$name` puts the row's sentence into the report, so a failing case is
// found by what it claims. The rows hold no expected result: they give the layers, the order that
// is undone and the work built on it, and the outcome is judged from these at the end. A row
// without `form` counts as `'saved'`; those that need the other one say `'live'`. `built` stays in
// `others` because the next line gives that name to the list made from it.
test.each(CASES)('$name', ({ layers, undone, form = 'saved', ...others }) => {
  // A row may give one order or a list of them, and the code below needs a list. Wrapping and then
  // flattening by one level serves both: a single order `a` becomes `[a]`, while `[a, b]` becomes
  // `[[a, b]]` and then `[a, b]` again. The order within the list is kept, which matters where the
  // second order builds on the first.
  const built = [others.built].flat();
  // The film before anybody has edited it. It is the common start of both runs below and also goes
  // into the final check, so a run that changed it in place would spoil the comparison. The cast
  // is needed because the rows type their layers as plain objects, which lets them leave out
  // fields; the price is that a misspelt field in a layer shows up only when the test runs.
  const base = savedFilm({ layers } as never);
  // The film with nothing but the person's edit in it, which is the state the agent starts from.
  // It is kept apart from the full run so that the check can tell what the undone edit did from
  // what the agent added later. `play` takes a list, hence the brackets around the single order.
  const saved = play(base, [undone]);
  // Starts from `base` again instead of going on from `saved`, so the person's order is played a
  // second time with the agent's work after it. The sequence is binding, since later orders use
  // ids that earlier ones create: the agent duplicates `rest`, which exists only once the person
  // has cut `next`, and it trims `talk-after` only after it has frozen `talk`. With the agent's
  // orders first, such cases would name clips that are not there yet.
  const theirs = play(base, [undone, ...built]);
  // Stands before the real check, because an order that was refused would leave a case that no
  // longer tests what its name says and could pass for that reason. Comparing the joined lists
  // with an empty one, not just their lengths, makes the report show what was refused. The
  // person's order runs in both plays, so if it is refused, it can be listed twice.
  expect([...saved.refused, ...theirs.refused]).toEqual([]);
  // The three states in the order of time: before any edit, after the person's, and after the
  // agent's as well. Only the position tells them apart, so swapping two of them would compare the
  // wrong states without an error from the compiler. `base` is still a plain film and has to be
  // wrapped, while the runs already carry a copy. `as const` makes this a tuple of exactly three
  // instead of an array of any length.
  const copies = [new Copy(base), saved.copy, theirs.copy] as const;
  // No fault is `undefined`, so when a case fails, the report shows the returned fault itself and
  // not merely that something was false. The check gets the untouched film, the three states and
  // both sets of orders, and from these it has to judge the undoing, as the rows name no expected
  // film. `form` enters only here: both runs above are the same for `'saved'` and `'live'`, so two
  // rows that differ in nothing else share their three states.
  expect(undoFault(base, { copies, undone: [undone], built, form })).toBeUndefined();
});
