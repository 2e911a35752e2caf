/** Groups that one side makes, moves, cuts or dissolves while the other one works in them. */
import {
  agent,
  box,
  film,
  held,
  inside,
  lines,
  next,
  otherAgent,
  otherPerson,
  person,
  subtitle,
  talk,
  testMerges,
  title,
  zoom,
} from './testing/met-edits.ts';

/** Two takes as people drop them. */
const droppedTakes = [0, 4].flatMap((start) => {
  // Both entries of a pair get this one object as their timing, so the group and the film in it
  // start out with the same span, and a change made in place to one would show in the other; the
  // film's video range is a copy of its own. For start 4 that gives 4 to 8 for take4, for film4
  // and for the seconds of talk.mp4, so the second take begins exactly where the first one ends.
  // flatMap keeps the list flat, with each group right before its film: take0, film0, take4,
  // film4.
  const timing = { start, end: start + 4 };
  return [
    { id: `take${start}`, group: true, trackId: 'main', timing },
    { id: `film${start}`, groupId: `take${start}`, src: 'talk.mp4', timing, video: { ...timing } },
  ];
});

/** The same, not grouped yet. */
const takes = [0, 4].map((start) => ({
  ...{ id: `take${start}`, src: 'talk.mp4', trackId: 'main' },
  ...{ timing: { start, end: start + 4 }, video: { start, end: start + 4 } },
}));

// The edits within local or remote build on one another, so their order matters: one case cuts
// 'box' at 2.8 into a part called 'rest', and its next edit puts a clip into 'rest'. An id must
// therefore come from layers or from an earlier edit of the same side, except for derived ones
// such as 'talk-audio' or 'hold-after', which no case declares itself. Cases that pick from held
// by index rely on its order: held[0] goes with edits of 'box', held[1] with 'inner' and held[2]
// with 'music', so a new entry belongs behind these.
testMerges([
  {
    name: 'a talk makes room for both intros though the person cuts it while the agent puts it into a group with its own one',
    layers: [talk],
    local: [
      person('intro', { id: 'first', length: 2 }),
      person('cut', { clip: 'talk', at: 1.6, part: 'rest' }),
    ],
    remote: [
      agent('intro', { id: 'intro', length: 2 }),
      agent('group', { clips: ['talk', 'intro'], id: 'group' }),
    ],
  },
  {
    name: 'an effect lies where the person has put it on a group, of which the agent has moved only a part to earlier',
    layers: held,
    local: [person('effect', { clip: 'box', from: 0.8, to: 2, effect: zoom, id: 'zoom' })],
    remote: [agent('move', { clip: 'box', by: -0.4 }), agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'nobody has to choose when an agent’s group plays in which the person has cut off the sound of a take, and puts an intro before it',
    layers: takes,
    local: [
      person('cut', { clip: 'take4-audio', at: 7.6, part: 'part' }),
      person('look', { clip: 'part', value: { visible: false } }),
      person('intro', { id: 'intro', length: 3 }),
    ],
    remote: [
      agent('group', { clips: ['take4', 'take4-audio'], id: 'group' }),
      agent('move', { clip: 'take4', by: 1.2 }),
    ],
  },
  {
    name: 'nobody has to choose tracks where an agent groups each take with its sound',
    layers: takes,
    isUnsaved: true,
    local: [person('place', { clip: 'take0', field: 'rotation', value: 6 })],
    remote: [
      { ...agent('group', { clips: ['take0', 'take0-audio'], id: 'first' }), isByHand: true },
      { ...agent('group', { clips: ['take4', 'take4-audio'], id: 'second' }), isByHand: true },
    ],
  },
  {
    name: 'a trimmed group shows no more of its film though the person puts that into another group while the agent exchanges it',
    layers: [
      { ...box, groupTrimmed: true, groupOrigin: 0 },
      { ...held[1], timing: { start: 0 } },
    ],
    local: [person('group', { clips: ['inner'], id: 'group' })],
    remote: [agent('replace', { clip: 'inner', src: 'b.mp4' })],
  },
  {
    name: 'nobody has to choose a group for the rest of a film that the person cuts while the agent puts that into another take',
    layers: droppedTakes,
    local: [person('cut', { clip: 'film4', at: 6, part: 'part' })],
    remote: [agent('join', { clip: 'film4', group: 'take0' })],
  },
  {
    name: 'takes make room for a film by one agent though another one puts one into the other, and neither says how fast films play',
    layers: droppedTakes,
    isUnsaved: true,
    local: [{ ...otherAgent('insertFilm', { before: 'take0', id: 'new', length: 2 }), isByHand: true }],
    remote: [{ ...agent('join', { clip: 'take4', group: 'take0' }), isByHand: true }],
  },
  {
    name: 'a film goes as far over the canvas as the group around its take, which the person dissolves',
    layers: [
      { id: 'outer', group: true, timing: { start: 0, end: 4 } },
      { id: 'take', groupId: 'outer', group: true, timing: { start: 0, end: 4 } },
      { id: 'film', groupId: 'take', src: 'talk.mp4', timing: { start: 0 }, video: { end: 4 } },
    ],
    local: [person('ungroup', { clip: 'take' })],
    remote: [agent('place', { clip: 'outer', field: 'x', value: 70 })],
  },
  {
    name: 'a take that the agent puts into another one goes along where the person puts that first',
    layers: [
      { id: 'first', src: 'a.png', trackId: 'main', timing: { start: 0, end: 3 } },
      { id: 'second', group: true, trackId: 'main', timing: { start: 3, end: 5 } },
      { id: 'inner', groupId: 'second', src: 'a.png', timing: { start: 3, end: 5 } },
      { id: 'third', src: 'a.png', trackId: 'main', timing: { start: 5, end: 9 } },
    ],
    local: [person('reorder', { clip: 'second', before: 'first' })],
    remote: [agent('join', { clip: 'third', group: 'second' })],
  },
  {
    name: 'a clip that the agent puts between two takes plays between them still where the person puts the first one into the group of the second',
    layers: droppedTakes,
    local: [person('join', { clip: 'take0', group: 'take4' })],
    remote: [agent('insertFilm', { before: 'take4', id: 'new', length: 2 })],
  },
  {
    name: 'the first sound of the film stays there though the person puts it into a take that the agent has moved forwards',
    layers: droppedTakes,
    local: [person('join', { clip: 'film0-audio', group: 'take4' })],
    remote: [agent('move', { clip: 'film4', by: -0.4 })],
  },
  {
    name: 'a picture that the person puts into a group stands where the agent has aligned both',
    layers: [next, { ...held[0]!, placement: { x: 200, y: -100, scale: 0.5 } }, ...held.slice(1)],
    local: [person('join', { clip: 'next', group: 'box' })],
    remote: [agent('align', { clips: ['next', 'box'], field: 'y', value: 77 })],
  },
  {
    name: 'a film that the person puts into another group goes as far over the canvas as both groups that the agent moves',
    layers: droppedTakes,
    local: [person('join', { clip: 'film0', group: 'take4' })],
    remote: [agent('align', { clips: ['take0', 'take4'], field: 'x', value: 30 })],
  },
  {
    name: 'one agent’s group is there where another one has put a new clip in the place of what it holds, and nobody had listed any tracks',
    layers: [title, next],
    isUnsaved: true,
    local: [otherAgent('group', { clips: ['title'], id: 'group' })],
    remote: [
      agent('remove', { clip: 'title' }),
      agent('newClip', { id: 'card', track: 'title', start: 6, end: 8 }),
    ],
  },
  {
    name: 'nobody has to choose what a track is called on which the rest of a talk lay in a group with its sound',
    layers: [talk],
    local: [
      person('cut', { clip: 'talk', at: 1.6, part: 'rest' }),
      person('group', { clips: ['talk-audio', 'rest'], id: 'group' }),
      person('leave', { clip: 'rest' }),
    ],
    remote: [agent('insertFilm', { before: 'talk', id: 'new', length: 1.2 })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose what to export where the person has set that, and the agent trims the last group',
    layers: held,
    local: [person('output', { start: 0.4, end: 4.2 })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'end', to: 4 })],
    form: 'rewritten',
  },
  {
    name: 'the agent’s picture goes along with a group that makes room for the person’s clip though they have moved the first sound in it back',
    layers: held,
    local: [
      person('move', { clip: 'music', by: -1.2 }),
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('newMember', { id: 'new', group: 'box', from: 1.6, length: 3.5 })],
    form: 'opened',
  },
  {
    name: 'a take stays as far behind the one with which a person groups it, and which they make faster, though another one deletes a take between them with its gap',
    layers: [0, 4, 8, 12].map((start) => ({
      ...{ id: `take${start}`, src: 'talk.mp4', trackId: 'main' },
      ...{ timing: { start, end: start + 4 }, video: { start, end: start + 4 } },
    })),
    local: [
      person('group', { clips: ['take8', 'take0'], id: 'group' }),
      person('speed', { clip: 'take0', speed: 2 }),
    ],
    remote: [otherPerson('rippleRemove', { clip: 'take4' })],
  },
  {
    name: 'a film that the agent deletes is gone though the person dissolves the group that it was in, and cuts it',
    layers: [
      { id: 'take', group: true, trackId: 'main', timing: { start: 0, end: 4 } },
      {
        id: 'film',
        groupId: 'take',
        src: 'talk.mp4',
        timing: { start: 0, end: 4 },
        video: { start: 0, end: 4 },
      },
    ],
    local: [person('ungroup', { clip: 'take' }), person('cut', { clip: 'film', at: 1.2, part: 'part' })],
    remote: [agent('removeTrack', { track: 'film', clips: ['film'] })],
  },
  {
    name: 'a card that the agent moves lies there in both halves of the group that the person makes of it and cuts',
    layers: [
      { id: 'first', src: 'a.png', trackId: 'main', timing: { start: 4, end: 8 } },
      { id: 'second', src: 'a.png', trackId: 'main', timing: { start: 8, end: 10 } },
    ],
    local: [
      person('group', { clips: ['first', 'second'], id: 'group' }),
      person('cut', { clip: 'group', at: 7.6, part: 'half' }),
    ],
    remote: [agent('move', { clip: 'second', by: 5.2 })],
    form: 'live',
  },
  {
    name: 'a film stays in its take where the agent has put it into another one that the person deletes with its gap on all tracks',
    layers: [0, 8].flatMap((start) => [
      { id: `take${start}`, group: true, trackId: 'main', timing: { start, end: start + 4 } },
      {
        ...{ id: `film${start}`, groupId: `take${start}`, src: 'talk.mp4' },
        ...{ timing: { start, end: start + 4 }, video: { start, end: start + 4 } },
      },
    ]),
    local: [person('rippleRemoveAll', { clip: 'take8' })],
    remote: [agent('join', { clip: 'film0', group: 'take8' })],
    form: 'saved',
  },
  ...[['box', 'later'] as const, ['later', 'box'] as const].map(([clip, group]) => ({
    name: `of two groups that both put into one another, ${clip} is in ${group}, where the person has put it`,
    layers: [
      box,
      { ...inside, id: 'inner' },
      { id: 'later', group: true, timing: { start: 6, end: 9 } },
      { id: 'shot', groupId: 'later', src: 'a.png', timing: { start: 6, end: 9 } },
    ],
    local: [person('join', { clip, group })],
    remote: [agent('join', { clip: group, group: clip })],
  })),
  {
    name: 'a take that the person moves on the canvas is there once though the agent has put its film and sound into a group within it',
    layers: [
      { id: 'take', group: true, timing: { start: 0, end: 4 } },
      { id: 'shot', groupId: 'take', src: 'talk.mp4', timing: { start: 0 }, video: { end: 4 } },
    ],
    local: [person('place', { clip: 'take', field: 'x', value: 35 })],
    remote: [agent('group', { clips: ['shot', 'shot-audio'], id: 'both' })],
  },
  {
    name: 'the rest of a film is in the group that the person has just made, and not in the one that they have dissolved',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      box,
      {
        ...inside,
        id: 'rest',
        src: 'a.mp4',
        video: { start: 7, end: 11 },
        partOf: { clip: 'film', from: 7 },
      },
      title,
    ],
    local: [person('ungroup', { clip: 'box' }), person('group', { clips: ['rest', 'title'], id: 'group' })],
    remote: [agent('place', { clip: 'rest', field: 'x', value: 50 })],
  },
  {
    name: 'the sound of a film that both have put into groups can be chosen into the other one, though its track stands only in clips',
    layers: [0, 1, 2].map((place) => ({
      ...{ id: `take${place}`, src: 'talk.mp4', trackId: 'main' },
      timing: { start: 4 * place, end: 4 * place + 4 },
      video: { start: 10 * place, end: 10 * place + 4 },
    })),
    local: [{ ...otherAgent('group', { clips: ['take2', 'take0'], id: 'own' }), isByHand: true }],
    remote: [agent('group', { clips: ['take0', 'take0-audio'], id: 'group' })],
    isUnsaved: true,
  },
  {
    name: 'a group that the agent has deleted can go though another one has put a text into it that is too small outside',
    layers: [
      ...held.map((clip) => ({
        ...clip,
        ...(clip.id === 'box' && { placement: { x: 200, y: -100, scale: 0.5 } }),
      })),
      { id: 'title', text: { content: 'Hello' }, placement: { x: 0, y: 0, scale: 0.09 } },
    ],
    local: [{ ...otherAgent('join', { clip: 'title', group: 'box' }), isByHand: true }],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'a cropped group that the agent has deleted can go though another one has put a text into it that is too far out',
    layers: [
      ...held.map((clip) => ({
        ...clip,
        ...(clip.id === 'box' && { frame: { x: 0, y: 0, width: 300, height: 200 } }),
      })),
      { id: 'title', text: { content: 'Hello' }, placement: { x: 600, y: 0, scale: 1 } },
    ],
    local: [{ ...otherAgent('join', { clip: 'title', group: 'box' }), isByHand: true }],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'a title turns as the agent has it while the person puts it into a group in a corner of the picture',
    layers: [{ ...box, placement: { x: 200, y: -100, scale: 0.5 } }, { ...inside, id: 'one' }, title],
    local: [person('join', { clip: 'title', group: 'box' })],
    remote: [agent('place', { clip: 'title', field: 'rotation', value: 30 })],
  },
  {
    name: 'a group shows the same seconds where one person begins it behind the pause that another one has cut out of it',
    layers: held,
    local: [person('trimGroup', { clip: 'box', edge: 'start', to: 4 })],
    remote: [
      otherPerson('cut', { clip: 'box', at: 3, part: 'rest' }),
      otherPerson('trimGroup', { clip: 'box', edge: 'end', to: 2 }),
      otherPerson('move', { clip: 'rest', by: -1 }),
    ],
    form: 'saved',
  },
  {
    name: 'what lay in a group that one person dissolves stays where another one has cut something out of it',
    layers: held,
    local: [person('ungroup', { clip: 'box' })],
    remote: [otherPerson('cutOut', { clip: 'music', from: 1, to: 2, pack: true, part: 'rest' })],
    form: 'saved',
  },
  {
    name: 'the next clip is drawn to where a deleted film began though the agent has put that into a group, and made it faster there',
    layers: [film, next, title],
    local: [person('rippleRemove', { clip: 'film' })],
    remote: [
      agent('group', { clips: ['film', 'title'], id: 'group' }),
      agent('speed', { clip: 'film', speed: 2 }),
    ],
  },
  {
    name: 'music of a group that the agent draws to the beginning begins before what the person puts into the film there, with subtitles or without',
    layers: [film, title, talk, ...held],
    local: [
      person('ungroup', { clip: 'box' }),
      person('captions', { captions: lines('own', [0.8, 1.6, 2.4, 3.2]), track: 'lines' }),
      person('insert', { before: 'talk', id: 'insert', length: 2 }),
    ],
    remote: [agent('closeGap', { clip: 'box' })],
  },
  {
    name: 'a film that the person has taken out of a group, and moved, makes room for what the agent has put before both',
    layers: [title, ...held],
    local: [person('leave', { clip: 'inner' }), person('moveSome', { clips: ['box', 'inner'], by: 0.4 })],
    remote: [
      agent('insert', { before: 'title', id: 'insert', length: 1.2 }),
      agent('newClip', { id: 'other', track: 'other', start: 0, end: 1 }),
    ],
    form: 'saved',
  },
  {
    name: 'what one agent has taken out of a group moves on by the length of the other one’s intro, though that one has moved other clips further',
    layers: [next, title, ...held],
    local: [otherAgent('leave', { clip: 'inner' })],
    remote: [
      agent('moveSome', { clips: ['next', 'title'], by: 0.8 }),
      agent('intro', { id: 'intro', length: 3 }),
    ],
    form: 'opened',
  },
  {
    name: 'a film stays where the person cuts its group, and dissolves the first half, though the agent makes the film faster',
    layers: held,
    local: [person('cut', { clip: 'box', at: 1.6, part: 'half' }), person('ungroup', { clip: 'box' })],
    remote: [agent('speed', { clip: 'inner', speed: 4 })],
  },
  {
    name: 'a film that the person puts into a group stays at the beginning though the agent puts a clip before the next one, and a copy behind it',
    layers: [film, title, box],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [
      agent('newClip', { id: 'copy', track: 'box', start: 3.2, end: 4.2 }),
      agent('insert', { before: 'title', id: 'insert', length: 2 }),
    ],
    form: 'live',
  },
  {
    name: 'the rest of a film that the agent has put into a group goes along where the person moves that film',
    layers: [film, title, box],
    local: [person('move', { clip: 'film', by: 2.4 })],
    remote: [
      agent('join', { clip: 'film', group: 'box' }),
      agent('addRest', { clip: 'film', from: 5.2, to: 6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'the rest of a film that one side cuts a pause out of in a group plays as fast as the other side wants it to',
    layers: held,
    local: [otherAgent('addRest', { clip: 'inner', from: 5.8, to: 6.2, pack: true, id: 'rest' })],
    remote: [agent('speed', { clip: 'inner', speed: 0.5 })],
  },
  {
    name: 'a group shows all of the music that one side moves in it while the other side cuts a pause out of that',
    layers: held,
    local: [person('cutOut', { clip: 'music', from: 3.2, to: 3.6, pack: true, part: 'part' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'a clip that one side draws to the beginning stays there where the other side groups it with one that has made room',
    layers: [
      next,
      { id: 'talk', src: 'a.wav', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } },
      ...held,
    ],
    local: [
      otherAgent('insert', { before: 'box', id: 'insert', length: 1.2 }),
      otherAgent('group', { clips: ['talk', 'next'], id: 'group' }),
    ],
    remote: [agent('closeGap', { clip: 'talk' })],
    form: 'opened',
  },
  {
    name: 'a film that the person has trimmed lies right behind the one for which the agent changes its place, and which it makes faster',
    layers: [film, next, title, box],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 6.266667 }),
      person('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
    remote: [
      agent('swap', { clips: ['film', 'next'] }),
      agent('intro', { id: 'intro', length: 3 }),
      agent('speed', { clip: 'film', speed: 4 }),
    ],
  },
  {
    name: 'a clip in a group is as large as on one agent’s canvas though another one has chosen another canvas',
    layers: [box, { ...inside, id: 'one' }],
    local: [otherAgent('canvas', { width: 720, height: 1280 })],
    remote: [agent('canvas', { width: 1080, height: 1080 })],
    form: 'replaced',
  },
  {
    name: 'a sound in a group plays to its end where the person takes a pause out of it while the agent moves it',
    layers: [
      { ...box, timing: { start: 1, end: 6 } },
      { ...inside, id: 'one' },
      { ...inside, id: 'music', src: 'a.wav', timing: { start: 2 }, video: { end: 4 } },
    ],
    local: [person('cutOut', { clip: 'music', from: 0.8, to: 1.2, pack: true, part: 'rest' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'a sound in a group plays to its end where the person takes a pause out of it, and makes the rest faster, while the agent moves it',
    layers: held,
    local: [
      person('cutOut', { clip: 'music', from: 2.4, to: 2.8, pack: true, part: 'rest' }),
      person('speed', { clip: 'rest', speed: 4 }),
    ],
    remote: [agent('move', { clip: 'music', by: 5.2 })],
  },
  {
    name: 'a new clip in a group that the person has cut is there once though they go on before they see it',
    layers: [{ ...box, timing: { start: 1, end: 6 } }],
    local: [
      person('cut', { clip: 'box', at: 2.8, part: 'rest' }),
      person('newMember', { id: 'last', group: 'rest', from: 3.2, length: 2 }),
    ],
    remote: [agent('newMember', { id: 'new', group: 'box', from: 1.2, length: 3 })],
    saved: 1,
  },
  {
    name: 'nobody has to choose for a pause that the person cuts out of a group while the agent puts clips into that',
    layers: [box, { ...inside, id: 'one' }, next],
    local: [
      person('cut', { clip: 'box', at: 1.2, part: 'pause' }),
      person('cut', { clip: 'pause', at: 2, part: 'rest' }),
      person('rippleRemove', { clip: 'pause' }),
    ],
    remote: [
      agent('newMember', { id: 'first', group: 'box', from: 0, length: 1 }),
      agent('newMember', { id: 'last', group: 'box', from: 2.4, length: 1 }),
    ],
    saved: 1,
  },
  {
    name: 'a group that the person has dissolved can be chosen where the agent has moved a clip in it, and put an effect there',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('ungroup', { clip: 'box' })],
    remote: [
      agent('move', { clip: 'one', by: 5.2 }),
      agent('effect', { clip: 'box', from: 6, to: 7.2, effect: { preset: 'shake' }, id: 'e' }),
    ],
  },
  {
    name: 'what one person puts into a group that another one dissolves lies where it would have in that',
    layers: [
      { ...box, placement: { x: 40, scale: 0.5 } },
      { ...inside, id: 'one' },
    ],
    local: [person('ungroup', { clip: 'box' }), person('intro', { id: 'intro', length: 2 })],
    remote: [otherPerson('newMember', { id: 'new', group: 'box', from: 0.8, length: 2 })],
  },
  {
    name: 'what a slower film has pushed moves also when that film is in a group by then',
    layers: [film, next, title],
    local: [
      person('speed', { clip: 'film', speed: 0.5 }),
      person('group', { clips: ['film', 'title'], id: 'pair' }),
    ],
    remote: [agent('move', { clip: 'next', by: 1.2 })],
  },
  {
    name: 'a group grows over the first clip that comes into it though the other side changes that clip',
    layers: [box, next],
    local: [person('join', { clip: 'next', group: 'box' })],
    remote: [agent('place', { clip: 'next', field: 'x', value: 20 })],
  },
  {
    name: 'an effect on a group that moves with the agent’s clip lasts as long where the person makes the group longer',
    layers: [{ ...box, timing: { start: 1, end: 6 } }, { ...inside, id: 'one' }, next],
    local: [
      person('effect', { clip: 'box', from: 3.2, to: 4.8, effect: { preset: 'blur' }, id: 'blur' }),
      person('join', { clip: 'next', group: 'box' }),
    ],
    remote: [agent('move', { clip: 'one', by: 0.4 })],
  },
  {
    name: 'a gap that the person closes stays closed where the agent puts a clip into the film',
    layers: [title, box],
    local: [person('closeGap', { clip: 'title' })],
    remote: [agent('insert', { before: 'title', id: 'intro', length: 2 })],
  },
  {
    name: 'a still in a deleted film moves nothing though the clip behind that was drawn past what the person has put in',
    layers: [film, next, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('group', { clips: ['title', 'insert'], id: 'pair' }),
      person('rippleRemove', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
  },
  {
    name: 'both halves of a group hold the still that the agent has put into a film in it, and play the rest as fast as the person wants',
    layers: [film, next],
    local: [
      person('group', { clips: ['next', 'film'], id: 'pair' }),
      person('speed', { clip: 'film', speed: 2 }),
      person('cut', { clip: 'pair', at: 1.6, part: 'rest' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a clip before which the person has put another one moves for that alone once the film with their still is deleted',
    layers: [film, next, box],
    local: [
      person('insert', { before: 'next', id: 'insert', length: 1.2 }),
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a new clip goes along when the agent puts two others into the film',
    layers: [box],
    local: [person('newClip', { id: 'new', track: 'new', start: 0, end: 1.5 })],
    remote: [
      agent('insert', { before: 'box', id: 'ad', length: 2 }),
      agent('intro', { id: 'intro', length: 2 }),
    ],
  },
  {
    name: 'a clip is put into the film before the same one though the person has moved all others since',
    layers: [box, next, { id: 'talk', src: 'a.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } }],
    local: [
      person('freeze', { clip: 'talk', at: 2.933333, duration: 1, id: 'hold' }),
      person('moveSome', { clips: ['next', 'talk', 'hold-after', 'box'], by: 2.8 }),
    ],
    remote: [agent('insert', { before: 'next', id: 'ad', length: 2 })],
  },
  {
    name: 'all clips of a group can be trimmed and move while the person moves one of them',
    layers: held,
    local: [person('move', { clip: 'inner', by: 5.2 })],
    remote: [
      agent('speed', { clip: 'music', speed: 4 }),
      agent('trim', { clip: 'inner', edge: 'start', to: 8.466667 }),
      agent('move', { clip: 'box', by: 2.4 }),
    ],
  },
  {
    name: 'nobody has to name the track that a clip gets in a new group',
    layers: [film, next, title],
    local: [
      person('group', { clips: ['next', 'title'], id: 'pair' }),
      person('join', { clip: 'film', group: 'pair' }),
    ],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'what the person puts before a clip lies there though they have put the one from which that takes over into a group',
    layers: [...held, next, title],
    local: [
      person('insert', { before: 'next', id: 'insert', length: 2 }),
      person('join', { clip: 'title', group: 'box' }),
    ],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a clip that the person draws to the beginning and puts into a new group moves on with what the agent puts into the film',
    layers: [next, title],
    local: [person('closeGap', { clip: 'next' }), person('group', { clips: ['title', 'next'], id: 'pair' })],
    remote: [agent('insert', { before: 'title', id: 'insert', length: 2 })],
  },
  {
    name: 'the gap before a group closes up to the clip that the person has put there though the agent trims another one',
    layers: [title, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'title', group: 'box' }), person('closeGap', { clip: 'box' })],
    remote: [agent('trim', { clip: 'one', edge: 'start', to: 2.2 })],
  },
  {
    name: 'both halves of a cut group hold the one that the other person makes in it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two', placement: { scale: 0.5 } }],
    local: [person('group', { clips: ['two', 'one'], id: 'pair' })],
    remote: [otherPerson('cut', { clip: 'box', at: 2.4, part: 'rest' })],
  },
  ...(
    [
      ['a clip moves on for the film that the agent puts before it', 'talk', 'talk'],
      ['a group moves on for the film that the agent puts before it', 'film', 'box'],
    ] as const
  ).map(([name, clip, before]) => ({
    name: `${name}, though the person puts the ${clip} into the group`,
    layers: [film, talk, held[0]!, held[2]!],
    local: [person('join', { clip, group: 'box' })],
    remote: [agent('insertFilm', { before, id: 'new', length: 2 })],
  })),
  {
    name: 'a new clip goes along with an intro though another person has put a group around most of the film',
    layers: [film, box, talk],
    local: [person('intro', { id: 'intro', length: 2 }), person('speed', { clip: 'talk', speed: 2 })],
    remote: [
      otherPerson('group', { clips: ['film', 'talk'], id: 'pair' }),
      otherPerson('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'a new clip goes along with an intro though the person has put a group around what the agent moves',
    layers: [title, box],
    local: [
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
      person('group', { clips: ['box', 'title'], id: 'pair' }),
    ],
    remote: [agent('move', { clip: 'title', by: 2.4 }), agent('intro', { id: 'intro', length: 3 })],
  },
  {
    name: 'what the agent puts into a group that the person dissolves moves on with that for the person’s intro',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('ungroup', { clip: 'box' }), person('intro', { id: 'intro', length: 2 })],
    remote: [
      agent('intro', { id: 'logo', length: 3 }),
      agent('newMember', { id: 'new', group: 'box', from: 1.2, length: 3 }),
    ],
  },
  {
    name: 'a clip that the person puts into a group, and cuts with that, is as long in both halves as the agent makes it',
    layers: [box, { ...inside, id: 'one' }, next],
    local: [
      person('join', { clip: 'next', group: 'box' }),
      person('cut', { clip: 'box', at: 5.2, part: 'rest' }),
    ],
    remote: [agent('lengthen', { clip: 'next', by: 0.4 })],
  },
  {
    name: 'what comes into a group stays with it where the person puts a clip into the film and dissolves the group',
    layers: [box, { ...inside, id: 'one' }, { ...film, timing: { start: 2 } }],
    local: [
      person('insert', { before: 'film', id: 'insert', length: 2 }),
      person('ungroup', { clip: 'box' }),
    ],
    remote: [agent('newMember', { id: 'new', group: 'box', from: 2.4, length: 1.5 })],
  },
  {
    name: 'a clip that one person puts into a group is still there, and as the other one wants it, when they delete the group',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('remove', { clip: 'box' }), person('place', { clip: 'film', field: 'x', value: 40 })],
    remote: [otherPerson('join', { clip: 'film', group: 'box' })],
  },
  {
    name: 'nobody has to choose for the effect tracks of a clip that an agent puts into a group without its neighbours',
    layers: [film, next, talk],
    local: [person('effect', { clip: 'next', from: 1.2, to: 2.4, effect: { preset: 'float' }, id: 'float' })],
    remote: [agent('group', { clips: ['next', 'talk-audio'], id: 'pair' })],
  },
  {
    name: 'what an agent’s document has left of a film in a group is in both parts of that when the person cuts it',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [person('cut', { clip: 'box', at: 0.4, part: 'rest' })],
    remote: [agent('addRest', { clip: 'inner', from: 6.2, to: 6.6, pack: true, id: 'new' })],
    form: 'opened',
  },
  {
    name: 'what the person puts into a group moves on once for the agent’s intro though the agent has deleted the group',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [agent('remove', { clip: 'box' }), agent('intro', { id: 'intro', length: 2 })],
  },
  {
    name: 'a group that the person moves can be put to the beginning as the agent does, who has trimmed the clip in it',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [person('moveSome', { clips: ['box'], by: 0.4 })],
    remote: [
      agent('trim', { clip: 'film', edge: 'start', to: 7.666667 }),
      agent('closeGap', { clip: 'box' }),
    ],
  },
  {
    name: 'a group that one agent puts around a film gets no longer by a file that another one puts there, of which nobody knows how long it is',
    layers: [film, title, next],
    local: [otherAgent('group', { clips: ['film', 'title'], id: 'both' })],
    remote: [agent('replace', { clip: 'film', src: 'b.mp4' })],
    isUnsaved: true,
  },
  {
    name: 'what one person groups within a group, and moves, has moved in both halves of that where another one cuts it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('cut', { clip: 'box', at: 3, part: 'rest' })],
    remote: [
      otherPerson('group', { clips: ['one', 'two'], id: 'both' }),
      otherPerson('move', { clip: 'both', by: 0.6 }),
    ],
  },
  {
    name: 'subtitles that one agent has put into a group are not cut off on the canvas that another one gives the film',
    layers: [box, { ...inside, id: 'one' }],
    local: [otherAgent('canvas', { width: 1080, height: 1080 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('group', { clips: ['line'], id: 'both' }),
    ],
    form: 'opened',
  },
  {
    name: 'nobody has to choose for what the person cuts off a group while an agent sets a frame rate at which it would be cut elsewhere',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('cut', { clip: 'box', at: 1.6, part: 'rest' }), person('rippleRemove', { clip: 'box' })],
    remote: [agent('frameRate', { fps: 24 })],
    form: 'opened',
  },
  {
    name: 'subtitles that an agent puts onto its intro stay there where the person puts a clip into the film behind that',
    layers: [title, box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 2 }),
      person('group', { clips: ['one', 'two'], id: 'both' }),
    ],
    remote: [
      agent('captions', { captions: lines('own', [0.4, 1.2, 2]), track: 'lines' }),
      agent('intro', { id: 'intro', length: 2 }),
    ],
  },
  {
    name: 'a clip that one agent puts onto a track is hidden with that, also where another one has put the track into a group',
    layers: [title],
    local: [otherAgent('newClip', { id: 'new', track: 'title', start: 5, end: 6 })],
    remote: [
      agent('hideTrack', { track: 'title', clips: ['title'] }),
      agent('group', { clips: ['title'], id: 'both' }),
    ],
  },
  {
    name: 'a gap that the agent closes stays closed though it also moves what a group holds, and the person puts clips into the film',
    layers: [
      next,
      title,
      { id: 'late', src: 'a.png', timing: { start: 2, end: 5 } },
      { ...box, timing: { start: 1, end: 6 } },
      { ...inside, id: 'one' },
    ],
    local: [
      person('newClip', { id: 'new', track: 'late', start: 5, end: 6 }),
      person('insert', { before: 'late', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('move', { clip: 'one', by: 5.2 }), agent('closeGap', { clip: 'next' })],
  },
  {
    name: 'nobody has to choose for a group that the agent deletes while the person takes a clip out of it',
    layers: [box, { ...inside, id: 'one' }, title],
    local: [person('removeTrack', { track: 'one', clips: ['one'] })],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'a film lies behind what the person puts before it though the agent has moved it forward, and grouped it',
    layers: [{ ...film, timing: { start: 2 } }],
    local: [person('insert', { before: 'film', id: 'insert', length: 1.2 })],
    remote: [agent('move', { clip: 'film', by: -0.4 }), agent('group', { clips: ['film'], id: 'both' })],
  },
  {
    name: 'what the person cuts behind their intro stays where it is though the agent puts it into a group',
    layers: [next, title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('cut', { clip: 'title', at: 2, part: 'rest' }),
    ],
    remote: [agent('group', { clips: ['next', 'title'], id: 'both' })],
  },
  {
    name: 'a film goes on behind two intros where the agent has drawn it onto its own, and the person has moved the next clip',
    layers: [film, next, title, box],
    local: [person('move', { clip: 'next', by: 2.4 }), person('intro', { id: 'mine', length: 2 })],
    remote: [agent('intro', { id: 'theirs', length: 2 }), agent('move', { clip: 'film', by: -1.2 })],
  },
  {
    name: 'the rest of a film that one agent has cut, and lets play backwards, is in the group into which another one puts that film',
    layers: [film, title],
    local: [
      otherAgent('addRest', { clip: 'film', from: 6.4, to: 6.8, pack: true, id: 'rest' }),
      otherAgent('reverse', { clip: 'rest' }),
    ],
    remote: [agent('group', { clips: ['film', 'title'], id: 'both' })],
  },
  {
    name: 'what the agent puts into two groups, one in the other, is seen to its end though the person holds it',
    layers: [film, { ...film, id: 'later', trackId: 'later', timing: { start: 2 } }],
    local: [person('freeze', { clip: 'later', at: 5.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('group', { clips: ['film', 'later'], id: 'outer' }),
      agent('group', { clips: ['later', 'film'], id: 'inner' }),
    ],
  },
  {
    name: 'the agent’s still stays in the group into which it has put that though the person holds the film before it',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'other' }),
      agent('join', { clip: 'film-hold', group: 'box' }),
    ],
  },
  {
    name: 'the next clip follows the film that both hold though the agent puts its parts into a group',
    layers: [film, next],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'other' }),
      agent('group', { clips: ['film-hold', 'film-after'], id: 'both' }),
    ],
  },
  {
    name: 'a film is as fast as one agent wants it in all parts though another one holds it, and puts the first part into a group',
    layers: [film, next, title],
    local: [
      otherAgent('speed', { clip: 'film', speed: 0.5 }),
      otherAgent('group', { clips: ['next', 'title'], id: 'others' }),
    ],
    remote: [
      agent('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'hold' }),
      agent('group', { clips: ['film', 'title'], id: 'both' }),
    ],
  },
  {
    name: 'a film goes on behind its still where the person puts only its first part into a group, and the agent makes it faster',
    layers: [film, next, title],
    local: [
      person('freeze', { clip: 'film', at: 8.133333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'film', speed: 4 }),
      person('group', { clips: ['film', 'title'], id: 'both' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
    form: 'rewritten',
  },
  {
    name: 'what the person cuts off music, and takes out of its group, goes on where the agent has moved the music',
    layers: held,
    local: [person('cut', { clip: 'music', at: 2.8, part: 'part' }), person('leave', { clip: 'part' })],
    remote: [agent('move', { clip: 'music', by: 0.4 })],
  },
  {
    name: 'nobody has to choose how long a new group is where one side has trimmed what it holds',
    layers: [film, { ...box, timing: { start: 1, end: 6 } }, held[2]!],
    local: [
      otherAgent('move', { clip: 'film', by: 4.8 }),
      otherAgent('group', { clips: ['film', 'box'], id: 'both' }),
      otherAgent('replace', { clip: 'film', src: 'b.mp4' }),
    ],
    remote: [agent('trim', { clip: 'music', edge: 'end', to: 2.666667 })],
    form: 'replaced',
  },
  {
    name: 'the person’s subtitles move no further than the film has for a clip that the agent has made longer since',
    layers: [title, { ...next, timing: { start: 2, end: 5 } }, { ...box, timing: { start: 1, end: 6 } }],
    local: [person('captions', { captions: lines('own', [0, 0.8, 1.6, 2.4, 3.2]), track: 'lines' })],
    remote: [
      agent('insert', { before: 'next', id: 'insert', length: 2 }),
      agent('lengthen', { clip: 'insert', by: 2.4 }),
    ],
    form: 'opened',
  },
  {
    name: 'a clip that the person takes out of a group isn’t lost where the agent takes out another one, and deletes the group',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('leave', { clip: 'one' })],
    remote: [agent('leave', { clip: 'two' }), agent('remove', { clip: 'box' })],
    form: 'saved',
  },
  {
    name: 'the next clip moves as far as the agent wants though the person holds the film before it, and groups its parts',
    layers: [film, next, title],
    local: [
      person('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      person('group', { clips: ['hold', 'hold-after'], id: 'group' }),
    ],
    remote: [agent('moveSome', { clips: ['next', 'title'], by: 2.4 })],
  },
  {
    name: 'music that the agent takes out of a group, and leaves behind as it moves that, has only moved as far as the person wants',
    layers: held,
    local: [person('move', { clip: 'music', by: 0.4 })],
    remote: [agent('leave', { clip: 'music' }), agent('closeGap', { clip: 'box' })],
  },
  {
    name: 'music that the agent takes out of a group, which it has drawn to the front, is as much later as the person wants',
    layers: held,
    local: [person('move', { clip: 'music', by: 1.2 })],
    remote: [agent('closeGap', { clip: 'box' }), agent('leave', { clip: 'music' })],
  },
  {
    name: 'a sound that the person has in both halves of a group moves in both with its film',
    layers: [talk, ...held],
    local: [
      person('join', { clip: 'talk-audio', group: 'box' }),
      person('cut', { clip: 'box', at: 3.6, part: 'half' }),
    ],
    remote: [agent('move', { clip: 'talk', by: 0.4 })],
    isUnsaved: true,
  },
  {
    name: 'a group that the agent puts into another one begins, as that does, with what the other agent moves to the front in it',
    layers: [...held, next],
    local: [
      otherAgent('speed', { clip: 'music', speed: 4 }),
      otherAgent('group', { clips: ['next', 'box'], id: 'group' }),
    ],
    remote: [agent('move', { clip: 'inner', by: -0.4 })],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film that the agent puts into a group moves with the film',
    layers: [film],
    local: [person('move', { clip: 'film', by: 1.6 })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.6, to: 6, pack: false, id: 'rest' }),
      agent('group', { clips: ['rest'], id: 'group' }),
    ],
    form: 'saved',
  },
  {
    name: 'what the agent has left of a film goes into the group into which the person puts that once their trim is saved',
    layers: [film, box, { ...inside, id: 'one' }],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 7.466667 }),
      person('join', { clip: 'film', group: 'box' }),
    ],
    remote: [agent('addRest', { clip: 'film', from: 6, to: 7.2, pack: true, id: 'rest' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a clip makes room in the person’s new group, too, though the agent has moved it on since',
    layers: [next, talk, box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [
      person('insert', { before: 'talk', id: 'mine', length: 1.2 }),
      person('group', { clips: ['one', 'two'], id: 'inner' }),
      person('group', { clips: ['box', 'next'], id: 'outer' }),
    ],
    remote: [
      agent('insert', { before: 'next', id: 'theirs', length: 2 }),
      agent('move', { clip: 'theirs', by: 0.4 }),
    ],
    form: 'saved',
  },
  {
    name: 'a film that the agent lets play backwards is still there where the person dissolves one half of its group, which they have cut before',
    layers: held,
    local: [person('cut', { clip: 'box', at: 4, part: 'half' }), person('ungroup', { clip: 'box' })],
    remote: [agent('reverse', { clip: 'inner' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a film that the agent takes out of a group makes room for the person’s intro though they put that group into another one',
    layers: [film, ...held],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('group', { clips: ['box', 'film'], id: 'pair' }),
    ],
    remote: [agent('leave', { clip: 'inner' })],
  },
  {
    name: 'a clip still takes over from the agent’s intro though they have put it into a group, and the person makes the film faster',
    layers: [film, next, title],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('intro', { id: 'intro', length: 3 }),
      agent('transition', { from: 'intro', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('group', { clips: ['title', 'next'], id: 'pair' }),
    ],
  },
  {
    name: 'a title stays where it is though the agent swaps the film with the clip that the person has put into a group with it',
    layers: [film, next, title],
    local: [
      person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('group', { clips: ['title', 'next'], id: 'pair' }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
  },
  {
    name: 'a film stays at the beginning though the person moves both clips away from each other that the agent’s new one comes before',
    layers: [film, next, ...held],
    local: [person('move', { clip: 'next', by: 2 }), person('closeGap', { clip: 'box' })],
    remote: [
      agent('speed', { clip: 'film', speed: 4 }),
      agent('insert', { before: 'next', id: 'new', length: 1.2 }),
    ],
  },
  {
    name: 'a group lies where the person wants it though the agent has moved it further with a film that lay before it',
    layers: [film, ...held],
    local: [person('move', { clip: 'box', by: 1 })],
    remote: [agent('join', { clip: 'film', group: 'box' }), agent('move', { clip: 'box', by: 2 })],
  },
  {
    name: 'what the agent puts into a group goes along to where the person has moved that',
    layers: [talk, ...held],
    local: [person('move', { clip: 'box', by: 3.6 })],
    remote: [
      agent('join', { clip: 'talk', group: 'box' }),
      agent('effect', { clip: 'box', from: 2.4, to: 3.2, effect: zoom, id: 'zoom' }),
      agent('move', { clip: 'box', by: 4 }),
    ],
  },
  {
    name: 'the rest of a sound stays hidden in the person’s new group where the agent has written its track behind others',
    layers: [talk],
    local: [
      person('hideTrack', { track: 'talk-audio', clips: ['talk-audio'] }),
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 3.2, pack: true, part: 'rest' }),
      person('group', { clips: ['rest-talk', 'rest'], id: 'group' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'talk', start: 5, end: 6 })],
    form: 'live',
  },
  {
    name: 'the rest of a film that one agent lets loop stands where another one has put the film',
    layers: held,
    local: [
      otherAgent('addRest', { clip: 'inner', from: 5.8, to: 7, pack: true, id: 'rest' }),
      otherAgent('loop', { clip: 'rest' }),
    ],
    remote: [agent('place', { clip: 'inner', field: 'x', value: 2 })],
  },
  {
    name: 'a film that the person moves does so on the canvas that the agent has made wide again, where all is smaller',
    layers: [film, ...held],
    local: [person('place', { clip: 'film', field: 'y', value: 89 })],
    remote: [agent('canvas', { width: 720, height: 1280 }), agent('canvas', { width: 1920, height: 1080 })],
  },
  {
    name: 'a clip stays though the agent moves a group into which the person has put the one from which it takes over',
    layers: [film, next, title, ...held],
    local: [
      person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('join', { clip: 'title', group: 'box' }),
    ],
    remote: [agent('move', { clip: 'box', by: 1.6 })],
  },
  {
    name: 'a clip lies right behind the film that the person makes faster though it would take over from one that they put into a group',
    layers: [film, next, title, ...held],
    local: [person('join', { clip: 'title', group: 'box' }), person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a subtitle that the agent makes smaller stays at the foot of the picture though the person gives that another size',
    layers: held,
    local: [person('canvas', { width: 720, height: 1280 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('place', { clip: 'line', field: 'scale', value: 0.7 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'nobody has to choose how large an agent’s new group is where another one writes out the canvas',
    layers: [film],
    local: [otherAgent('group', { clips: ['film'], id: 'group' })],
    remote: [agent('canvas', { width: 1280, height: 720 })],
    isUnsaved: true,
  },
  {
    name: 'a film that the person freezes in two groups, into which the agent has put it, shows to its end there',
    layers: [talk, ...held],
    local: [person('freeze', { clip: 'talk', at: 3.7, duration: 1, id: 'hold' })],
    remote: [
      agent('group', { clips: ['talk', 'talk-audio'], id: 'group' }),
      agent('join', { clip: 'group', group: 'box' }),
      agent('move', { clip: 'talk', by: 2.4 }),
    ],
  },
  {
    name: 'a group that one agent has deleted with a film can come back with that, which the other one has put into it',
    layers: [talk, box],
    local: [
      otherAgent('group', { clips: ['box', 'talk'], id: 'group' }),
      otherAgent('remove', { clip: 'group' }),
    ],
    remote: [agent('join', { clip: 'talk', group: 'box' })],
    form: 'opened',
  },
  {
    name: 'no gap is left where the person cuts something out of music that the agent has made faster in a group, and has moved with that',
    layers: held,
    local: [person('cutOut', { clip: 'music', from: 2.4, to: 3.6, pack: true, part: 'part' })],
    remote: [agent('speed', { clip: 'music', speed: 4 }), agent('closeGap', { clip: 'box' })],
  },
  {
    name: 'music that the agent has put into a new group with a title goes along with that, though both have moved the title alike',
    layers: [next, ...held],
    local: [person('move', { clip: 'next', by: 0.4 })],
    remote: [
      agent('group', { clips: ['box', 'next'], id: 'group' }),
      agent('move', { clip: 'group', by: 0.4 }),
    ],
    form: 'saved',
  },
  {
    name: 'either strength of an effect can be chosen where one agent has put its clip into a group, whose document has no lanes',
    layers: [
      { ...film, effects: [{ id: 'effect', at: 1, duration: 1, effect: { preset: 'zoom' } }] },
      next,
      ...held,
    ],
    local: [otherAgent('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [
      agent('changeEffect', { clip: 'film', effect: zoom, value: { strength: 3 } }),
      agent('join', { clip: 'film', group: 'box' }),
    ],
  },
  {
    name: 'the first half of a group that the person cuts stays as short where a film that they also freeze comes into it',
    layers: [film, { ...box, timing: { start: 1, end: 6 } }],
    local: [
      person('cut', { clip: 'box', at: 2, part: 'half' }),
      person('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('join', { clip: 'film', group: 'box' })],
    form: 'opened',
  },
  {
    name: 'the agent’s words stand in both halves of a group that the person has made of a title and their subtitle, and has cut',
    layers: [film, title],
    local: [
      person('captions', { captions: lines('own', [0, 1.2, 2.4, 3.6]), track: 'own' }),
      person('group', { clips: ['title', 'own-2'], id: 'group' }),
      person('cut', { clip: 'group', at: 1.2, part: 'half' }),
    ],
    remote: [agent('retype', { clip: 'title', content: 'Hello there' })],
    form: 'saved',
  },
  {
    name: 'no gap is left before the person’s still in a film that the agent has made faster, and has put into a group',
    layers: [film, { ...box, timing: { start: 1, end: 6 } }],
    local: [person('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' })],
    remote: [agent('speed', { clip: 'film', speed: 2 }), agent('join', { clip: 'film', group: 'box' })],
  },
  {
    name: 'a film that one agent has moved lies behind the other one’s intro, also where that has grouped it, and has put a still into the group',
    layers: [film, title],
    local: [otherAgent('move', { clip: 'film', by: 0.4 })],
    remote: [
      agent('group', { clips: ['film', 'title'], id: 'group' }),
      agent('intro', { id: 'intro', length: 3 }),
      agent('newMember', { id: 'member', group: 'group', from: 0.4, length: 3.5 }),
    ],
  },
  {
    name: 'a group that ends before the other side has cut it stays as short',
    layers: held,
    local: [person('cut', { clip: 'box', at: 3.2, part: 'part' })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'end', to: 1.6 })],
  },
  {
    name: 'a group may show nothing of a film that the other side has trimmed',
    layers: held.slice(0, 2),
    local: [person('trimGroup', { clip: 'box', edge: 'end', to: 0.8 })],
    remote: [agent('trim', { clip: 'inner', edge: 'start', to: 8.5 })],
  },
  {
    name: 'a trimmed group makes room for the person’s clip before it, though the agent has taken out what began with it',
    layers: [film, ...held],
    local: [person('insert', { before: 'box', id: 'insert', length: 2 })],
    remote: [agent('leave', { clip: 'inner' }), agent('trimGroup', { clip: 'box', edge: 'start', to: 2.8 })],
  },
  {
    name: 'nothing is cut off a clip that the person has made slower and whose group the agent has trimmed at the other end',
    layers: [next, ...held],
    local: [person('speed', { clip: 'music', speed: 0.5 }), person('join', { clip: 'next', group: 'box' })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 2 })],
  },
  {
    name: 'what a group has cut away of a new group in it stays away when it grows over another clip',
    layers: [talk, ...held],
    local: [person('trimGroup', { clip: 'box', edge: 'start', to: 2.8 })],
    remote: [
      agent('group', { clips: ['music', 'inner'], id: 'both' }),
      agent('join', { clip: 'talk', group: 'box' }),
    ],
  },
  {
    name: 'a group opens that the person has trimmed to what a clip in it no longer shows once the agent makes that faster',
    layers: held.slice(0, 2),
    local: [
      person('move', { clip: 'inner', by: 2.4 }),
      person('trimGroup', { clip: 'box', edge: 'start', to: 5.6 }),
    ],
    remote: [agent('speed', { clip: 'inner', speed: 4 })],
  },
  {
    name: 'a group that the person ends earlier shows what the agent has left at its start, once somebody has chosen',
    layers: held,
    local: [person('trimGroup', { clip: 'box', edge: 'end', to: 1.2 })],
    remote: [agent('closeGap', { clip: 'box' }), agent('trimGroup', { clip: 'box', edge: 'start', to: 2 })],
    form: 'saved',
  },
  {
    name: 'a group plays from where one agent has trimmed it, and drawn it to the beginning, to where the other one ends it',
    layers: held,
    local: [otherAgent('trimGroup', { clip: 'box', edge: 'end', to: 2 })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 1.6 }), agent('closeGap', { clip: 'box' })],
    isUnsaved: true,
  },
  {
    name: 'a subtitle stands where it usually does though the agent has put it into a group that the person dissolves',
    layers: [title, ...held],
    local: [person('ungroup', { clip: 'box' })],
    remote: [
      agent('captions', { captions: lines('line', [0, 1.2, 2.4]), track: 'lines' }),
      agent('join', { clip: 'line-1', group: 'box' }),
    ],
    form: 'opened',
  },
  {
    name: 'a group that the person trims doesn’t grow over one that the agent makes in it of clips that it holds',
    layers: held,
    local: [person('leave', { clip: 'music' }), person('trimGroup', { clip: 'box', edge: 'start', to: 2.8 })],
    remote: [agent('group', { clips: ['music', 'inner'], id: 'both' })],
    form: 'opened',
  },
  {
    name: 'a clip that the person puts into a group lies where they want it though the agent trims that, and deletes its first film',
    layers: held,
    local: [person('newMember', { id: 'new', group: 'box', from: 2, length: 2.5 })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 1.2 }), agent('remove', { clip: 'inner' })],
    form: 'opened',
    isUnsaved: true,
  },
  {
    name: 'a group ends where the person wants it once their earlier move in it is saved, though the agent has drawn it to the beginning',
    layers: [film, ...held],
    local: [
      person('move', { clip: 'inner', by: -0.4 }),
      person('trimGroup', { clip: 'box', edge: 'end', to: 0 }),
    ],
    remote: [agent('closeGap', { clip: 'box' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a film that one person draws to the beginning stays there though another one trims a group, and puts a clip before that',
    layers: [title, talk, ...held],
    local: [person('closeGap', { clip: 'talk' })],
    remote: [
      otherPerson('trimGroup', { clip: 'box', edge: 'end', to: 3.2 }),
      otherPerson('insert', { before: 'title', id: 'insert', length: 2 }),
    ],
    form: 'live',
  },
  {
    name: 'a talk is drawn to the beginning with its sound, which the person has drawn there, where the agent groups both',
    layers: [talk],
    local: [person('closeGap', { clip: 'talk-audio' })],
    remote: [
      { ...agent('closeGap', { clip: 'talk' }), isByHand: true },
      { ...agent('group', { clips: ['talk-audio', 'talk'], id: 'group' }), isByHand: true },
    ],
    form: 'saved',
  },
  {
    name: 'what the agent has taken out of a group, and drawn to the beginning, stays there though the person puts a clip before the group',
    layers: [film, ...held],
    local: [person('insert', { before: 'box', id: 'insert', length: 1.2 })],
    remote: [agent('leave', { clip: 'inner' }), agent('closeGap', { clip: 'inner' })],
    form: 'saved',
  },
  {
    name: 'a title that the agent puts into a group moves on once with that for the person’s intro, though they cut the group',
    layers: [title, { ...box, timing: { start: 1, end: 6 } }],
    local: [
      person('intro', { id: 'intro', length: 3 }),
      person('cut', { clip: 'box', at: 2.8, part: 'part' }),
    ],
    remote: [agent('join', { clip: 'title', group: 'box' })],
    form: 'rewritten',
    isUnsaved: true,
  },
  {
    name: 'a group makes room for both sides’ clips though each has taken another one out of it',
    layers: [title, ...held],
    local: [person('leave', { clip: 'inner' }), person('intro', { id: 'intro', length: 2 })],
    remote: [agent('leave', { clip: 'music' }), agent('insert', { before: 'box', id: 'insert', length: 2 })],
  },
  {
    name: 'what one person takes out of a group makes room for the other one’s clip as the group does',
    layers: [film, title, ...held],
    local: [
      person('intro', { id: 'intro', length: 3 }),
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
      person('leave', { clip: 'inner' }),
    ],
    remote: [otherPerson('insert', { before: 'box', id: 'other', length: 1.2 })],
    form: 'saved',
  },
  {
    name: 'a group that the agent has trimmed, and drawn to the beginning, begins there though the person cuts something out in it',
    layers: held,
    local: [person('cutOut', { clip: 'music', from: 1.2, to: 2, pack: true, part: 'part' })],
    remote: [
      agent('trim', { clip: 'inner', edge: 'start', to: 5.066667 }),
      agent('closeGap', { clip: 'box' }),
    ],
  },
  {
    name: 'a talk makes room for both sides’ clips though the person has dissolved a group that begins before it',
    layers: [talk, held[0]!, held[2]!],
    local: [
      person('insert', { before: 'talk', id: 'insert', length: 2 }),
      person('ungroup', { clip: 'box' }),
    ],
    remote: [{ ...agent('insert', { before: 'talk', id: 'other', length: 2 }), isByHand: true }],
    form: 'saved',
  },
  {
    name: 'nobody has to choose where music lies that the person takes out of a dissolved group, and the agent has moved with that',
    layers: held,
    local: [person('ungroup', { clip: 'box' }), person('move', { clip: 'music', by: 2.4 })],
    remote: [agent('move', { clip: 'box', by: 5.2 })],
    isUnsaved: true,
  },
  {
    name: 'music that one agent moves to earlier is whole though the other one has drawn its group to the beginning',
    layers: held,
    local: [otherAgent('move', { clip: 'inner', by: 1.2 }), otherAgent('closeGap', { clip: 'box' })],
    remote: [agent('move', { clip: 'music', by: -1.2 })],
  },
  {
    name: 'a clip makes room for both sides’ others beside a group, though one agent has trimmed its own since, and the other one the group',
    layers: [next, held[0]!, held[2]!],
    local: [
      otherAgent('move', { clip: 'music', by: 5.2 }),
      otherAgent('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
    remote: [
      agent('insert', { before: 'box', id: 'other', length: 1.2 }),
      agent('trim', { clip: 'other', edge: 'end', to: 0.666667 }),
    ],
    form: 'opened',
  },
  {
    name: 'a clip before a new group lies before the film in that which the other side has drawn to the beginning',
    layers: [talk],
    local: [person('closeGap', { clip: 'talk' })],
    remote: [
      otherPerson('group', { clips: ['talk-audio', 'talk'], id: 'group' }),
      otherPerson('insert', { before: 'group', id: 'insert', length: 2 }),
      otherPerson('intro', { id: 'intro', length: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'a group that the agent has drawn to the beginning begins there with what the person puts into it',
    layers: [held[0]!, { ...held[1]!, video: { start: 2, end: 6 } }],
    local: [person('newMember', { id: 'member', group: 'box', from: 0.4, length: 3.5 })],
    remote: [
      agent('group', { clips: ['inner'], id: 'group' }),
      agent('trim', { clip: 'inner', edge: 'start', to: 2.666667 }),
      agent('closeGap', { clip: 'box' }),
    ],
    form: 'live',
  },
  {
    name: 'a new group that was drawn to the beginning stays there though a clip in it was to take over from another one',
    layers: [film, next, title],
    local: [
      person('cut', { clip: 'film', at: 5.2, part: 'part' }),
      person('transition', { from: 'part', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [
      otherPerson('group', { clips: ['title', 'next'], id: 'group' }),
      otherPerson('closeGap', { clip: 'group' }),
    ],
    form: 'saved',
  },
  {
    name: 'a slower film that was cut moves nothing that lies beside it in a group by now',
    layers: [film, next, title],
    local: [
      person('speed', { clip: 'film', speed: 0.5 }),
      person('cut', { clip: 'film', at: 5.2, part: 'part' }),
    ],
    remote: [
      otherPerson('group', { clips: ['title', 'next'], id: 'group' }),
      otherPerson('closeGap', { clip: 'group' }),
    ],
    form: 'saved',
  },
  {
    name: 'music that the agent takes out of a group was pushed on with that by what the person puts before it',
    layers: held,
    local: [person('insert', { before: 'box', id: 'insert', length: 2 })],
    remote: [agent('leave', { clip: 'music' }), agent('move', { clip: 'inner', by: 5.2 })],
    form: 'opened',
  },
  {
    name: 'music from a dissolved group moves for the agent and for a clip that the person puts before it',
    layers: [talk, ...held],
    local: [
      person('ungroup', { clip: 'box' }),
      person('insert', { before: 'talk-audio', id: 'insert', length: 2 }),
    ],
    remote: [agent('move', { clip: 'music', by: 5.2 })],
  },
  {
    name: 'a group stays as short as the agent has made it though the person makes a new one in it, out of which they take music',
    layers: held,
    local: [person('group', { clips: ['inner', 'music'], id: 'both' }), person('leave', { clip: 'music' })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 2.4 })],
    form: 'saved',
  },
  {
    name: 'the second half of a trimmed group ends where it did though the other side has cut music in the whole',
    layers: held,
    local: [person('cut', { clip: 'music', at: 0.8, part: 'rest' })],
    remote: [
      otherPerson('trimGroup', { clip: 'box', edge: 'end', to: 3.6 }),
      otherPerson('cut', { clip: 'box', at: 2.8, part: 'half' }),
    ],
    form: 'live',
  },
  {
    name: 'a group makes room for both sides’ clips though each has made something else in it slower',
    layers: [held[0]!, { ...held[1]!, video: { start: 2, end: 6 } }, held[2]!],
    local: [
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
      person('speed', { clip: 'inner', speed: 0.5 }),
    ],
    remote: [
      otherPerson('insert', { before: 'box', id: 'other', length: 1.2 }),
      otherPerson('speed', { clip: 'music', speed: 0.5 }),
    ],
    form: 'saved',
  },
  {
    name: 'a clip that one person has moved with a film, and put into a group with it, has moved though the other one deletes the film',
    layers: [film, next],
    local: [
      person('moveSome', { clips: ['film', 'next'], by: 0.4 }),
      person('group', { clips: ['next', 'film'], id: 'group' }),
    ],
    remote: [otherPerson('remove', { clip: 'film' })],
    form: 'saved',
  },
  {
    name: 'music that the person takes out of a group stays where it was though the agent trims that, and draws it to the beginning',
    layers: [film, held[0]!, held[2]!],
    local: [person('leave', { clip: 'music' })],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 2 }), agent('closeGap', { clip: 'box' })],
    form: 'saved',
  },
  {
    name: 'a trimmed group that is drawn to the beginning goes on hiding what it has cut away',
    layers: held,
    local: [
      person('trimGroup', { clip: 'box', edge: 'start', to: 3.2 }),
      person('move', { clip: 'inner', by: 5.2 }),
    ],
    remote: [agent('closeGap', { clip: 'box' })],
    form: 'live',
  },
  {
    name: 'music that the agent fades out goes on through the cut of its group, into whose first half the person puts a title',
    layers: [title, ...held],
    local: [
      person('cut', { clip: 'box', at: 2, part: 'part' }),
      person('join', { clip: 'title', group: 'box' }),
    ],
    remote: [agent('fade', { clip: 'music', value: { fadeOut: 0.8 } })],
    isUnsaved: true,
  },
  {
    name: 'a trimmed group shows no more of its film where both put a talk into it',
    layers: [talk, held[0]!, held[1]!],
    local: [
      person('trimGroup', { clip: 'box', edge: 'end', to: 3.2 }),
      person('join', { clip: 'talk', group: 'box' }),
    ],
    remote: [{ ...agent('join', { clip: 'talk', group: 'box' }), isByHand: true }],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'nobody has to choose how long a group is that the person trims once the agent has deleted the first clip in it',
    layers: held,
    local: [
      person('move', { clip: 'inner', by: 1.2 }),
      person('trimGroup', { clip: 'box', edge: 'start', to: 3.6 }),
    ],
    remote: [agent('remove', { clip: 'music' })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'music that one person takes out of a group has moved only as far as the other one has moved it before another speed of that',
    layers: held,
    local: [person('leave', { clip: 'music' }), person('closeGap', { clip: 'box' })],
    remote: [
      otherPerson('move', { clip: 'music', by: 0.4 }),
      otherPerson('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
    form: 'live',
    isUnsaved: true,
  },
  {
    name: 'what the agent has moved with its group lies there though the group had an effect, and the person has dissolved it',
    layers: [
      { ...box, effects: [{ id: 'turn', at: 0, duration: 2, effect: { preset: 'rotate' } }] },
      { ...inside, id: 'one' },
    ],
    local: [person('ungroup', { clip: 'box' })],
    remote: [agent('move', { clip: 'box', by: 0.4 })],
  },
  {
    name: 'nobody has to choose for an effect of a group that the person deletes while the agent makes what that holds shorter',
    layers: [
      { ...box, effects: [{ id: 'zoom', start: 2, end: 4, effect: zoom }] },
      { ...film, groupId: 'box', timing: { start: 1 } },
    ],
    local: [person('removeEffect', { clip: 'box', effect: zoom })],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
  },
  {
    name: 'a film that both have taken out of its group goes on right behind the still that the agent puts into it',
    layers: held,
    local: [person('leave', { clip: 'inner' })],
    remote: [
      agent('leave', { clip: 'inner' }),
      agent('freeze', { clip: 'inner', at: 7, duration: 1, id: 'still' }),
    ],
  },
  {
    name: 'a range that one agent sets can still be put out where the other one ends a group earlier than its music',
    layers: [held[0]!, held[2]!],
    local: [otherAgent('trimGroup', { clip: 'box', edge: 'end', to: 2.8 })],
    remote: [agent('output', { start: 0.8, end: 4.6 })],
    isUnsaved: true,
  },
  {
    name: 'music that one person cuts in a group goes on without a gap in its second half, which the other one has moved',
    layers: held,
    local: [
      person('cut', { clip: 'box', at: 2.8, part: 'half' }),
      person('move', { clip: 'half', by: -1.2 }),
    ],
    remote: [otherPerson('cut', { clip: 'music', at: 2.8, part: 'rest' })],
  },
  {
    name: 'the beginning of the music is heard in the second half of a group, into which the person has put it, though an agent puts a title into the group',
    layers: [...held, title],
    local: [
      person('cut', { clip: 'box', at: 1.2, part: 'half' }),
      person('join', { clip: 'music', group: 'half' }),
    ],
    remote: [agent('join', { clip: 'title', group: 'box' })],
  },
]);
