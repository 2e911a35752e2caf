/*
 * Builds one document that uses many features at once, then damages it place by place to see how
 * checking, saving and salvaging cope. A recursive walk lists the path to each value in that
 * document. The first sweep puts wrong values at those paths and accepts either a clear refusal or
 * a document that can be saved, while the second breaks one place at a time and expects the rest
 * back. Each round works on a fresh clone, and failures gather in a list compared with an empty
 * one at the end, so one run names every bad place. The last tests feed in single cases: huge
 * lists, a folder name full of slashes and circles of ids.
 */
import { expect, it } from 'vitest';
import { clone, setOwn } from '../base/clone.ts';
import { normalizeProject } from './project.ts';
import { validateProjectStructure } from './project-validation.ts';
import { salvageProject } from './salvage.ts';
import { MP4, PNG, savable, testClip, testProject, WAV } from './testing.ts';

const range = (id: string, clipId: string, effect: object) => ({ id, clipId, start: 1, end: 2, effect });

/** One of everything that a document may hold. */
function everything(): object {
  // The ids here must agree with the tracks and scenes returned below: picture lies on t, video on
  // u and in scene s. The member may start at -1 with preroll because it has a group;
  // memberProblems reports preroll on a clip without one.
  const layers = [
    testClip('picture', {
      trackId: 't',
      timing: { start: 0, end: 4 },
      corners: { tl: [0.1, 0] },
      mask: { shape: 'ellipse', x: 0, y: 0, width: 1, height: 1 },
      brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.1, points: [[0, 0]] }] },
      shadow: {},
      blend: 'multiply',
      light: {},
      sprite: { columns: 2, rows: 2, actions: [{ id: 'run', name: 'Run', from: 0, to: 1 }] },
      alphaSelection: { mode: 'image' },
      effects: [
        { effect: { preset: 'pin', pins: [{ id: 'p', u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false }] } },
      ],
      transitionIn: { from: 'video', type: 'dissolve' },
    } as never),
    testClip('video', {
      trackId: 'u',
      sceneId: 's',
      sceneOverflow: true,
      video: {
        start: 1,
        end: 5,
        freeze: 2,
        fadeIn: 1,
        pan: 0.5,
        pitch: 1,
        volumeKeys: [{ time: 0, volume: 1, curve: 'smooth', bend: 0.5 }],
        pitchKeys: [{ time: 0, pitch: 1 }],
        duck: { ranges: [[1, 2, -6]] } as never,
      },
    }),
    testClip('group', {
      group: true,
      groupSpeed: 2,
      groupOrigin: 0,
      frame: { x: 0, y: 0, width: 99, height: 99 },
    }),
    testClip('member', { groupId: 'group', timing: { start: -1, end: 3, preRoll: true } }),
    testClip('text', { text: { content: 'Text', runs: [{ start: 0, end: 2, color: '#ff0000' }] } as never }),
    testClip('shape', {
      dimensions: { width: 400, height: 300 },
      shape: { type: 'star', paint: { fills: [{ type: 'linear' }] } } as never,
    }),
    testClip('lamp', { lamp: {} as never }),
    testClip('focus', { focus: {} as never }),
  ];
  // The range from 1 to 2 lies within the picture's 0 to 4, and the track t that holds the effect
  // is also the picture's own.
  const effects = [
    range('move', 'picture', {
      preset: 'move',
      movePath: {
        type: 'bezier',
        controls: [
          { x: 1, y: 1 },
          { x: 2, y: 2 },
        ],
      },
      animation: { progress: [{ time: 0, value: 0, curve: 'linear' }] },
      repeat: { mode: 'repeat', count: 2 },
    }),
  ];
  // 300 frames at 30 per second make 10 seconds, which is where the scene ends.
  return {
    width: 1280,
    fps: 30,
    durationInFrames: 300,
    layers,
    tracks: [
      { id: 't', gain: 1, pan: 0.5, role: 'voice', effectTracks: [{ id: 'fx', effects }] },
      { id: 'u' },
    ],
    scenes: [
      {
        id: 's',
        name: 'Scene',
        start: 0,
        end: 10,
        color: '#ffffff',
        bounds: { x: 0, y: 0, width: 9, height: 9 },
      },
    ],
    output: { start: 0, end: 5 },
    master: { gain: 3 },
    markers: [{ id: 'm1', time: 1, name: 'Here' }],
    fonts: [{ id: 'userfont-1', name: 'Font', src: 'data:font/ttf;base64,AAAA' }],
    assetFolders: ['Logos'],
    assets: [
      { id: 'sound', src: WAV, video: { duration: 4 }, folder: 'Logos/2024' },
      {
        id: 'scene',
        src: PNG,
        scenePath: 'scene/Intro',
        scene: { layers: [testClip('a')], durationInFrames: 9 },
      },
    ],
    selectedLayerId: 'text',
  };
}

/** The paths to every value inside. */
function paths(value: unknown, path: string[] = []): string[][] {
  // typeof null is 'object' too, so null needs its own test to end the walk as a leaf.
  if (typeof value !== 'object' || value === null) return [path];
  // A container comes before its members, and the root gives the empty path: { a: [1] } yields [],
  // ['a'] and ['a', '0'].
  return [path, ...Object.entries(value).flatMap(([key, member]) => paths(member, [...path, key]))];
}

/**
 * Functions, so that each use gets a new value and nothing done to one carries over to the next.
 * JSON.parse is needed for the `__proto__` entry: it makes an own key of that name, where a
 * literal would set the prototype instead.
 */
const hostile: (() => unknown)[] = [
  () => null,
  () => undefined,
  () => Number.NaN,
  () => Infinity,
  () => -1,
  () => 1e15,
  () => true,
  () => '',
  () => 'constructor',
  () => '__proto__',
  () => 'a'.repeat(1e5),
  () => [],
  () => [null],
  () => ({}),
  () => ({ length: 1e9 }),
  () => JSON.parse('{"__proto__": {"polluted": true}, "constructor": {"prototype": {"polluted": true}}}'),
  () => ({ toString: 1, valueOf: null }),
];

// If this fails, the sweeps below prove little, since they would start from a document that is
// refused or loses parts by itself.
it('accepts the document that the others are made from', () => {
  const project = savable(everything() as never);
  expect(project.layers).toHaveLength(8);
  expect(project.tracks![0]!.effectTracks![0]!.effects).toHaveLength(1);
});

it('refuses wrong values with a message, wherever they stand, or makes a sound document of them', () => {
  const base = everything();
  const failures: string[] = [];
  // The first path is the root, which has no parent to write into, so it is dropped.
  for (const [number, path] of paths(base).slice(1).entries()) {
    for (const [index, make] of hostile.entries()) {
      // Every second value at each place, and the others at the next one.
      if ((number + index) % 2) continue;
      const document = clone(base);
      // Walks to the object that holds the last key: for layers.0.timing.start that is the timing
      // object.
      const target = path
        .slice(0, -1)
        .reduce<Record<string, unknown>>((at, key) => at[key] as never, document as never);
      setOwn(target, path.at(-1)!, make());
      const place = `${path.join('.')} = #${index}`;
      try {
        // The result is not looked at; only a throw counts here, as this check must cope with any
        // input.
        validateProjectStructure(document);
      } catch (error) {
        failures.push(`${place}: the check of the structure threw ${error}`);
      }
      try {
        savable(document as never);
      } catch (error) {
        // A refusal is fine as long as it is a plain error with a message of its own.
        const { message } = error as Error;
        // Not a refusal but a slip of ours, or a document that can't be read again.
        const isSlip = error instanceof TypeError || error instanceof RangeError || !message;
        if (isSlip || /^(Normalising|Reading) /.test(message)) failures.push(`${place}: ${message}`);
      }
    }
  }
  // A new object would show this property if a write had gone through to Object.prototype.
  expect({}).not.toHaveProperty('polluted');
  expect(failures).toEqual([]);
});

it('gives back all but the damaged part, wherever that stands', () => {
  const base = everything();
  const ids = savable(base as never).layers.map(({ id }) => id);
  const failures: string[] = [];
  for (const path of paths(base).slice(1)) {
    const document = clone(base);
    const target = path
      .slice(0, -1)
      .reduce<Record<string, unknown>>((at, key) => at[key] as never, document as never);
    // Turning this object into a string throws a TypeError, so code that puts the value into a
    // message unchecked fails as well.
    target[path.at(-1)!] = { toString: 1 };
    const [list, index] = path;
    // With the whole list of layers replaced, no clip can come back.
    if (list === 'layers' && index === undefined) continue;
    // The clip that may be lost: damage at layers.3.groupId excuses only the clip at index 3, the
    // member. Outside the layers this is false, which equals no id, so there every clip must
    // survive.
    const own = list === 'layers' && ids[Number(index)];
    try {
      const { project, damaged } = salvageProject(document);
      // Saving the salvaged project again also proves that it is valid; a throw here lands in the
      // catch and counts as a failure.
      const gone = ids.filter((id) => !savable(project).layers.some((clip) => clip.id === id));
      if (gone.some((id) => id !== own) || damaged.length > 2)
        failures.push(`${path.join('.')}: ${gone} ${damaged}`);
    } catch (error) {
      failures.push(`${path.join('.')}: ${error}`);
    }
  }
  expect(failures).toEqual([]);
});

it('gives back an output range behind all clips, and writes texts without their font in the usual one', () => {
  const font = { id: 'userfont-1', name: 'Font', src: 'data:font/ttf;base64,AAAA' };
  const text = { content: 'Text', fontFamily: font.id } as never;
  const output = { start: 0, end: 8 };
  const whole = testProject([testClip('a', { text, timing: { start: 0, end: 4 } })], {
    output,
    fonts: [font],
  });
  // The clip ends at 4 but the output runs to 8, and must come back uncut. Only the font is
  // reported, by its name rather than its id.
  const { project, damaged } = salvageProject({ ...whole, fonts: [{ ...font, src: 'lost' }] });
  expect([project.output, project.layers[0]!.text!.fontFamily, damaged]).toEqual([
    output,
    'sans-serif',
    ['Font'],
  ]);
});

it.each(['layers', 'tracks', 'assets', 'markers', 'fonts'])('believes no claim of a billion %s', (list) => {
  // The array has a length but no elements, so it costs almost nothing to make, while a loop over
  // its length would take a billion steps. The computed key comes last and so replaces the empty
  // layers when the list is layers.
  const document = { layers: [], durationInFrames: 9, [list]: new Array(1e9) };
  expect(() => normalizeProject(document)).toThrow();
});

it('refuses a folder name of a million slashes at once', () => {
  const assetFolders = [`a${'/'.repeat(1e6)}b`];
  // Naming the message keeps some other error, such as an overflowing stack, from passing as the
  // refusal.
  expect(() => normalizeProject({ layers: [], durationInFrames: 9, assetFolders })).toThrow(
    '에셋 폴더 정보 오류',
  );
});

it('follows no circle of ids', () => {
  // Each clip has a track to itself, so that the rule against mixed tracks stays out of play. From
  // a the way leads to b, c and back to a, and a is the first in document order to be reported.
  const member = (id: string, groupId: string) => testClip(id, { group: true, groupId, trackId: id });
  const circle = { durationInFrames: 9, layers: [member('a', 'b'), member('b', 'c'), member('c', 'a')] };
  expect(() => normalizeProject(circle)).toThrow('Cyclic group: a');
  // The shortest circle: each clip names itself as its source.
  const contours = ['a', 'b'].map((id) =>
    testClip(id, { src: MP4, followContour: { sourceId: id } as never }),
  );
  expect(() => normalizeProject({ durationInFrames: 9, layers: contours })).toThrow();
});
