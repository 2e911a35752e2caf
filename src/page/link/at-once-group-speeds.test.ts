/** Groups to which one side gives another speed while the other one works in them. */
import {
  agent,
  box,
  film,
  held,
  inside,
  lines,
  marker,
  next,
  otherAgent,
  otherPerson,
  person,
  talk,
  testMerges,
  title,
} from './testing/met-edits.ts';

/** A film as it was dropped: in a group, behind which others follow. */
const dropped = (id: string, start: number, end: number) => [
  { ...box, id, trackId: 'main', timing: { start, end } },
  { ...talk, id: `${id}-film`, groupId: id, timing: { start, end }, video: { start, end } },
];

// A case holds no expected result: it gives the starting layers and the edits each side makes to
// them, and its name says in words what should hold once both are merged. Edits in a list build on
// the ones before, so their order matters. With takes at 0–3, 3–7 and 7–9, for instance, speed 2
// shortens the middle one from 4 to 2, so that it ends at 5, and only then does a move by -2 bring
// the last one from 7 right up to it. The two mapped tables put their keys into the names, which
// keeps cases with the same layers apart.
testMerges([
  ...Object.entries({
    'trims its start': person('trimGroup', { clip: 'three', edge: 'start', to: 0.8 }),
    'trims its end': person('trimGroup', { clip: 'three', edge: 'end', to: 1.6 }),
    'puts the next one into the one behind that': person('join', { clip: 'one', group: 'two' }),
    'puts the next one into its group': person('join', { clip: 'one', group: 'three' }),
    'takes the film of the next one out of its group': person('leave', { clip: 'one-film' }),
  }).map(([what, work]) => ({
    name: `takes lie in their places behind the last one, which an agent makes faster, where the person puts that first and ${what}`,
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7), ...dropped('three', 7, 9)],
    local: [person('reorder', { clip: 'three', before: 'one' }), work],
    remote: [agent('groupSpeed', { clip: 'three', speed: 2 })],
  })),
  ...Object.entries({
    'a take that gets as fast': { clip: 'one', group: 'two' },
    'the film of a take that gets as fast': { clip: 'two-film', group: 'one' },
    'a take that only moves up': { clip: 'three', group: 'two' },
  }).map(([what, joined]) => ({
    name: `${what} does so once where the person puts it into one of those that an agent makes faster, one after the other`,
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7), ...dropped('three', 7, 9)],
    local: [person('join', joined)],
    remote: [agent('changePace', { clips: ['one', 'two'], speed: 2 })],
  })),
  {
    name: 'a take whose start the person trims ends where the next one begins, which an agent has moved up to it after it made it faster',
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7), ...dropped('three', 7, 9)],
    local: [person('trimGroup', { clip: 'two', edge: 'start', to: 0.8 })],
    remote: [agent('groupSpeed', { clip: 'two', speed: 2 }), agent('move', { clip: 'three', by: -2 })],
  },
  {
    name: 'what follows a dropped film that both make slower goes along where the agent has put that before another take',
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7), ...dropped('three', 7, 9)],
    local: [person('speed', { clip: 'two-film', speed: 0.5 })],
    remote: [
      agent('reorder', { clip: 'two', before: 'one' }),
      agent('speed', { clip: 'two-film', speed: 0.5 }),
    ],
  },
  {
    name: 'what follows a group that both make slower goes along where the agent has taken its sound out',
    layers: [...dropped('one', 0, 2), ...dropped('two', 2, 4)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [agent('leave', { clip: 'one-film-audio' }), agent('groupSpeed', { clip: 'one', speed: 0.5 })],
    form: 'saved',
  },
  {
    name: 'what follows a group that the person makes slower goes along where an agent puts the film of that into the next one',
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [agent('join', { clip: 'one-film', group: 'two' })],
    form: 'saved',
  },
  {
    name: 'what follows a group that the person makes slower goes along where an agent puts a later take into that',
    layers: [...dropped('one', 0, 4), ...dropped('two', 4, 8), ...dropped('three', 8, 10)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [agent('join', { clip: 'three', group: 'one' })],
  },
  {
    name: 'the last take follows a group that the person makes faster where an agent puts it into that',
    layers: [...dropped('one', 0, 4), ...dropped('two', 4, 6)],
    local: [person('groupSpeed', { clip: 'one', speed: 2 })],
    remote: [agent('join', { clip: 'two', group: 'one' })],
  },
  {
    name: 'a dropped film that both make slower is so once where an agent has put another take into its group',
    layers: [...dropped('one', 0, 4), ...dropped('two', 4, 7), ...dropped('three', 7, 9)],
    local: [person('speed', { clip: 'two-film', speed: 0.5 })],
    remote: [agent('join', { clip: 'one', group: 'two' }), agent('speed', { clip: 'two-film', speed: 0.5 })],
  },
  {
    name: 'nobody has to choose where a group ends that the agent trims while the person makes the film in it faster',
    layers: dropped('one', 0, 3),
    local: [person('speed', { clip: 'one-film-audio', speed: 4 })],
    remote: [agent('trimGroup', { clip: 'one', edge: 'end', to: 2.8 })],
    form: 'saved',
  },
  {
    name: 'a sound begins on its frame in a group that one person makes slower and another one faster',
    layers: [held[0]!, held[2]!],
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [otherPerson('groupSpeed', { clip: 'box', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'a group that the agent makes of two takes ends with the second one though the person makes the first one slower',
    layers: [...dropped('one', 0, 2), ...dropped('two', 2, 5)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [agent('group', { clips: ['one', 'two'], id: 'group' })],
  },
  {
    name: 'a film that fills its group, and that both make slower, does so once',
    layers: dropped('one', 0, 3),
    local: [person('speed', { clip: 'one-film', speed: 0.5 })],
    remote: [agent('speed', { clip: 'one-film', speed: 0.5 })],
  },
  {
    name: 'what follows a film that the person makes slower lies where they have it though the agent makes only its sound as slow',
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7)],
    local: [person('speed', { clip: 'one-film-audio', speed: 0.5 })],
    remote: [agent('speed', { clip: 'one-film-audio', speed: 0.5 })],
  },
  {
    name: 'a sound is as slow as the agent wants it in a group that the person makes much faster',
    layers: dropped('one', 0, 3),
    local: [person('speed', { clip: 'one-film-audio', speed: 4 })],
    remote: [agent('speed', { clip: 'one-film-audio', speed: 0.5 })],
  },
  {
    name: 'what follows a group that the person makes slower lies where they have it though the agent makes the film in that faster',
    layers: [...dropped('one', 0, 4), ...dropped('two', 4, 8)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [{ ...agent('speed', { clip: 'one-film', speed: 4 }), isByHand: true }],
    form: 'saved',
  },
  {
    name: 'a picture that one agent has put into a group gets faster with that, and begins no earlier for taking over from a film outside',
    layers: [film, next, box],
    local: [otherAgent('join', { clip: 'next', group: 'box' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'the agent’s picture lies right before the next film where the person makes the one before that slower, and puts another picture behind both',
    layers: [...dropped('one', 0, 3), ...dropped('two', 3, 7), ...dropped('three', 7, 10)],
    local: [
      person('insert', { before: 'three', id: 'mine', length: 1.2 }),
      person('groupSpeed', { clip: 'one', speed: 0.5 }),
    ],
    remote: [agent('insert', { before: 'two', id: 'theirs', length: 1.2 })],
    form: 'saved',
  },
  {
    name: 'what follows a film that the person makes slower lies behind its sound, which the agent has moved on',
    layers: [...dropped('one', 0, 2), ...dropped('two', 2, 6)],
    local: [person('speed', { clip: 'one-film', speed: 0.5 })],
    remote: [agent('move', { clip: 'one-film-audio', by: 0.4 })],
  },
  {
    name: 'what follows a group that the person makes slower moves as far on where the agent has moved it',
    layers: [...dropped('one', 0, 2), ...dropped('two', 2, 6)],
    local: [person('groupSpeed', { clip: 'one', speed: 0.5 })],
    remote: [agent('move', { clip: 'two-film', by: 1.2 })],
    form: 'saved',
  },
  {
    name: 'an effect over all of a picture does so with each choice where that has left a slower group, and is longer on the other side',
    layers: [
      box,
      { ...inside, id: 'one', effects: [{ id: 'grade', at: 0, duration: 4, effect: { preset: 'shake' } }] },
    ],
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 }), person('leave', { clip: 'one' })],
    remote: [agent('lengthen', { clip: 'one', by: 7 })],
    form: 'opened',
  },
  {
    name: 'a film stays as fast as it can get in a group that the agent has made slower before that',
    layers: held.slice(0, 2),
    local: [marker],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('speed', { clip: 'inner', speed: 8 })],
  },
  {
    name: 'both halves of a group in which nothing is left are as fast as the agent wants them',
    layers: [next, box],
    local: [person('cut', { clip: 'box', at: 3, part: 'rest' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'the second half of a group is as fast as the agent wants it, which has trimmed away the first one since',
    layers: held,
    local: [person('cut', { clip: 'box', at: 0.4, part: 'rest' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('trimGroup', { clip: 'box', edge: 'start', to: 2.8 }),
    ],
  },
  {
    name: 'a group that the person makes faster begins, behind their new clip, with what is left in it where the agent has moved the first film',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 2 }),
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('move', { clip: 'inner', by: 5.2 })],
    isUnsaved: true,
  },
  {
    name: 'a talk that one agent puts into a group, and makes faster with that, begins where the other one has drawn it',
    layers: [talk, box, { ...inside, id: 'one' }],
    local: [
      otherAgent('join', { clip: 'talk', group: 'box' }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('closeGap', { clip: 'talk' })],
  },
  {
    name: 'an agent’s pause is as short as the film around it in a group that the person makes faster',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [
      agent('speed', { clip: 'inner', speed: 2 }),
      agent('addRest', { clip: 'inner', from: 6.2, to: 7.4, pack: true, id: 'rest' }),
    ],
    form: 'opened',
  },
  {
    name: 'what the person leaves of a group gets slower though all tracks are drawn to where that began, and the agent moves it',
    layers: [next, box, { ...inside, id: 'one' }],
    local: [
      person('cut', { clip: 'box', at: 2.8, part: 'rest' }),
      person('rippleRemoveAll', { clip: 'box' }),
    ],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 0.5 }),
      agent('moveSome', { clips: ['next', 'box'], by: 2.4 }),
    ],
    form: 'opened',
  },
  {
    name: 'an intro before a group that one side makes faster is no reason to ask where the other side has moved all',
    layers: [title, ...held],
    local: [
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
      otherAgent('intro', { id: 'intro', length: 2 }),
    ],
    remote: [agent('moveSome', { clips: ['title', 'box'], by: 4.8 })],
  },
  {
    name: 'what the person takes out of a group that the agent makes faster lies behind the agent’s intro',
    layers: held,
    local: [person('leave', { clip: 'inner' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 }), agent('intro', { id: 'intro', length: 3 })],
  },
  {
    name: 'a group that the person has dissolved can be chosen with the one that they made in it',
    layers: [box, { ...inside, id: 'one' }, { ...inside, id: 'two' }],
    local: [person('group', { clips: ['one', 'two'], id: 'pair' }), person('ungroup', { clip: 'box' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'what a slower film has pushed goes along with the group that the person puts around it',
    layers: [film, next, title],
    local: [
      person('group', { clips: ['title', 'next'], id: 'pair' }),
      person('groupSpeed', { clip: 'pair', speed: 0.5 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'a clip that takes over from one before the film’s other clips keeps its effects',
    layers: [
      { ...next, trackId: 'next' },
      { ...title, effects: [{ id: 'shake', at: 2, duration: 1, effect: { preset: 'shake' } }] },
      box,
    ],
    local: [
      person('closeGap', { clip: 'next' }),
      person('transition', { from: 'next', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'a group gets as fast as the person wants it though a film in it can’t',
    layers: [
      box,
      { ...inside, id: 'one' },
      { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } },
    ],
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a picture that gets longer with a slower group does so with what the other side leaves of it',
    layers: [box, next],
    local: [
      person('join', { clip: 'next', group: 'box' }),
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
    remote: [agent('trim', { clip: 'next', edge: 'end', to: 1.866667 })],
  },
  {
    name: 'a group that was trimmed keeps its start when the person’s speed counts in place of the agent’s',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [
      agent('trim', { clip: 'one', edge: 'start', to: 2.2 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
  },
  {
    name: 'a group that was trimmed, and then got faster, moves with the other side',
    layers: [box, { ...inside, id: 'one' }],
    local: [
      otherAgent('trim', { clip: 'one', edge: 'start', to: 2.2 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('move', { clip: 'box', by: 2.4 })],
  },
  {
    name: 'a still gets as fast as the group that the person has put around the film meanwhile',
    layers: [film, title],
    local: [
      person('group', { clips: ['film', 'title'], id: 'pair' }),
      person('groupSpeed', { clip: 'pair', speed: 2 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a trimmed clip still begins its group when that gets faster and the clip slower',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
      otherAgent('speed', { clip: 'inner', speed: 0.5 }),
    ],
    remote: [agent('trim', { clip: 'inner', edge: 'start', to: 6.066667 })],
  },
  {
    name: 'a clip that was trimmed in a group which then gets slower stays in the film though the agent makes it faster',
    layers: [box, { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } }],
    local: [
      otherAgent('trim', { clip: 'inner', edge: 'start', to: 6.866667 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
    remote: [agent('speed', { clip: 'inner', speed: 4 })],
  },
  {
    name: 'a clip in a group moves as far as the agent wants though the person makes that slower, and has put another one there',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('newMember', { id: 'new', group: 'box', from: 0.8, length: 1 }),
    ],
    remote: [agent('move', { clip: 'inner', by: 5.2 })],
  },
  {
    name: 'both halves of a group that the person makes slower and cuts begin where the agent’s move of a clip leaves them',
    layers: held,
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('cut', { clip: 'box', at: 0.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'inner', by: 2.4 })],
  },
  {
    name: 'a clip that the person draws to the beginning, and puts into a group, lies there though the agent makes that faster',
    layers: [title, box, { ...inside, id: 'one' }],
    local: [person('closeGap', { clip: 'title' }), person('join', { clip: 'title', group: 'box' })],
    remote: [
      agent('insert', { before: 'box', id: 'insert', length: 1.2 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
  },
  {
    name: 'a group moves on for the agent’s clip though the person has made another one in it, and it faster',
    layers: held,
    local: [
      person('group', { clips: ['inner', 'music'], id: 'pair' }),
      person('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [
      agent('insert', { before: 'box', id: 'ad', length: 2 }),
      agent('lengthen', { clip: 'ad', by: 0.4 }),
    ],
  },
  {
    name: 'a clip in a group gets as fast as the agent wants though both have given that another speed',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('speed', { clip: 'music', speed: 2 }), agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'a clip in a group moves as far as the agent wants though both have given that another speed',
    layers: held,
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 }), agent('move', { clip: 'inner', by: -0.4 })],
  },
  {
    name: 'a film in a group that the agent deletes is as fast as the person wants it, and the group, too',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [person('groupSpeed', { clip: 'box', speed: 2 }), person('speed', { clip: 'film', speed: 0.5 })],
    remote: [agent('remove', { clip: 'box' })],
  },
  {
    name: 'a group that one person lets begin with their intro still does so where another one makes it faster',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('intro', { id: 'intro', length: 3 }), person('join', { clip: 'intro', group: 'box' })],
    remote: [otherPerson('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'all that a group holds gets faster with it where one person has trimmed off the half in front of another one’s cut',
    layers: held,
    local: [
      person('trimGroup', { clip: 'box', edge: 'start', to: 4 }),
      person('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [otherPerson('cut', { clip: 'box', at: 3, part: 'rest' })],
    form: 'saved',
  },
  {
    name: 'no gap is left where one person cuts a pause out of a group while another one makes that faster',
    layers: [
      { ...box, timing: { start: 0, end: 20 } },
      { ...inside, id: 'one', timing: { start: 0, end: 20 } },
    ],
    local: [
      person('cut', { clip: 'box', at: 4, part: 'pause' }),
      person('cut', { clip: 'pause', at: 5, part: 'rest' }),
      person('rippleRemove', { clip: 'pause' }),
    ],
    remote: [otherPerson('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'the first part of a group stays as long where one person makes it slower, and another one cuts the rest',
    layers: [box, { ...inside, id: 'one' }],
    local: [person('cut', { clip: 'box', at: 3, part: 'end' })],
    remote: [
      otherPerson('cut', { clip: 'box', at: 1.8, part: 'rest' }),
      otherPerson('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
  },
  {
    name: 'what else an older document’s group holds stays where it is when the agent trims its first clip, and gets faster with the person’s group',
    layers: held.slice(1),
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('trim', { clip: 'inner', edge: 'start', to: 8.466667 })],
    form: 'live',
  },
  {
    name: 'a pause that the person takes out of a film leaves no gap though the agent makes that slower, and the person its group faster',
    layers: held,
    local: [
      person('cutOut', { clip: 'inner', from: 8.2, to: 8.6, pack: true, part: 'rest' }),
      person('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('speed', { clip: 'inner', speed: 0.5 })],
  },
  {
    name: 'a film stays at the beginning where the agent groups it with another one, which the person draws there, and makes both faster',
    layers: [film, { ...film, id: 'later', trackId: 'later', timing: { start: 2 } }],
    local: [person('closeGap', { clip: 'later' })],
    remote: [
      agent('group', { clips: ['later', 'film'], id: 'both' }),
      agent('groupSpeed', { clip: 'both', speed: 2 }),
    ],
  },
  {
    name: 'a film that the person takes out of a group, and holds, gets no faster with that',
    layers: [box, { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } }],
    local: [
      person('leave', { clip: 'film' }),
      person('freeze', { clip: 'film', at: 7.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
  {
    name: 'a sound that the person puts into a group gets as fast as that in both parts where the agent holds its film',
    layers: [talk, box, { ...inside, id: 'one' }],
    local: [person('join', { clip: 'talk-audio', group: 'box' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'what one side draws over a deleted group lies there though the other side has that last longer',
    layers: [
      { ...box, trackId: 'main', timing: { start: 1, end: 6 } },
      { ...next, timing: { start: 6, end: 8 } },
    ],
    local: [
      otherAgent('rippleRemoveAll', { clip: 'box' }),
      otherAgent('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 })],
  },
  {
    name: 'what the person groups in a group that the agent makes faster gets faster with that',
    layers: [
      talk,
      { ...box, timing: { start: 1, end: 6 } },
      { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2, end: 6 }, video: { end: 4 } },
    ],
    local: [
      person('join', { clip: 'talk', group: 'box' }),
      person('group', { clips: ['music', 'talk'], id: 'both' }),
      person('groupSpeed', { clip: 'both', speed: 0.5 }),
    ],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
    form: 'saved',
  },
  {
    name: 'a film that the agent replaces, and trims, begins earlier in a group that the person makes faster',
    layers: [
      box,
      { ...film, groupId: 'box', trackId: 'film', timing: { start: 1 } },
      { ...inside, id: 'one' },
    ],
    local: [person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [
      agent('replace', { clip: 'film', src: 'b.mp4' }),
      agent('trim', { clip: 'film', edge: 'start', to: 8.466667 }),
    ],
    form: 'opened',
  },
  {
    name: 'half of a group gets as slow as the person wants it beside a new clip of the agent',
    layers: [film, ...held],
    local: [
      person('captions', { captions: lines('caption', [0.4, 1.2, 2]), track: 'captions' }),
      person('cut', { clip: 'box', at: 2.8, part: 'half' }),
      person('groupSpeed', { clip: 'half', speed: 0.5 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'talk', start: 5, end: 7.5 })],
    form: 'saved',
  },
  {
    name: 'a film that the person puts into a group begins where the agent’s intro ends though the group gets slower',
    layers: [film, ...held],
    local: [person('join', { clip: 'film', group: 'box' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('intro', { id: 'intro-1', length: 2 })],
  },
  {
    name: 'what the person leaves of a film goes on behind that where the agent takes it out of the group, and makes the group faster',
    layers: held,
    local: [person('cutOut', { clip: 'inner', from: 7.4, to: 8.6, pack: true, part: 'rest' })],
    remote: [agent('leave', { clip: 'inner' }), agent('groupSpeed', { clip: 'box', speed: 2 })],
    isUnsaved: true,
  },
  {
    name: 'a group that an agent has filled, and made faster, begins where it does though the other one sets the range of the film',
    layers: [film, talk, ...held],
    local: [
      otherAgent('join', { clip: 'talk-audio', group: 'box' }),
      otherAgent('move', { clip: 'music', by: -1.2 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('output', { start: 0.8, end: 4.6 })],
  },
  {
    name: 'a clip that one agent draws to the beginning, and the other one puts into a group, begins there when that gets faster',
    layers: [film, next, ...held],
    local: [otherAgent('join', { clip: 'next', group: 'box' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 }), agent('swap', { clips: ['film', 'next'] })],
    form: 'opened',
  },
  {
    name: 'both parts of a title that the person cuts in a group say what the agent writes, and are as fast as the group',
    layers: [
      { ...box, timing: { start: 1, end: 6 } },
      { id: 'words', text: { content: 'Hello' }, groupId: 'box', timing: { start: 1, end: 5 } },
    ],
    local: [person('cut', { clip: 'words', at: 2, part: 'rest' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('retype', { clip: 'words', content: 'The end' }),
    ],
  },
  {
    name: 'music that one agent takes out of a group before trimming that is as fast, and begins when the other one has let it',
    layers: held,
    local: [otherAgent('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [agent('leave', { clip: 'music' }), agent('trimGroup', { clip: 'box', edge: 'start', to: 4.8 })],
    isUnsaved: true,
  },
  {
    name: 'a sound that the agent has moved to before a group begins there when the person puts it into that, and is as fast',
    layers: [talk, { ...box, timing: { start: 1, end: 6 } }],
    local: [person('join', { clip: 'talk-audio', group: 'box' })],
    remote: [
      { ...agent('move', { clip: 'talk', by: -1.2 }), isByHand: true },
      { ...agent('groupSpeed', { clip: 'box', speed: 2 }), isByHand: true },
    ],
    form: 'saved',
  },
  {
    name: 'a title that the agent has moved lies as far on in a group into which the person puts it, though that gets slower',
    layers: [title, { ...box, timing: { start: 1, end: 6 } }, held[2]!],
    local: [person('join', { clip: 'title', group: 'box' }), person('move', { clip: 'music', by: -1.2 })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 0.5 }), agent('move', { clip: 'title', by: 2.4 })],
  },
  {
    name: 'a title that the person puts into a group lasts as long, and is seen, though the agent has trimmed that, and made it faster',
    layers: [title, held[0]!, held[1]!],
    local: [person('join', { clip: 'title', group: 'box' })],
    remote: [
      agent('groupSpeed', { clip: 'box', speed: 2 }),
      agent('trimGroup', { clip: 'box', edge: 'start', to: 0.8 }),
    ],
    form: 'rewritten',
    isUnsaved: true,
  },
  {
    name: 'a title that is longer than the agent’s faster group at both ends is seen as a whole',
    layers: [title, ...held],
    local: [person('join', { clip: 'title', group: 'box' })],
    remote: [
      agent('trimGroup', { clip: 'box', edge: 'start', to: 2 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
  },
  {
    name: 'a title goes along with the person’s slower group where the agent has put it into that, and trimmed it',
    layers: [title, held[0]!, held[2]!],
    local: [person('groupSpeed', { clip: 'box', speed: 0.5 })],
    remote: [
      agent('join', { clip: 'title', group: 'box' }),
      agent('trimGroup', { clip: 'box', edge: 'start', to: 2 }),
    ],
    isUnsaved: true,
  },
  {
    name: 'a clip that one agent puts into a group lasts as long, and is seen, though the other one has trimmed that, and made it faster',
    layers: [held[0]!, held[2]!],
    local: [
      otherAgent('trimGroup', { clip: 'box', edge: 'end', to: 4.4 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [{ ...agent('newMember', { id: 'new', group: 'box', from: 1.6, length: 3 }), isByHand: true }],
    form: 'opened',
  },
  {
    name: 'a clip that the person puts into a group begins when it should though the agent doesn’t tell where that does, trimmed and faster',
    layers: [held[0]!, held[2]!],
    local: [person('newMember', { id: 'new', group: 'box', from: 0, length: 3.5 })],
    remote: [
      agent('trimGroup', { clip: 'box', edge: 'start', to: 1.6 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'a film that the person puts into a group is as fast as they make that, whatever speed the agent gives it',
    layers: [film, held[0]!],
    local: [person('join', { clip: 'film', group: 'box' }), person('groupSpeed', { clip: 'box', speed: 2 })],
    remote: [{ ...agent('groupSpeed', { clip: 'box', speed: 0.5 }), isByHand: true }],
    isUnsaved: true,
  },
  {
    name: 'music is as fast in one person’s new group as the other one makes the trimmed group around that',
    layers: [film, held[0]!, held[2]!],
    local: [person('group', { clips: ['music'], id: 'group' })],
    remote: [
      otherPerson('groupSpeed', { clip: 'box', speed: 2 }),
      otherPerson('trimGroup', { clip: 'box', edge: 'start', to: 4.4 }),
    ],
    form: 'saved',
  },
  {
    name: 'a group begins where the person has trimmed it, and made it slower, though the agent has trimmed it, too',
    layers: [held[0]!, held[2]!],
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('trimGroup', { clip: 'box', edge: 'start', to: 2.4 }),
    ],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 2.8 })],
  },
  {
    name: 'a group begins as the person has left it where the agent’s trim of a faster one would leave nothing of both',
    layers: [held[0]!, held[2]!],
    local: [person('trimGroup', { clip: 'box', edge: 'end', to: 1.6 })],
    remote: [
      agent('trimGroup', { clip: 'box', edge: 'start', to: 4.8 }),
      agent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'the agent’s slower group can be chosen where the person has trimmed its other end',
    layers: [film, title, held[0]!],
    local: [person('trimGroup', { clip: 'box', edge: 'start', to: 2.8 })],
    remote: [
      agent('trimGroup', { clip: 'box', edge: 'end', to: 0.8 }),
      agent('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
  },
  {
    name: 'a trimmed group lies in another agent’s new and faster one where it would without the trim',
    layers: [film, held[0]!, held[2]!],
    local: [
      otherAgent('group', { clips: ['film', 'box'], id: 'group' }),
      otherAgent('groupSpeed', { clip: 'group', speed: 2 }),
    ],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 3.6 })],
    form: 'replaced',
  },
  {
    name: 'a film that one agent takes out of a group lies where the other one’s trim and speed of that have left it',
    layers: [film, title, held[0]!, held[1]!],
    local: [
      otherAgent('trimGroup', { clip: 'box', edge: 'start', to: 2.4 }),
      otherAgent('groupSpeed', { clip: 'box', speed: 2 }),
    ],
    remote: [agent('leave', { clip: 'inner' })],
    form: 'opened',
  },
  {
    name: 'a group that the person makes slower stays as the agent has trimmed it though they trim its film, too',
    layers: [title, held[0]!, held[1]!],
    local: [
      person('groupSpeed', { clip: 'box', speed: 0.5 }),
      person('trim', { clip: 'inner', edge: 'start', to: 6.866667 }),
    ],
    remote: [agent('trimGroup', { clip: 'box', edge: 'start', to: 3.2 })],
  },
  {
    name: 'the next clip is drawn back as far as the person has seen their faster group though the agent makes a film in that slower',
    layers: [next, held[0]!, held[1]!],
    local: [person('groupSpeed', { clip: 'box', speed: 2 }), person('rippleRemoveAll', { clip: 'box' })],
    remote: [agent('speed', { clip: 'inner', speed: 0.5 })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'what an agent has left of a film in a group lies right behind it, however fast the person plays that',
    layers: [next, held[0]!, held[1]!],
    local: [person('speed', { clip: 'inner', speed: 4 }), person('join', { clip: 'next', group: 'box' })],
    remote: [agent('addRest', { clip: 'inner', from: 6.2, to: 7, pack: true, id: 'rest' })],
    form: 'saved',
  },
  {
    name: 'what an agent has left of a film lies right behind it, also out of the group that the agent makes slower',
    layers: [held[0]!, held[1]!],
    local: [person('leave', { clip: 'inner' })],
    remote: [
      agent('addRest', { clip: 'inner', from: 5.4, to: 5.8, pack: true, id: 'rest' }),
      agent('groupSpeed', { clip: 'box', speed: 0.5 }),
    ],
  },
  {
    name: 'what lay in a group with an effect, which the person has dissolved, gets as fast as the one around that',
    layers: [
      box,
      {
        ...{ ...box, id: 'pair', groupId: 'box', timing: { start: 2, end: 4 } },
        effects: [{ id: 'turn', at: 0, duration: 2, effect: { preset: 'rotate' } }],
      },
      { ...inside, id: 'one', groupId: 'pair', timing: { start: 2, end: 4 } },
      { ...inside, id: 'two' },
    ],
    local: [person('ungroup', { clip: 'pair' })],
    remote: [agent('groupSpeed', { clip: 'box', speed: 2 })],
  },
]);
