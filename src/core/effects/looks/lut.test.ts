/*
 * Checks colour tables from `.cube` text through stored entries to sampled colours, then how a
 * project keeps and replaces them. Most cases start from a generated table that maps a colour to
 * itself, so an expected byte can be worked out from its point's position. The first group feeds
 * text to the parser; the second builds one entry from the same text and passes it, or altered
 * copies, to the project functions.
 */
import { describe, expect, test } from 'vitest';
import type { Project } from '../../records/project.ts';
import { addLuts, lutEntry, normalizeLuts, parseCube, resolveLut, sampleLut, usedLutIds } from './lut.ts';

/** The lines of a table that changes no colour. */
function identity(size: number, scale = 1): string {
  const lines: string[] = [];
  const at = (index: number) => (index / (size - 1)) * scale;
  for (let z = 0; z < size; z += 1) {
    for (let y = 0; y < size; y += 1) {
      // Red runs fastest and blue slowest, the order that `interpolate` counts on for its index.
      // The fourth word is surplus that the parser must ignore.
      for (let x = 0; x < size; x += 1) lines.push(`${at(x)} ${at(y)} ${at(z)} 1`);
    }
  }
  return lines.join('\r\n');
}
const small = `# made by hand\nLUT_3D_SIZE 2\nLUT_3D_INPUT_RANGE 0 1\n\n${identity(2)}`;

describe('reading .cube files', () => {
  test('skips comments, blank lines, other keywords and further words', () => {
    const parsed = parseCube(small);
    expect(parsed).toMatchObject({ name: '', size: 2 });
    // The id ends in the byte count in base 36: 2 × 2 × 2 points of 3 bytes are 24, written `o`.
    expect(lutEntry(parsed, 'Film')).toMatchObject({ id: 'lut-2-cy59j5-o', name: 'Film' });
    expect(parseCube(small.replace(/\r?\n/g, '\r'))).toEqual(parsed);
  });

  test('reads the title and the domain', () => {
    const parsed = parseCube(`TITLE "Deep  blue"\nDOMAIN_MAX 2 2 2\nLUT_3D_SIZE 2\n${identity(2, 2)}`);
    expect(parsed.name).toBe('Deep blue');
    expect(parsed.data).toEqual(parseCube(small).data);
  });

  test('reduces larger tables to 33 points a side', () => {
    const { size, data } = parseCube(`LUT_3D_SIZE 40\n${identity(40)}`);
    expect(size).toBe(33);
    // Point 16 of 0 to 32 lies at 0.5 on the red axis, and 127.5 rounds to 128.
    expect([...data.subarray(16 * 3, 16 * 3 + 3)]).toEqual([128, 0, 0]);
    expect([...data.subarray(-3)]).toEqual([255, 255, 255]);
  });

  test.each([
    ['LUT_3D_SIZE 2\nLUT_1D_SIZE 2', '1D LUT'],
    [identity(2), 'LUT 크기는 2~129입니다.'],
    ['LUT_3D_SIZE 130', 'LUT 크기는 2~129입니다.'],
    [`LUT_3D_SIZE 3\n${identity(2)}`, 'LUT 점 개수가'],
    [`lut_3d_size 2\n${identity(2)}`, 'LUT 파일 형식 오류'],
    [`DOMAIN_MAX 1 1 0\n${small}`, 'LUT 파일 형식 오류'],
    ['DOMAIN_MIN 0 0', 'LUT 파일 형식 오류'],
  ])('refuses %j', (text, message) => {
    // The size is checked after all lines are read, while a lower-case keyword fails at once
    // because it is parsed as numbers.
    expect(() => parseCube(text)).toThrow(message);
  });
});

describe('the tables of a project', () => {
  const entry = lutEntry(parseCube(small));

  test('are checked entry by entry', () => {
    expect(normalizeLuts([{ ...entry, other: 1 }])).toEqual([entry]);
    for (const list of [
      {},
      Array(9).fill(entry),
      [entry, entry],
      [{ ...entry, id: 'x' }],
      [{ ...entry, name: ' ' }],
      [{ ...entry, data: `${entry.data.slice(1)}=` }],
      [null],
    ]) {
      // The altered data keeps its 32 characters, so it is the `=` that is refused: 3 bytes a
      // point never need padding.
      expect(() => normalizeLuts(list)).toThrow('LUT');
    }
  });

  test('are decoded once, and their bytes stay out of cache keys', () => {
    const project = { luts: [entry] };
    const table = resolveLut(project, entry.id)!;
    expect(resolveLut(project, entry.id)).toBe(table);
    expect(JSON.stringify(table)).toBe(`{"id":"${entry.id}","size":2}`);
    expect(sampleLut(table.data, 2, [0.25, 0.5, 1])).toEqual([0.25, 0.5, 1]);
    expect(resolveLut(project, 'lut-none')).toBeNull();
  });

  test('that nothing uses make way for those that a pasted clip brings', () => {
    const named = (name: string) => ({ ...entry, id: `lut-${name}` });
    const inUse = (names: string) => ({
      layers: [{ effects: [...names].map((name) => ({ effect: { preset: 'color', lut: `lut-${name}` } })) }],
      luts: [...'abcdefgh'].map(named),
    });
    const project = inUse('ac') as never as Pick<Project, 'layers' | 'luts'>;
    addLuts(project, [named('b'), named('new')]);
    // Eight held and one missing is one too many. `b` stays because the paste names it too, so `d`
    // is the first entry that nothing needs.
    expect(project.luts!.map(({ id }) => id.slice(4))).toEqual([...'abcefgh', 'new']);
    expect(() => addLuts(inUse('abcdefgh') as never, [named('new')])).toThrow('LUT는 최대 8개입니다.');
  });

  test('are in use when a clip or a lane names them', () => {
    const range = (lut: string) => ({ effect: { preset: 'color', lut } });
    const project = {
      layers: [{ effects: [range('lut-a')] }, {}],
      tracks: [{ effectTracks: [{ effects: [range('lut-b'), { effect: {} }] }] }, {}],
    };
    expect([...usedLutIds(project as never)]).toEqual(['lut-a', 'lut-b']);
  });
});
