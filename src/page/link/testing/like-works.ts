/** For tests: no document tells how it came about, so one side may have worked otherwise than it has. */
import { clipTrackId } from '#core/clips/clips.ts';
import { clipContent } from '#core/clips/content.ts';
import type { Span } from '#core/clips/time-span.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { permutations } from './orders.ts';
import type { Work } from './work-parts.ts';

/**
 * One side's work, and what may lead to the same film: new and moved clips were put where they lie now, whatever else has moved them, room
 * was made for all that began there, and what has changed nothing in the end wasn't done.
 */
export function likeWorks(works: readonly Work[], before: Project, own: Project): Work[][] {
  const all = works.reduce<Work[][]>(
    (lists, work) => {
      const alike = likeWork(work, before, own);
      return lists.flatMap((list) => [list, ...alike.map((some) => [...list, ...some])]);
    },
    [[]],
  );
  return [...all, ...asIntro(works, before, own), ...asKept(works, before, own)].flatMap((list) =>
    list.length > 4 ? [list] : permutations(list),
  );
}

/** Where the whole film lies later, and something new in it, that may have been put before all else, and got another length and place since. */
function asIntro(works: readonly Work[], before: Project, own: Project): Work[][] {
  const old = before.layers.filter(({ id, groupId }) => !groupId && clipIn(own, id)).map(({ id }) => id);
  const length = Math.min(...old.map((id) => deltaOf(id, before, own)!));
  const added = works.find(
    ({ kind, args }) => /^(newClip|duplicate|insert|intro)$/.test(kind) && clipIn(own, args.id),
  );
  if (!added || !(length > 0.01) || length === Infinity) return [];
  const { id } = added.args;
  const { start, end } = clipIn(own, id)!.timing!;
  const byHand = (kind: string, args: object) => ({ ...added, kind, byAgent: false, args });
  const later = old.flatMap((clip) => {
    const by = deltaOf(clip, before, own)! - length;
    return isSame(by, 0) ? [] : [byHand('move', { clip, by })];
  });
  const others = works.filter((work) => work !== added && !/^(move(Some)?|swap)$/.test(work.kind));
  if (added.kind === 'duplicate') {
    const room = [byHand('intro', { id: 'room', length }), byHand('remove', { clip: 'room' })];
    return [[...room, { ...added, args: { ...added.args, start, end } }, ...later, ...others]];
  }
  const shaped = isSame(end! - start, length)
    ? []
    : [byHand('lengthen', { clip: id, by: end! - start - length })];
  const moved = isSame(start, 0) ? [] : [byHand('move', { clip: id, by: start })];
  return [[byHand('intro', { id, length }), ...shaped, ...moved, ...later, ...others]];
}

/** Where the same file was put onto the track of a deleted clip, that may have been trimmed and moved. */
function asKept(works: readonly Work[], before: Project, own: Project): Work[][] {
  const pairs = works.flatMap((added) =>
    works.flatMap((removal) =>
      added.kind === 'newClip' && removal.kind === 'remove' ? [[added, removal]] : [],
    ),
  );
  return pairs.flatMap(([added, removal]) => {
    const { clip } = removal!.args;
    const { id } = added!.args;
    const [old, now] = [clipIn(before, clip), clipIn(own, id)];
    if (!old || old.src !== now?.src || clipTrackId(old) !== clipTrackId(now)) return [];
    const [was, is] = [old, now].map(({ timing }) => timing!) as [Span, Span];
    const byHand = (kind: string, by: number) => ({ ...added!, kind, byAgent: false, args: { clip, by } });
    const others = works.flatMap((work) => {
      if (work === added || work === removal) return [];
      return { ...work, args: JSON.parse(JSON.stringify(work.args).replaceAll(`"${id}"`, `"${clip}"`)) };
    });
    const moved = isSame(is.start, was.start) ? [] : [byHand('move', is.start - was.start)];
    return [[byHand('lengthen', is.end - is.start - (was.end - was.start)), ...moved, ...others]];
  });
}

const clipIn = (film: Project, id: string) => film.layers.find((clip) => clip.id === id);
const startIn = (film: Project, id: string) => clipIn(film, id)?.timing?.start;

function likeWork(work: Work, before: Project, own: Project): Work[][] {
  const { clip, clips = [clip], id, start, end } = work.args;
  const now = startIn(own, id);
  if (work.kind === 'reorder') return likeOrder(work, before);
  if (/^(move|swap)/.test(work.kind)) {
    // A group that is dissolved has left its clips where it had moved them, and those of a new one may have been moved before.
    const held = [before, own].flatMap((film, index) => {
      const isOther = clip && !clipIn(index ? before : own, clip);
      return isOther ? film.layers.filter(({ groupId }) => groupId === clip) : [];
    });
    if (held.length)
      return [
        [work],
        [{ ...work, kind: 'moveSome', args: { ...work.args, clips: held.map((one) => one.id) } }],
      ];
    const places = clips.flatMap((one: string) => likeMove({ ...work, args: { clip: one } }, before, own));
    // What has moved further may have done so for something else alone.
    const others = clips.filter((one: string) => isSame(deltaOf(one, before, own) ?? 0, work.args.by));
    // What was taken out of a group that has moved as far may have gone along before.
    const alone = clips.filter((one: string) => !clips.includes(clipIn(before, one)?.groupId));
    // What is new may have been put there instead.
    const old = clips.filter((one: string) => clipIn(before, one));
    const some = [others, alone, old].filter((left) => left.length && left.length < clips.length);
    // A group in which something still lies where it did may have got longer with the rest.
    const members = before.layers.flatMap((one) => (clip && one.groupId === clip ? one.id : []));
    const gone = members.filter((one) => isSame(deltaOf(one, before, own) ?? 0, work.args.by));
    const rest = gone.length && gone.length < members.length ? { clips: gone, by: work.args.by } : undefined;
    // All of a group moves with its only film.
    const home = clip && clipIn(before, clip)?.groupId;
    // Where the whole film has moved, a sound may have been named, too, that only went along with its film.
    const all = before.layers.flatMap((one) => (!one.groupId && clipIn(own, one.id) ? one.id : []));
    const isWhole = all.every((one) => isSame(deltaOf(one, before, own)!, work.args.by));
    // Of two neighbours that change places, either may have gone past the other one.
    const [first, last] = clips;
    const passing = { ...work, kind: 'reorder', args: { clip: last, before: first } };
    return [
      [work],
      places,
      ...(work.kind === 'swap' ? likeOrder(passing, before) : []),
      ...some.map((left) => [{ ...work, args: { ...work.args, clips: left } }]),
      ...(rest ? [[{ ...work, kind: 'moveSome', args: rest }]] : []),
      ...(home ? [[{ ...work, args: { ...work.args, clip: home } }]] : []),
      ...(isWhole
        ? [[{ ...work, kind: 'moveSome', byAgent: false, args: { ...work.args, clips: all } }]]
        : []),
    ];
  }
  // Another file begins there with its first picture, as if the clip had been moved, and its effects back.
  const old = clipIn(before, clip);
  if (work.args.edge === 'start' && old && clipIn(own, clip)?.src !== old.src) {
    const { start: first, end: last } = clipContent(old, Infinity);
    const by = work.args.to - first;
    // What follows has gone along, as if it had been ended earlier.
    const [moved] =
      work.kind === 'trimAlong'
        ? [{ ...work, args: { ...work.args, edge: 'end', to: last - by } }]
        : likeMove(work, before, own);
    const effects = clipEffects(before, clip).map(
      ({ segment: { effect } }): Work => ({
        ...{ ...work, kind: 'moveEffect', byAgent: false },
        args: { clip, effect, by: -by },
      }),
    );
    return [[work], moved ? [moved, ...effects] : []];
  }
  // The earlier clip may have got longer since, or before.
  if (work.kind === 'transition' && clipIn(own, work.args.from)) {
    const [last, next] = [work.args.from, work.args.to].map((one) => clipIn(own, one)?.timing);
    const duration = last && next ? last.end! - next.start : 0;
    return [[work], ...(duration > 0 ? [[{ ...work, args: { ...work.args, duration } }]] : [])];
  }
  // Without the clip from which another one took over, that has only moved.
  if (work.kind === 'transition') {
    const { from, to, duration } = work.args;
    const [last, next] = [from, to].map((one) => clipIn(before, one)?.timing);
    const by = last && next && last.end! - duration - next.start;
    return [[work], ...(by ? [[{ ...work, kind: 'move', args: { clip: to, by } }]] : [])];
  }
  if (work.kind === 'newClip' && now !== undefined) {
    const isElsewhere = now !== start;
    const there = { ...work, args: { ...work.args, start: now, end: end + now - start } };
    return [
      [work],
      ...likeBehind(work, before, own),
      ...(isElsewhere ? [[there], ...likeBehind(there, before, own)] : []),
      // What takes over from an intro lies where it would without that.
      ...(!start && own.layers.some(({ transitionIn }) => transitionIn?.from === id)
        ? [[{ ...work, kind: 'intro', args: { id, length: end } }]]
        : []),
      ...likeFilled(there, before, own),
    ];
  }
  if (work.kind === 'duplicate') {
    const there = { ...work, args: { ...work.args, start: now, end: end + now! - start } };
    return [
      [work],
      ...likeBehind(work, before, own),
      ...(now === undefined || now === start ? [] : [[there]]),
      ...likeFilled(work, before, own),
    ];
  }
  if (work.kind === 'group') {
    const members = own.layers.filter(({ groupId }) => groupId === id).map((member) => member.id);
    return [[work], [{ ...work, args: { ...work.args, clips: members } }]];
  }
  // Where nothing follows on other tracks, all may have been drawn along.
  if (work.kind === 'rippleRemove') return [[work], [{ ...work, kind: 'rippleRemoveAll' }]];
  if (work.kind === 'rippleRemoveSome')
    return [[work], [{ ...work, args: { ...work.args, onAll: !work.args.onAll } }]];
  if (work.kind === 'closeGap') {
    const place = { track: clipIn(own, clip)?.trackId, start: startIn(own, clip) };
    return [
      [work],
      [{ ...work, byAgent: false, args: { ...work.args, onAll: true } }],
      // A trim has left it, and it lies behind the trimmed clip wherever the other side has put that.
      ...likeBehind({ ...work, byAgent: true, args: { clip, ...place } }, before, own),
    ];
  }
  // The editor turns what is seen of a film, and an agent all of its file: where that is seen, both are the same.
  if (work.kind === 'reverse') return [[work], [{ ...work, byAgent: false }]];
  // A film that is faster with its whole group got so with that.
  if (work.kind === 'speed') {
    const home = clipIn(own, clip)?.groupId;
    const [was, is] = [before, own].map((film) => home && (clipIn(film, home)?.groupSpeed ?? 1));
    const group = { ...work, kind: 'groupSpeed', args: { clip: home, speed: is } };
    return [[work], ...(was === is ? [] : [[group]])];
  }
  // Who has taken clips out of a group, and deleted it then, may have dissolved it and deleted the others.
  if (work.kind === 'remove') {
    const held = before.layers.filter(({ groupId }) => groupId === clip);
    const gone = held.filter((one) => !clipIn(own, one.id));
    const remove = ({ id: one }: Layer): Work => ({ ...work, args: { clip: one } });
    return [
      [work],
      ...(gone.length < held.length
        ? [[{ ...work, kind: 'ungroup', byAgent: false }, ...gone.map(remove)]]
        : []),
    ];
  }
  // What a group held that is dissolved may never have been in it, and what a new one holds may have been there first.
  if (work.kind === 'newMember' && now !== undefined) {
    const { groupId, timing } = clipIn(own, id)!;
    const clip = { ...work, kind: 'newClip', args: { id, track: id, start: now, end: timing!.end } };
    const join = { ...work, kind: 'join', args: { clip: id, group: groupId } };
    const known = groupId && clipIn(before, groupId);
    if (known) return [[work], ...likeFaster(work, known, clipIn(own, groupId)!)];
    return [[work], groupId ? [clip, join] : [clip]];
  }
  // Where nothing follows, nothing has gone along with the end of a film.
  if (work.kind === 'trimAlong' && work.args.edge === 'end') return [[work], [{ ...work, kind: 'trim' }]];
  // Each clip may have been cut by itself, and its second part moved to the first one by hand.
  if (/^(cutOut|addRest)$/.test(work.kind)) {
    const { from, to, pack, part = id } = work.args;
    const byHand = (kind: string, args: object) => ({ ...work, kind, byAgent: false, args });
    // What was cut with it is named after both.
    const familyIn = (one: string) => clipIn(own, one)?.partOf?.clip ?? one;
    const pictures = own.layers.flatMap(({ id: rest, partOf }): [string, string][] => {
      const film = partOf?.clip;
      if (rest !== `${part}-${film}` || film === familyIn(clip)) return [];
      return [[clipIn(own, `${clip}-${film}`)?.id ?? film!, rest]];
    });
    const cuts = [[clip, part] as const, ...pictures].flatMap(([whole, rest]) => {
      const { rate } = clipContent(clipIn(before, whole) ?? clipIn(own, whole)!, Infinity);
      return [
        byHand('cut', { clip: whole, at: to, part: rest }),
        byHand('trim', { clip: whole, edge: 'end', to: from }),
        ...(pack ? [byHand('move', { clip: rest, by: (from - to) / rate })] : []),
      ];
    });
    return [[work], cuts];
  }
  if (work.kind === 'canvas') {
    // Where all clips stand in the middle, the editor and an agent's command do the same.
    const others = [
      { ...work, byAgent: !work.byAgent },
      // An agent's effects have all their values once the editor has saved them, and those that count pixels grow along.
      { ...work, byAgent: true, args: { ...work.args, isSaved: true } },
    ];
    return [[work], ...others.map((other) => [other])];
  }
  if (work.kind === 'volumeCurve') {
    // It may have been drawn before the sound got faster.
    const [was, is] = [before, own].map((film) => clipIn(film, clip)?.video?.speed ?? 1) as [number, number];
    const keys: { time: number }[] = work.args.value.volumeKeys;
    const volumeKeys = keys.map((key) => ({ ...key, time: (key.time * is) / was }));
    return [[work], ...(is === was ? [] : [[{ ...work, args: { clip, value: { volumeKeys } } }]])];
  }
  if (work.kind === 'place') {
    const value = clipIn(own, clip)?.placement[work.args.field as 'x'];
    return [[work], ...(value === undefined ? [] : [[{ ...work, args: { ...work.args, value } }]])];
  }
  // Whoever puts a clip into another group, or takes it out of one, may mean it to stay where it is seen.
  if (/^(join|leave)$/.test(work.kind) && work.byAgent) return [[work], [{ ...work, byAgent: false }]];
  if (!/^(intro|insert|insertFilm)$/.test(work.kind)) return [[work]];
  const ways = likeRoom(work, before, own);
  // A film has its sound in all of them.
  return work.kind === 'insertFilm'
    ? ways.filter((works) => works.every(({ kind }) => kind === work.kind))
    : ways;
}

function deltaOf(id: string, before: Project, own: Project): number | undefined {
  const [was, is] = [before, own].map((film) => startIn(film, id));
  return was === undefined || is === undefined ? undefined : is - was;
}

/** Where a take has passed one other, that may have passed it, or both have changed places. Before the first one, it may have gone before all. */
function likeOrder(work: Work, before: Project): Work[][] {
  const { clip, before: next } = work.args;
  const old = clipIn(before, clip);
  const track = old && clipTrackId(old);
  const row = before.layers
    .filter((other) => !other.groupId && clipTrackId(other) === track)
    .sort((a, b) => a.timing!.start - b.timing!.start)
    .map(({ id }) => id);
  const [from, to] = [row.indexOf(clip), row.indexOf(next)];
  const others = [
    ...(to === from + 2 ? [{ clip: row[from + 1], before: clip }] : []),
    ...(to === from - 1 && row[from + 1] ? [{ clip: next, before: row[from + 1] }] : []),
    ...(to === 0 ? [{ clip }] : []),
  ];
  const passed = to === from - 1 ? next : to === from + 2 ? row[from + 1] : undefined;
  const clips = to < from ? [passed, clip] : [clip, passed];
  return [
    [work],
    ...others.map((args) => [{ ...work, args }]),
    ...(passed ? [[{ ...work, kind: 'swap', byAgent: true, args: { clips } }]] : []),
  ];
}

function likeMove(work: Work, before: Project, own: Project): Work[] {
  const { clip } = work.args;
  const by = deltaOf(clip, before, own);
  return by === undefined ? [] : [{ ...work, kind: 'move', args: { clip, by } }];
}

/** What is new in a group that has got faster may have been put there before or after that. */
function likeFaster(work: Work, { groupSpeed: was = 1 }: Layer, { groupSpeed: is = 1 }: Layer): Work[][] {
  const { length } = work.args;
  const lengths = was === is ? [] : [(length * is) / was, (length * was) / is];
  return lengths.map((other) => [{ ...work, args: { ...work.args, length: other } }]);
}

/**
 * What was done where another clip on the track ends, or has ended before, may have been done behind that. So may what was done where all of the
 * film ends.
 */
function likeBehind(work: Work, ...films: readonly [before: Project, own: Project]): Work[][] {
  const { track, start } = work.args;
  const endsThere = (clip: Layer) => isSame(clip.timing?.end ?? 0, start);
  const lastIn = ({ layers }: Project) => {
    const isEnd = layers.every((clip) => clip.id === work.args.id || (clip.timing?.end ?? 0) < start + 1e-3);
    return layers.filter((clip) => endsThere(clip) && (isEnd || clipTrackId(clip) === track));
  };
  const last = new Set(films.flatMap(lastIn).map(({ id }) => id));
  return [...last].map((behind) => [{ ...work, args: { ...work.args, behind } }]);
}

/** A new clip where others began that have moved since: they may have made room for it, and were moved back. */
function likeFilled(work: Work, before: Project, own: Project): Work[][] {
  const { start, end } = work.args;
  const follows = before.layers.filter((clip) => !clip.groupId && clip.timing!.start >= start);
  const next = follows.find((clip) => clip.timing!.start === start);
  if (start && !next) return [];
  const byHand = (kind: string, args: object) => ({ ...work, kind, byAgent: false, args });
  const deltas = follows.map((clip) => deltaOf(clip.id, before, own) ?? 0).filter((delta) => delta > 0);
  const lengths = new Set(deltas.map((delta) => Math.min(delta, end - start)));
  return [...lengths].map((length) => [
    byHand(start ? 'insert' : 'intro', { id: 'room', length, before: next?.id }),
    byHand('remove', { clip: 'room' }),
    work,
    byHand('moveSome', { clips: follows.map((clip) => clip.id), by: -length }),
  ]);
}

/** A new clip for which others have moved. */
function likeRoom(work: Work, before: Project, own: Project): Work[][] {
  const { id, length, before: next } = work.args;
  const outside = before.layers.filter((clip) => !clip.groupId);
  const { timing: now, groupId } = clipIn(own, id) ?? {};
  // What it was put before may be new itself.
  const at = next ? (startIn(before, next) ?? now?.start ?? Infinity) : 0;
  const follows = outside.filter((clip) => clip.timing!.start >= at).map((clip) => clip.id);
  // The other side may have dissolved the group that it was put before.
  const held = before.layers.flatMap((clip) => (next && clip.groupId === next ? clip.id : []));
  const twins = [...follows, ...held].filter((clip) => next && clip !== next && startIn(before, clip) === at);
  /** Moved since, it may have been put before what began there. */
  const behind = outside.filter((clip) => now && !isSame(now.start, at) && clip.timing!.start === now.start);
  const room = (others: object) => ({ ...work, args: { ...work.args, ...others } });
  const byHand = (kind: string, args: object) => ({ ...work, kind, byAgent: false, args });
  const left = now ? now.end! - now.start : 0;
  const moved = new Set(follows.map((clip) => (startIn(own, clip) ?? 0) - startIn(before, clip)!));
  /** Others may have moved for one of another length that was trimmed, or by themselves if it has another place or length now, or a group. */
  const others = now ? [...moved].filter((delta) => delta > 0 && !isSame(delta, length)) : [];
  const hasRoom = [...moved].every((delta) => isSame(delta, length));
  const isUsual = hasRoom && now?.start === at && isSame(left, length) && !groupId;
  const isApart = now && (!follows.length || !isUsual);
  return [
    [work],
    ...(next ? [[{ ...work, kind: 'intro' }]] : []),
    ...twins.map((clip) => [room({ before: clip })]),
    ...behind.map(({ id: clip }) => [
      { ...room({ before: clip }), kind: work.kind === 'intro' ? 'insert' : work.kind },
    ]),
    ...others.map((delta) => [room({ length: delta }), byHand('lengthen', { clip: id, by: left - delta })]),
    ...(now && left > 0 && left < length
      ? [[room({ length: left }), byHand('moveSome', { clips: follows, by: length - left })]]
      : []),
    ...(isApart
      ? [
          [
            ...(follows.length ? [byHand('moveSome', { clips: follows, by: length })] : []),
            byHand('newClip', { id, track: id, start: now.start, end: now.end }),
          ],
        ]
      : []),
  ];
}

const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-3;
