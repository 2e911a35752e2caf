/** What somebody has worked on for days: each clip plays, looks and lies otherwise than a new one does. */
import type { AgentClip, AgentProject } from '#core/agent/agent-form.ts';
import { lutEntry, parseCube } from '#core/effects/looks/lut.ts';
import { COLORS } from './imports.ts';

/**
 * Describes one fixed project as data, in lists of clips that are joined into `layers` at the end.
 * The only work done on loading is to parse the colour table, whose entry goes into `luts` while
 * the clip "masked" names it by `colors.id`. Clips point at each other by id as well:
 * `transitionIn.from` names the clip before, `groupId` the group around. An id that is changed has
 * to be changed wherever it is named. Exported are the seconds 0.5 to 3.5, which at 24 frames a
 * second makes 72 frames, so clips that start at 0 are cut into.
 */
const colors = lutEntry(parseCube(COLORS));
/**
 * Five clips play this one file, each with another stretch, speed or direction, so their pictures
 * differ by their settings alone. "fast", for example, takes the seconds 0.5 to 2 at double speed
 * and so fills 0.75 s of its track.
 */
const FILM = 'media/film.mp4';
const SOUND = 'media/tone.wav';
/**
 * Used as a picture of its own, as a masked one and as the icon of a label, so another path here
 * changes all three.
 */
const CARD = 'media/card.png';

/** Films whose source, speed and direction aren't those of the file, one after the other on two tracks. */
const films: AgentClip[] = [
  {
    ...{ id: 'fast', src: FILM, trackId: 'film', timing: { start: 0, end: 0.75 } },
    video: { start: 0.5, end: 2, speed: 2, fadeIn: 0.2, volume: 0.5 },
  },
  {
    ...{ id: 'backwards', src: FILM, trackId: 'film', timing: { start: 0.5, end: 1.5 } },
    ...{
      video: { start: 0.25, end: 1.25, reverse: true },
      transitionIn: { from: 'fast', type: 'push-left' },
    },
  },
  {
    id: 'held',
    src: FILM,
    trackId: 'film',
    timing: { start: 1.5, end: 2 },
    video: { freeze: 0.5, muted: true },
  },
  {
    ...{ id: 'repeated', src: FILM, trackId: 'film', timing: { start: 2, end: 4 } },
    video: { start: 0.5, end: 1, loop: true, muted: true },
  },
  {
    ...{ id: 'silent', src: 'media/clear.webm', originalSrc: 'media/clear.mov', trackId: 'over' },
    ...{
      timing: { start: 0.25, end: 2.25 },
      blend: 'screen',
      corners: { tl: [0.1, 0.1], tr: [0, 0], br: [0, 0], bl: [0, 0] },
    },
  },
];

/**
 * Two clips on one track that touch at 1.5 s without overlapping. "song" plays 1.5 s of its source
 * in 1.5 s, so its speed stays as it is, and its settings meet on purpose-made times: the fade in
 * ends at 0.25, the volume rises from 0.2 to 1.5 until second 1, the ducking by -12 covers 0.5 to
 * 1, and the fade out takes the last half second, from 1 to 1.5. "low" has no stretch of the
 * source given, only a pitch that goes from -3 to 4.
 */
const sounds: AgentClip[] = [
  {
    ...{ id: 'song', src: SOUND, trackId: 'music', timing: { start: 0, end: 1.5 } },
    video: {
      ...{ start: 0.5, end: 2, fadeIn: 0.25, fadeOut: 0.5, pan: -0.5 },
      volumeKeys: [
        { time: 0, volume: 0.2 },
        { time: 1, volume: 1.5, curve: 'smooth' },
      ],
      duck: { amount: -12, attack: 0.1, release: 0.2, ranges: [[0.5, 1]] },
    },
  },
  {
    ...{ id: 'low', src: SOUND, trackId: 'music', timing: { start: 1.5, end: 3.5 } },
    video: {
      pitchKeys: [
        { time: 0.5, pitch: -3 },
        { time: 1.5, pitch: 4 },
      ],
    },
  },
];

/** Groups in groups, the outer one twice as fast, with a transition and a text inside. */
const groups: AgentClip[] = [
  { id: 'outer', group: true, trackId: 'groups', timing: { start: 0.5, end: 3 }, groupSpeed: 2 },
  {
    ...{ id: 'middle', group: true, groupId: 'outer', timing: { start: 0.5, end: 2.5 } },
    ...{ placement: { x: 20, y: -30, scale: 0.7, rotation: 15 } },
    effects: [{ at: 0.5, duration: 1, effect: { preset: 'enter', transitionMotion: 'slide-left' } }],
  },
  { id: 'inner', group: true, groupId: 'middle', timing: { start: 0.5, end: 2 } },
  { id: 'first', src: CARD, groupId: 'inner', trackId: 'cards', timing: { start: 0.5, end: 1.5 } },
  {
    ...{
      id: 'second',
      src: 'media/member.png',
      groupId: 'inner',
      trackId: 'cards',
      timing: { start: 1, end: 2 },
    },
    transitionIn: { from: 'first', type: 'slide-up' },
  },
  {
    id: 'caption',
    groupId: 'inner',
    text: { content: 'Inside', bold: true },
    timing: { start: 0.75, end: 1.75 },
  },
  { id: 'heard', src: FILM, groupId: 'middle', timing: { start: 0.75, end: 1.75 } },
] as AgentClip[];

/**
 * Unlike the lists above, this one has no type, so the compiler infers pairs of numbers as plain
 * arrays and doesn't compare the fields with `AgentClip`; a misspelt field goes unnoticed here,
 * and the cast of `cutFilm` hides it too. "masked" has both kinds of mask at once, and two effects
 * that overlap: the colour lasts from 0 to 1, the rotation from 0.5 to 1.5, so both act for half a
 * second. "number" follows at 1.5 on the same track, where "masked" ends, while "plate" needs a
 * track of its own, as it lasts from 0 to 2.
 */
const looks = [
  {
    ...{ id: 'masked', src: CARD, trackId: 'looks', timing: { start: 0, end: 1.5 } },
    ...{ placement: { x: -40, y: 60, scale: 0.5, scaleX: 1.5, rotation: -30, flipX: true } },
    mask: {
      shape: 'polygon',
      points: [
        [0.1, 0.1],
        [0.9, 0.2],
        [0.5, 0.9],
      ],
      feather: 0.05,
      invert: true,
    },
    brushMask: {
      base: 'full',
      strokes: [
        {
          mode: 'erase',
          size: 0.3,
          points: [
            [0.5, 0.5],
            [0.7, 0.6],
          ],
        },
      ],
    },
    shadow: { color: '#112233', opacity: 0.5, blur: 8, distance: 6, angle: 300 },
    effects: [
      { at: 0, duration: 1, effect: { preset: 'color', saturation: 0.5, lut: colors.id, lutMix: 0.5 } },
      {
        at: 0.5,
        duration: 1,
        effect: { preset: 'rotate', rotateTo: 90, repeat: { mode: 'pingpong', count: 3 } },
      },
    ],
  },
  {
    ...{ id: 'number', trackId: 'looks', timing: { start: 1.5, end: 3.5 } },
    text: {
      ...{
        content: 'Over 100\nwords',
        warp: 'arc',
        warpBend: 40,
        align: 'left',
        reveal: 'words',
        outlineWidth: 3,
      },
      ...{
        count: { from: 0, to: 100, timing: 'clip' },
        runs: [{ start: 0, end: 4, color: '#ff0000', italic: true }],
      },
      ...{ outlines: [{ color: '#00ff00', width: 2, gap: 1, opacity: 1 }] },
    },
  },
  {
    ...{ id: 'plate', trackId: 'plates', timing: { start: 0, end: 2 } },
    text: {
      ...{ content: 'Name', background: '#224466', backgroundOpacity: 0.8 },
      label: { paddingX: 24, paddingY: 12, radius: 16, icon: CARD, iconSize: 40, gap: 8, side: 'left' },
    },
  },
];

/** In the short form of agents, on the files of `everyClip`. */
export const cutFilm = {
  ...{ width: 180, height: 320, fps: 24, duration: 5, output: { start: 0.5, end: 3.5 } },
  master: { gain: 0.8, limiter: true },
  tracks: [
    { id: 'music', kind: 'audio', role: 'music', gain: 0.7, pan: 0.2 },
    { id: 'film', name: 'Films' },
    { id: 'over', visible: false },
    { id: 'groups' },
    { id: 'looks' },
    { id: 'plates' },
  ],
  layers: [...films, ...sounds, ...groups, ...looks],
  scenes: [
    { id: 'early', name: 'Early', start: 0, end: 1.5, color: '#aa3377' },
    { id: 'late', name: 'Late', start: 1.5, end: 4 },
  ],
  markers: [
    { id: 'here', time: 0.5, color: '#33aa77' },
    { id: 'there', time: 2.25, name: 'There' },
  ],
  assetFolders: ['Pictures', 'Pictures/Old'],
  assets: [{ id: 'old', name: 'old.png', src: 'media/unused.png', folder: 'Pictures/Old' }],
  luts: [colors],
} as unknown as AgentProject;
