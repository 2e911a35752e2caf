/** Films that one side turns, replaces or loops while the other one works on them. */
import { expect, test } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import type { Project } from '#core/records/project.ts';
import { savedFilm } from './testing/films.ts';
import {
  agent,
  film,
  held,
  lines,
  next,
  otherAgent,
  person,
  talk,
  testMerges,
  title,
  zoom,
} from './testing/met-edits.ts';

/**
 * Spread into the two `wholeEffect` edits below, one on the clip `title` and one on the group
 * `box`. It has neither `at` nor `duration`, unlike the `zoom` effects written into some of the
 * layers with `at: 1, duration: 1`. Both cases have the person lengthen what lies under the
 * effect, so a span written here would pin it to a fixed length and take away what they check. The
 * spread copies only the top level, so both cases share the same inner `effect` object.
 */
const allOver = { effect: { preset: 'blur', strength: 1 }, id: 'over' };

// Each case starts from `layers`, and `local` and `remote` are two lists of edits that begin there
// independently. `remote` is always the work of `agent`, `local` that of `person` or `otherAgent`.
// Within a list the order counts, since a later edit may use an id that an earlier one creates:
// after `rename` to `again`, `lengthen` has to say `again`, and after a `freeze` with the id
// `hold`, `film-hold` names the still and `hold-after` the rest. No entry writes out the merged
// layers or times, so the sentence in `name` is where a reader finds what should hold.
testMerges([
  {
    name: 'a file that the agent puts in the place of a looping film repeats as a whole where the person lets that play backwards',
    layers: [{ ...film, timing: { start: 0, end: 4 }, video: { ...film.video, loop: true } }],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'saved',
  },
  {
    name: 'the part of a film that the agent shows instead is what the person lets play backwards',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('slip', { clip: 'film', by: 0.4 })],
  },
  {
    name: 'the sound of a film pauses where the person stops that, though the agent lets another part of the film play',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'hold' })],
    remote: [agent('slip', { clip: 'talk', by: 0.4 })],
  },
  {
    name: 'what an agent leaves of a film behind a pause is there though the person lets another part of the film play',
    layers: [{ ...film, timing: { start: 0, end: 4 } }],
    local: [person('slip', { clip: 'film', by: 1.2 })],
    remote: [agent('addRest', { clip: 'film', from: 6, to: 7.2, pack: true, id: 'rest' })],
  },
  {
    name: 'a text to which the agent gives another id on another canvas is in the group into which another one puts it',
    layers: [{ ...title, src: undefined, text: { content: 'Hello' } }, film],
    local: [otherAgent('group', { clips: ['title', 'film'], id: 'group' })],
    remote: [agent('canvas', { width: 1920, height: 1080 }), agent('rename', { clip: 'title', id: 'again' })],
  },
  {
    name: 'a film to which an agent gives another id is there once though an intro has moved it since',
    layers: [film],
    local: [person('place', { clip: 'film', field: 'x', value: 60 })],
    remote: [agent('rename', { clip: 'film', id: 'again' }), agent('intro', { id: 'intro', length: 2 })],
  },
  {
    name: 'a film to which the agent gives another id is there once, and as the person wants it',
    layers: [film, next],
    local: [
      person('trim', { clip: 'film', edge: 'end', to: 7.4 }),
      person('move', { clip: 'film', by: 0.4 }),
    ],
    remote: [agent('rename', { clip: 'film', id: 'again' })],
  },
  {
    name: 'a film that the person deletes does not come back though an agent gives it another id',
    layers: [film, next],
    local: [person('remove', { clip: 'film' })],
    remote: [agent('rename', { clip: 'film', id: 'again' })],
  },
  {
    name: 'a film to which two agents give other ids is there once',
    layers: [film],
    local: [otherAgent('rename', { clip: 'film', id: 'again' })],
    remote: [agent('rename', { clip: 'film', id: 'other' })],
  },
  {
    name: 'a picture to which the agent gives another id is there once though the agent makes it longer, too',
    layers: [title],
    local: [person('place', { clip: 'title', field: 'x', value: 60 })],
    remote: [agent('rename', { clip: 'title', id: 'again' }), agent('lengthen', { clip: 'again', by: 1.2 })],
  },
  {
    name: 'the rest of a film, to which the agent gives another id, is hidden as the person wants it',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...film,
        id: 'rest',
        partOf: { clip: 'film', from: 7 },
        timing: { start: 2 },
        video: { start: 7, end: 9 },
      },
    ],
    local: [person('look', { clip: 'rest', value: { visible: false } })],
    remote: [agent('rename', { clip: 'rest', id: 'again' })],
  },
  {
    name: 'an effect that the agent puts on all of a clip lies on all of it though the person makes that longer',
    layers: [title],
    local: [person('lengthen', { clip: 'title', by: 1.2 })],
    remote: [agent('wholeEffect', { clip: 'title', ...allOver })],
  },
  {
    name: 'an effect that the agent puts on all of a group lies on all of it though the person makes what it holds longer',
    layers: held,
    local: [person('extend', { clip: 'inner', edge: 'end', to: 15 })],
    remote: [agent('wholeEffect', { clip: 'box', ...allOver })],
  },
  {
    name: 'the rest of a film that the person turns plays another file from its end, which the agent puts there',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 8, part: 'rest' }), person('reverse', { clip: 'rest' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'each part of a film stands still that the person holds, though the agent holds it, replaces its beginning and turns that',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'other' }),
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'what the agent leaves of a film on both sides of a pause, and turns part by part, stands still where the person holds it',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('addRest', { clip: 'film', from: 6.8, to: 7.6, pack: true, id: 'rest' }),
      agent('reverse', { clip: 'rest' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'a film that the person lets play backwards lies where the agent moves it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('move', { clip: 'film', by: 1.2 })],
  },
  {
    name: 'a film that the person lets play backwards stands still where the agent stops it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
  },
  {
    name: 'an agent’s picture in the place of another one keeps its own proportions though the person moves the clip',
    layers: [next],
    local: [person('move', { clip: 'next', by: -0.4 })],
    remote: [agent('replace', { clip: 'next', src: 'b.png' })],
  },
  {
    name: 'an effect lies where the person moves it though the agent puts another film in the place of its own',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('moveEffect', { clip: 'film', effect: zoom, by: -0.4 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'a film stands still where the person stops it though the agent puts another file in its place, of which nobody knows how long it is',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'nobody has to choose how long a film lasts where the person trims it, and the agent puts a longer one in its place',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 5.866667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'a film that one agent loops ends where it did though another one puts another file in its place',
    layers: [film],
    local: [otherAgent('loop', { clip: 'film' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'the effect of a film that one agent lets play backwards moves along with it, where no document says how long that is',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [otherAgent('reverse', { clip: 'film' })],
    remote: [
      agent('move', { clip: 'film', by: 0.4 }),
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 2 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'a film that the person turns, and then stops, is faster behind the still, too, where the agent makes it faster',
    layers: [film],
    local: [
      person('reverse', { clip: 'film' }),
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
  },
  {
    name: 'a film that the person turns begins with the last picture of the file that the agent puts there, and stops',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'a film stops where the agent wants that though another one has cut it, and put another file in the place of its first part',
    layers: [film],
    local: [
      otherAgent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'own' }),
      otherAgent('replace', { clip: 'film', src: 'b.mp4' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' })],
  },
  {
    name: 'the document opens where one agent trims a film that another one replaces and turns, though nobody knows how long the new file is',
    layers: [film],
    local: [otherAgent('trim', { clip: 'film', edge: 'end', to: 7.066667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' }), agent('reverse', { clip: 'film' })],
    isUnsaved: true,
  },
  {
    name: 'an effect is as strong as the person wants it though the agent names another film in its own document',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose how large a picture is that one agent puts in the place of another while the canvas changes',
    layers: [next],
    local: [otherAgent('replace', { clip: 'next', src: 'b.png' })],
    remote: [agent('canvas', { width: 1920, height: 1080 })],
    form: 'opened',
  },
  {
    name: 'a film that the agent trims, and lets play backwards, stays trimmed though the person sets a marker',
    layers: [film],
    local: [person('marker', { time: 1.2 })],
    remote: [agent('trim', { clip: 'film', edge: 'end', to: 6.666667 }), agent('reverse', { clip: 'film' })],
  },
  {
    name: 'the next picture takes over from the end of a film though the agent has cut that, and turned its first part',
    layers: [film, next],
    local: [otherAgent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('addRest', { clip: 'film', from: 6.4, to: 7.2, pack: false, id: 'rest' }),
      agent('reverse', { clip: 'film' }),
    ],
  },
  {
    name: 'nobody has to choose how long a film lasts that one agent replaces, and another one moves under its subtitles',
    layers: [film],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [
      agent('captions', { captions: lines('own', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' }),
      agent('move', { clip: 'film', by: 1.2 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'the project opens where one agent shows a longer file in a film that another one has swapped with the next clip',
    layers: [film, next],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [agent('swap', { clips: ['film', 'next'] })],
    form: 'opened',
  },
  {
    name: 'what was cut off a film long ago shows the same though the agent puts another file into the place of the film',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...{ ...film, id: 'rest', partOf: { clip: 'film', from: 7 } },
        ...{ timing: { start: 2, end: 4 }, video: { start: 7, end: 9 } },
      },
      title,
    ],
    local: [person('look', { clip: 'title', value: { blend: 'multiply' } })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'a film that both let play backwards begins where one of them has trimmed it before',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 6.666667 }),
      person('reverse', { clip: 'film' }),
    ],
    remote: [agent('reverse', { clip: 'film' })],
    form: 'live',
  },
  {
    name: 'another file that the agent lets play backwards begins with its end where another one has trimmed the film',
    layers: [film],
    local: [otherAgent('trim', { clip: 'film', edge: 'end', to: 5.866667 })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' }), agent('reverse', { clip: 'film' })],
  },
  {
    name: 'the part of a film that the person lets play backwards shows what comes there in the file with which the agent replaces that',
    layers: [film],
    local: [
      person('cutOut', { clip: 'film', from: 6.4, to: 7.2, pack: true, part: 'rest' }),
      person('reverse', { clip: 'rest' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'live',
  },
  {
    name: 'the first part of a film that one agent has turned begins with the end of another file that plays backwards',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 7.4, part: 'rest' }), person('reverse', { clip: 'film' })],
    remote: [agent('reverse', { clip: 'film' }), agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'what an agent has left of a film before a pause, and lets play backwards, ends there with another file, too',
    layers: [film],
    local: [
      otherAgent('addRest', { clip: 'film', from: 6.2, to: 6.6, pack: false, id: 'rest' }),
      otherAgent('reverse', { clip: 'film' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
  },
  {
    name: 'the agent’s still is in the part of a film that the person has cut off, and lets play backwards',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'other' })],
  },
  {
    name: 'a film that loops lasts as long as one agent wants though both have put the same file into its place',
    layers: [film],
    local: [otherAgent('replace', { clip: 'film', src: 'b.mp4' })],
    remote: [agent('loop', { clip: 'film' }), agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'a film that the agent puts into the place of a still plays there as long though the person trims what comes after it',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 8.666667 })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      agent('replace', { clip: 'film-hold', src: 'b.mp4' }),
    ],
  },
  {
    name: 'a film that the agent puts into the place of a still plays forwards though the person turns the film around it',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      agent('replace', { clip: 'film-hold', src: 'b.mp4' }),
    ],
  },
  {
    name: 'another file that the agent puts into the place of a faster film plays from its first picture where the person lets that begin',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'start', to: 8.266667 })],
    remote: [agent('speed', { clip: 'film', speed: 4 }), agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'saved',
  },
  {
    name: 'the rest of a film that the agent has turned, and then taken a pause out of, is as fast as the person wants it',
    layers: [film],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('addRest', { clip: 'film', from: 6.8, to: 7.6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'what the person has turned of a film that they hold still begins with the picture that stands there, also of another file',
    layers: [film, next],
    local: [
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'hold-after' }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    form: 'live',
  },
  {
    name: 'the person can choose when a film plays backwards of which the document doesn’t say how long it is',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [
      otherAgent('loop', { clip: 'film' }),
      otherAgent('trim', { clip: 'film', edge: 'start', to: 6.666667 }),
    ],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('loop', { clip: 'film' }),
      agent('trim', { clip: 'film', edge: 'end', to: 6.266667 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film that the person has turned still begins where they have trimmed it though the agent turns the film',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      person('reverse', { clip: 'hold-after' }),
      person('trim', { clip: 'hold-after', edge: 'start', to: 6.266667 }),
    ],
    remote: [agent('reverse', { clip: 'film' })],
    form: 'saved',
  },
  {
    name: 'the rest of a film that the person has turned, and then held, stands still where the agent holds it, too',
    layers: [film],
    local: [
      person('cut', { clip: 'film', at: 5.333333, part: 'rest' }),
      person('reverse', { clip: 'rest' }),
      person('freeze', { clip: 'rest', at: 6.933333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'other' })],
  },
  {
    name: 'a film that the agent has turned before it held it ends where the person wants it to',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'end', to: 8.666667 })],
    remote: [
      agent('reverse', { clip: 'film' }),
      agent('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'another film plays from its first picture behind an agent’s intro where two have put it there, and nobody knows how long it is',
    layers: [film],
    local: [
      otherAgent('replace', { clip: 'film', src: 'b.mp4' }),
      otherAgent('intro', { id: 'intro', length: 2 }),
    ],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'an effect stays where the person has moved it though an agent has made the film as fast as they have',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [
      person('moveEffect', { clip: 'film', effect: zoom, by: 0.4 }),
      person('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'the sound of a film goes along with one agent’s intro while another one works, also before any editor has saved it',
    layers: [title, talk],
    local: [otherAgent('intro', { id: 'intro', length: 2 })],
    remote: [agent('move', { clip: 'title', by: 1.2 })],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film behind a pause is where the other agent moves that, though its document tells its usual place',
    layers: [film],
    local: [otherAgent('addRest', { clip: 'film', from: 6.2, to: 7.4, pack: false, id: 'rest' })],
    remote: [agent('place', { clip: 'film', field: 'x', value: 29 })],
    isUnsaved: true,
  },
  {
    name: 'all of a film is turned by the person in whose place the agent shows another file without a pause in that',
    layers: [film],
    local: [person('reverse', { clip: 'film' })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('addRest', { clip: 'film', from: 7.8, to: 8.2, pack: true, id: 'rest' }),
    ],
  },
  {
    name: 'another file begins with its first picture, though one agent has drawn out the film at both ends and one has replaced it',
    layers: [{ ...film, timing: { start: 1 } }],
    local: [otherAgent('extend', { clip: 'film', edge: 'start', to: 4.2 })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('extend', { clip: 'film', edge: 'end', to: 10.6 }),
    ],
  },
  {
    name: 'a film loops as one agent wants though the other one has written out how another file plays',
    layers: [{ ...film, id: 'inner' }],
    local: [otherAgent('replace', { clip: 'inner', src: 'b.mp4' })],
    remote: [{ ...agent('loop', { clip: 'inner' }), isByHand: true }],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film plays another file, of which the agent doesn’t say how long it is, to its end',
    layers: [film],
    local: [{ ...otherAgent('replace', { clip: 'film', src: 'b.mp4' }), isByHand: true }],
    remote: [agent('addRest', { clip: 'film', from: 5.6, to: 6.8, pack: false, id: 'rest' })],
    isUnsaved: true,
  },
  {
    name: 'the person’s picture is as large on the agent’s canvas as any, also where another one has got a new file',
    layers: [next],
    local: [person('newClip', { id: 'new', track: 'main', start: 7, end: 8 })],
    remote: [
      agent('replace', { clip: 'next', src: 'b.png' }),
      agent('canvas', { width: 1080, height: 1080 }),
    ],
    form: 'live',
  },
  {
    name: 'the rest of a film that the agent has replaced, turned and cut moves with it',
    layers: [film],
    local: [person('move', { clip: 'film', by: 2.4 })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('reverse', { clip: 'film' }),
      agent('addRest', { clip: 'film', from: 5.6, to: 6.4, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'a film that the agent turns, and takes out of a trimmed group, is whole though the person dissolves that',
    layers: [held[0]!, held[1]!],
    local: [person('trimGroup', { clip: 'box', edge: 'start', to: 3.6 }), person('ungroup', { clip: 'box' })],
    remote: [agent('reverse', { clip: 'inner' }), agent('leave', { clip: 'inner' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a film that the agent turns goes on behind the cut of its group, where the person has put another one',
    layers: [film, ...held],
    local: [
      person('cut', { clip: 'box', at: 3.2, part: 'part' }),
      person('join', { clip: 'film', group: 'part' }),
    ],
    remote: [agent('leave', { clip: 'music' }), agent('reverse', { clip: 'inner' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'the rest of a film plays the same moments of another file where the person trims it',
    layers: [held[0]!, held[1]!],
    local: [
      person('cut', { clip: 'inner', at: 5.8, part: 'part' }),
      person('trim', { clip: 'part', edge: 'start', to: 6.066667 }),
    ],
    remote: [agent('replace', { clip: 'inner', src: 'b.mp4' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a film that both begin with an earlier second gets no longer where the agent then turns it',
    layers: [film],
    local: [person('trimAlong', { clip: 'film', edge: 'start', to: 4.2 })],
    remote: [
      agent('trimAlong', { clip: 'film', edge: 'start', to: 4.2 }),
      agent('reverse', { clip: 'film' }),
    ],
  },
]);

// Unlike the cases in the table, this one builds both sides from plain operations and compares the
// merge with a document it has at hand. One side stops the first clip for a second, the other
// removes that clip. The expected result is the removing side's own document, so nothing of the
// still may survive, and the clip behind it may not be pushed along by the second that the still
// lasts.
test('nobody has to choose where a film begins once one side has deleted the one before, with its sound and the gap, and the other one has stopped that', () => {
  // Both clips are copies of `talk` and differ only in id and start. The spread is shallow, so
  // `timing` is replaced as a whole: an `end` that `talk` may have in its own timing doesn't carry
  // over, and neither clip gets an end here. The new id is needed because the operations below
  // find their clip by id, and two clips named alike could not be told apart.
  const first = { ...talk, id: 'first', timing: { start: 0 } };
  // The first clip starts at 0 and the second at 3, and the second keeps the id that `talk` has.
  // Putting `trackId` after the spread makes it win over a track that `talk` may name, so both
  // clips are on `main`. They have to share a track for the case to mean anything: it is about
  // whether the later clip follows when the earlier one goes or gets longer.
  const layers = [first, { ...talk, timing: { start: 3 } }].map((clip) => ({ ...clip, trackId: 'main' }));
  // This one document is the start of both patches and also the common ancestor in the merge, so
  // it must be the same in all three places. `as never` fits any parameter type, which means the
  // compiler checks nothing about these layers: a misspelt field shows only when the test runs.
  const base = savedFilm({ layers } as never);
  // The order of the two lists decides the names: the first becomes `stopped`, the second
  // `shorter`. Each is applied to `base` and not to the other's result, so neither side knows of
  // the other's edit. The inner `map` gives two removals, `first` and then `first-audio`, both
  // with `ripple: true`. The second id isn't among the layers above, which name only the clips
  // themselves; it stands for the sound that goes with the first one. The `freeze` at 2 falls
  // before the second clip's start at 3. Only `project` is kept of each patch's result.
  const [stopped, shorter] = [
    [{ op: 'freeze', clip: 'first', at: 2, duration: 1 }],
    ['first', 'first-audio'].map((clip) => ({ op: 'remove', clip, ripple: true })),
  ].map((operations) => applyPatch(base, operations).project);
  // The ancestor comes first, then the two sides. Without `base` a merge could not tell a clip
  // that one side has removed from one that the other side has added: `first` is in `base` but
  // gone from `shorter`, so it was deleted. The pieces that a freeze makes are harder, because
  // they have ids that `base` doesn't know and look like new clips when ids are all that is
  // compared. The type argument `unknown` lets both patched documents in without an assertion, and
  // is why `project` needs a cast below.
  const { project, conflicts } = mergeDocuments<unknown>(base, stopped, shorter);
  // Checked apart from the layers, because a merge can arrive at the right clips and still leave a
  // question open. Here one side edits a clip that the other deletes, which is a typical reason to
  // ask, and the deletion has to settle it without one. Comparing with an empty list, and not just
  // its length, makes a failure print the conflict itself.
  expect(conflicts).toEqual([]);
  // Only ids and timings are compared, so a difference in any other field of a layer goes
  // unnoticed here. The pairs keep the order of the layers, which makes that order part of the
  // check, too. The cast tells the compiler about the shape but checks nothing at run time.
  const spans = (project as Project).layers.map(({ id, timing }) => [id, timing]);
  // The expected spans come from `shorter` and not from written numbers. If the removal puts the
  // second clip at some time t, the merge must have it at t as well, and not at t + 1 because of
  // the one-second still. A leftover piece of the stopped clip would add a pair and fail as well.
  // Since both sides of the comparison rest on the same patch, a change in how `ripple` closes a
  // gap can move both together without failing here. `toEqual` treats a timing without `end` like
  // one whose `end` is undefined. The `!` is for the compiler, which can take an element
  // destructured from an array as possibly missing; two lists go in, so two documents come out.
  expect(spans).toEqual(shorter!.layers.map(({ id, timing }) => [id, timing]));
});
