/**
 * For tests: a copy of a project that somebody works on, by hand or as an agent. It knows what has become of each clip, so
 * that the same work can be done to it before and after somebody else's.
 */

import { applyPatch } from '#core/agent/patch.ts';
import { clone } from '#core/base/clone.ts';
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { projectSeconds, type Span } from '#core/clips/time-span.ts';
import { groupAncestors, groupDescendants, isGroup } from '#core/document/group-model.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { savable } from '#core/document/testing.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { soundId } from '#core/edits/split-sound.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { session } from '../../session/session.ts';
import { messages, openProject } from '../../session/testing.ts';
import { rememberClipTimes } from '../../session/track-upkeep.ts';
import { measured, measuredFiles, opened, written } from './documents.ts';

export type Side = 'local' | 'remote';

/** When the beginning of a clip's content plays, and how many of its seconds play in one. Of groups, where their content began at first. */
interface Clock {
  origin: number;
  rate: number;
  /** How far the seconds of a film have moved that plays backwards now, or of another file. */
  turned?: number;
}

const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-4;

/** How much faster the groups around a clip play it than before. */
function fasterIn(now: Project, before: Project, { id }: Layer): number {
  const [groups, old] = [now, before].map((film) =>
    groupAncestors(film, film.layers.find((clip) => clip.id === id)!),
  ) as [Layer[], Layer[]];
  return groups.reduce((rate, group) => {
    const same = old.find((other) => other.id === group.id);
    return same ? (rate * (group.groupSpeed ?? 1)) / (same.groupSpeed ?? 1) : rate;
  }, 1);
}

export class Copy {
  film: Project;
  /** Whether a clip found its place taken. In front of what it lies then, nobody has chosen. */
  madeRoom = false;
  /** Whether the agent writes the document itself: its tool first finds out how the files play. */
  isByHand = false;
  /** What each part was cut from, and by whom. */
  private readonly cuts = new Map<string, { from: string; by: Side | 'both' }>();
  /** What a part is called here, by the side that has cut it off and the name that it gave it. */
  private readonly names = new Map<string, string>();
  private readonly holds = new Map<string, number>();
  /** What the groups held that one side has dissolved. */
  private readonly dissolved = new Map<string, string[]>();
  private readonly clocks = new Map<string, Clock>();
  /** What the look of an effect was before it was changed. */
  private readonly looks = new Map<string, string>();
  private readonly listed: ReadonlySet<string>;

  constructor(public document: StoredProject) {
    this.listed = new Set(document.layers?.map(({ id }) => id));
    this.film = opened(document);
    for (const clip of this.film.layers) {
      this.clocks.set(clip.id, { origin: isGroup(clip) ? 0 : clipStart(clip), rate: 1 });
    }
  }

  /** Another one, in which something else can be done next. */
  fork(): Copy {
    const copy: Copy = Object.assign(Object.create(Copy.prototype), this);
    const records = <T extends object>(map: ReadonlyMap<string, T>) =>
      new Map([...map].map(([id, record]): [string, T] => [id, { ...record }]));
    return Object.assign(copy, {
      cuts: records(this.cuts),
      clocks: records(this.clocks),
      names: new Map(this.names),
      holds: new Map(this.holds),
      looks: new Map(this.looks),
      dissolved: new Map(this.dissolved),
    });
  }

  /** All that decides what comes of further work. */
  state(): unknown {
    const { document, film, madeRoom, cuts, names, holds, clocks, looks, dissolved } = this;
    const known = [cuts, names, holds, clocks, looks, dissolved];
    return [document, film, madeRoom, ...known.map((map) => [...map].sort())];
  }

  /** What the person does in the editor, where effects may follow their clips by themselves. */
  edit(work: (project: Project) => void, { letsFollow = false } = {}): void {
    openProject(this.film.layers, this.film);
    session.state = clone(this.film);
    work(session.state);
    for (const clip of session.state.layers) clip.name ??= clip.id;
    if (!letsFollow) rememberClipTimes();
    const stands = finishEdit();
    if (!stands || messages.length) throw new Error(messages[0] ?? 'Refused');
    this.take(written(savable(session.state)));
  }

  /** The document as an agent knows it. */
  get seen(): StoredProject {
    return this.isByHand ? this.document : measured(this.document);
  }

  patch(...operations: object[]): void {
    const { project } = applyPatch(this.seen, operations, this.isByHand ? undefined : measuredFiles);
    const { ok, errors } = validateProjectStructure(project);
    if (!ok) throw new Error(errors[0]!.message);
    this.take(JSON.parse(JSON.stringify(project)));
  }

  /** Once the editor has saved what an agent has put in the place of a film, its document says how long that is. */
  measure({ id }: Layer): void {
    const { version, layers } = this.document as Project;
    if (version === 2 && !layers.find((clip) => clip.id === id)!.video!.duration)
      this.take(written(savable(this.film)));
  }

  private take(document: StoredProject): void {
    const before = this.film;
    this.film = opened(document);
    this.document = document;
    const old = new Map(before.layers.map((clip) => [clip.id, this.span(clip, before)]));
    for (const clip of this.film.layers) {
      const was = old.get(clip.id);
      const clock = this.clocks.get(clip.id);
      const now = this.span(clip);
      if (!was || !clock) this.clocks.set(clip.id, { origin: now.start, rate: 1 });
      else if (isGroup(clip)) continue;
      else {
        const faster = fasterIn(this.film, before, clip);
        if (faster !== 1) {
          clock.origin = now.start - (was.start - clock.origin) / faster;
          clock.rate *= faster;
        } else if (isSame(now.start - was.start, now.end - was.end)) clock.origin += now.start - was.start;
      }
    }
  }

  span(clip: Layer, project: Project = this.film): Span {
    return { start: clipStart(clip), end: clipEnd(clip, projectSeconds(project)) };
  }

  /** The second part of a cut clip, in which its content goes on. `begun` is where it does in a group that was written anew. */
  noteCut(from: string, part: string, by: Side, begun?: number): void {
    const clock = this.clocks.get(from)!;
    this.clocks.set(part, { ...clock, origin: begun ?? clock.origin });
    const [begin, place] = [from, part].map((id) => this.contentOf(id)) as [number, number];
    for (const [id, cut] of this.cuts) {
      // What the other side has cut off behind this place is a piece of the second part.
      if (place > begin && cut.from === from && cut.by !== by && this.contentOf(id) >= place) cut.from = part;
    }
    this.cuts.set(part, { from, by });
  }

  /** What an agent has cut off by adding the file again belongs to no other clip once it shows another file. */
  noteApart(id: string): void {
    this.cuts.delete(id);
  }

  /** One side has given the id of a clip that is gone to another one, of which the other side knows nothing. */
  noteReused(id: string, by: Side): void {
    this.noteApart(id);
    this.noteName(id, `${id} is gone`, by === 'local' ? 'remote' : 'local');
  }

  private contentOf(id: string): number {
    const clip = this.film.layers.find((other) => other.id === id);
    return clip ? this.content(clip).start : -Infinity;
  }

  /** Whether the other side has already cut a clip, or frozen it, where it is cut now: then its parts have two names. */
  meetsCut(id: string, at: number, names: { part: string; hold?: string }, side: Side): boolean {
    const parts = this.pieces(id, side).filter(
      (clip) => isSame(this.content(clip).start, at) && this.cuts.has(clip.id),
    );
    const hold = parts.find((clip) => this.holds.has(clip.id));
    const part = parts.find((clip) => clip !== hold);
    // No still can be put between two parts.
    if (!part || (names.hold && !hold)) return false;
    // One that lies there is in neither.
    if (hold && !names.hold) this.cuts.get(hold.id)!.by = 'both';
    for (const [name, twin] of [[names.part, part] as const, [names.hold, hold] as const]) {
      if (!name || !twin) continue;
      this.noteName(name, twin.id, side);
      this.cuts.get(twin.id)!.by = 'both';
    }
    return true;
  }

  /** Both sides may have cut off a part at one place, or given parts at two places the same name. */
  noteName(name: string, id: string, side: Side): void {
    this.names.set(`${side} ${name}`, id);
  }

  /** The still in a frozen clip, which goes with it and lasts no time of its content. */
  noteHold(from: string, hold: string, at: number, by: Side): void {
    this.cuts.set(hold, { from, by });
    this.holds.set(hold, at);
  }

  /** What a clip has become since the other side cut it, in the order of its content. */
  pieces(id: string, side: Side): Layer[] {
    const pieces = this.piecesLeft(id, side);
    if (!pieces.length) throw new Error(`${id} is gone`);
    return pieces;
  }

  piecesLeft(id: string, side: Side): Layer[] {
    const whole = this.names.get(`${side} ${id}`) ?? id;
    const isPiece = (other: string): boolean => {
      if (other === whole) return true;
      const cut = this.cuts.get(other);
      return cut !== undefined && cut.by !== side && cut.by !== 'both' && isPiece(cut.from);
    };
    const pieces = this.film.layers.filter((clip) => isPiece(clip.id));
    return pieces.sort((a, b) => this.content(a).start - this.content(b).start);
  }

  /** Whether a clip was there when this copy was opened. */
  isOld({ id }: Layer): boolean {
    return this.listed.has(id);
  }

  /** What groups hold stays where it is while they are trimmed, though their document may leave out when their content begins. */
  trimGroups(groups: readonly Layer[], trim: () => void): void {
    const begun = groups.map((group) => this.toTimeline(group, 0));
    trim();
    for (const [index, { id }] of groups.entries()) {
      const { origin, rate } = this.clock(this.film.layers.find((clip) => clip.id === id)!);
      this.clocks.get(id)!.origin += (origin - begun[index]!) * rate;
    }
  }

  /** Whether a clip is what a cut has left of one. */
  isPart({ id }: Layer): boolean {
    return this.cuts.has(id) || [...this.cuts.values()].some(({ from }) => from === id);
  }

  noteDissolved(id: string): void {
    const members = this.film.layers.filter(({ groupId }) => groupId === id).map((clip) => clip.id);
    this.dissolved.set(id, members);
  }

  /** What moves with a clip: all that a group held which the other side has dissolved. */
  moving(id: string, side: Side): Layer[] {
    const members = this.dissolved.get(id) ?? [id];
    const pieces = members.flatMap((member) => this.piecesLeft(member, side));
    return pieces.length ? pieces : this.pieces(id, side);
  }

  /** The only piece, for what can't be done to several. */
  whole(id: string, side: Side): Layer {
    const [clip, ...others] = this.pieces(id, side);
    if (others.length) throw new Error(`${id} was cut`);
    return clip!;
  }

  /** A film, and its sound where that became a clip of its own only since: who wrote the film's times by hand meant both. */
  withSound(id: string, side: Side): string[] {
    if (!this.isByHand) return [id];
    const sound = soundId(id);
    const written = new Set(this.document.layers!.map((clip) => clip.id));
    const isApart =
      !this.listed.has(sound) && this.piecesLeft(sound, side).some((clip) => written.has(clip.id));
    return isApart ? [id, sound] : [id];
  }

  /** The piece that shows a moment of the content. */
  pieceAt(id: string, time: number, side: Side): Layer {
    const found = this.pieces(id, side).find((clip) => {
      const { start, end } = this.content(clip);
      return time > start + 0.01 && time < end - 0.01;
    });
    if (!found) throw new Error(`${id} doesn't show ${time}`);
    return found;
  }

  private clock(clip: Layer): Clock {
    const { video } = clip;
    const clock = this.clocks.get(clip.id)!;
    if (isGroup(clip)) {
      // A new group shows the times of the timeline.
      const { groupOrigin = clipStart(clip), groupSpeed: rate = 1 } = clip;
      return { origin: groupOrigin - clock.origin / rate, rate };
    }
    if (!video || video.freeze !== undefined) return clock;
    const hidden = (video.reverse ? video.duration - video.end : video.start) - (clock.turned ?? 0);
    return { origin: clipStart(clip) - hidden / video.speed, rate: video.speed };
  }

  /** The part of its content that a clip shows. */
  content(clip: Layer): Span {
    const held = this.holds.get(clip.id);
    if (held !== undefined) return { start: held, end: held };
    const { start, end } = this.span(clip);
    return { start: this.toContent(clip, start), end: this.toContent(clip, end) };
  }

  toContent(clip: Layer, time: number): number {
    const { origin, rate } = this.clock(clip);
    return Math.round((time - origin) * rate * 1e6) / 1e6;
  }

  toTimeline(clip: Layer, time: number): number {
    const { origin, rate } = this.clock(clip);
    return Math.round((origin + time / rate) * 1e6) / 1e6;
  }

  /** To be called once a film plays backwards, or another one in its place: whoever knows it as it was means what now plays at that time. */
  noteOtherFilm({ id, video: before }: Layer): void {
    const beginOf = ({ reverse, duration, start, end }: VideoSettings) => (reverse ? duration - end : start);
    const clock = this.clocks.get(id)!;
    const { video } = this.film.layers.find((clip) => clip.id === id)!;
    clock.turned = (clock.turned ?? 0) + beginOf(video!) - beginOf(before!);
  }

  /** The second of its file that plays at one of a film's content. */
  toSource({ id, video }: Layer, time: number): number {
    const shown = time + (this.clocks.get(id)!.turned ?? 0);
    return video!.reverse ? video!.duration - shown : shown;
  }

  /** Another look of an effect, which the other side still knows as it was. */
  noteLook(effect: unknown, changed: readonly EffectSegment[]): void {
    const old = JSON.stringify(effect);
    const ids = new Set(changed.map(({ id, clipId }) => `${clipId} ${id}`));
    const ranges = this.film.layers.flatMap((clip) => clipEffects(this.film, clip.id));
    for (const { segment } of ranges) {
      const look = JSON.stringify(segment.effect);
      const isChanged = ids.has(`${segment.clipId} ${segment.id}`);
      if (isChanged && look !== old && !this.looks.has(look)) this.looks.set(look, old);
    }
  }

  /** The pieces of one effect of a clip: they are all that is left of its id. */
  ranges(id: string, effect: unknown, side: Side): EffectSegment[] {
    const text = JSON.stringify(effect);
    const isSame = (look: string | undefined): boolean =>
      look !== undefined && (look === text || isSame(this.looks.get(look)));
    const found = this.pieces(id, side)
      .flatMap((clip) => clipEffects(this.film, clip.id))
      .flatMap(({ segment }) => (isSame(JSON.stringify(segment.effect)) ? [segment] : []));
    if (!found.length) throw new Error(`An effect of ${id} is gone`);
    return found;
  }

  members(id: string): Layer[] {
    return groupDescendants(this.film, id);
  }
}
