import { describe, expect, it, test } from 'vitest';
import { normalizeShape } from '../shape/shapes.ts';
import { shapeToSvg } from './svg-export.ts';
import { shapeFromSvg } from './svg-shape.ts';

const refusal = 'SVG 경로 형식 오류';
const svg = (inside: string, looks = 'viewBox="0 0 80 60"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${looks}>${inside}</svg>`;
const square = 'M0 0H10V10H0Z';
const [path, rect] = [`<path d="${square}"/>`, '<rect width="8" height="6"/>'];
const room = '<path d="M0 0h24v24H0z" fill="none"/>';

/** Positive for a loop that runs clockwise. */
const area = (loop: readonly (readonly number[])[]) =>
  loop.reduce((sum, [x, y], at) => {
    const [nextX, nextY] = loop[(at + 1) % loop.length]!;
    return sum + x! * nextY! - nextX! * y!;
  }, 0) / 2;

describe('the box of an imported shape', () => {
  it.each([
    ['viewBox="0 0 24 24"', 600, 600],
    ['viewBox="0, 0, 1600, 900" width="10"', 800, 450],
    ['', 800, 400],
    ['viewBox="0 0 0 0" width="50mm" height="50%"', 600, 600],
    ['width="-5" height="1e999"', 800, 400],
  ])('is fitted for %s', (looks, width, height) => {
    expect(shapeFromSvg(svg(path, looks))).toMatchObject({ width, height });
  });

  it('holds the drawing where its view puts it', () => {
    const shape = shapeFromSvg(svg(rect, 'viewBox="-4 -3 16 12"'), { maxWidth: 32, maxHeight: 1000 });
    expect(shape).toEqual({
      width: 32,
      height: 24,
      aspect: 16 / 12,
      fillRule: 'nonzero',
      paths: [
        [
          [8, 6],
          [24, 6],
          [24, 18],
          [8, 18],
        ],
      ],
    });
  });
});

describe('a filled drawing', () => {
  const counts = (inside: string, looks?: string) =>
    shapeFromSvg(svg(inside, looks)).paths!.map((loop) => loop.length);
  const plain = 'viewBox="0 0 800 600"';

  it.each([
    ['every drawn element', `${path}${rect}<polygon points="0,0 1,0 1,1"/><g><g/></g>`, [5, 4, 3]],
    ['circles, by their size', '<circle r="100"/><ellipse rx="5" ry="1"/>', [112, 64]],
    ['rounded corners', '<rect width="50" height="50" rx="10"/>', [36]],
    [
      'what a use shows',
      `<defs><path id="a" d="${square}"/></defs><use href="#a"/><use xlink:href="#a"/>`,
      [5, 5],
    ],
    [
      'nothing from other files',
      `${rect}<use href="other.svg#a"/><image href="http://example.com/a.png"/>`,
      [4],
    ],
    ['nothing hidden', `${rect}<g display="none">${path}</g><path visibility="hidden"/>`, [4]],
    [
      'nothing but areas',
      `${rect}<line x2="5"/><text>a</text><script>alert(1)</script><style>*{}</style>`,
      [4],
    ],
    ['no circle of an unknown size', `${rect}<circle r="10px"/>`, [4]],
    ['rects without a fill', `${rect}<rect width="1" height="1" fill="none" stroke="red"/>`, [4, 4]],
    ['elements with a prefix', `${rect}<s:g><s:path d="${square}"/></s:g>`, [4, 5]],
  ])('takes %s', (_, inside, loops) => {
    expect(counts(inside, `${plain} xmlns:xlink="http://www.w3.org/1999/xlink"`)).toEqual(loops);
  });

  it('adds up where its elements lie over each other, but keeps the holes of each', () => {
    // A moon drawn counterclockwise with a crater in it, over a clockwise sky, and a star apart from the moon.
    const moon = 'M10 10V50H50V10zM20 20H40V40H20z';
    const star = 'M60 10H70V20H60z';
    const text = svg(`<rect width="80" height="60"/><path fill="#ffee88" d="${moon}${star}"/>`, plain);
    expect(shapeFromSvg(text).paths!.map(area)).toEqual([4800, 1600, -400, 100]);
  });

  it('adds up by the even-odd rule too, where each loop in another one is a hole', () => {
    // Two frames that lie over each other, all of their loops drawn clockwise.
    const ring = (x: number) => `M${x} 0H${x + 40}V40H${x}zM${x + 10} 10H${x + 30}V30H${x + 10}z`;
    const text = svg(`<g fill-rule="evenodd"><path d="${ring(0)}"/><path d="${ring(20)}"/></g>`, plain);
    const { fillRule, paths } = shapeFromSvg(text);
    expect([fillRule, paths!.map(area)]).toEqual(['nonzero', [1600, -400, 1600, -400]]);
  });

  it.each<[string, string, boolean[]]>([
    ['a figure of eight', 'M0 0L40 40V0L0 40z', [true, true, true, false]],
    ['a star', 'M20 0L32 38L0 14H40L8 38z', [true, false, true, false]],
    ['two squares', 'M0 0H25V40H0zM15 0H40V40H15z', [true, false, true, false]],
    ['squares that share a side', 'M0 0H20V40H0zM20 0H40V40H20z', [true, true, true, true]],
  ])('keeps the holes of %s, but not those that others cover', (_, crossing, own) => {
    const isFilled = ([x, y]: [number, number], paths: readonly (readonly (readonly number[])[])[]) =>
      paths
        .flatMap((points) => points.map((point, at) => [points.at(at - 1)!, point] as const))
        .filter(([from, to]) => from[1]! > y !== to[1]! > y)
        .filter(([from, to]) => from[0]! + ((y - from[1]!) / (to[1]! - from[1]!)) * (to[0]! - from[0]!) < x)
        .reduce((turns, [from, to]) => turns + Math.sign(to[1]! - from[1]!), 0) !== 0;
    const drawing = (beside: string) =>
      shapeFromSvg(
        svg(`<g fill-rule="evenodd"><path d="${crossing}"/><path d="${beside}"/></g>`, 'viewBox="0 0 40 40"'),
      );
    const seen = (beside: string) => {
      const { width, fillRule, paths } = drawing(beside);
      expect(fillRule).toBe('nonzero');
      const at = (x: number, y: number) => isFilled([(x / 40) * width!, (y / 40) * width!], paths!);
      return [at(5.5, 15), at(21, 19.5), at(34, 15), at(20.5, 35)];
    };
    expect(seen('M1 1h1v1h-1z')).toEqual(own);
    expect(seen('M0 0H40V40H0z')).toEqual([true, true, true, true]);
  });

  it('looks as its style sheets say', () => {
    const sheet = `<style>/* .a{fill:red} */ .line, #b { fill: none; stroke: #000 } .gone{display:none}
      <![CDATA[ rect{fill:none} .even{fill-rule:evenodd} .line{fill:transparent}]]></style>`;
    const drawn = `<path class="even" d="${square}"/><rect width="9" height="9"/><path class="gone" d="M"/>`;
    expect(shapeFromSvg(svg(sheet + drawn, plain))).toMatchObject({ fillRule: 'evenodd', paths: [{}] });
    for (const line of ['class="big line"', 'id="b"']) {
      expect(() => shapeFromSvg(svg(`${sheet}${path}<path ${line} d="${square}"/>`))).toThrow(refusal);
    }
  });

  it.each(['style="stroke:none; fill:none"', 'opacity="0"', 'style="fill-opacity:0%"'])(
    'leaves out what has no colour at all: %s',
    (looks) => {
      expect(counts(room + path, plain)).toEqual([5]);
      expect(counts(`<g ${looks}><rect width="24" height="24"/></g>${path}`, plain)).toEqual([5]);
    },
  );

  it('moves elements by all transforms around them', () => {
    const inside = `<g transform="translate(10 0)"><use href="#a" x="5" transform="scale(2)"/></g>
      <defs><g id="a" transform="translate(1 1)">${path}</g></defs>`;
    expect(shapeFromSvg(svg(inside, plain)).paths![0]![0]).toEqual([22, 2]);
  });

  it.each([
    ['no drawing', '<g/>'],
    ['everything hidden', `<g display="none">${path}</g>`],
    ['a stroked line beside others', `${path}<path fill="none" stroke="red" d="M0 0L1 1L2 2"/>`],
    ['outlines alone', '<g fill="none" stroke="red"><circle r="5"/><rect width="9" height="9"/></g>'],
    ['an outline by its style', `${path}<path style="fill:none;stroke:#000" d="M0 0L1 1L2 2"/>`],
    ['points far outside', '<path d="M0 0L9 0L9 5000z"/>'],
    ['endless curves', '<g transform="scale(1.5)"><path d="M0 0Q1 1e308 9 9L0 9z"/></g>'],
    ['a broken transform', `${path}<g transform="scale(a)"/>`],
    ['a rect with a unit', `${path}<rect width="10px" height="1"/>`],
    ['a missing target', '<use href="#a"/>'],
    ['a symbol', `<symbol id="a">${path}</symbol><use href="#a"/>`],
    ['a circle of uses', '<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>'],
    ['a path without data', `${rect}<path/>`],
    ['too deep a tree', '<g>'.repeat(129) + path + rect + '</g>'.repeat(129)],
    ['a chain of too many groups', '<g>'.repeat(128) + path + '</g>'.repeat(128)],
    ['broken markup', '<g>'],
  ])('is refused with %s', (_, inside) => {
    expect(() => shapeFromSvg(svg(inside))).toThrow(refusal);
  });

  it('has one fill rule', () => {
    const even = `<path fill-rule="evenodd" d="${square}"/>`;
    expect(shapeFromSvg(svg(even + room)).fillRule).toBe('evenodd');
    expect(() => shapeFromSvg(svg(even + path))).toThrow(/서로 다른 채우기 규칙/);
  });

  it('is read in a bounded time, however often its parts are used', { timeout: 20_000 }, () => {
    const uses = (id: string) => `<use href="#${id}"/>`.repeat(100);
    const group = (id: string, inside: string) => `<g id="${id}">${inside}</g>`;
    const doubling = group('a', uses('b')) + group('b', uses('c')) + group('c', '<circle r="0"/>');
    expect(() => shapeFromSvg(svg(`<defs>${doubling}</defs>${uses('a')}`))).toThrow(refusal);
    // Hatching, whose lines all lie beside each other.
    const lines = Array.from({ length: 130_000 }, (_, at) => `L${(at % 2) * 80} ${at / 2000}`).join('');
    const hatched = `<g fill-rule="evenodd">${`<path d="M0 0${lines}z"/>`.repeat(2)}</g>`;
    expect(shapeFromSvg(svg(hatched)).paths).toHaveLength(2);
    const long = `<path id="a" d="${'M0 0'.repeat(100_000)}${square}"/>`;
    expect(() => shapeFromSvg(svg(`<defs>${long}</defs>${uses('a')}`))).toThrow(refusal);
    expect(() => shapeFromSvg(svg(' '.repeat(4 * 1024 * 1024)))).toThrow(refusal);
  });
});

describe('a drawing of one line', () => {
  const line = (looks: string, groups = '', inside = `<path d="M0 0L8 6" fill="none" ${looks}/>`) =>
    svg(`<g ${groups}><g>${inside}</g></g>`, 'viewBox="0 0 80 60"');

  it('becomes an open path with its stroke', () => {
    const text = line('stroke="#FF0000" stroke-width="3"', 'stroke-linecap="round" transform="rotate(90)"');
    const shape = shapeFromSvg(text);
    expect(shape).toEqual({
      width: 800,
      height: 600,
      aspect: 4 / 3,
      closed: false,
      fillEnabled: false,
      strokeEnabled: true,
      stroke: '#FF0000',
      strokeOpacity: 1,
      strokeWidth: 30,
      strokeStyle: 'solid',
      strokeDashOffset: 0,
      strokeCap: 'round',
      strokeJoin: 'miter',
      strokeMiterLimit: 4,
      paths: [[expect.anything(), [expect.closeTo(-60), expect.closeTo(80)]]],
    });
    expect(normalizeShape({ ...shape, type: 'path' }).strokeWidth).toBe(30);
  });

  it.each([
    ['<line x2="5" stroke="#000000"/>', 2],
    ['<polyline points="0 0 1 1 2 0" fill="none" stroke="#000000"/>', 3],
  ])('may be %s', (inside, points) => {
    expect(shapeFromSvg(line('', '', inside)).paths![0]).toHaveLength(points);
  });

  it.each([
    ['8 4', 'dash', undefined],
    ['1,2 3', 'custom', [10, 20, 30]],
    ['0 0', 'solid', undefined],
    ['none', 'solid', undefined],
    ['0.01 6', 'custom', [0.1, 60]],
  ])('keeps dashes of %s', (dashes, strokeStyle, strokeDashArray) => {
    const shape = shapeFromSvg(line(`stroke="#000000" stroke-width="2" stroke-dasharray="${dashes}"`));
    expect([shape.strokeStyle, shape.strokeDashArray]).toEqual([strokeStyle, strokeDashArray]);
  });

  it.each([
    ['stroke="red"'],
    ['stroke="#f00"'],
    ['stroke="#ff0000" class="a"'],
    ['stroke="#ff0000" stroke-width="1e9"'],
    ['stroke="#ff0000" stroke-dasharray="1px"'],
    ['stroke="#ff0000" stroke-dasharray="-1 1"'],
    ['stroke="#ff0000" stroke-dashoffset="1"'],
    ['stroke="#ff0000" stroke-linejoin="arcs"'],
    ['stroke="#ff0000" stroke-opacity="50%"'],
    ['stroke="#ff0000" transform="scale(2 1)"'],
    ['stroke="#ff0000" transform="scale(0)"'],
    [''],
  ])('is refused with %s', (looks) => {
    expect(() => shapeFromSvg(line(looks))).toThrow(refusal);
  });

  it('is refused in a document that is transformed as a whole', () => {
    const inside = '<line x2="5" stroke="#000000"/>';
    expect(() => shapeFromSvg(svg(inside, 'transform="scale(1)"'))).toThrow(refusal);
  });

  it('comes back from an export as it was', () => {
    const shape = normalizeShape({
      type: 'path',
      width: 800,
      height: 600,
      closed: false,
      fillEnabled: false,
      paths: [
        [
          [0, 0],
          [800, 600],
          [800, 0],
        ],
      ],
      strokeWidth: 12,
      strokeStyle: 'dot',
      strokeDashOffset: 5,
      strokeCap: 'butt',
      strokeJoin: 'miter',
      strokeMiterLimit: 10,
    });
    for (const blend of [null, 'multiply'] as const) {
      const { aspect, ...back } = shapeFromSvg(shapeToSvg(shape, { blend }));
      expect(aspect).toBe(4 / 3);
      expect(shape).toMatchObject(back);
    }
  });
});

test.each([
  ['solid', {}, { strokeStyle: 'solid' }],
  ['dashed', { strokeStyle: 'dash', strokeDashOffset: 3 }, { strokeStyle: 'dash', strokeDashOffset: 6 }],
  ['dotted', { strokeStyle: 'dot' }, { strokeStyle: 'dot' }],
  ['with round inner corners', { innerRadius: 20 }, { strokeStyle: 'solid' }],
  ['around a clear fill', { fillEnabled: true, fillOpacity: 0 }, { strokeStyle: 'solid' }],
  ['of its own', { strokeStyle: 'custom', strokeDashArray: [5, 1] }, { strokeDashArray: [10, 2] }],
])('an exported shape without a fill comes back with its border: %s', (_, looks, wanted) => {
  const star = { type: 'star', fillEnabled: false, stroke: '#aa0000', strokeWidth: 12, strokeOpacity: 0.5 };
  for (const blend of [null, 'screen'] as const) {
    const back = shapeFromSvg(shapeToSvg({ ...star, ...looks }, { blend }));
    expect(back).toMatchObject({
      ...{ width: 800, height: 600, fillEnabled: false, strokeEnabled: true, strokeWidth: 24 },
      ...{ stroke: '#aa0000', strokeOpacity: 0.5, paths: [{ length: 11 }], ...wanted },
    });
    expect(normalizeShape({ ...back, type: 'path' }).closed).not.toBe(false);
  }
});

test.each([
  ['drawn as a picture', { rasterSrc: 'data:image/png;base64,AAAA' }],
  ['without any opacity', {}],
])('an exported shape comes back %s', (_, options) => {
  const shape = { type: 'star', strokeEnabled: false, fillOpacity: 0 };
  expect(shapeFromSvg(shapeToSvg(shape, options)).paths).toMatchObject([{ length: 11 }]);
});

describe('an exported arrow', () => {
  const arrow = normalizeShape({
    type: 'path',
    closed: false,
    width: 200,
    height: 100,
    stroke: '#Aa0000',
    paths: [
      [
        [0, 50],
        [200, 50],
      ],
    ],
    endArrow: { type: 'triangle', scale: 1.5 },
    paint: { fills: [{ type: 'image', src: '그림 "1".png' }] },
  });
  const rasterSrc = 'data:image/png;base64,AAAA';
  const rasterBounds = { x: -2, y: 0, width: 220, height: 100 };

  it.each([
    ['as lines', { arrowVector: true }],
    ['as a picture', { rasterSrc }],
    ['as a picture that reaches out of the box', { rasterSrc, rasterBounds }],
  ])('is restored from one drawn %s, and only while its file is unchanged', (_, options) => {
    const text = shapeToSvg(arrow, options);
    const restored = shapeFromSvg(`\n${text}\n`);
    expect(JSON.stringify(restored.vimbrelShape)).toBe(JSON.stringify(arrow));
    expect(restored).toMatchObject(arrow);
    const changed = [
      text.replace('stroke-linecap="round"', 'stroke-linecap="butt"').replace('AAAA', 'AAAB'),
      `<?xml version="1.0"?>${text}`,
      text.replace('vimbrel-arrow="1"', 'vimbrel-arrow="2"').replace('vimbrel-shape', 'vimbrel-form'),
    ];
    for (const other of changed) {
      expect(() => shapeFromSvg(other)).toThrow(/^화살표 SVG가 변경되었거나/);
    }
  });

  it('stays a picture when it was exported without its record', () => {
    for (const options of [{ omitArrowMetadata: true }, { blend: 'screen' as const }]) {
      const text = shapeToSvg(arrow, { rasterSrc, ...options });
      expect(() => shapeFromSvg(text)).toThrow(/^화살표 SVG가 변경되었거나/);
    }
  });
});
