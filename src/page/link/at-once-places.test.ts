/** Clips that both sides move, or for which the film makes room. */
import {
  agent,
  film,
  held,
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

/**
 * The scene for the cases that pass `scenes`. Its id has to stay the same as the 'part' written
 * out in `sceneId` on layers and in the arguments of edits such as `toScene`, `moveScene` and
 * `removeScene`, since those name the scene by text alone. It lasts from 0 to 5. Cases that start
 * with the group from `held` in the scene spread it with `end: 7`, which makes a copy, so the
 * other cases keep the 5. The same word as the `part` of a cut or `cutOut` names a new piece
 * instead, in cases that have no scenes.
 */
const part = { id: 'part', name: 'Part', start: 0, end: 5 };
/** Takes of one talk in a row. */
const takes = [0, 1, 2, 3].map((place) => ({
  id: `take${place}`,
  src: 'talk.mp4',
  trackId: 'main',
  timing: { start: 4 * place, end: 4 * place + 4 },
  video: { start: 10 * place + 10, end: 10 * place + 14 },
}));
/** As they lie there when somebody drops the files. */
const droppedTakes = takes.flatMap(({ id, trackId, ...film }) => [
  { id, group: true, trackId, timing: film.timing },
  { id: `${id}-film`, groupId: id, ...film },
]);
/** Takes without sounds. */
const cards = takes.slice(0, 3).map(({ video: _, ...take }) => ({ ...take, src: 'a.png' }));
/**
 * Arguments for an `intro` edit. One case gives this same object to both sides, so that both make
 * an intro with one id and one length, and that case depends on the two being equal. Where the two
 * sides are to have different intros, the cases write out another id, such as 'logo' with a length
 * of 3. A change of the id or length here reaches the cases in which only one side has an intro,
 * too.
 */
const intro = { id: 'intro', length: 2 };
/**
 * Arguments for `insert` and `insertFilm` alike. Used as it stands, it needs a `take2` among the
 * layers; in the plain row that take begins at 8, so the new clip of 2 seconds belongs between
 * `take1`, which ends there, and `take2`. Other cases spread it and replace `before` or `length`,
 * for instance with 'title' or 1.2, but keep the id. One case hands it unchanged to both sides,
 * which thereby put in the same clip, with one id, at the same place.
 */
const between = { id: 'between', before: 'take2', length: 2 };
/**
 * Gives the kind and the arguments of an edit as a pair, which cases spread into `person(...)` or
 * `agent(...)`, or put into tables beside pairs written by hand. `as const` keeps it a tuple of
 * two; as a plain array it could not be spread into those two parameters. For the takes, `to`
 * counts in the time of the file, not of the film: `take0` plays 10 to 14 of its file, so 'end'
 * with 12.8 leaves 2.8 seconds, and 15.2 makes it 1.2 seconds longer. The numbers for `trimGroup`
 * count from the beginning of the group instead.
 */
const trimAlong = (clip: string, edge: 'start' | 'end', to: number) =>
  ['trimAlong', { clip, edge, to }] as const;

// Each case starts both sides from the same `layers`; `local` and `remote` list their edits in
// order, which matters because later edits name clips that earlier ones make, such as 'half' or
// 'new'. What should come out stands only in the `name`. Ids such as `take1-audio`,
// `take2-film-audio` or `take1-after` are in no layer here but build on a clip's id, so a renamed
// take breaks them. In the tables, `form` needs `as const` inside `map`, where it would otherwise
// widen to a string, and spreads such as `[...local]` copy readonly tuples into ordinary arrays.
testMerges([
  ...[person('remove', { clip: 'take1' }), person('rippleRemove', { clip: 'take0' })].map((removal) => ({
    name: `takes lie in a row where the person puts the last one first, and deletes ${removal.args.clip}, while the agent moves the last one`,
    layers: droppedTakes.slice(0, 6),
    local: [person('reorder', { clip: 'take2', before: 'take0' }), removal],
    remote: [agent('move', { clip: 'take2', by: 0.4 })],
  })),
  ...[['take2'], ['take1', 'take2']].map((clips) => ({
    name: `the agent’s move of ${clips.join(' and ')} leads where it wants though the person lets another part of take1 play`,
    layers: takes.slice(0, 3),
    local: [person('slip', { clip: 'take1', by: 1.2 })],
    remote: [agent('moveSome', { clips, by: 4 })],
  })),
  {
    name: 'a clip makes room only for the agent’s intros, which has also moved the film behind them',
    layers: [title],
    form: 'saved',
    local: [person('newClip', { id: 'card', track: 'card', start: 2.4, end: 3.4 })],
    remote: [
      agent('move', { clip: 'title', by: 1.2 }),
      agent('intro', { id: 'second', length: 2 }),
      agent('intro', { id: 'first', length: 2 }),
    ],
  },
  {
    name: 'a picture lies where the person has moved it though the agent puts it there anew, and shorter',
    layers: [film, next],
    local: [person('move', { clip: 'next', by: 1.2 })],
    remote: [
      agent('remove', { clip: 'next' }),
      agent('newClip', { id: 'again', track: 'main', start: 4, end: 6.5 }),
    ],
  },
  {
    name: 'a take begins the film where one person deletes all before it with their gaps, and another one has it take over from the last of those',
    layers: [
      film,
      next,
      { ...next, id: 'last', timing: { start: 7, end: 9 } },
      { ...title, timing: { start: 4, end: 8 } },
    ],
    local: [person('transition', { from: 'title', to: 'last', type: 'dissolve', duration: 0.5 })],
    remote: [otherPerson('rippleRemoveSome', { clips: ['film', 'next', 'title'], onAll: true })],
    form: 'saved',
  },
  {
    name: 'what follows a take that one person makes slower goes along though another one has moved that away from its track',
    layers: takes.slice(0, 2),
    local: [person('speed', { clip: 'take0', speed: 0.5 })],
    remote: [otherPerson('move', { clip: 'take0', by: 0.4 })],
    form: 'saved',
  },
  {
    name: 'a picture that the person puts further behind the film stays there though the agent draws that out up to it',
    layers: [film],
    local: [person('newClip', { id: 'card', track: 'main', start: 4.8, end: 7 })],
    remote: [agent('extend', { clip: 'film', edge: 'end', to: 9.8 })],
  },
  {
    name: 'the film closes up where an agent deletes a take with its gap though the person has cut the sound of that',
    layers: takes.slice(0, 2),
    local: [person('cut', { clip: 'take0-audio', at: 13.2, part: 'part' })],
    remote: [{ ...agent('rippleRemove', { clip: 'take0' }), isByHand: true }],
    form: 'saved',
  },
  {
    name: 'nobody has to choose where a film ends that the agent draws out, and that ends on a whole frame at the person’s speed',
    layers: takes.slice(0, 2),
    local: [person('speed', { clip: 'take0', speed: 2.2 })],
    remote: [agent(...trimAlong('take0', 'end', 14.8))],
    form: 'saved',
  },
  {
    name: 'takes lie in a row where the person puts one first that the agent has made faster without its sound',
    layers: takes.slice(0, 3),
    local: [person('reorder', { clip: 'take1', before: 'take0' })],
    remote: [
      agent('freeze', { clip: 'take2', at: 33.333333, duration: 1, id: 'hold' }),
      agent('speed', { clip: 'take1', speed: 2 }),
    ],
    form: 'opened',
  },
  {
    name: 'takes follow one that the person makes slower, and behind which they have put a new clip, though the agent reorders them',
    layers: droppedTakes.slice(2),
    local: [person('insert', between), person('speed', { clip: 'take1-film', speed: 0.5 })],
    remote: [agent('reorder', { clip: 'take2', before: 'take1' })],
    form: 'live',
  },
  {
    name: 'nothing stays open where the person has cut something out though the agent makes all of it faster, and puts a clip beside that',
    layers: [{ id: 'music', src: 'a.wav', timing: { start: 0, end: 13 }, video: { start: 0, end: 13 } }],
    local: [person('cutOut', { clip: 'music', from: 2.4, to: 2.8, pack: true, part: 'rest' })],
    remote: [
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 1 }),
      agent('speed', { clip: 'music', speed: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'a take goes before another one though an agent has exchanged both for others, one after the other',
    layers: [
      { ...cards[0]!, timing: { start: 0, end: 3 } },
      { ...cards[1]!, timing: { start: 6, end: 10 } },
      { ...cards[2]!, timing: { start: 10, end: 13 } },
    ],
    local: [person('reorder', { clip: 'take2', before: 'take1' })],
    remote: [agent('swap', { clips: ['take0', 'take1'] }), agent('swap', { clips: ['take1', 'take2'] })],
    form: 'saved',
  },
  {
    name: 'a new clip stays between two takes though the person has put something before the one behind it, and before that another clip',
    layers: [
      { ...cards[1]!, timing: { start: 7, end: 9 } },
      { ...cards[2]!, timing: { start: 9, end: 13 } },
    ],
    local: [
      person('newClip', { id: 'new', track: 'main', start: 6, end: 7 }),
      person('insert', { id: 'early', before: 'new', length: 1.2 }),
    ],
    remote: [agent('insert', { ...between, length: 1.2 })],
    form: 'saved',
  },
  {
    name: 'a sound that the agent has drawn back makes no room for a new clip where the person has put its take first',
    layers: takes.slice(0, 3),
    local: [
      person('insert', { id: 'new', before: 'take2', length: 1.2 }),
      person('reorder', { clip: 'take1', before: 'take0' }),
    ],
    remote: [agent('rippleRemove', { clip: 'take1-audio' })],
    form: 'opened',
  },
  {
    name: 'a new clip lies before its take where the person has stopped the one before that, and drawn back only the sound',
    layers: takes.slice(0, 2),
    local: [
      person('rippleRemove', { clip: 'take0-audio' }),
      person('freeze', { clip: 'take0', at: 13.733333, duration: 1, id: 'hold' }),
    ],
    remote: [agent('insert', { id: 'new', before: 'take1-audio', length: 2 })],
    form: 'live',
  },
  {
    name: 'a new clip goes right before its take wherever that lies, though the sound of another one has begun there, too',
    layers: [
      { ...takes[0]!, timing: { start: 0, end: 3 }, video: { start: 10, end: 13 } },
      { ...takes[1]!, timing: { start: 3, end: 6 }, video: { start: 20, end: 23 } },
      { ...takes[2]!, timing: { start: 6, end: 10 } },
    ],
    local: [person('reorder', { clip: 'take2', before: 'take1' })],
    remote: [
      agent('speed', { clip: 'take0-audio', speed: 0.5 }),
      agent('insert', { id: 'new', before: 'take2', length: 1.2 }),
    ],
  },
  {
    name: 'a take that the person puts before the first one begins the film though they have made room for a new clip behind that',
    layers: [...takes, title],
    local: [
      person('insert', { id: 'new', before: 'title', length: 1.2 }),
      person('reorder', { clip: 'take3', before: 'take2' }),
    ],
    remote: [agent('reorder', { clip: 'take2', before: 'take0' })],
  },
  {
    name: 'takes stay one behind the other where the agent puts two new clips before the sound of one that the person has drawn back',
    layers: [
      takes[1]!,
      { ...takes[2]!, timing: { start: 8, end: 10 }, video: { start: 30, end: 32 } },
      { ...takes[3]!, timing: { start: 10, end: 14 } },
    ],
    local: [person('rippleRemove', { clip: 'take1' })],
    remote: [
      agent('insert', { id: 'new', before: 'take2-audio', length: 1.2 }),
      agent('insert', { id: 'next', before: 'take2-audio', length: 2 }),
    ],
    form: 'opened',
  },
  {
    name: 'takes lie where an agent has exchanged two of them after a new clip had made room between those, though another agent reorders them',
    layers: [
      ...[
        [0, 2],
        [2, 6],
        [6, 10],
      ].map(([start, end]) => ({
        id: `card${start}`,
        src: 'a.png',
        trackId: 'main',
        timing: { start, end },
      })),
      { id: 'last', group: true, trackId: 'main', timing: { start: 10, end: 12 } },
      {
        id: 'film',
        groupId: 'last',
        src: 'talk.mp4',
        timing: { start: 10, end: 12 },
        video: { start: 30, end: 32 },
      },
    ],
    local: [
      otherAgent('insert', { id: 'new', before: 'card6', length: 2 }),
      otherAgent('swap', { clips: ['card2', 'last'] }),
    ],
    remote: [
      agent('reorder', { clip: 'last', before: 'card0' }),
      agent('reorder', { clip: 'card0', before: 'last' }),
    ],
  },
  {
    name: 'what an agent puts before a take takes the sound of a deleted one along where the person has drawn that take to the beginning',
    layers: takes.slice(0, 2),
    local: [person('rippleRemove', { clip: 'take0' }), person(...trimAlong('take1', 'start', 20.4))],
    remote: [agent('insert', { id: 'new', before: 'take1', length: 2 })],
    form: 'opened',
  },
  {
    name: 'a take goes before another one that an agent has stopped, and then trimmed behind the still, with all that follows',
    layers: takes,
    local: [person('reorder', { clip: 'take2', before: 'take1' })],
    remote: [
      agent('freeze', { clip: 'take1', at: 21, duration: 1, id: 'hold' }),
      agent(...trimAlong('take1-after', 'start', 21.8)),
    ],
    form: 'live',
  },
  {
    name: 'a new clip behind a take stays there though the agent makes what that take holds slower, and has moved it',
    layers: droppedTakes,
    local: [person('newClip', { id: 'new', track: 'main', start: 18, end: 20 })],
    remote: [
      agent('swap', { clips: ['take2', 'take3'] }),
      agent('speed', { clip: 'take2-film', speed: 0.5 }),
    ],
  },
  {
    name: 'a new clip that has made room for another one stays though a group before both gets longer with what it holds',
    layers: droppedTakes,
    local: [
      otherAgent('newClip', { id: 'new', track: 'main', start: 16, end: 18 }),
      otherAgent('insert', { id: 'early', before: 'new', length: 2 }),
    ],
    remote: [agent('speed', { clip: 'take3-film', speed: 0.5 })],
  },
  {
    name: 'a faster sound goes along with its take, which an agent puts elsewhere, where another one stops the take beside it',
    layers: [
      { ...takes[0]!, timing: { start: 0, end: 3 }, video: { start: 10, end: 13 } },
      { ...takes[1]!, timing: { start: 3, end: 5 }, video: { start: 20, end: 22 } },
      { ...takes[2]!, timing: { start: 5, end: 9 } },
    ],
    local: [
      otherAgent('speed', { clip: 'take1-audio', speed: 2 }),
      otherAgent('reorder', { clip: 'take0', before: 'take2' }),
    ],
    remote: [
      agent('freeze', { clip: 'take0', at: 11, duration: 1, id: 'hold' }),
      agent('newClip', { id: 'new', track: 'main', start: 17, end: 19 }),
    ],
  },
  {
    name: 'later sounds follow one that the agent has put first and then made faster though the person has cut something out of it',
    layers: takes.slice(0, 3),
    local: [
      person('cutOut', { clip: 'take1-audio', from: 22, to: 23, pack: false, part: 'rest' }),
      person('speed', { clip: 'rest-take1', speed: 4 }),
    ],
    remote: [
      agent('reorder', { clip: 'take1', before: 'take0' }),
      agent('speed', { clip: 'take1-audio', speed: 4 }),
    ],
  },
  {
    name: 'a sound that the agent has exchanged for another one follows that where the person draws it out',
    layers: takes,
    local: [
      person('newClip', { id: 'new', track: 'title', start: 4, end: 5 }),
      person(...trimAlong('take2', 'end', 34.4)),
    ],
    remote: [
      agent('swap', { clips: ['take1-audio', 'take2-audio'] }),
      agent(...trimAlong('take0', 'end', 15.2)),
    ],
  },
  {
    name: 'a take that one agent puts before another one lies there where another agent has made room, and put the first one behind that',
    layers: droppedTakes,
    local: [otherAgent('reorder', { clip: 'take2', before: 'take1' })],
    remote: [
      agent('insert', { id: 'new', before: 'take1', length: 1.2 }),
      agent('reorder', { clip: 'take0', before: 'take2' }),
    ],
  },
  {
    name: 'sounds lie with their takes, and nobody has to choose for them, where the agent deletes one that the person trims, and both reorder the others',
    layers: takes,
    local: [
      person('reorder', { clip: 'take1', before: 'take3' }),
      person(...trimAlong('take0', 'start', 10.4)),
    ],
    remote: [agent('rippleRemove', { clip: 'take0' }), agent('swap', { clips: ['take2', 'take3'] })],
  },
  {
    name: 'the title lies where the agent has drawn it with the beginning of a film though both have made that faster',
    layers: [film, title],
    local: [person('speed', { clip: 'film', speed: 4 })],
    remote: [agent('speed', { clip: 'film', speed: 4 }), agent(...trimAlong('film', 'start', 6.2))],
    isUnsaved: true,
  },
  {
    name: 'a sound goes on with its film behind the agent’s still though the agent has drawn out only the film, and the person both',
    layers: [next, talk],
    local: [person(...trimAlong('talk', 'start', 0.2))],
    remote: [
      agent('freeze', { clip: 'talk', at: 1.733333, duration: 1, id: 'hold' }),
      agent(...trimAlong('talk', 'start', 0.2)),
    ],
    form: 'saved',
  },
  {
    name: 'a clip goes along with the end of its film, and not with that of the title, where the person has moved it behind both',
    layers: [film, next, title],
    local: [person('moveSome', { clips: ['film', 'next'], by: 0.4 })],
    remote: [
      agent('trimAlong', { clip: 'film', edge: 'end', to: 9.8 }),
      agent('lengthen', { clip: 'title', by: 0.4 }),
    ],
  },
  {
    name: 'another part of the file of a take that both have deleted lies where the agent puts it',
    layers: [{ ...takes[0], video: { start: 0, end: 4 } }, takes[2]!, takes[3]!],
    local: [person('rippleRemove', { clip: 'take0' })],
    remote: [
      agent('rippleRemove', { clip: 'take0' }),
      agent('insertFilm', { before: 'take3', id: 'new', length: 1.2 }),
    ],
    form: 'saved',
  },
  {
    name: 'sounds go on with their films behind a still where the other person has ended that take just there, and cut the next one',
    layers: takes,
    local: [person('freeze', { clip: 'take1', at: 22, duration: 1, id: 'hold' })],
    remote: [
      otherPerson(...trimAlong('take1', 'end', 22)),
      otherPerson('cut', { clip: 'take2', at: 32, part: 'half' }),
    ],
  },
  {
    name: 'later takes lie behind a still though the person has ended the take before it just there, which the agent has put first',
    layers: takes,
    local: [person(...trimAlong('take1', 'end', 22))],
    remote: [
      agent('freeze', { clip: 'take1', at: 22, duration: 1, id: 'hold' }),
      agent('swap', { clips: ['take0', 'take1'] }),
    ],
  },
  {
    name: 'takes lie in a row, and nobody has to choose, where the person has only cut one that the agent deletes, with its gap, and trims the next one',
    layers: takes,
    local: [person('cut', { clip: 'take1', at: 22, part: 'half' })],
    remote: [
      ...['take1', 'take1-audio'].map((clip) => agent('rippleRemove', { clip })),
      agent('trim', { clip: 'take2', edge: 'end', to: 33 }),
    ],
  },
  {
    name: 'takes lie as one agent has put them in two steps though the person has done the second one, too',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [
      agent('reorder', { clip: 'take0', before: 'take3' }),
      agent('reorder', { clip: 'take3', before: 'take1' }),
    ],
  },
  {
    name: 'no takes come to lie over each other where an agent trims one with all that follows, which the person has drawn over the next one',
    layers: droppedTakes,
    local: [person('move', { clip: 'take1', by: 0.4 })],
    remote: [agent('trimGroup', { clip: 'take1', edge: 'end', to: 2 }), agent('closeGap', { clip: 'take2' })],
  },
  {
    name: 'what follows a take goes along where one agent trims it and another one has put it into the place of a shorter one',
    layers: droppedTakes.map(({ timing: { start, end }, ...clip }) => ({
      ...clip,
      timing: { start: start > 8 ? start - 1 : start, end: end > 8 ? end - 1 : end },
      ...(clip.id === 'take2-film' && { video: { start: 30, end: 33 } }),
    })),
    local: [otherAgent('swap', { clips: ['take0', 'take2'] })],
    remote: [agent('trimGroup', { clip: 'take0', edge: 'end', to: 2 }), agent('closeGap', { clip: 'take1' })],
  },
  {
    name: 'the rest of a take that the person has cut moves with the film though they have dissolved its first half',
    layers: droppedTakes,
    local: [person('cut', { clip: 'take2', at: 2, part: 'half' }), person('ungroup', { clip: 'take2' })],
    remote: [agent('intro', intro)],
  },
  {
    name: 'a take that the person puts before another one lies there though an agent has moved that a little, and puts the first one elsewhere',
    layers: droppedTakes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent('move', { clip: 'take1', by: 0.4 }), agent('reorder', { clip: 'take0', before: 'take3' })],
  },
  {
    name: 'nobody has to choose where the last take lies that the person moves on, and that an agent’s shorter one has drawn back with others',
    layers: takes,
    local: [person('move', { clip: 'take3', by: 2.4 })],
    remote: [agent('move', { clip: 'take0', by: 0.4 }), agent(...trimAlong('take0', 'end', 12))],
  },
  {
    name: 'a take that an agent lays over others stays there though the person reorders those',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [
      agent('move', { clip: 'take0', by: 9 }),
      agent('insertFilm', { id: 'between', before: 'take1', length: 2 }),
    ],
  },
  {
    name: 'a take that the person puts last stays there though an agent deletes it, and puts the one before it elsewhere',
    layers: droppedTakes,
    local: [person('move', { clip: 'take1', by: 12 })],
    remote: [agent('remove', { clip: 'take1' }), agent('reorder', { clip: 'take0', before: 'take3' })],
  },
  {
    name: 'a take that an agent puts before another one lies there though the person deletes one between them with its gap',
    layers: droppedTakes,
    local: [person('rippleRemove', { clip: 'take2' })],
    remote: [agent('reorder', { clip: 'take0', before: 'take3' }), agent('move', { clip: 'take3', by: 2.4 })],
  },
  {
    name: 'the film begins where it did though the agent moves the last take away, which the person puts first',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take0' })],
    remote: [agent('move', { clip: 'take3', by: 2.4 })],
  },
  {
    name: 'takes lie in the order that the person gives them where the agent moves the last one away, and trims one',
    layers: takes,
    local: [person('reorder', { clip: 'take2', before: 'take1' })],
    remote: [agent('move', { clip: 'take3', by: 2.4 }), agent(...trimAlong('take2', 'start', 31))],
  },
  {
    name: 'no takes lie over each other where the person trims one that the agent deletes, and the agent reorders the others',
    layers: [
      { ...takes[0]!, timing: { start: 2, end: 4 }, video: { start: 10, end: 12 } },
      takes[1]!,
      takes[2]!,
      { ...takes[3]!, timing: { start: 12, end: 15 }, video: { start: 40, end: 43 } },
    ],
    local: [person(...trimAlong('take1', 'end', 22))],
    remote: [agent('reorder', { clip: 'take3', before: 'take1' }), agent('remove', { clip: 'take1' })],
  },
  {
    name: 'a take that one agent puts first begins the film though another one has let a longer one and the last one change places',
    layers: [
      takes[0]!,
      { ...takes[1]!, timing: { start: 4, end: 6 }, video: { start: 20, end: 22 } },
      { ...takes[2]!, timing: { start: 6, end: 8 }, video: { start: 30, end: 32 } },
    ],
    local: [otherAgent('swap', { clips: ['take0', 'take2'] })],
    remote: [agent('reorder', { clip: 'take1', before: 'take0' })],
  },
  {
    name: 'sounds that an agent lets change places begin where they did though the person deletes a film with its gap',
    layers: [takes[0]!, takes[1]!, takes[3]!],
    local: [person('rippleRemove', { clip: 'take1' })],
    remote: [{ ...agent('swap', { clips: ['take0', 'take3'] }), isByHand: true }],
  },
  {
    name: 'music that one agent has moved with the takes lies there though another one has moved most of those as far',
    layers: [...cards, { id: 'music', src: 'a.wav', timing: { start: 0, end: 12 }, video: { end: 12 } }],
    local: [otherAgent('moveSome', { clips: ['take1', 'take2', 'music'], by: 3.6 })],
    remote: [agent('moveSome', { clips: ['take1', 'take2'], by: 3.6 })],
  },
  {
    name: 'a title stays over its take, which begins the film since the agent has put a take before it that the person deletes with its gap',
    layers: [...droppedTakes, { ...title, timing: { start: 5, end: 7 } }],
    local: [person('rippleRemoveAll', { clip: 'take2' })],
    remote: [agent('swap', { clips: ['take0', 'take2'] })],
    form: 'saved',
  },
  ...[0, 1].map((place) => ({
    name: `a take that the agent moves back over take ${place} lies where that was, or earlier, when the person has deleted it with its gap`,
    layers: takes,
    local: [person('rippleRemove', { clip: `take${place}` })],
    remote: [agent('move', { clip: `take${place + 1}`, by: -1.2 })],
  })),
  {
    name: 'a title that the person moves back over the first take begins with the film where the agent deletes that with its gap on all tracks',
    layers: [...droppedTakes, { ...title, timing: { start: 5, end: 7 } }],
    local: [person('move', { clip: 'title', by: -1.2 })],
    remote: [agent('rippleRemoveAll', { clip: 'take0' })],
    form: 'saved',
  },
  {
    name: 'a sound that one agent has moved stays as far from its film where another one has that change places with a longer one',
    layers: [takes[0]!, { ...takes[2]!, timing: { start: 8, end: 10 }, video: { start: 30, end: 32 } }],
    local: [otherAgent('move', { clip: 'take0-audio', by: 0.4 })],
    remote: [{ ...agent('swap', { clips: ['take0', 'take2'] }), isByHand: true }],
    form: 'opened',
    isUnsaved: true,
  },
  {
    name: 'a card lies where the agent has moved it, over the one before it, though the person draws it to the end of that',
    layers: [cards[0]!, { ...cards[1]!, timing: { start: 4.8, end: 8 } }],
    local: [person('closeGap', { clip: 'take1' })],
    remote: [agent('move', { clip: 'take1', by: -1.2 })],
    form: 'saved',
  },
  {
    name: 'a new card lies right before what follows where another agent has deleted one take with its gap, and an earlier one without',
    layers: [
      cards[0]!,
      { ...cards[1]!, timing: { start: 4, end: 6 } },
      { ...cards[2]!, timing: { start: 6, end: 10 } },
    ],
    local: [otherAgent('insert', { before: 'take1', id: 'new', length: 2 })],
    remote: [agent('rippleRemoveAll', { clip: 'take1' }), agent('remove', { clip: 'take0' })],
    form: 'replaced',
  },
  {
    name: 'the agent’s subtitles stay one behind the other where the person deletes a card with its gap on all tracks',
    layers: cards,
    local: [person('rippleRemoveAll', { clip: 'take0' })],
    remote: [
      agent('captions', {
        captions: [2, 3.2, 4.4, 5.6].map((start, index) => ({
          ...{ id: `line${index}`, content: `Line ${index}` },
          ...{ start, end: start + 1.2 },
        })),
        track: 'captions',
      }),
    ],
  },
  {
    name: 'a card lies before the take for which the person has put it in, and a title over its own, though the agent has deleted an earlier take with its gap',
    layers: droppedTakes,
    local: [
      person('newClip', { id: 'title', track: 'title', start: 9, end: 11 }),
      person('insert', { ...between, before: 'take1' }),
    ],
    remote: [agent('rippleRemoveAll', { clip: 'take0' })],
  },
  {
    name: 'a take into which the person puts an earlier film lies behind the others where the agent deletes the first two with their gaps',
    layers: [
      ...droppedTakes,
      { id: 'last', group: true, trackId: 'main', timing: { start: 16, end: 20 } },
      { ...title, id: 'end', groupId: 'last', timing: { start: 16, end: 20 } },
    ],
    local: [person('join', { clip: 'take2-film', group: 'last' })],
    remote: ['take0', 'take1'].map((clip) => agent('rippleRemoveAll', { clip })),
    form: 'saved',
  },
  {
    name: 'nobody has to choose where the agent puts a film into the first take and moves one that the person deletes with its gap',
    layers: droppedTakes,
    local: [person('rippleRemove', { clip: 'take1' })],
    remote: [
      agent('join', { clip: 'take2-film', group: 'take0' }),
      agent('reorder', { clip: 'take1', before: 'take3' }),
    ],
    form: 'opened',
  },
  {
    name: 'a title moves on for both films that the agent puts before a take, or for neither, where the person has moved the picture of that alone',
    layers: [title, talk],
    local: [person('closeGap', { clip: 'talk' })],
    remote: ['first', 'second'].map((id) => agent('insertFilm', { before: 'talk', id, length: 1.2 })),
  },
  {
    name: 'a talk begins the film where the person draws its picture there, and the agent its sound, before which it has put a film',
    layers: [talk, title],
    local: [person('closeGap', { clip: 'talk' })],
    remote: [
      agent('insertFilm', { before: 'talk-audio', id: 'new', length: 1.2 }),
      agent('closeGap', { clip: 'talk-audio' }),
    ],
  },
  {
    name: 'a film that the person puts into another take stays where it is though the agent has put a film before that take',
    layers: droppedTakes,
    local: [person('join', { clip: 'take0-film', group: 'take2' })],
    remote: [agent('insertFilm', between)],
  },
  {
    name: 'nobody has to choose about a dropped take that one agent deletes, and another one leaves as it is in a document of their own',
    layers: droppedTakes,
    local: [otherAgent('remove', { clip: 'take3' })],
    remote: [{ ...agent('captions', { captions: lines('line', [0.8, 2]), track: 'lines' }), isByHand: true }],
    form: 'replaced',
  },
  {
    name: 'a film that one agent takes out of its take lies where another one has moved that, also before the editor has saved them',
    layers: droppedTakes.slice(0, 2),
    local: [otherAgent('leave', { clip: 'take0-film' })],
    remote: [agent('move', { clip: 'take0-film', by: 5.2 })],
    isUnsaved: true,
  },
  {
    name: 'both halves of a take that the person cuts are outside of groups where another one has dissolved that',
    layers: droppedTakes.slice(0, 4),
    local: [
      person('cut', { clip: 'take0', at: 1.2, part: 'half' }),
      person('move', { clip: 'half', by: 9.2 }),
    ],
    remote: [otherPerson('ungroup', { clip: 'take0' })],
  },
  {
    name: 'a take that the agent puts into another one lies outside of groups with the rest of that, which the person has dissolved',
    layers: droppedTakes.slice(0, 4),
    local: [person('ungroup', { clip: 'take1' })],
    remote: [agent('join', { clip: 'take0', group: 'take1' })],
  },
  {
    name: 'what the person has put between the film and its new last take stays there, though the agent moves the music past the end',
    layers: [
      ...droppedTakes,
      { id: 'music', src: 'a.wav', timing: { start: 0, end: 16 }, video: { end: 16 } },
    ],
    local: [
      person('newClip', { id: 'last', track: 'main', start: 16, end: 18 }),
      person('insert', { ...between, before: 'last' }),
    ],
    remote: [agent('move', { clip: 'music', by: 5.2 })],
  },
  {
    name: 'a merge comes to its end where the agent deletes two takes of one length, and leaves their gaps',
    layers: takes,
    local: [person('trim', { clip: 'take3', edge: 'end', to: 43.2 })],
    remote: [agent('remove', { clip: 'take2' }), agent('remove', { clip: 'take0' })],
  },
  ...(
    [
      ['deletes the one before that, with the gap', takes, ['rippleRemove', { clip: 'take1' }]],
      ['closes the gap before that', [takes[0]!, takes[2]!], ['closeGap', { clip: 'take2' }]],
    ] as const
  ).map(([name, layers, mine]) => ({
    name: `a film with its sound lies before the take for which the agent has put it in, though the person ${name}`,
    layers: [...layers],
    local: [person(mine[0], mine[1])],
    remote: [agent('insertFilm', { before: 'take2', id: 'new', length: 2 })],
  })),
  {
    name: 'a film with its sound lies before the talk for which the agent has put it in, though the person deletes a part of another one, with the gap on all tracks',
    layers: [film, next, talk],
    local: [
      person('cut', { clip: 'film', at: 6, part: 'rest' }),
      person('rippleRemoveAll', { clip: 'film' }),
    ],
    remote: [agent('insertFilm', { before: 'talk', id: 'new', length: 2 })],
  },
  {
    name: 'the agent’s card lies before the picture of a take, whose sound the person has drawn to an earlier one in place of music',
    layers: [
      ...takes.slice(2),
      { id: 'music', src: 'a.wav', trackId: 'main-audio', timing: { start: 4, end: 8 }, video: { end: 4 } },
    ],
    local: [person(...trimAlong('take2', 'start', 31.2)), person('rippleRemove', { clip: 'music' })],
    remote: [agent('insert', { before: 'take3', id: 'card', length: 2 })],
    form: 'saved',
  },
  {
    name: 'an effect that one person gives a take stays with that though the other one reorders the row, and slows down an earlier take',
    layers: takes,
    local: [
      person(...trimAlong('take2', 'start', 29.2)),
      person('effect', { clip: 'take3', from: 41.2, to: 42, effect: zoom, id: 'zoom' }),
    ],
    remote: [
      otherPerson('reorder', { clip: 'take0', before: 'take2' }),
      otherPerson('speed', { clip: 'take0', speed: 0.5 }),
    ],
  },
  {
    name: 'a sound stays where it is though one person puts a card in the place of its film, the last one, and the other one trims a take',
    layers: takes,
    local: [person(...trimAlong('take2', 'start', 30.8))],
    remote: [
      otherPerson('newClip', { id: 'card', track: 'main', start: 16, end: 17.5 }),
      otherPerson('rippleRemove', { clip: 'take3' }),
    ],
  },
  {
    name: 'takes lie in a row behind a card that the person puts next to the place of a deleted one, which the agent puts elsewhere',
    layers: takes,
    local: [person('remove', { clip: 'take0' }), person('insert', { ...between, before: 'take1' })],
    remote: [agent('reorder', { clip: 'take0', before: 'take3' })],
  },
  {
    name: 'nobody has to choose where a sound lies that the person moves, and trims a take before it, though the agent puts in an intro',
    layers: takes,
    local: [person(...trimAlong('take0', 'end', 12.8)), person('move', { clip: 'take1-audio', by: -0.4 })],
    remote: [agent('intro', intro)],
  },
  {
    name: 'a film that the person trims, with what follows, begins where it did though the agent slows it down, and the person puts in a card',
    layers: [
      { ...film, timing: { start: 3, end: 7 } },
      { ...title, timing: { start: 7, end: 10 } },
    ],
    local: [person(...trimAlong('film', 'start', 6.2)), person('insert', { ...between, before: 'title' })],
    remote: [agent('speed', { clip: 'film', speed: 0.5 })],
  },
  {
    name: 'the agent’s card stays right behind the whole film where the person deletes a take, with the gap on all tracks',
    layers: droppedTakes,
    local: [person('rippleRemoveAll', { clip: 'take1' })],
    remote: [agent('newClip', { id: 'card', track: 'card', behind: 'take3', start: 16, end: 18 })],
  },
  {
    name: 'takes lie in a row behind the intro that two agents have made alike, though each has trimmed another one',
    layers: takes,
    local: [otherAgent('intro', intro), otherAgent(...trimAlong('take1', 'end', 22.8))],
    remote: [agent(...trimAlong('take0', 'end', 13.2)), agent('intro', intro)],
  },
  {
    name: 'takes lie in a row around the film that two agents have put between them, though each has trimmed another one',
    layers: takes,
    local: [otherAgent('insertFilm', between), otherAgent(...trimAlong('take1', 'end', 22.8))],
    remote: [agent(...trimAlong('take0', 'end', 13.2)), agent('insertFilm', between)],
  },
  {
    name: 'what follows a film that the agent trims goes along with its end though the person has made it faster',
    layers: takes,
    local: [person('speed', { clip: 'take1', speed: 2 })],
    remote: [agent(...trimAlong('take1', 'start', 20.8))],
  },
  ...(
    [
      ['moves the last take', ['move', { clip: 'take3', by: 2.4 }]],
      ['deletes the next take, with its gap', ['rippleRemove', { clip: 'take2' }]],
      ['puts the first take behind the next one', ['reorder', { clip: 'take0', before: 'take3' }]],
    ] as const
  ).map(([name, mine]) => ({
    name: `what follows goes along with the end of a take that the agent trims, and then moves, though the person ${name}`,
    layers: takes,
    local: [person(mine[0], mine[1])],
    remote: [agent(...trimAlong('take1', 'end', 22)), agent('move', { clip: 'take1', by: 0.4 })],
  })),
  ...(
    [
      ['two takes at their ends', trimAlong('take0', 'end', 15.2), trimAlong('take1', 'end', 22.8)],
      ['two takes at their beginnings', trimAlong('take1', 'start', 20.8), trimAlong('take0', 'start', 11.2)],
      ['both edges of one take', trimAlong('take1', 'start', 20.8), trimAlong('take1', 'end', 23.2)],
      [
        'the end of one take, and otherwise',
        trimAlong('take1', 'end', 24.8),
        trimAlong('take1', 'end', 22.8),
      ],
      ['its beginning, and otherwise', trimAlong('take1', 'start', 20.4), trimAlong('take1', 'start', 21.2)],
    ] as const
  ).map(([name, mine, theirs]) => ({
    name: `takes lie in a row where both trim ${name}, with what follows`,
    layers: takes,
    local: [person(...mine)],
    remote: [agent(...theirs)],
  })),
  ...(
    [
      ['moves another one', ['reorder', { clip: 'take0', before: 'take3' }]],
      ['trims it', trimAlong('take3', 'start', 40.8)],
      ['trims one that it passes', trimAlong('take1', 'end', 22.4)],
      ['deletes one that it passes, with the gap', ['rippleRemove', { clip: 'take2' }]],
      ['puts a film before another one', ['insertFilm', { before: 'take2', id: 'new', length: 2 }]],
      ['puts an intro before all', ['intro', { id: 'new', length: 2 }]],
      ['puts a card behind all', ['newClip', { id: 'new', track: 'main', start: 16, end: 18 }]],
      ['lets two others change places', ['swap', { clips: ['take0', 'take2'] }]],
      ['puts it into a group with another one', ['group', { clips: ['take0', 'take3'], id: 'group' }]],
      [
        'lays a copy over another one',
        ['duplicate', { id: 'copy', written: takes[1], track: 'copy', start: 4, end: 8 }],
      ],
    ] as const
  ).map(([name, work]) => ({
    name: `the person puts the last take first, while the agent ${name}`,
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take0' })],
    remote: [agent(work[0], work[1])],
  })),
  {
    name: 'takes lie in a row where the person lets the first two change places, and puts a card before a title, while the agent puts the third one before the second',
    layers: [...takes, title],
    local: [
      person('reorder', { clip: 'take0', before: 'take2' }),
      person('insert', { ...between, before: 'title' }),
    ],
    remote: [agent('reorder', { clip: 'take2', before: 'take1' })],
    form: 'saved',
  },
  {
    name: 'the last take lies behind one whose beginning both trim, that the agent slows down, and before which the person puts a card',
    layers: takes.slice(0, 3),
    local: [person(...trimAlong('take1', 'start', 21)), person('insert', { ...between, before: 'take1' })],
    remote: [agent(...trimAlong('take1', 'start', 21)), agent('speed', { clip: 'take1', speed: 0.5 })],
    form: 'saved',
  },
  {
    name: 'a copy that the agent puts where another take would go on is no part of that, though the person puts the first one behind it',
    layers: takes,
    local: [person('reorder', { clip: 'take0', before: 'take2' })],
    remote: [agent('duplicate', { id: 'copy', written: takes[3], track: 'main', start: 24, end: 28 })],
  },
  {
    name: 'a talk that both move as far without its sound goes on behind the agent’s still',
    layers: [title, talk],
    local: [person('moveSome', { clips: ['title', 'talk'], by: 2.8 })],
    remote: [
      agent('freeze', { clip: 'talk', at: 1.733333, duration: 1, id: 'hold' }),
      agent('moveSome', { clips: ['title', 'talk'], by: 2.8 }),
    ],
  },
  {
    name: 'an intro begins the film though the person has made the last clip longer, and moved all',
    layers: [{ ...film, timing: { start: 0, end: 4 } }, next],
    local: [
      person('lengthen', { clip: 'next', by: 2.4 }),
      person('moveSome', { clips: ['film', 'next'], by: 2 }),
    ],
    remote: [agent('intro', { id: 'new', length: 2 })],
  },
  {
    name: 'a later clip goes along once with the end that both give a film, though the agent has slowed that down',
    layers: [film, { ...next, trackId: 'next', timing: { start: 12, end: 16 } }],
    local: [person(...trimAlong('film', 'end', 7.8))],
    remote: [agent('speed', { clip: 'film', speed: 0.5 }), agent(...trimAlong('film', 'end', 7.8))],
    form: 'saved',
  },
  {
    name: 'a card behind a talk stays there, or lies right behind it, though one person has slowed that down and trimmed its beginning',
    layers: [talk],
    local: [person('newClip', { id: 'card', track: 'talk', start: 5, end: 7 })],
    remote: [
      otherPerson('speed', { clip: 'talk', speed: 0.5 }),
      otherPerson(...trimAlong('talk', 'start', 2.2)),
    ],
    form: 'saved',
  },
  {
    name: 'takes lie where the agent moves them on though the person trims the first two at their beginnings, with what follows',
    layers: takes,
    local: [person(...trimAlong('take1', 'start', 19.2)), person(...trimAlong('take0', 'start', 10.4))],
    remote: [
      agent('moveSome', {
        clips: takes.slice(1).flatMap(({ id }) => [id, `${id}-audio`]),
        by: 2,
      }),
    ],
    form: 'saved',
  },
  ...[[], [agent('intro', { id: 'logo', length: 3 })]].map((works) => ({
    name: `the person’s intro lies before the film with sound that the agent puts before the first one${works.length ? ', behind an intro of its own' : ''}`,
    layers: [film],
    local: [person('intro', intro)],
    remote: [...works, agent('insertFilm', { before: 'film', id: 'new', length: 2 })],
  })),
  {
    name: 'a film begins behind the intro of an agent that shows more of its beginning, though the person has made it faster',
    layers: [film, talk],
    local: [person('speed', { clip: 'film', speed: 2 })],
    remote: [agent(...trimAlong('film', 'start', 4.6)), agent('intro', intro)],
  },
  {
    name: 'a clip that the agent puts before a film ends with its beginning, of which the person shows more',
    layers: [talk],
    local: [person(...trimAlong('talk', 'start', 0.2))],
    remote: [agent('insert', { before: 'talk', id: 'new', length: 2 })],
  },
  ...['insert', 'insertFilm'].map((kind) => ({
    name: `a title makes room, too, for what the agent puts before a take that the person puts first (${kind})`,
    layers: [...takes, title],
    local: [person('reorder', { clip: 'take3', before: 'take0' })],
    remote: [agent(kind, { before: 'take3', id: 'new', length: 2 })],
  })),
  {
    name: 'a title stays over its take where both put a card before that, and the person moves the first take on',
    layers: [...takes, title],
    local: [
      person('insert', { before: 'take1', id: 'mine', length: 2 }),
      person('reorder', { clip: 'take0', before: 'take3' }),
    ],
    remote: [agent('insert', { before: 'take1', id: 'theirs', length: 1.2 })],
  },
  {
    name: 'takes lie as the person has them where the agent moves one alike, and they have put the third before the second besides',
    layers: takes,
    local: [
      person('reorder', { clip: 'take0', before: 'take3' }),
      person('reorder', { clip: 'take2', before: 'take1' }),
    ],
    remote: [agent('reorder', { clip: 'take0', before: 'take3' })],
  },
  {
    name: 'a title at the beginning stays there where both reorder takes, and one puts a card before a later one',
    layers: [...takes, title],
    local: [
      person('reorder', { clip: 'take2', before: 'take0' }),
      person('insert', { before: 'take0', id: 'new', length: 2 }),
    ],
    remote: [agent('reorder', { clip: 'take3', before: 'take2' })],
  },
  {
    name: 'music stays at the beginning where the agent has left it for an intro though the person reorders takes',
    layers: [...takes, { id: 'music', src: 'a.wav', timing: { start: 0, end: 16 }, video: { end: 16 } }],
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent('intro', { id: 'new', length: 3 }), agent('closeGap', { clip: 'music' })],
  },
  ...(
    [
      [
        'delete a take with its gap',
        [['rippleRemoveBoth', { clip: 'take1' }]],
        [
          ['insertFilm', { before: 'take3', id: 'new', length: 4 }],
          ['rippleRemove', { clip: 'take1' }],
          ['rippleRemove', { clip: 'take1-audio' }],
        ],
      ],
      [
        'put a take before another one',
        [['reorder', { clip: 'take2', before: 'take1' }]],
        [
          ['reorder', { clip: 'take2', before: 'take1' }],
          ['rippleRemove', { clip: 'take1' }],
        ],
      ],
      [
        'put the last take before another one',
        [['reorder', { clip: 'take3', before: 'take1' }]],
        [
          ['reorder', { clip: 'take3', before: 'take1' }],
          ['rippleRemove', { clip: 'take1-audio' }],
        ],
      ],
      [
        'put a take behind the next one',
        [['reorder', { clip: 'take1', before: 'take3' }]],
        [
          ['remove', { clip: 'take2' }],
          ['reorder', { clip: 'take1', before: 'take3' }],
        ],
      ],
      [
        'trim a take at its beginning, with what follows',
        [trimAlong('take0', 'start', 10.4)],
        [['moveSome', { clips: ['take0', 'take2', 'title'], by: 2.4 }], trimAlong('take0', 'start', 10.4)],
      ],
    ] as const
  ).map(([name, mine, theirs]) => ({
    name: `the film has what the agent does besides where both ${name}`,
    layers: [...takes, title],
    local: mine.map(([kind, args]) => person(kind, args)),
    remote: theirs.map(([kind, args]) => agent(kind, args)),
    form: 'saved' as const,
  })),
  ...(
    [
      ['deletes', ['remove', { clip: 'take2' }]],
      ['trims', trimAlong('take2', 'end', 33)],
    ] as const
  ).map(([name, work]) => ({
    name: `the sound of a film that the person deletes stays where it is though they put a card of the same length behind it, and the agent ${name} a later take`,
    layers: takes,
    local: [
      person('insert', { before: 'take2', id: 'new', length: 4 }),
      person('rippleRemove', { clip: 'take0' }),
    ],
    remote: [agent(work[0], work[1])],
  })),
  ...(
    [
      [
        'trims the next one, with what follows, and the other one the last one',
        trimAlong('take2', 'end', 35),
        ['trim', { clip: 'take3', edge: 'end', to: 42 }],
      ],
      [
        'cuts the next one, and the other one puts the last one first',
        ['cut', { clip: 'take2', at: 32, part: 'rest' }],
        ['reorder', { clip: 'take3', before: 'take0' }],
      ],
      [
        'makes the next one faster, and the other one longer',
        ['speed', { clip: 'take2', speed: 2 }],
        trimAlong('take2', 'end', 35),
      ],
    ] as const
  ).map(([name, mine, theirs]) => ({
    name: `both have deleted a take with its gap, and one ${name}`,
    layers: takes,
    local: [person('rippleRemoveBoth', { clip: 'take1' }), person(mine[0], mine[1])],
    remote: [otherPerson('rippleRemoveBoth', { clip: 'take1' }), otherPerson(theirs[0], theirs[1])],
    form: 'live' as const,
  })),
  ...(
    [
      ['trims another one', trimAlong('take2', 'start', 30.4)],
      ['freezes that one', ['freeze', { clip: 'take0', at: 12, duration: 1, id: 'still' }]],
    ] as const
  ).map(([name, [kind, args]]) => ({
    name: `takes lie in a row where both have made one longer, with what follows, and one ${name}`,
    layers: takes.filter(({ id }) => id !== 'take1'),
    local: [person(...trimAlong('take0', 'end', 14.8))],
    remote: [otherPerson(kind, args), otherPerson(...trimAlong('take0', 'end', 14.8))],
    form: 'saved' as const,
  })),
  {
    name: 'the last take lies where the person puts it though the agent makes another one shorter, and puts the first one before it',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent(...trimAlong('take1', 'end', 22)), agent('reorder', { clip: 'take0', before: 'take3' })],
  },
  {
    name: 'the next sound lies where that was which the person deletes with its gap though the agent makes that film shorter, and moves the last one',
    layers: takes,
    local: [person('rippleRemove', { clip: 'take1-audio' })],
    remote: [agent(...trimAlong('take1', 'end', 22)), agent('move', { clip: 'take3', by: 2.4 })],
  },
  {
    name: 'a title stays over the take that the person puts under it though the agent puts a film before the one that was there',
    layers: [...takes, { ...title, timing: { start: 4.5, end: 7 } }],
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent('insertFilm', { id: 'other', before: 'take1', length: 2 })],
  },
  {
    name: 'a clip lies where the agent moves it though the person cuts as much out of the film before it, which leaves the same gap',
    layers: [film, next],
    local: [person('cutOut', { clip: 'film', from: 5.6, to: 6.8, pack: true, part: 'part' })],
    remote: [agent('move', { clip: 'next', by: 1.2 })],
  },
  {
    name: 'subtitles stay in their row where the last one begins with the end of the film, out of which the agent takes a pause',
    layers: [film],
    local: [person('captions', { captions: lines('line', [0.4, 1.6, 2.8, 4, 5.2]), track: 'lines' })],
    remote: [agent('addRest', { clip: 'film', from: 8, to: 8.8, pack: true, id: 'rest' })],
  },
  {
    name: 'the gap of a take that both delete is closed where one of them closes it with that of another one',
    layers: takes.slice(0, 3),
    local: [person('remove', { clip: 'take1' })],
    remote: [
      otherPerson('rippleRemoveSome', {
        clips: ['take0', 'take0-audio', 'take1', 'take1-audio'],
        onAll: false,
      }),
    ],
  },
  {
    name: 'the gap of a take is closed once that both delete, though one of them leaves that of the next one',
    layers: takes,
    local: [person('rippleRemove', { clip: 'take0' })],
    remote: [agent('rippleRemove', { clip: 'take0' }), agent('remove', { clip: 'take1' })],
  },
  {
    name: 'takes keep their sounds where the person deletes only the picture of the last one, and the agent puts that before another one',
    layers: takes,
    local: [person('remove', { clip: 'take3' })],
    remote: [agent('reorder', { clip: 'take3', before: 'take2' })],
  },
  {
    name: 'a title over a film stays where it is though the person cuts a pause out of that, and the agent trims it with what follows',
    layers: [film, { ...next, trackId: 'next' }, title],
    local: [person('cutOut', { clip: 'film', from: 6, to: 6.4, pack: true, part: 'part' })],
    remote: [agent(...trimAlong('film', 'start', 5.8))],
    form: 'live',
  },
  ...(
    [
      [
        'trim two of them at their ends',
        [person('trimGroup', { clip: 'take0', edge: 'end', to: 3.2 }), person('closeGap', { clip: 'take1' })],
        [
          agent('trimGroup', { clip: 'take1', edge: 'end', to: 2.8 }),
          agent('moveSome', { clips: ['take2', 'take3'], by: -1.2 }),
        ],
      ],
      [
        'trim the beginning of one, and otherwise',
        [
          person('trimGroup', { clip: 'take2', edge: 'start', to: 0.4 }),
          person('closeGap', { clip: 'take2' }),
        ],
        [
          agent('trimGroup', { clip: 'take2', edge: 'start', to: 1.2 }),
          agent('moveSome', { clips: ['take2', 'take3'], by: -1.2 }),
        ],
      ],
      [
        'make one faster, and trim its beginning',
        [person('groupSpeed', { clip: 'take1', speed: 2 }), person('closeGap', { clip: 'take2' })],
        [
          agent('trimGroup', { clip: 'take1', edge: 'start', to: 0.8 }),
          agent('moveSome', { clips: ['take1', 'take2', 'take3'], by: -0.8 }),
        ],
      ],
      [
        'trim one, and put the last one first',
        [
          person('trimGroup', { clip: 'take1', edge: 'start', to: 0.8 }),
          person('closeGap', { clip: 'take1' }),
        ],
        [agent('reorder', { clip: 'take3', before: 'take0' })],
      ],
      [
        'delete one, and put the last one first',
        [person('rippleRemove', { clip: 'take1' })],
        [agent('reorder', { clip: 'take3', before: 'take0' })],
      ],
      [
        'trim one before another one of which the person has trimmed both edges',
        [
          person('trimGroup', { clip: 'take2', edge: 'end', to: 3.2 }),
          person('closeGap', { clip: 'take3' }),
          person('trimGroup', { clip: 'take2', edge: 'start', to: 0.8 }),
          person('closeGap', { clip: 'take2' }),
        ],
        [
          agent('trimGroup', { clip: 'take0', edge: 'end', to: 3.2 }),
          agent('moveSome', { clips: ['take1', 'take2', 'take3'], by: -0.8 }),
        ],
      ],
    ] as const
  ).map(([name, local, remote]) => ({
    name: `takes of a film and its sound lie in a row where both ${name}`,
    layers: droppedTakes,
    local: [...local],
    remote: [...remote],
  })),
  ...(
    [
      [
        'made faster',
        takes,
        [person('speed', { clip: 'take2', speed: 2 }), person('speed', { clip: 'take2-audio', speed: 2 })],
      ],
      [
        'made faster as a group',
        droppedTakes,
        [person('groupSpeed', { clip: 'take2', speed: 2 }), person('closeGap', { clip: 'take3' })],
      ],
      [
        'taken a pause out of',
        droppedTakes,
        [
          person('cut', { clip: 'take2', at: 1.2, part: 'pause' }),
          person('cut', { clip: 'take2', at: 2.4, part: 'rest' }),
          person('rippleRemove', { clip: 'pause' }),
        ],
      ],
    ] as const
  ).map(([name, layers, local]) => ({
    name: `a take that the person has ${name} lies in a row with others that the agent reorders`,
    layers,
    local: [...local],
    remote: [agent('reorder', { clip: 'take3', before: 'take0' })],
    form: 'saved' as const,
  })),
  ...(
    [
      ['makes one sound faster', ['speed', { clip: 'take1-audio', speed: 2 }]],
      ['deletes one sound, with the gap', ['rippleRemove', { clip: 'take1-audio' }]],
      ['moves one sound', ['moveSome', { clips: ['take1-audio', 'take3', 'take3-audio'], by: 1.2 }]],
    ] as const
  ).map(([name, work]) => ({
    name: `takes go where one agent puts them, and their sounds in step with them, though the other one ${name}`,
    layers: takes,
    local: [otherAgent(work[0], work[1])],
    remote: [agent('reorder', { clip: 'take0', before: 'take3' })],
  })),
  ...(
    [
      [
        'draws them to where it deletes one, and trims its film, with what follows',
        ['rippleRemove', { clip: 'take1-audio' }],
        trimAlong('take1', 'end', 22),
      ],
      [
        'draws them to where it deletes one, and its film',
        ['rippleRemove', { clip: 'take1-audio' }],
        ['remove', { clip: 'take1' }],
      ],
      [
        'slows down the first film, and trims another one, with what follows',
        ['speed', { clip: 'take0', speed: 0.5 }],
        trimAlong('take1', 'end', 22),
      ],
      [
        'makes one film faster, and lets the next one begin later, with what follows',
        ['speed', { clip: 'take1', speed: 2 }],
        trimAlong('take2', 'start', 31),
      ],
      [
        'makes one film faster, and does the same',
        ['speed', { clip: 'take1', speed: 2 }],
        ['reorder', { clip: 'take3', before: 'take1' }],
      ],
    ] as const
  ).map(([name, first, then]) => ({
    name: `all sounds lie as in one order where the person puts a take before another one, though the agent ${name}`,
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent(first[0], first[1]), agent(then[0], then[1])],
  })),
  {
    name: 'sounds that an agent draws back by making one faster lie there though it reorders takes, too, and the person deletes one',
    layers: takes,
    local: [person('rippleRemove', { clip: 'take1' })],
    remote: [
      agent('speed', { clip: 'take1-audio', speed: 4 }),
      agent('reorder', { clip: 'take2', before: 'take1' }),
    ],
  },
  {
    name: 'the sound of a film that the agent puts in plays with that though the person makes the take faster that the agent deletes',
    layers: takes,
    local: [person('speed', { clip: 'take0', speed: 2 })],
    remote: [
      agent('insertFilm', { id: 'between', before: 'take2', length: 1.2 }),
      agent('rippleRemove', { clip: 'take0' }),
    ],
  },
  {
    name: 'sounds that the agent has let change places don’t lie over each other though the person reorders takes, and one is faster',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [
      agent('swap', { clips: ['take2-audio', 'take3-audio'] }),
      agent('speed', { clip: 'take2', speed: 4 }),
    ],
  },
  {
    name: 'sounds that the agent draws to where it deletes one go along with the takes over them that the person moves on',
    layers: [
      { ...takes[0]!, timing: { start: 2, end: 4 }, video: { start: 12, end: 14 } },
      ...takes.slice(1, 3),
    ],
    local: [person('reorder', { clip: 'take2', before: 'take0' })],
    remote: [agent('rippleRemove', { clip: 'take0-audio' })],
  },
  {
    name: 'a sound that the person lets begin a little before its film goes along with that though the agent reorders takes twice',
    layers: takes,
    local: [person('move', { clip: 'take1-audio', by: -0.4 })],
    remote: [
      agent('reorder', { clip: 'take3', before: 'take1' }),
      agent('reorder', { clip: 'take2', before: 'take0' }),
    ],
  },
  {
    name: 'sounds that the person draws to where they delete one don’t lie over each other though somebody else cuts one, and reorders takes',
    layers: takes.slice(0, 3),
    local: [person('rippleRemove', { clip: 'take0-audio' })],
    remote: [
      otherPerson('cut', { clip: 'take2-audio', at: 32, part: 'rest' }),
      otherPerson('reorder', { clip: 'take0', before: 'take2' }),
    ],
  },
  {
    name: 'nobody has to choose where a sound lies that the person moves though the agent makes a take slower, and reorders them',
    layers: takes,
    local: [person('move', { clip: 'take2-audio', by: 1.2 })],
    remote: [
      agent('speed', { clip: 'take0', speed: 0.5 }),
      agent('reorder', { clip: 'take0', before: 'take3' }),
    ],
  },
  {
    name: 'a card lies before the take for which the agent puts it in though the person makes the one before faster, and a later sound begins with it',
    layers: takes,
    local: [person('speed', { clip: 'take1', speed: 2 })],
    remote: [
      agent('rippleRemove', { clip: 'take1-audio' }),
      agent('insert', { id: 'card', before: 'take2', length: 2 }),
    ],
  },
  ...(
    [
      ['over the next one', 4, ['take1', 'take3']],
      ['beyond the last take', 5, ['take2', 'take3']],
    ] as const
  ).map(([name, by, clips]) => ({
    name: `a sound that the person has drawn ${name} stays there though an agent lets takes change places`,
    layers: takes,
    local: [person('move', { clip: 'take2-audio', by })],
    remote: [agent('swap', { clips })],
  })),
  {
    name: 'no more takes lie over each other where the person trims the first one, with what follows, and an agent swaps it with a shorter one',
    layers: [
      ...takes.slice(0, 3),
      { ...takes[3]!, timing: { start: 12, end: 15 }, video: { start: 40, end: 43 } },
    ],
    local: [person(...trimAlong('take0', 'start', 11))],
    remote: [agent('swap', { clips: ['take0', 'take3'] })],
  },
  ...(
    [
      ['neighbours', 'take1-audio', 'take2-audio'],
      ['others', 'take0-audio', 'take2-audio'],
    ] as const
  ).map(([name, first, last]) => ({
    name: `the sounds of two takes that are ${name} change places, and a film that is put in has its place`,
    layers: takes,
    local: [otherAgent('swap', { clips: [first, last] })],
    remote: [agent('insertFilm', { before: 'take2-audio', id: 'new', length: 2 })],
  })),
  {
    name: 'what the agent has put behind a take lies right behind the one before, which the person has frozen once they had deleted that',
    layers: takes,
    local: [
      person('rippleRemove', { clip: 'take1' }),
      person('freeze', { clip: 'take0', at: 11.2, duration: 1, id: 'hold' }),
    ],
    remote: [agent('insertFilm', { before: 'take2', id: 'new', length: 2 })],
  },
  {
    name: 'a film that the agent puts between two takes lies there though the person trims the first, with what follows',
    layers: takes,
    local: [person(...trimAlong('take0', 'end', 12.8))],
    remote: [agent('insertFilm', { before: 'take1', id: 'new', length: 2 })],
  },
  {
    name: 'a clip lies behind what one agent puts before it though it takes over from a clip of another one, which stays',
    layers: [next, talk],
    local: [
      otherAgent('moveSome', { clips: ['next', 'talk-audio', 'talk'], by: 1.2 }),
      otherAgent('insert', { before: 'talk', id: 'mine', length: 1.2 }),
      otherAgent('transition', { from: 'mine', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('insert', { before: 'next', id: 'theirs', length: 2 })],
    form: 'opened',
  },
  {
    name: 'the person’s subtitles stay where they are while the agent moves the only clip and puts another one at the beginning',
    layers: [next],
    local: [
      person('removeTrack', { track: 'main', clips: ['next'] }),
      person('captions', { captions: lines('line', [0, 1.2, 2.4, 3.6, 4.8]), track: 'lines' }),
    ],
    remote: [
      agent('move', { clip: 'next', by: -1.2 }),
      agent('newClip', { id: 'new', track: 'new', start: 0, end: 1 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'the film opens where each of two clips is to take over from the other one, which one side has put before it',
    layers: [film, next],
    local: [person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [
      agent('swap', { clips: ['film', 'next'] }),
      agent('transition', { from: 'next', to: 'film', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'saved',
  },
  {
    name: 'the agent’s move of a clip isn’t lost without a word where the person moves that back to the beginning',
    layers: [{ ...film, timing: { start: 0.4 } }],
    local: [person('move', { clip: 'film', by: -0.4 })],
    remote: [agent('move', { clip: 'film', by: 2.4 })],
  },
  {
    name: 'the film stays as long with either frame rate where each side has set another one',
    layers: [title],
    local: [otherAgent('frameRate', { fps: 24 })],
    remote: [agent('frameRate', { fps: 60 })],
    form: 'opened',
  },
  {
    name: 'a take stays in step with its sound where the person deletes the one before it, which the agent has made longer',
    layers: takes,
    local: [person('rippleRemoveBoth', { clip: 'take0' })],
    remote: [agent(...trimAlong('take0', 'end', 14.8))],
  },
  {
    name: 'takes make room for one that the person puts before them, and an agent has made longer, though that has deleted the sound of another one',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take1' })],
    remote: [agent(...trimAlong('take3', 'end', 45.2)), agent('remove', { clip: 'take0-audio' })],
  },
  {
    name: 'the sound of a take that an agent deletes lies behind the ones before it, which the person has reordered, and no other sound over it',
    layers: takes,
    local: [person('reorder', { clip: 'take3', before: 'take0' })],
    remote: [agent(...trimAlong('take3', 'end', 45.2)), agent('rippleRemove', { clip: 'take2' })],
  },
  {
    name: 'subtitles over a take that the person deletes with its gap stay apart where the agent lets others change places',
    layers: takes,
    local: [person('rippleRemove', { clip: 'take0' })],
    remote: [
      agent('swap', { clips: ['take2', 'take3'] }),
      agent('captions', { captions: lines('line', [0.4, 2, 4.8, 7.2, 9]), track: 'lines' }),
    ],
  },
  {
    name: 'takes change places for one agent though another one has put the film of an earlier one into the later group',
    layers: droppedTakes,
    local: [otherAgent('join', { clip: 'take1-film', group: 'take3' })],
    remote: [agent('swap', { clips: ['take2', 'take3'] })],
    form: 'opened',
  },
  {
    name: 'what the agent puts before a take lies where that was though the person deletes it, with its gap, and moves another one there',
    layers: takes,
    local: [
      person('reorder', { clip: 'take3', before: 'take2' }),
      person('rippleRemoveBoth', { clip: 'take1' }),
    ],
    remote: [agent('insertFilm', { before: 'take1', id: 'new', length: 2 })],
  },
  {
    name: 'what the agent puts before a clip lies there though both have deleted the film before that, and the person has closed the gap',
    layers: [film, next],
    local: [person('rippleRemove', { clip: 'film' })],
    remote: [
      agent('remove', { clip: 'film' }),
      agent('insert', { before: 'next', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'a new clip goes along with the whole film or stays, though the agent has moved one clip further',
    layers: [next],
    local: [otherAgent('newClip', { id: 'new', track: 'new', start: 5.6, end: 6.6 })],
    remote: [
      agent('insert', { before: 'next', id: 'ad', length: 1.2 }),
      agent('move', { clip: 'next', by: -0.4 }),
    ],
  },
  {
    name: 'a clip stays behind the one from which it takes over when the agent makes that longer',
    layers: [
      next,
      { id: 'title', text: { content: 'Hello' }, timing: title.timing },
      { id: 'talk', src: 'talk.mp4', timing: { start: 2, end: 5 }, video: { start: 1, end: 4 } },
    ],
    local: [
      person('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('orderTracks', { from: 'title', to: 'talk', after: true }),
    ],
    remote: [agent('lengthen', { clip: 'title', by: 2.4 })],
  },
  {
    name: 'a clip lies where the agent puts it before another one though that now takes over from the person’s intro',
    layers: [title],
    local: [
      person('intro', { id: 'intro', length: 2 }),
      person('transition', { from: 'intro', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('insert', { before: 'title', id: 'insert', length: 1.2 })],
  },
  {
    name: 'two agents’ intros follow each other though the film takes over from one of them',
    layers: [next],
    local: [
      otherAgent('intro', { id: 'intro', length: 2 }),
      otherAgent('transition', { from: 'intro', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('intro', { id: 'logo', length: 3 }), agent('move', { clip: 'next', by: 5.2 })],
  },
  {
    name: 'nobody has to choose for a track whose name says what lies first on it',
    layers: [film, next, title],
    local: [otherAgent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [agent('remove', { clip: 'film' })],
    form: 'opened',
  },
  {
    name: 'nobody has to choose when a clip begins that takes over from another one',
    layers: [next, title],
    local: [
      person('closeGap', { clip: 'next' }),
      person('hideTrack', { track: 'title', clips: ['title'] }),
      person('transition', { from: 'next', to: 'title', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [agent('move', { clip: 'title', by: -0.4 })],
  },
  {
    name: 'a clip that the person moves up to a film still takes over from the one from which it does so for the agent',
    layers: [
      film,
      { ...next, timing: { start: 7.2, end: 10.2 } },
      { ...title, timing: { start: 4.2, end: 8.2 } },
    ],
    local: [person('moveSome', { clips: ['next', 'title'], by: -3.2 })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'a clip moves back with the film whose intro the person deletes though the agent lets it take over from a title',
    layers: [
      { id: 'intro', src: 'a.png', timing: { start: 0, end: 2 } },
      { ...film, timing: { start: 2 } },
      { ...next, timing: { start: 6, end: 9 } },
      { ...title, timing: { start: 3, end: 7 } },
    ],
    local: [person('rippleRemoveAll', { clip: 'intro' })],
    remote: [agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'nobody has to choose for a sound that the person deletes while an agent gives the film another canvas',
    layers: [talk, { id: 'music', src: 'a.wav', timing: { start: 2 }, video: { end: 4 } }],
    local: [person('remove', { clip: 'talk-audio' })],
    remote: [agent('canvas', { width: 1080, height: 1080 })],
    form: 'opened',
  },
  {
    name: 'subtitles that an agent adds stand at the foot of the picture though the person gives that another size',
    layers: [film],
    local: [person('canvas', { width: 720, height: 1280 })],
    remote: [agent('captions', { captions: [subtitle], track: 'captions' })],
  },
  {
    name: 'subtitles that an agent adds to its own document stand as high as others once the person has saved that',
    layers: [film],
    local: [person('marker', { time: 2 })],
    remote: [agent('captions', { captions: [subtitle], track: 'captions' })],
    form: 'opened',
  },
  {
    name: 'two clips that one agent has let change places do so, too, where another one has put a clip between them',
    layers: [film, next, title],
    local: [
      otherAgent('insert', { before: 'next', id: 'insert', length: 2 }),
      otherAgent('move', { clip: 'title', by: 5.2 }),
    ],
    remote: [agent('swap', { clips: ['film', 'next'] })],
  },
  {
    name: 'a new clip stays where it is when the person puts one before a later title, and moves that to the beginning',
    layers: [film, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('closeGap', { clip: 'insert' }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'new', start: 0.4, end: 2.9 })],
  },
  {
    name: 'subtitles that one agent has moved up stay as large on the canvas that another one gives the film',
    layers: [title],
    local: [otherAgent('canvas', { width: 720, height: 1280 })],
    remote: [
      agent('captions', { captions: [subtitle], track: 'lines' }),
      agent('place', { clip: 'line', field: 'y', value: 88 }),
    ],
    form: 'opened',
  },
  {
    name: 'subtitles are no reason why the film has made room for a clip that comes with them',
    layers: [film, next, title, { id: 'late', src: 'a.png', timing: { start: 2, end: 5 } }],
    local: [
      otherAgent('captions', { captions: lines('own', [0, 0.8, 1.6, 2.4, 3.2]), track: 'lines' }),
      otherAgent('insert', { before: 'late', id: 'insert', length: 1.2 }),
    ],
    remote: [agent('captions', { captions: lines('other', [0.8, 1.6, 2.4]), track: 'others' })],
    form: 'opened',
  },
  {
    name: 'nobody’s subtitles move because the film has moved just as far as the first of the agent’s ones lasts',
    layers: [film, title],
    local: [person('captions', { captions: lines('own', [0.4, 1.6, 2.8, 4]), track: 'lines' })],
    remote: [
      agent('moveSome', { clips: ['film'], by: 0.8 }),
      agent('captions', { captions: lines('other', [0, 0.8, 1.6, 2.4]), track: 'others' }),
    ],
    form: 'live',
  },
  {
    name: 'a clip that the agent draws to the beginning lies there though the person has put another one before it',
    layers: [next, title],
    local: [
      person('insert', { before: 'title', id: 'insert', length: 1.2 }),
      person('remove', { clip: 'title' }),
    ],
    remote: [
      agent('closeGap', { clip: 'next' }),
      agent('newClip', { id: 'new', track: 'main', start: 3, end: 6 }),
    ],
  },
  {
    name: 'no picture covers another one where the person deletes the one between them with its gap, and the agent lets each take over from the one before',
    layers: [
      { ...next, id: 'first', timing: { start: 0, end: 3 } },
      { ...next, id: 'second', timing: { start: 3, end: 6 } },
      { ...next, id: 'third', timing: { start: 6, end: 9 } },
    ],
    local: [person('rippleRemove', { clip: 'second' })],
    remote: [
      agent('transition', { from: 'first', to: 'second', type: 'dissolve', duration: 0.5 }),
      agent('transition', { from: 'second', to: 'third', type: 'dissolve', duration: 0.5 }),
    ],
  },
  {
    name: 'nobody’s subtitles move with a talk that one agent has moved just as far as one of them lasts',
    layers: [talk],
    local: [
      otherAgent('captions', { captions: lines('own', [0.8, 2, 3.2]), track: 'lines' }),
      otherAgent('move', { clip: 'talk', by: 1.2 }),
    ],
    remote: [agent('moveSome', { clips: ['talk-audio', 'talk'], by: 0.8 })],
    form: 'replaced',
  },
  {
    name: 'nobody has to choose what the track of a text is called',
    layers: [next, { id: 'title', text: { content: 'Hello' }, timing: { start: 1, end: 5 } }],
    local: [otherAgent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 })],
    remote: [agent('retype', { clip: 'title', content: 'The end' })],
    form: 'replaced',
  },
  {
    name: 'a copy behind a clip stays where it is though that is drawn to the beginning, and lasts longer',
    layers: [next],
    local: [otherAgent('newClip', { id: 'copy', track: 'main', start: 7, end: 10 })],
    remote: [agent('closeGap', { clip: 'next' }), agent('lengthen', { clip: 'next', by: 0.4 })],
    form: 'opened',
  },
  {
    name: 'the agent’s move of a clip counts from where the person draws it over a deleted one, and another gap stays open',
    layers: [
      film,
      next,
      { ...title, trackId: 'titles', timing: { start: 1.6, end: 2.8 } },
      { ...title, id: 'last', trackId: 'titles', timing: { start: 2.8, end: 4 } },
    ],
    local: [person('remove', { clip: 'film' }), person('rippleRemove', { clip: 'title' })],
    remote: [agent('move', { clip: 'last', by: 5.2 })],
  },
  {
    name: 'a clip that takes over from a still does so though its film goes on behind that',
    layers: [
      { ...film, video: { start: 5, end: 7 } },
      {
        ...{ ...film, id: 'still', partOf: { clip: 'film', from: 7 }, timing: { start: 2, end: 3 } },
        video: { start: 7, end: 7.033333, freeze: 7, loop: true },
      },
      {
        ...{ ...film, id: 'rest', partOf: { clip: 'film', from: 7 }, timing: { start: 3, end: 5 } },
        video: { start: 7, end: 9 },
      },
      { ...next, timing: { start: 5, end: 8 } },
      title,
    ],
    local: [person('look', { clip: 'title', value: { blend: 'multiply' } })],
    remote: [agent('transition', { from: 'still', to: 'next', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'the person moves a talk with its sound while the agent has it take over from the film before it',
    layers: [
      film,
      { id: 'talk', src: 'talk.mp4', trackId: 'main', timing: { start: 4 }, video: { start: 1, end: 4 } },
    ],
    local: [person('moveSome', { clips: ['film', 'talk', 'talk-audio'], by: 4.8 })],
    remote: [agent('transition', { from: 'film', to: 'talk', type: 'dissolve', duration: 0.5 })],
  },
  {
    name: 'the agent puts nothing between two clips of which the person lets one take over from the other',
    layers: [film, next],
    local: [
      person('insert', { before: 'next', id: 'mine', length: 2 }),
      person('transition', { from: 'mine', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    remote: [
      agent('captions', { captions: lines('own', [0.4, 1.6, 2.8, 4, 5.2]), track: 'lines' }),
      agent('insert', { before: 'own-3', id: 'theirs', length: 2 }),
    ],
    form: 'saved',
  },
  {
    name: 'a clip that one agent puts before another one stays there though that is drawn to the beginning over a deleted one',
    layers: [next, title],
    local: [otherAgent('insert', { before: 'next', id: 'insert', length: 1.2 })],
    remote: [agent('closeGap', { clip: 'title' }), agent('rippleRemoveAll', { clip: 'title' })],
    form: 'opened',
  },
  {
    name: 'a clip stays behind another one that the agent draws onto a new one, which has room before that',
    layers: [next],
    local: [person('newClip', { id: 'mine', track: 'main', start: 7, end: 8 })],
    remote: [
      agent('newClip', { id: 'theirs', track: 'theirs', start: 0, end: 1 }),
      agent('transition', { from: 'theirs', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'saved',
  },
  {
    name: 'what the person puts before a clip moves nothing else on where the agent has put that far behind it',
    layers: [title, talk],
    local: [person('insert', { before: 'title', id: 'insert', length: 2 })],
    remote: [agent('move', { clip: 'title', by: 5.2 })],
  },
  {
    name: 'a clip moves as far as the person wants though the agent has put subtitles over the film, and another clip before those',
    layers: [next, title],
    local: [person('move', { clip: 'next', by: 2.4 })],
    remote: [
      agent('captions', { captions: lines('line', [0.4, 1.6, 2.8, 4, 5.2]), track: 'lines' }),
      agent('insert', { before: 'line-0', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'an agent’s subtitles make room for its clip where that lies once the person has put an intro before the film',
    layers: [film, { ...title, timing: { start: 2, end: 5 } }],
    local: [person('intro', { id: 'intro', length: 2 })],
    remote: [
      agent('captions', { captions: lines('line', [0.8, 2, 3.2, 4.4]), track: 'lines' }),
      agent('insert', { before: 'title', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'what the agent puts behind a clip stays there though the person puts an intro before that, and moves both',
    layers: [next],
    local: [
      person('intro', { id: 'intro', length: 3 }),
      person('moveSome', { clips: ['next', 'intro'], by: 2.4 }),
    ],
    remote: [agent('newClip', { id: 'new', track: 'main', start: 7, end: 8 })],
  },
  {
    name: 'two new clips lie behind each other before one that takes over from the film for the agent',
    layers: [film, next],
    local: [person('insert', { before: 'next', id: 'mine', length: 2 })],
    remote: [
      agent('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      agent('insert', { before: 'next', id: 'new', length: 2 }),
    ],
  },
  {
    name: 'subtitles don’t move with a clip that takes over from another one where the agent has put a new one before it',
    layers: [next, title],
    local: [person('captions', { captions: lines('line', [0.8, 2, 3.2, 4.4, 5.6]), track: 'lines' })],
    remote: [
      agent('move', { clip: 'title', by: 0.4 }),
      agent('insert', { before: 'next', id: 'new', length: 1.2 }),
      agent('transition', { from: 'title', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'rewritten',
  },
  {
    name: 'a clip stays where the person has put it into a scene that an agent deletes',
    layers: [title],
    scenes: [part],
    local: [person('toScene', { clip: 'title', scene: 'part' })],
    remote: [agent('removeScene', { scene: 'part' })],
  },
  {
    name: 'a clip moves along with the scene into which the other side has put it',
    layers: [title],
    scenes: [part],
    local: [person('toScene', { clip: 'title', scene: 'part' })],
    remote: [agent('moveScene', { scene: 'part', by: 2.4 })],
  },
  {
    name: 'a scene gets longer where one side puts a clip into it that the other one has moved on',
    layers: [title],
    scenes: [part],
    local: [person('toScene', { clip: 'title', scene: 'part' })],
    remote: [agent('move', { clip: 'title', by: 1.2 })],
  },
  {
    name: 'a group gets as long as a clip in it that moves with its scene',
    layers: [{ ...title, sceneId: 'part' }, film],
    scenes: [part],
    local: [person('moveScene', { scene: 'part', by: 2.4 })],
    remote: [agent('group', { clips: ['title', 'film'], id: 'group' })],
  },
  {
    name: 'an agent’s new scene is there though it lies where that has deleted another one',
    layers: [title],
    scenes: [part],
    local: [person('move', { clip: 'title', by: 0.4 })],
    remote: [agent('removeScene', { scene: 'part' }), agent('scene', { id: 'new', start: 0, end: 2 })],
  },
  {
    name: 'a clip that the person has moved within its scene goes along with that',
    layers: [{ ...title, sceneId: 'part' }],
    scenes: [part],
    local: [person('move', { clip: 'title', by: -0.4 })],
    remote: [{ ...agent('moveScene', { scene: 'part', by: 2.4 }), isByHand: true }],
  },
  {
    name: 'the person’s clip lies before a title and a group that both have moved on, since that of the agent is a little later',
    layers: [film, title, ...held],
    local: [person('insert', { before: 'title', id: 'insert', length: 2 })],
    remote: [
      agent('group', { clips: ['box', 'film'], id: 'group' }),
      agent('move', { clip: 'inner', by: 0.4 }),
      agent('moveSome', { clips: ['title', 'group'], by: 1.2 }),
    ],
    form: 'live',
  },
  {
    name: 'a clip that the person draws to the beginning, out of a transition, stays there though the agent holds the film before it',
    layers: [film, next],
    local: [
      person('transition', { from: 'film', to: 'next', type: 'dissolve', duration: 0.5 }),
      person('closeGap', { clip: 'next' }),
    ],
    remote: [agent('freeze', { clip: 'film', at: 7.333333, duration: 1, id: 'hold' })],
  },
  {
    name: 'music that one person takes out of a group moves once with the scene that the other one moves',
    layers: [{ ...held[0]!, sceneId: 'part' }, held[2]!],
    scenes: [{ ...part, end: 7 }],
    local: [person('moveScene', { scene: 'part', by: 0.8 })],
    remote: [otherPerson('leave', { clip: 'music' })],
    form: 'saved',
  },
  {
    name: 'both parts of a film lie behind one agent’s clip, which has cut something out of it, and the other one draws that to the beginning',
    layers: [film, title],
    local: [
      otherAgent('insert', { before: 'title', id: 'insert', length: 2 }),
      otherAgent('addRest', { clip: 'film', from: 6.8, to: 8, pack: true, id: 'rest' }),
    ],
    remote: [agent('closeGap', { clip: 'title' })],
    isUnsaved: true,
  },
  {
    name: 'a film that the person draws to the beginning, behind their intro, stays there though the agent puts a clip before its sound',
    layers: [film, talk],
    local: [person('closeGap', { clip: 'talk' }), person('intro', { id: 'intro', length: 3 })],
    remote: [agent('insert', { before: 'talk-audio', id: 'insert', length: 2 })],
  },
  {
    name: 'music that the person takes out of a group moves with the scene that the agent moves',
    layers: [{ ...held[0]!, sceneId: 'part' }, held[2]!],
    scenes: [{ ...part, end: 7 }],
    local: [person('leave', { clip: 'music' })],
    remote: [agent('moveScene', { scene: 'part', by: 2.4 })],
    form: 'saved',
  },
  {
    name: 'music is deleted in both parts of a group that one side has cut, and the other one doesn’t miss it though a scene has moved',
    layers: [{ ...talk, sceneId: 'part' }, ...held],
    scenes: [{ ...part, end: 7 }],
    local: [
      person('moveScene', { scene: 'part', by: 2.4 }),
      person('cut', { clip: 'box', at: 4, part: 'half' }),
    ],
    remote: [otherPerson('remove', { clip: 'music' })],
    form: 'live',
  },
  {
    name: 'a film that the person takes out of a group moves with the scene, which gets longer, too',
    layers: [{ ...held[0]!, sceneId: 'part' }, held[1]!],
    scenes: [{ ...part, end: 7 }],
    local: [person('leave', { clip: 'inner' })],
    remote: [
      otherPerson('resizeScene', { scene: 'part', end: 7.6 }),
      otherPerson('moveScene', { scene: 'part', by: 0.8 }),
    ],
    form: 'saved',
  },
  {
    name: 'a talk moves once with the scene in which the person has grouped it though the agent deletes its sound',
    layers: [
      { ...title, sceneId: 'part' },
      { ...talk, sceneId: 'part' },
    ],
    scenes: [part],
    local: [
      person('group', { clips: ['talk', 'talk-audio'], id: 'group' }),
      person('moveScene', { scene: 'part', by: 2.4 }),
    ],
    remote: [agent('remove', { clip: 'talk-audio' })],
    form: 'opened',
  },
  {
    name: 'a talk moves as far as the person wants behind an agent’s intro though the next clip takes over from its subtitles',
    layers: [next, talk],
    local: [person('move', { clip: 'talk', by: 1.2 })],
    remote: [
      agent('captions', { captions: lines('line', [0.8, 2, 3.2, 4.4, 5.6]), track: 'lines' }),
      agent('intro', { id: 'intro', length: 2 }),
      agent('transition', { from: 'line-2', to: 'next', type: 'dissolve', duration: 0.5 }),
    ],
    form: 'saved',
    isUnsaved: true,
  },
  {
    name: 'what one agent puts before a take lies in the row where the other one deletes only the sound of that, and swaps it',
    layers: takes,
    local: [otherAgent('insertFilm', { before: 'take1', id: 'new', length: 2 })],
    remote: [agent('remove', { clip: 'take1-audio' }), agent('swap', { clips: ['take0', 'take1'] })],
  },
  {
    name: 'a take without the sound that the person deletes, with its gap, lies in the row behind the agent’s clip, which swaps it',
    layers: takes.slice(1),
    local: [person('rippleRemove', { clip: 'take2-audio' })],
    remote: [
      agent('swap', { clips: ['take2', 'take3'] }),
      agent('insert', { before: 'take1-audio', id: 'insert', length: 1.2 }),
    ],
  },
  {
    name: 'music that begins before all takes stays where one agent puts a film between those, and the other one swaps two sounds',
    layers: [
      ...takes.slice(2),
      { id: 'music', src: 'a.wav', timing: { start: 0, end: 16 }, video: { end: 16 } },
    ],
    local: [
      otherAgent('trim', { clip: 'take3', edge: 'start', to: 41.2 }),
      otherAgent('insertFilm', { before: 'take2', id: 'new', length: 2 }),
    ],
    remote: [agent('swap', { clips: ['take2-audio', 'take3-audio'] })],
  },
  ...(
    [
      ['deletes an earlier sound, with its gap', ['rippleRemove', { clip: 'take0-audio' }]],
      ['makes an earlier sound faster', ['speed', { clip: 'take0-audio', speed: 4 }]],
    ] as const
  ).map(([name, work]) => ({
    name: `a take that the agent moves plays with its sound, or leaves that where the person has it, who ${name}`,
    layers: takes,
    local: [person(work[0], work[1])],
    remote: [agent('move', { clip: 'take2', by: 2.4 })],
  })),
  {
    name: 'nobody has to choose where a sound lies that the agent moves while the person deletes a take with both gaps, and makes another one slower',
    layers: takes,
    local: [person('rippleRemoveBoth', { clip: 'take1' }), person('speed', { clip: 'take0', speed: 0.5 })],
    remote: [agent('move', { clip: 'take2-audio', by: 5.2 })],
  },
  {
    name: 'a card behind all stays there, or is drawn along, where the person puts another one before a title, and deletes an earlier take with its gap',
    layers: [takes[0]!, { ...title, timing: { start: 6, end: 8 } }, takes[2]!],
    local: [person('insert', { ...between, before: 'title' }), person('rippleRemove', { clip: 'take0' })],
    remote: [agent('newClip', { id: 'card', track: 'main', start: 14, end: 16 })],
  },
  {
    name: 'a sound that the agent has drawn back, and that pauses with its film, makes room in all its parts for what the person puts before it',
    layers: takes.slice(0, 2),
    local: [person('insert', { before: 'take1', id: 'new', length: 1.2 })],
    remote: [
      agent('freeze', { clip: 'take1', at: 20.933333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'take0-audio' }),
    ],
  },
  {
    name: 'a sound stays with its film, which one agent puts first, though another one has drawn it to where they put in a clip',
    layers: takes.slice(0, 3),
    local: [otherAgent('reorder', { clip: 'take2', before: 'take0' })],
    remote: [
      agent('insert', { before: 'take1', id: 'new', length: 1.2 }),
      agent('rippleRemove', { clip: 'take1-audio' }),
    ],
  },
  {
    name: 'what both put behind the last take begins when that ends though the person reorders the takes',
    layers: takes.slice(0, 2),
    local: [
      person('newClip', { id: 'end', track: 'main', start: 8, end: 10 }),
      person('reorder', { clip: 'take1', before: 'take0' }),
    ],
    remote: [agent('newClip', { id: 'credits', track: 'main', start: 8, end: 10 })],
  },
  {
    name: 'a take that the person puts before another one lies there though the agent moves that behind it',
    layers: takes.slice(0, 2),
    local: [person('reorder', { clip: 'take1', before: 'take0' })],
    remote: [agent('move', { clip: 'take0', by: 5.2 })],
  },
  ...(
    [
      ['take1', 8.4],
      ['take2', 8.2],
    ] as const
  ).map(([clip, by]) => ({
    name: `${clip}, which one agent puts before all, begins the film though another one has moved the first take over the third one`,
    layers: [{ ...takes[0], timing: { start: 0, end: 2 }, video: { start: 10, end: 12 } }, ...takes.slice(1)],
    local: [otherAgent('move', { clip: 'take0', by })],
    remote: [agent('reorder', { clip, before: 'take0' })],
  })),
  {
    name: 'a take that one person puts before all, and freezes, begins the film though the other one cuts something out of the first one',
    layers: takes.slice(0, 2),
    local: [person('cutOut', { clip: 'take0-audio', from: 12, to: 12.4, pack: true, part: 'part' })],
    remote: [
      otherPerson('reorder', { clip: 'take1', before: 'take0' }),
      otherPerson('freeze', { clip: 'take1', at: 23.733333, duration: 1, id: 'hold' }),
    ],
    form: 'live',
  },
  {
    name: 'a sound stays where one agent has moved it with its film, and further, though another one puts the next take before that',
    layers: takes.slice(0, 3),
    local: [
      otherAgent('move', { clip: 'take0', by: 5.2 }),
      otherAgent('move', { clip: 'take0-audio', by: 0.4 }),
    ],
    remote: [agent('reorder', { clip: 'take1', before: 'take0' })],
  },
  {
    name: 'a later sound lies where one agent has drawn it, which has frozen a take and deleted a sound with its gap, though another one moves a take',
    layers: takes,
    local: [otherAgent('move', { clip: 'take1', by: 0.4 })],
    remote: [
      agent('freeze', { clip: 'take0', at: 12.133333, duration: 1, id: 'hold' }),
      agent('rippleRemove', { clip: 'take2-audio' }),
    ],
  },
  {
    name: 'what the agent puts behind a take that both have ended alike lies between that and the next one, and not over it',
    layers: takes,
    local: [person(...trimAlong('take1', 'end', 22))],
    remote: [agent(...trimAlong('take1', 'end', 22)), agent('insert', between)],
  },
  {
    name: 'subtitles stay at the beginning where the person has put a clip between two takes, and the agent trims away how the first one begins',
    layers: takes.slice(0, 2),
    local: [
      person('insert', { before: 'take1', id: 'insert', length: 1.2 }),
      person('captions', { captions: lines('line', [0, 0.8, 1.6, 2.4, 3.2]), track: 'lines' }),
    ],
    remote: [{ ...agent('trim', { clip: 'take0', edge: 'start', to: 13.666667 }), isByHand: true }],
  },
  {
    name: 'a sound that the person has drawn to a faster one makes room with its film for what the agent puts before both',
    layers: takes.slice(0, 2),
    local: [person('speed', { clip: 'take0-audio', speed: 2 })],
    remote: [
      agent('insertFilm', { before: 'take1-audio', id: 'new', length: 1.2 }),
      agent('hideTrack', { track: 'new', clips: ['new'] }),
    ],
  },
  {
    name: 'a new group of the agent goes along with the scene that the person moves, also where its film was trimmed before',
    layers: [{ ...talk, sceneId: 'part' }],
    scenes: [part],
    local: [person('moveScene', { scene: 'part', by: 2.4 })],
    remote: [
      agent('trimAlong', { clip: 'talk', edge: 'start', to: 2.2 }),
      agent('group', { clips: ['talk', 'talk-audio'], id: 'group' }),
    ],
  },
  {
    name: 'what an agent puts over the film and into it lies there in its order while another one reorders the takes',
    layers: takes.slice(0, 3),
    local: [{ ...otherAgent('reorder', { clip: 'take0', before: 'take2' }), isByHand: true }],
    remote: [
      agent('newClip', { id: 'title', track: 'title', start: 0, end: 1.5 }),
      agent('insertFilm', { before: 'take1-audio', id: 'new', length: 2 }),
    ],
  },
  {
    name: 'a film that one agent puts before a take, behind a title, comes before that wherever the other one has moved it',
    layers: [...takes.slice(0, 2), { ...title, timing: { start: 1, end: 4 } }],
    local: [
      otherAgent('insertFilm', { before: 'title', id: 'new', length: 1.2 }),
      otherAgent('swap', { clips: ['new', 'title'] }),
    ],
    remote: [agent('swap', { clips: ['take0', 'take1'] })],
  },
  {
    name: 'a film that an agent puts before a title doesn’t lie over that where the person draws the title to the beginning',
    layers: [title],
    local: [person('closeGap', { clip: 'title' })],
    remote: [
      agent('insertFilm', { before: 'title', id: 'new', length: 2 }),
      agent('newClip', { id: 'card', track: 'card', start: 0, end: 2.4 }),
    ],
  },
  {
    name: 'a film that both make slower plays with its sound, as the person has it, where the agent also moves the film',
    layers: [talk],
    local: [person('speed', { clip: 'talk', speed: 0.5 })],
    remote: [agent('speed', { clip: 'talk', speed: 0.5 }), agent('move', { clip: 'talk', by: -1.2 })],
  },
  {
    name: 'a sound pauses with its film for the agent’s still though both have made the take before that faster, and the agent without its sound',
    layers: takes.slice(0, 2),
    local: [person('speed', { clip: 'take0', speed: 4 })],
    remote: [
      agent('speed', { clip: 'take0', speed: 4 }),
      agent('freeze', { clip: 'take1', at: 22, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'what follows pauses with its sounds for the agent’s still though both have made a later take faster, and the agent without its sound',
    layers: takes.slice(0, 3),
    local: [person('speed', { clip: 'take1', speed: 2 })],
    remote: [
      agent('speed', { clip: 'take1', speed: 2 }),
      agent('freeze', { clip: 'take0', at: 11.333333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'what follows pauses with its sounds for the agent’s still though the take before that, which both have made faster, ends between two frames',
    layers: [
      { ...takes[0]!, timing: { start: 1, end: 4 }, video: { start: 11, end: 14 } },
      ...takes.slice(1, 3),
    ],
    local: [person('speed', { clip: 'take0', speed: 4 })],
    remote: [
      agent('speed', { clip: 'take0', speed: 4 }),
      agent('freeze', { clip: 'take1', at: 21.333333, duration: 1, id: 'hold' }),
    ],
  },
  {
    name: 'a sound begins with its film though both have made the take before that slower, and the agent lets the film begin later',
    layers: takes.slice(0, 3),
    local: [person('speed', { clip: 'take0', speed: 0.5 })],
    remote: [agent('speed', { clip: 'take0', speed: 0.5 }), agent(...trimAlong('take1', 'start', 21))],
  },
  {
    name: 'later sounds lie as in one order where two agents draw a film out, and one of them deletes its sound with the gap while the other one moves that',
    layers: takes.slice(0, 2),
    local: [
      otherAgent(...trimAlong('take0', 'end', 15.2)),
      otherAgent('rippleRemove', { clip: 'take0-audio' }),
    ],
    remote: [agent(...trimAlong('take0', 'end', 15.2)), agent('move', { clip: 'take0-audio', by: 0.4 })],
    isUnsaved: true,
  },
  {
    name: 'a sound plays with its film where the agent puts that before a later take though both have trimmed away how it begins',
    layers: takes.slice(0, 3),
    local: [person(...trimAlong('take0', 'start', 11))],
    remote: [agent(...trimAlong('take0', 'start', 11)), agent('reorder', { clip: 'take0', before: 'take2' })],
  },
  {
    name: 'sounds stay where the agent draws only the films back though both have made a take faster, and the agent without its sound',
    layers: takes.slice(0, 3),
    local: [person('speed', { clip: 'take1', speed: 4 })],
    remote: [agent('speed', { clip: 'take1', speed: 4 }), agent('rippleRemove', { clip: 'take0' })],
  },
  {
    name: 'a sound of which the agent has trimmed the beginning plays with its film wherever the person puts that',
    layers: takes.slice(0, 3),
    local: [
      person('reorder', { clip: 'take1', before: 'take0' }),
      person('reorder', { clip: 'take2', before: 'take1' }),
    ],
    remote: [agent('trim', { clip: 'take0-audio', edge: 'start', to: 10.666667 })],
  },
  {
    name: 'what follows a take is drawn to the one before it where both have put another one first, and one has deleted that take',
    layers: takes.slice(0, 3),
    local: [person('reorder', { clip: 'take2', before: 'take0' })],
    remote: [
      { ...agent('reorder', { clip: 'take2', before: 'take1' }), isByHand: true },
      { ...agent('rippleRemove', { clip: 'take0' }), isByHand: true },
    ],
    form: 'saved',
  },
  {
    name: 'a sound stays where one agent has put it though another one has made the last sound longer, which plays before that by now',
    layers: takes.slice(0, 2),
    local: [otherAgent('extend', { clip: 'take1-audio', edge: 'end', to: 25.6 })],
    remote: [agent('swap', { clips: ['take0', 'take1'] }), agent('move', { clip: 'take0-audio', by: 2.4 })],
  },
  {
    name: 'a card lies right behind a take that another agent has ended earlier, and drawn to a shorter one, where a title lies there, too',
    layers: takes,
    local: [otherAgent(...trimAlong('take0', 'start', 10.4)), otherAgent(...trimAlong('take2', 'end', 33.2))],
    remote: [
      agent('insert', { ...between, before: 'take3' }),
      agent('newClip', { id: 'title', track: 'title', start: 4, end: 5.5 }),
    ],
  },
  {
    name: 'a take goes where the agent moves it though both have begun its sound earlier',
    layers: droppedTakes.slice(2, 6),
    local: [person('extend', { clip: 'take2-film-audio', edge: 'start', to: 29.6 })],
    remote: [
      agent('move', { clip: 'take2', by: 0.4 }),
      agent('extend', { clip: 'take2-film-audio', edge: 'start', to: 29.6 }),
    ],
  },
  {
    name: 'what follows a take that both make faster moves once though the person has put the next one into a group',
    layers: takes,
    local: [
      person('group', { clips: ['take0', 'take2'], id: 'group' }),
      person('speed', { clip: 'take1-audio', speed: 2 }),
    ],
    remote: [{ ...agent('speed', { clip: 'take1', speed: 2 }), isByHand: true }],
  },
  ...(
    [
      ['where the agent puts its sound earlier', 'move', { clip: 'take1-film-audio', by: -0.4 }],
      [
        'where the agent draws its film out to the front',
        'extend',
        { clip: 'take1-film', edge: 'start', to: 19.2 },
      ],
    ] as const
  ).map(([how, kind, args]) => ({
    name: `a take begins the film once the person deletes the one before it, also ${how}`,
    layers: droppedTakes.slice(0, 4),
    local: [person('rippleRemove', { clip: 'take0' })],
    remote: [agent(kind, args)],
  })),
  ...(
    [
      ['before another one', 'take2', 'take1', 'take0'],
      ['behind that', 'take0', 'take2', 'take3'],
    ] as const
  ).map(([where, clip, group, before]) => ({
    name: `takes lie in a row where the person puts one into the group of another one, and the agent ${where}`,
    layers: droppedTakes,
    local: [person('join', { clip, group })],
    remote: [agent('reorder', { clip, before })],
    form: 'saved' as const,
  })),
]);
