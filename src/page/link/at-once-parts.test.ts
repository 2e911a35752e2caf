/** Films that one side cuts, freezes or trims while the other one works on them. */
import {
  agent,
  film,
  held,
  lines,
  next,
  otherAgent,
  otherPerson,
  person,
  talk,
  testMerges,
  title,
  zoom,
} from './testing/met-edits.ts';

/** Two seconds out of the middle of a talk. */
const teaser = {
  ...talk,
  id: 'teaser',
  trackId: 'main',
  timing: { start: 0, end: 2 },
  video: { start: 5, end: 7 },
};

// The order within `local` and `remote` matters, since a later edit can name a clip that an
// earlier one on the same side has made. Those names depend on who freezes: after an agent's
// freeze of `film` the rest is `film-after` and the still `film-hold`, whatever `id` it passes,
// while after a person's freeze with the id `hold` the rest is `hold-after`. `at`, and `to` in a
// trim, count in seconds of the source file, but `by` counts on the timeline. A copied rest from
// 7.333333 to 9 at speed 1 lasts 1.666667 seconds, so it is put at 5 to 6.666667.
testMerges([
  {
    name: 'the sound of a film stays where the agent has moved it, though both have then made that film as fast',
    layers: [
      { ...talk, trackId: 'main' },
      { ...talk, id: 'later', trackId: 'main', timing: { start: 5 }, video: { start: 10, end: 13 } },
    ],
    local: [person('speed', { clip: 'talk', speed: 4 })],
    remote: [agent('move', { clip: 'talk-audio', by: 2.4 }), agent('speed', { clip: 'talk', speed: 4 })],
    form: 'live',
  },
  {
    name: 'a talk that one person makes slower is heard when it was, and in step with what the other one has left of its film',
    layers: [
      { ...talk, trackId: 'main' },
      { ...next, timing: { start: 5, end: 8 } },
    ],
    local: [person('trim', { clip: 'talk', edge: 'start', to: 2.6 })],
    remote: [otherPerson('speed', { clip: 'talk', speed: 0.5 })],
    form: 'saved',
  },
  {
    name: 'the rest of a film lies behind its new still though the agent has also moved that, and the person all as far',
    layers: [film],
    local: [person('move', { clip: 'film', by: 1.2 })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'hold' }),
      agent('moveSome', { clips: ['film', 'film-hold'], by: 1.2 }),
      agent('insert', { before: 'film', id: 'new', length: 1.2 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'what follows a film lies behind its still where the agent ends it just there, and the person freezes it',
    layers: [film, next],
    local: [person('freeze', { clip: 'film', at: 7, duration: 1, id: 'hold' })],
    remote: [agent('trimAlong', { clip: 'film', edge: 'end', to: 7 })],
  },
  {
    name: 'a film still begins where one agent has left it, with a later second, though the other one freezes it before that',
    layers: [talk],
    local: [otherAgent('trimAlong', { clip: 'talk', edge: 'start', to: 1.4 })],
    remote: [agent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
    form: 'replaced',
  },
  {
    name: 'a film that one agent begins earlier lies behind the one that the other agent puts before it',
    layers: [talk],
    local: [otherAgent('extend', { clip: 'talk', edge: 'start', to: 0.2 })],
    remote: [agent('insertFilm', { before: 'talk', id: 'new', length: 1.2 })],
    form: 'replaced',
  },
  {
    name: 'the sound of a film that the person freezes goes on with that, also where the agent begins only the film with another second',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'hold' })],
    remote: [agent('trimAlong', { clip: 'talk', edge: 'start', to: 1.8 })],
    form: 'saved',
  },
  {
    name: 'a talk that both hold goes on without a gap where one side has made its rest faster',
    layers: [{ id: 'talk', src: 'talk.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } }],
    local: [
      otherAgent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' }),
      otherAgent('speed', { clip: 'talk-after', speed: 2 }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'other' })],
  },
  {
    name: 'the rest of a talk moves with its sound where the person has cut something out of both, and has moved only the beginning as far',
    layers: [film, title, talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 2.8, pack: false, part: 'rest' }),
      person('move', { clip: 'talk', by: 2.4 }),
    ],
    remote: [agent('moveSome', { clips: ['film', 'title', 'talk-audio', 'talk'], by: 2.4 })],
    form: 'live',
  },
  {
    name: 'the next clip takes over from the end of a film that lies first since the person has moved its first part away',
    layers: [film, next, title],
    local: [
      person('cutOut', { clip: 'film', from: 6.4, to: 7.6, pack: true, part: 'part' }),
      person('move', { clip: 'film', by: 5.2 }),
    ],
    remote: [agent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a film that the person deletes with its sound leaves no gap though the agent trims its start',
    layers: [
      { ...talk, trackId: 'main' },
      { id: 'walk', src: 'talk.mp4', trackId: 'main', timing: { start: 5 }, video: { start: 10, end: 13 } },
    ],
    local: [person('rippleRemoveBoth', { clip: 'talk' })],
    remote: [agent('trim', { clip: 'talk', edge: 'start', to: 2.2 })],
  },
  {
    name: 'the rest of a film lies where the agent has drawn it over the deleted beginning, of which the person has changed the sound',
    layers: [film, next],
    local: [person('look', { clip: 'film', value: { video: { volume: 0.4 } } })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.6, to: 6, pack: false, id: 'rest' }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'the rest of a film that the agent cuts a pause out of lies right behind the first part, which the person has take over from a title',
    layers: [film, title],
    local: [
      person('closeGap', { clip: 'title' }),
      person('transition', { from: 'title', to: 'film', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' })],
    form: 'saved',
  },
  {
    name: 'a talk that the person holds, and draws to the beginning, is all there where the agent puts a clip before it',
    layers: [talk],
    local: [
      person('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
      person('closeGap', { clip: 'talk' }),
    ],
    remote: [agent('insert', { before: 'talk', id: 'insert', length: 1.2 })],
    form: 'live',
  },
  {
    name: 'what the person puts between the parts of a film that they cut stays there where the agent moves that film',
    layers: [film, title],
    local: [
      person('cut', { clip: 'film', at: 5.6, part: 'rest' }),
      person('insert', { before: 'rest', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('closeGap', { clip: 'title' }), agent('move', { clip: 'film', by: 1.2 })],
  },
  {
    name: 'a film that the person holds, and out of which they take a pause with all that follows, gets faster with the agent’s speed',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      person('cutOut', { clip: 'film', from: 5.2, to: 6.4, pack: true, part: 'rest' }),
      person('rippleRemove', { clip: 'rest' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'a talk stays in order where the person takes a pause out of it, and moves it, while the agent makes it faster',
    layers: [talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 1.2, to: 2, pack: true, part: 'rest' }),
      person('moveSome', { clips: ['talk-audio', 'rest', 'talk'], by: 1.2 }),
    ],
    remote: [agent('speed', { clip: 'talk', speed: 4 })],
    form: 'live',
  },
  {
    name: 'a pause that the person takes out of a film stays closed though they shorten what comes before it, and the agent makes it faster',
    layers: [film],
    local: [
      person('cutOut', { clip: 'film', from: 7.2, to: 7.6, pack: true, part: 'last' }),
      person('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' }),
      person('trim', { clip: 'film', edge: 'end', to: 5.066667 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 2 })],
  },
  {
    name: 'a sound that the agent has made slower up to a still pauses there though the person has moved its film away',
    layers: [talk],
    local: [person('move', { clip: 'talk', by: 5.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'hold' }),
      agent('speed', { clip: 'talk-audio', speed: 0.5 }),
    ],
  },
  {
    name: 'a pause that the person takes out gets no longer by the agent’s still in it',
    layers: [talk],
    local: [person('cutOut', { clip: 'talk-audio', from: 2.8, to: 3.6, pack: false, part: 'rest' })],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'two intros don’t lie on each other where the agent has moved clips behind its own',
    layers: [film, title],
    local: [
      person('intro', { id: 'mine', length: 3 }),
      person('cut', { clip: 'title', at: 3.2, part: 'rest' }),
    ],
    remote: [
      agent('intro', { id: 'theirs', length: 3 }),
      agent('move', { clip: 'film', by: -1.2 }),
      agent('move', { clip: 'title', by: 0.4 }),
    ],
  },
  {
    name: 'a clip keeps the size that an agent’s zoom gives it when the person trims it behind that',
    layers: [next],
    local: [person('trim', { clip: 'next', edge: 'start', to: 2.2 })],
    remote: [
      agent('effect', {
        clip: 'next',
        from: 0.4,
        to: 1.2,
        effect: { preset: 'zoom', strength: 1.1 },
        id: 'e',
      }),
    ],
  },
  {
    name: 'a sound stays deleted that pauses with the other side’s still',
    layers: [talk],
    local: [otherAgent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
    remote: [agent('remove', { clip: 'talk-audio' })],
  },
  {
    name: 'nobody has to choose for a deleted sound where the other side has only trimmed its film',
    layers: [talk],
    local: [person('remove', { clip: 'talk-audio' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 1.733333, duration: 1, id: 'hold' }),
      agent('trim', { clip: 'talk-after', edge: 'start', to: 2.266667 }),
    ],
  },
  {
    name: 'what was cut off a film before can be trimmed while the person puts in a clip',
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
    local: [person('newClip', { id: 'new', track: 'new', start: 1.2, end: 3.7 })],
    remote: [agent('trim', { clip: 'rest', edge: 'end', to: 8.266667 })],
  },
  {
    name: 'what follows a film is drawn as far as the agent has cut off that though the person has made it faster',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('freeze', { clip: 'film', at: 8.533333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'film-after' }),
    ],
  },
  {
    name: 'what follows a deleted part of a film closes the gap though another clip takes over from that film',
    layers: [film, title],
    local: [otherAgent('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'a clip stays behind the person’s faster film though their intro has moved it back to where it was',
    layers: [film, next],
    local: [person('intro', { id: 'intro', length: 2 }), person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a still that the agent puts where the person cuts a film lies before the rest though they delete the first part with its gap',
    layers: [film, title],
    local: [
      person('cut', { clip: 'film', at: 5.733333, part: 'rest' }),
      person('rippleRemove', { clip: 'film' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a new clip right behind a film makes room for both stills that the person puts into that',
    layers: [film],
    local: [
      person('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'hold' }),
      person('freeze', { clip: 'hold-after', at: 8.933333, duration: 1, id: 'last' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 4, end: 5.5 })],
  },
  {
    name: 'a transition from the rest of a film stays there when another one is made from the whole',
    layers: [film, next, title],
    local: [person('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'hold' }),
      agent('transition', { from: 'film-after', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'what is kept of a film that the agent deletes with its gap lies where that began',
    layers: [film, next],
    local: [
      person('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'hold-after', speed: 4 }),
    ],
    remote: [agent('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a clip that takes over from a film moves with the person though the agent freezes that film',
    layers: [
      film,
      { ...title, timing: { start: 3.5, end: 7.5 }, transitionIn: { from: 'film', type: 'dissolve' } },
    ],
    local: [person('move', { clip: 'title', by: 1.2 })],
    remote: [agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a still that the agent puts where the person cuts a film moves with that',
    layers: [film],
    local: [
      person('move', { clip: 'film', by: 1.2 }),
      person('cut', { clip: 'film', at: 7.2, part: 'rest' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 7.2, duration: 1, id: 'hold' })],
  },
  {
    name: 'a sound that the agent moves after it has paused for a still does so though the person moves the film away',
    layers: [talk, title],
    local: [person('moveSome', { clips: ['title', 'talk'], by: 1.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 3.733333, duration: 1, id: 'hold' }),
      agent('move', { clip: 'talk-after-audio', by: 5.2 }),
    ],
  },
  {
    name: 'what the person cuts off a clip that they have made longer moves with the rest of it',
    layers: [title],
    local: [
      person('lengthen', { clip: 'title', by: 1.2 }),
      person('cut', { clip: 'title', at: 4.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'title', by: 2.4 })],
  },
  {
    name: 'a new clip lies behind the last one also when a faster film has drawn that past what the agent put before it',
    layers: [film, next],
    local: [
      otherAgent('insert', { before: 'next', id: 'insert', length: 1.2 }),
      otherAgent('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 9 })],
  },
  {
    name: 'a new clip behind others stays there when the person takes an earlier film off their track, and freezes it',
    layers: [film, next],
    local: [
      person('moveSome', { clips: ['film'], by: 4.8 }),
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 9 })],
  },
  {
    name: 'a clip that the person trims and draws back follows the film that the agent makes faster',
    layers: [film, next],
    local: [
      person('trim', { clip: 'next', edge: 'start', to: 1.466667 }),
      person('closeGap', { clip: 'next' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
  },
  {
    name: 'a film that the person trims and draws back begins where it did, also when the agent makes it slower',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 5.466667 }),
      person('closeGap', { clip: 'film' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'a new clip stays where it is when the person moves a film onto it, and freezes that',
    layers: [film],
    local: [
      person('move', { clip: 'film', by: 0.4 }),
      person('freeze', { clip: 'film', at: 7.2, duration: 1, id: 'hold' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 4, end: 6 })],
  },
  {
    name: 'a film that the person has made faster stays though the agent deletes it, and makes room for the agent’s intros',
    layers: [film, next, title],
    local: [person('speed', { clip: 'film', speed: 4 })],
    remote: [
      agent('remove', { clip: 'film' }),
      agent('intro', { id: 'intro', length: 2 }),
      agent('intro', { id: 'logo', length: 3 }),
    ],
  },
  {
    name: 'an effect goes on in the still that the person has put into a film since that got faster',
    layers: [film],
    local: [
      person('speed', { clip: 'film', speed: 2 }),
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('effect', { clip: 'film', from: 5.2, to: 7.2, effect: { preset: 'shake' }, id: 'shake' })],
  },
  {
    name: 'what follows a film stays behind it where one person makes it slower and another one deletes it with its gap',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 0.5 })],
    remote: [otherPerson('rippleRemove', { clip: 'film' })],
  },
  {
    name: 'a clip lies behind what the agent puts before it where both make the film before that faster',
    layers: [film, next],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('speed', { clip: 'film', speed: 2 }),
      agent('insert', { before: 'next', id: 'insert', length: 2 }),
    ],
  },
  {
    name: 'nobody has to choose when a clip plays that one agent moves while another one trims the film before it, and deletes that with its gap',
    layers: [film, next],
    local: [otherAgent('move', { clip: 'next', by: 2.4 })],
    remote: [
      agent('trim', { clip: 'film', edge: 'end', to: 8.266667 }),
      agent('rippleRemove', { clip: 'film' }),
    ],
  },
  {
    name: 'a film gets faster with all that is left of it where the agent ends it before a pause, and adds its file again behind that',
    layers: [film],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [agent('addRest', { clip: 'film', from: 6, to: 7.2, pack: true, id: 'rest' })],
  },
  {
    name: 'a clip that one agent has put before a film begins there though another one makes that slower',
    layers: [film, next],
    local: [otherAgent('swap', { clips: ['film', 'next'] })],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'nobody has to choose for an effect that the person changes while the agent takes a later pause out of its film',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [agent('addRest', { clip: 'film', from: 7.6, to: 8, pack: true, id: 'rest' })],
  },
  {
    name: 'nobody has to choose for an effect that the agent deletes before it makes the film faster that the person has trimmed',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('trim', { clip: 'film', edge: 'end', to: 6.266667 })],
    remote: [
      agent('removeEffect', { clip: 'film', effect: zoom }),
      agent('speed', { clip: 'film', speed: 4 }),
    ],
  },
  {
    name: 'a film pauses once where both freeze it at one moment though the agent has taken a pause out of it first',
    layers: [film, next],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('addRest', { clip: 'film', from: 5.2, to: 6, pack: false, id: 'rest' }),
      agent('freeze', { clip: 'rest', at: 6.533333, duration: 1, id: 'still' }),
    ],
  },
  {
    name: 'the rest of a film follows the agent’s still where the person deletes the clip behind it, and puts an intro before all',
    layers: [film, next, title],
    local: [person('remove', { clip: 'next' }), person('intro', { id: 'intro', length: 3 })],
    remote: [agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a sound that the person has moved and cut plays on in its second part though the agent moves its film',
    layers: [talk],
    local: [
      person('closeGap', { clip: 'talk-audio' }),
      person('cut', { clip: 'talk-audio', at: 2.8, part: 'rest' }),
    ],
    remote: [agent('move', { clip: 'talk', by: 1.2 })],
    form: 'saved',
  },
  {
    name: 'a copy of what the agent leaves behind its still is a clip of its own though the person has cut the film there',
    layers: [film],
    local: [person('cut', { clip: 'film', at: 7.333333, part: 'rest' })],
    remote: [
      agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' }),
      agent('duplicate', {
        copied: 'film-after',
        written: { src: 'a.mp4', video: { start: 7.333333, end: 9, speed: 1 } },
        track: 'main',
        id: 'copy',
        start: 5,
        end: 6.666667,
      }),
    ],
  },
  {
    name: 'the rest of a talk stays in the film where the agent’s place is chosen for the part that the person has moved away from it',
    layers: [talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 2.4, to: 3.2, pack: true, part: 'rest' }),
      person('move', { clip: 'talk', by: 5.2 }),
    ],
    remote: [agent('move', { clip: 'talk', by: -1.2 })],
  },
  {
    name: 'a clip that the agent lets take over from another one, and then draws to the beginning, stays there though the person holds the film',
    layers: [film, next, title],
    local: [person('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' })],
    remote: [
      agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('closeGap', { clip: 'next' }),
    ],
    form: 'live',
  },
  {
    name: 'no pause comes back into a film out of which the agent takes it while another one moves the film onto the next clip',
    layers: [film, next],
    local: [otherAgent('move', { clip: 'film', by: 2.4 })],
    remote: [agent('addRest', { clip: 'film', from: 7.6, to: 8.8, pack: true, id: 'rest' })],
  },
  {
    name: 'the copy of a talk that the agent puts behind it keeps its sound where the person holds the talk',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 3.733333, duration: 1, id: 'hold' })],
    remote: [
      agent('duplicate', {
        copied: 'talk',
        written: { src: 'talk.mp4', video: { start: 1, end: 4 } },
        track: 'talk',
        id: 'copy',
        start: 5,
        end: 8,
      }),
      agent('closeGap', { clip: 'talk' }),
    ],
    form: 'saved',
  },
  {
    name: 'a film that one agent moves onto the next clip stays in one piece where another one takes a pause out of it',
    layers: [film, next],
    local: [otherAgent('addRest', { clip: 'film', from: 6.4, to: 6.8, pack: true, id: 'rest' })],
    remote: [agent('move', { clip: 'film', by: 2.8 })],
  },
  {
    name: 'the rest of a sound goes along where the agent moves its film though the person has frozen that, and slowed down the sound',
    layers: [talk],
    local: [
      person('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' }),
      person('speed', { clip: 'talk-audio', speed: 0.5 }),
    ],
    remote: [agent('move', { clip: 'talk', by: 5.2 })],
    form: 'opened',
  },
  {
    name: 'an effect that the agent deletes is gone from a film that the person cuts at another frame rate',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: zoom }] }],
    local: [
      person('frameRate', { fps: 24 }),
      person('cutOut', { clip: 'film', from: 8, to: 8.8, pack: false, part: 'part' }),
    ],
    remote: [agent('removeEffect', { clip: 'film', effect: zoom })],
  },
  {
    name: 'a title that the person has cut behind their intro begins in time to take over from the film as the agent wants it',
    layers: [film, title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('cut', { clip: 'title', at: 2.4, part: 'rest' }),
    ],
    remote: [agent('transition', { from: 'film', to: 'title', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'an effect gets as slow as its film, and no slower, where the agent takes a pause out of that',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('speed', { clip: 'film', speed: 0.5 })],
    remote: [agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' })],
  },
  {
    name: 'a title takes over from the end of a film though that lies before the still by now, and the person’s clip before both',
    layers: [film, title],
    local: [person('insert', { before: 'film', id: 'insert', length: 2 })],
    remote: [
      agent('freeze', { clip: 'film', at: 6.533333, duration: 1, id: 'hold' }),
      agent('swap', { clips: ['film', 'film-after'] }),
      agent('transition', { from: 'film-after', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'the next clip follows what one agent puts before it, and the slower film, though another one has moved it for a clip of its own',
    layers: [film, next, title],
    local: [
      otherAgent('moveSome', { clips: ['next', 'title'], by: 1.2 }),
      otherAgent('insert', { before: 'title', id: 'mine', length: 1.2 }),
    ],
    remote: [
      agent('insert', { before: 'next', id: 'theirs', length: 2 }),
      agent('speed', { clip: 'film', speed: 0.5 }),
    ],
  },
  {
    name: 'a sound that the person has trimmed to what comes after the agent’s still stays with its film',
    layers: [talk],
    local: [person('trim', { clip: 'talk-audio', edge: 'start', to: 3.466667 })],
    remote: [agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'the end that the person leaves of a film lies where it does in the agent’s slower one, out of which a pause is taken',
    layers: [film],
    local: [person('trim', { clip: 'film', edge: 'start', to: 7.866667 })],
    remote: [
      agent('speed', { clip: 'film', speed: 0.5 }),
      agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'rest' }),
    ],
    form: 'saved',
  },
  {
    name: 'the rest of a film lies right behind the faster beginning though the agent has taken a pause out, and moved both',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [otherAgent('speed', { clip: 'film', speed: 2 })],
    remote: [
      agent('addRest', { clip: 'film', from: 6, to: 6.4, pack: true, id: 'rest' }),
      agent('moveSome', { clips: ['film', 'rest'], by: 0.8 }),
    ],
  },
  {
    name: 'a sound pauses with the still of the agent, who has faded in its rest, though the person has moved its film away',
    layers: [talk],
    local: [person('move', { clip: 'talk', by: -1.2 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'hold' }),
      agent('fade', { clip: 'talk-after-audio', value: { fadeIn: 0.4 } }),
    ],
  },
  {
    name: 'a faster sound that the person fades in goes on doing so behind the still of the agent',
    layers: [talk],
    local: [
      person('speed', { clip: 'talk-audio', speed: 2 }),
      person('fade', { clip: 'talk-audio', value: { fadeIn: 0.8 } }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'a film that both have frozen stays together where the person has first put a clip before another one',
    layers: [next, talk],
    local: [
      person('insert', { before: 'next', id: 'new', length: 2 }),
      person('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'mine' }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'theirs' })],
  },
  {
    name: 'a film that one agent has frozen twice makes room for their next clip where another one has trimmed it to behind the first still',
    layers: [film],
    local: [
      otherAgent('freeze', { clip: 'film', at: 7.733333, duration: 1, id: 'one' }),
      otherAgent('freeze', { clip: 'film-after', at: 8.133333, duration: 1, id: 'two' }),
      otherAgent('insert', { before: 'film-after-after', id: 'new', length: 1.2 }),
    ],
    remote: [agent('trim', { clip: 'film', edge: 'start', to: 7.866667 })],
  },
  {
    name: 'the rest of a film plays as before where the person cuts off a fast beginning, and the agent holds the film there',
    layers: [film],
    local: [
      person('cut', { clip: 'film', at: 6.4, part: 'rest' }),
      person('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.4, duration: 1, id: 'hold' })],
  },
  {
    name: 'the agent’s subtitles make as much room for the person’s new clip as it took before they trimmed its start',
    layers: [film, title],
    local: [
      person('captions', { captions: lines('own', [0.8, 1.6, 2.4, 3.2, 4]), track: 'own' }),
      person('insert', { before: 'title', id: 'new', length: 2 }),
      person('trim', { clip: 'new', edge: 'start', to: 0.266667 }),
    ],
    remote: [agent('captions', { captions: lines('line', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' })],
    form: 'opened',
  },
  {
    name: 'what the person puts before a film that they have trimmed lies right before it, though an agent has made that slower',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 5.866667 }),
      person('insert', { before: 'film', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'the next clip follows a film that the person has trimmed and put into a group with it, though an agent has made that faster',
    layers: [film, next, ...held],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 5.466667 }),
      person('group', { clips: ['film', 'next'], id: 'group' }),
    ],
    remote: [agent('speed', { clip: 'film', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'no gap is left where the agent takes something out of the film, and the person puts a clip before a title that begins there',
    layers: [film, title],
    local: [person('insert', { before: 'title', id: 'insert', length: 1.2 })],
    remote: [agent('addRest', { clip: 'film', from: 5.6, to: 6, pack: true, id: 'rest' })],
  },
  {
    name: 'a film of which the agent trims the beginning goes on to the next clip where another one has made it faster, and has grouped both',
    layers: [film, next],
    local: [
      otherAgent('speed', { clip: 'film', speed: 2 }),
      otherAgent('group', { clips: ['next', 'film'], id: 'group' }),
    ],
    remote: [agent('trim', { clip: 'film', edge: 'start', to: 7.066667 })],
  },
  {
    name: 'a film that the agent has moved, and frozen there, moves on as a whole for the person’s new clip',
    layers: [film, next, talk],
    local: [person('insert', { before: 'next', id: 'insert', length: 2 })],
    remote: [
      agent('moveSome', { clips: ['film', 'talk-audio', 'talk'], by: 4.8 }),
      agent('freeze', { clip: 'talk', at: 2.933333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'a sound that one agent has trimmed and drawn to the beginning begins there though another one has cut it for a still',
    layers: [talk],
    local: [otherAgent('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
    remote: [
      agent('trim', { clip: 'talk-audio', edge: 'start', to: 3.066667 }),
      agent('closeGap', { clip: 'talk-audio' }),
    ],
  },
  {
    name: 'an effect that one agent makes stronger is so also behind the still that the other one puts into its film',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [otherAgent('changeEffect', { clip: 'film', effect: zoom, value: { strength: 4 } })],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
    isUnsaved: true,
  },
  {
    name: 'what the person puts behind a film that they end earlier stays there where the agent holds the rest of that',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'end', to: 5.066667 }),
      person('newClip', { id: 'new', track: 'main', start: 2, end: 4.5 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
    form: 'live',
  },
  {
    name: 'a clip lies where one agent had it take over from a film that it has deleted since, however short the other one has made that',
    layers: [film, next],
    local: [
      otherAgent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      otherAgent('remove', { clip: 'film' }),
    ],
    remote: [agent('trim', { clip: 'film', edge: 'end', to: 5.066667 })],
    form: 'opened',
  },
  {
    name: 'only what one agent takes out of a film is closed where the other one takes out more, and leaves that open',
    layers: [film],
    local: [otherAgent('addRest', { clip: 'film', from: 7.2, to: 8, pack: false, id: 'rest' })],
    remote: [agent('addRest', { clip: 'film', from: 7.2, to: 7.6, pack: true, id: 'other' })],
    isUnsaved: true,
  },
  {
    name: 'the rest of a film stays where it is though the agent moves a title to what it puts at the beginning',
    layers: [film, title],
    local: [person('cutOut', { clip: 'film', from: 6.4, to: 7.6, pack: false, part: 'part' })],
    remote: [
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 1 }),
      agent('moveSome', { clips: ['title', 'new'], by: 0.4 }),
    ],
    form: 'saved',
  },
  {
    name: 'a still lies between the parts of its film, which the agent has moved, behind what the person puts in',
    layers: [film, next, ...held],
    local: [
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
      person('insert', { before: 'box', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
    form: 'saved',
  },
  {
    name: 'nobody has to choose for an effect that the person trims while the agent cuts away the beginning of its film',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('trimEffect', { clip: 'film', effect: zoom, by: 0.4, edge: 'end' })],
    remote: [agent('trimAlong', { clip: 'film', edge: 'start', to: 6.2 })],
  },
  {
    name: 'nobody has to choose when an effect plays that the agent moves at another frame rate with a faster film',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('trimEffect', { clip: 'film', effect: zoom, by: 0.4, edge: 'start' })],
    remote: [agent('frameRate', { fps: 24 }), agent('speed', { clip: 'film', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'a clip takes over from the agent’s still though the person holds the talk again behind that',
    layers: [next, talk],
    local: [person('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.933333, duration: 1, id: 'other' }),
      agent('transition', { from: 'talk-hold', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'live',
  },
  {
    name: 'what is left of a film lies before the person’s still though the agent has held what they have cut off',
    layers: [film, title],
    local: [
      person('trim', { clip: 'film', edge: 'start', to: 8.666667 }),
      person('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 6.933333, duration: 1, id: 'other' })],
    form: 'saved',
  },
  {
    name: 'a film that both hold at one place goes on once after that where the agent has trimmed its rest',
    layers: [film],
    local: [person('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'film', at: 5.333333, duration: 1, id: 'other' }),
      agent('trim', { clip: 'film-after', edge: 'start', to: 6.266667 }),
    ],
    form: 'saved',
  },
  {
    name: 'a sound pauses with the person’s still though the agent has deleted its beginning behind a still of its own',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.133333, duration: 1, id: 'other' }),
      agent('remove', { clip: 'talk-audio' }),
    ],
    form: 'opened',
  },
  {
    name: 'nobody has to choose what an effect has left behind a cut, beside that of the agent’s effect',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [
      person('moveEffect', { clip: 'film', effect: zoom, by: -0.4 }),
      person('cut', { clip: 'film', at: 7.6, part: 'part' }),
    ],
    remote: [agent('effect', { clip: 'film', from: 5.2, to: 6, effect: { preset: 'rotate' }, id: 'other' })],
    form: 'opened',
  },
  {
    name: 'what the agent takes out of a film leaves no gap though the person makes it slower, and the agent its rest, too',
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person('speed', { clip: 'film', speed: 0.5 })],
    remote: [
      agent('addRest', { clip: 'film', from: 8, to: 8.8, pack: true, id: 'rest-1' }),
      agent('speed', { clip: 'rest-1', speed: 0.5 }),
    ],
    form: 'live',
  },
  {
    name: 'a still in a part that one agent has just drawn out has the place that the other one gives the film',
    layers: [film],
    local: [
      otherAgent('extend', { clip: 'film', edge: 'end', to: 10.2 }),
      otherAgent('freeze', { clip: 'film', at: 10.133333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('place', { clip: 'film', field: 'x', value: 48 })],
    form: 'opened',
  },
  {
    name: 'a title that somebody has made longer, and cut there, is turned in both parts',
    layers: [title],
    local: [person('place', { clip: 'title', field: 'rotation', value: 62 })],
    remote: [
      otherPerson('lengthen', { clip: 'title', by: 2.4 }),
      otherPerson('cut', { clip: 'title', at: 5.6, part: 'part' }),
    ],
    form: 'saved',
  },
  {
    name: 'the rest of a film that one agent has drawn out first moves with that',
    layers: [held[0]!, { ...held[1]!, video: { start: 2, end: 6 } }],
    local: [
      otherAgent('extend', { clip: 'inner', edge: 'end', to: 7.6 }),
      otherAgent('addRest', { clip: 'inner', from: 6.8, to: 7.2, pack: true, id: 'rest' }),
    ],
    remote: [agent('move', { clip: 'inner', by: 0.4 })],
    isUnsaved: true,
  },
  {
    name: 'a clip that takes over stays where it is though only a moment of the film is left behind what the agent takes out',
    layers: [film, next],
    local: [person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [agent('addRest', { clip: 'film', from: 7.6, to: 8.8, pack: true, id: 'rest' })],
  },
  {
    name: 'a clip that was to take over from a deleted film lies where that would have ended without its still',
    layers: [film, next, title],
    local: [
      person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('freeze', { clip: 'film', at: 8.933333, duration: 1, id: 'hold' }),
    ],
    remote: [otherPerson('remove', { clip: 'film' })],
    form: 'saved',
  },
  {
    name: 'what the agent shows once more at the end is as it was at the beginning, though the person makes the take smaller that has it, too',
    layers: [
      teaser,
      { ...talk, trackId: 'main', timing: { start: 2, end: 10 }, video: { start: 1, end: 9 } },
    ],
    local: [person('place', { clip: 'talk', field: 'scale', value: 0.5 })],
    remote: [
      agent('trim', { clip: 'talk', edge: 'end', to: 4 }),
      agent('duplicate', {
        copied: 'teaser',
        written: teaser,
        track: 'main',
        id: 'copy',
        start: 10,
        end: 12,
      }),
    ],
    form: 'saved',
  },
  {
    name: 'a copy behind a film lies where that ends which somebody has made faster, and then taken something out of',
    layers: [film],
    local: [
      person('speed', { clip: 'film', speed: 4 }),
      person('cutOut', { clip: 'film', from: 5.2, to: 6.4, pack: true, part: 'part' }),
    ],
    remote: [
      agent('duplicate', { copied: 'film', written: film, track: 'main', id: 'copy', start: 4, end: 8 }),
    ],
    form: 'live',
  },
  {
    name: 'a copy behind a film lies where that ended which somebody has made faster, and then begun later',
    layers: [film],
    local: [
      person('speed', { clip: 'film', speed: 2 }),
      person('trim', { clip: 'film', edge: 'start', to: 6.266667 }),
    ],
    remote: [
      agent('duplicate', { copied: 'film', written: film, track: 'main', id: 'copy', start: 4, end: 8 }),
    ],
    form: 'saved',
  },
  {
    name: 'a still stays behind a film though the other side has cut that there, and deleted the rest',
    layers: [film, title],
    local: [person('cut', { clip: 'film', at: 6.133333, part: 'part' }), person('remove', { clip: 'part' })],
    remote: [otherPerson('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' })],
    form: 'live',
  },
  {
    name: 'a film that the person has saved with its still stays in one piece where the agent swaps it with the next clip',
    layers: [film, next],
    local: [
      person('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' }),
      person('lengthen', { clip: 'next', by: 2.4 }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
    form: 'saved',
    saved: 1,
  },
  {
    name: 'a sound that doesn’t pause with its film stays in one piece where the agent puts a clip before it',
    layers: [talk],
    local: [person('closeGap', { clip: 'talk-audio' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' }),
      agent('insert', { before: 'talk-audio', id: 'insert', length: 2 }),
    ],
  },
  {
    name: 'a still goes with the beginning of its film, which an agent deletes once it has frozen that further on',
    layers: [film, talk],
    local: [person('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'hold' })],
    remote: [
      agent('freeze', { clip: 'talk', at: 2.533333, duration: 1, id: 'other' }),
      agent('rippleRemove', { clip: 'talk' }),
    ],
    form: 'live',
  },
  {
    name: 'the rest of a film is hidden with that though another agent’s document leaves out whether it is seen',
    layers: [film],
    local: [
      otherAgent('freeze', { clip: 'film', at: 6.133333, duration: 1, id: 'hold' }),
      otherAgent('replace', { clip: 'film-after', src: 'b.mp4' }),
    ],
    remote: [{ ...agent('look', { clip: 'film', value: { visible: false } }), isByHand: true }],
    form: 'replaced',
    isUnsaved: true,
  },
  {
    name: 'a clip that one person puts between two parts of a sound lies there though the other one has made its film faster',
    layers: [talk],
    local: [
      person('cutOut', { clip: 'talk-audio', from: 2, to: 3.2, pack: true, part: 'part' }),
      person('insert', { before: 'part', id: 'insert', length: 2 }),
    ],
    remote: [otherPerson('speed', { clip: 'talk', speed: 4 })],
    form: 'saved',
  },
  {
    name: 'a sound that has paused goes on with its film, between whose parts the other person puts a clip',
    layers: [talk],
    local: [
      person('cut', { clip: 'talk', at: 2.8, part: 'part' }),
      person('insert', { before: 'part', id: 'insert', length: 1.2 }),
    ],
    remote: [otherPerson('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' })],
    form: 'live',
    isUnsaved: true,
  },
  {
    name: 'what follows a film is drawn back as far as that gets shorter where the person has trimmed it before another speed',
    layers: [film],
    local: [
      person('trim', { clip: 'film', edge: 'end', to: 5.866667 }),
      person('speed', { clip: 'film', speed: 4 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 9, end: 11 })],
    form: 'saved',
  },
  {
    name: 'a clip stays where it takes over from another one, which the person has trimmed since, though the agent freezes what was before it',
    layers: [film, next, title],
    local: [
      person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('trim', { clip: 'title', edge: 'end', to: 3.066667 }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 5.733333, duration: 1, id: 'hold' })],
    form: 'live',
    isUnsaved: true,
  },
  {
    name: 'what the agent has frozen goes along with the beginning of it, which takes over from the person’s still',
    layers: [talk],
    local: [
      person('freeze', { clip: 'talk', at: 3.333333, duration: 1, id: 'hold' }),
      person('transition', { from: 'hold', to: 'hold-after', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('freeze', { clip: 'talk', at: 3.733333, duration: 1, id: 'other' })],
    form: 'saved',
    saved: 1,
  },
  ...(
    [
      ['deletes', ['removeEffect', { clip: 'film', effect: zoom }]],
      ['makes shorter', ['trimEffect', { clip: 'film', effect: zoom, by: 0.4, edge: 'start' }]],
    ] as const
  ).map(([name, work]) => ({
    name: `nobody has to choose for an effect that the person ${name} while the agent begins its film with a later second`,
    layers: [{ ...film, effects: [{ id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } }] }],
    local: [person(work[0], work[1]), person('newClip', { id: 'new', track: 'new', start: 1, end: 2 })],
    remote: [agent('trimAlong', { clip: 'film', edge: 'start', to: 5.4 })],
  })),
  {
    name: 'a sound goes on at once where the agent begins its film behind the still that the person puts into both',
    layers: [talk],
    local: [person('freeze', { clip: 'talk', at: 1.333333, duration: 1, id: 'still' })],
    remote: [agent('trimAlong', { clip: 'talk', edge: 'start', to: 2.2 })],
    form: 'saved',
  },
]);
