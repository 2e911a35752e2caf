/** 3D colour tables: reading `.cube` files, the project's entries, and looking a colour up. */
import { isIntegerIn, isRecord } from '../../base/checks.ts';
import { textStart } from '../../base/text-start.ts';
import { decodeBase64, encodeBase64 } from '../../formats/base64.ts';
import { t } from '../../language/i18n.ts';
import type { LutEntry, LutTable, Rgb } from '../../records/looks.ts';
import type { Project } from '../../records/project.ts';
import { heldEffects } from '../held-effects.ts';

/** Points along each axis of a stored table. */
export const MAX_LUT_SIZE = 33;
export const MAX_LUTS = 8;
/** Points along each axis of a table in a file. */
export const MAX_LUT_FILE_SIZE = 129;
/** The base64 characters that all tables of a project may hold together. */
export const MAX_LUT_BYTES = 4 * 1024 * 1024;
export const LUT_ID = /^lut-[a-z0-9-]{1,60}$/;

const MAX_NAME = 120;

/** A colour table ready to upload. As JSON it is only its id and size, so that cache keys stay short. */
export interface SceneLut extends LutTable {
  id: string;
}

export interface ParsedLut extends LutTable {
  /** Empty when the file names none. */
  name: string;
}

/** Reads the text of a `.cube` file. Larger tables are reduced to the size that projects store. */
export function parseCube(text: string): ParsedLut {
  let name = '';
  let size = 0;
  let low: number[] = [0, 0, 0];
  let high: number[] = [1, 1, 1];
  const values: number[] = [];
  for (const words of cubeLines(text)) {
    const [keyword, ...rest] = words as [string, ...string[]];
    if (keyword === 'TITLE') name = rest.join(' ').replace(/^"|"$/g, '').trim();
    else if (keyword === 'LUT_1D_SIZE') {
      throw new Error(t('1D LUT는 지원하지 않습니다. 3D .cube 파일을 사용하세요.'));
    } else if (keyword === 'LUT_3D_SIZE') size = Number(rest[0]);
    else if (keyword === 'DOMAIN_MIN') low = threeNumbers(rest);
    else if (keyword === 'DOMAIN_MAX') high = threeNumbers(rest);
    else if (!/^[A-Z_][0-9A-Z_]*$/.test(keyword)) {
      values.push(...threeNumbers(words));
      // No table is larger: the rest of an endless file needs no reading.
      if (values.length > 3 * MAX_LUT_FILE_SIZE ** 3) break;
    }
  }
  if (!isIntegerIn(size, 2, MAX_LUT_FILE_SIZE)) throw new Error(t('LUT 크기는 2~129입니다.'));
  if (values.length !== 3 * size ** 3) throw new Error(t('LUT 점 개수가 크기와 맞지 않습니다.'));
  const spans = high.map((end, channel) => end - low[channel]!);
  if (!spans.every((span) => span > 0)) throw formatFault();
  const table = Float32Array.from(values, (value, index) =>
    clampUnit((value - low[index % 3]!) / spans[index % 3]!),
  );
  return { name, ...storedTable(table, size) };
}

function* cubeLines(text: string): Generator<string[]> {
  for (const [written] of text.matchAll(/[^\r\n]+/g)) {
    const line = written.replace(/#.*/s, '').trim();
    if (line) yield line.split(/\s+/);
  }
}

function formatFault(): Error {
  return new Error(t('LUT 파일 형식 오류'));
}

function threeNumbers(words: readonly string[]): number[] {
  const numbers = words.slice(0, 3).map(Number);
  if (numbers.length < 3 || !numbers.every(Number.isFinite)) throw formatFault();
  return numbers;
}

function clampUnit(value: number): number {
  return Math.max(0, Math.min(1, value));
}

function storedTable(table: Float32Array, size: number): LutTable {
  if (size <= MAX_LUT_SIZE) {
    return { size, data: Uint8Array.from(table, (value) => Math.round(value * 255)) };
  }
  const data = new Uint8Array(3 * MAX_LUT_SIZE ** 3);
  const last = MAX_LUT_SIZE - 1;
  let at = 0;
  for (let z = 0; z <= last; z += 1) {
    for (let y = 0; y <= last; y += 1) {
      for (let x = 0; x <= last; x += 1) {
        for (const channel of interpolate(table, size, [x / last, y / last, z / last])) {
          data[at] = Math.round(clampUnit(channel) * 255);
          at += 1;
        }
      }
    }
  }
  return { size: MAX_LUT_SIZE, data };
}

/** The weighted mean of the eight points around a colour. */
function interpolate(values: ArrayLike<number>, size: number, rgb: Readonly<Rgb>): Rgb {
  const at = rgb.map((channel) => clampUnit(channel) * (size - 1));
  const base = at.map(Math.floor);
  const sum: Rgb = [0, 0, 0];
  for (let corner = 0; corner < 8; corner += 1) {
    let weight = 1;
    let index = 0;
    for (let axis = 2; axis >= 0; axis -= 1) {
      const next = (corner >> axis) & 1;
      const part = at[axis]! - base[axis]!;
      weight *= next ? part : 1 - part;
      index = index * size + base[axis]! + next;
    }
    // A weight of 0 also stands for points past the table's end.
    if (weight === 0) continue;
    for (let channel = 0; channel < 3; channel += 1) sum[channel]! += weight * values[index * 3 + channel]!;
  }
  return sum;
}

/** Looks a colour up in a table as the compositor's texture lookup does. */
export function sampleLut(data: Uint8Array, size: number, rgb: Readonly<Rgb>): Rgb {
  const [red, green, blue] = interpolate(data, size, rgb);
  return [red / 255, green / 255, blue / 255];
}

/** Made of the table alone, so that the same table always gets the same id. */
function lutId({ size, data }: LutTable): string {
  let hash = 0x811c9dc5;
  for (const byte of data) hash = Math.imul(hash ^ byte, 0x01000193);
  return `lut-${size}-${(hash >>> 0).toString(36)}-${data.length.toString(36)}`;
}

export function lutEntry(parsed: ParsedLut, fallbackName = 'LUT'): LutEntry {
  const name = parsed.name || fallbackName.trim() || 'LUT';
  return {
    id: lutId(parsed),
    name: textStart(name, MAX_NAME),
    size: parsed.size,
    data: encodeBase64(parsed.data),
  };
}

export function normalizeLuts(list: unknown): LutEntry[] {
  if (!Array.isArray(list) || list.length > MAX_LUTS) throw new Error(t('LUT는 최대 8개입니다.'));
  const taken = new Set<string>();
  let length = 0;
  return Array.from(list, (entry: unknown) => {
    const clean = isRecord(entry) && !taken.has(String(entry.id)) ? cleanEntry(entry) : null;
    if (!clean) throw new Error(t('LUT 정보 오류'));
    taken.add(clean.id);
    length += clean.data.length;
    if (length > MAX_LUT_BYTES) throw new Error(t('LUT 용량이 너무 큽니다.'));
    return clean;
  });
}

function cleanEntry({ id, name, size, data }: Record<string, unknown>): LutEntry | null {
  if (typeof id !== 'string' || !LUT_ID.test(id)) return null;
  if (typeof name !== 'string' || !name.trim() || name.length > MAX_NAME) return null;
  if (!isIntegerIn(size, 2, MAX_LUT_SIZE)) return null;
  if (typeof data !== 'string' || data.length !== 4 * size ** 3 || !/^[A-Za-z0-9+/]+$/.test(data))
    return null;
  return { id, name, size, data };
}

const tables = new WeakMap<LutEntry, SceneLut>();

/** The decoded table of a project's entry. Each entry is decoded once, and forgotten with it. */
export function resolveLut(project: Pick<Project, 'luts'>, id: string | undefined): SceneLut | null {
  const entry = project.luts?.find((lut) => lut.id === id);
  if (!entry) return null;
  const known = tables.get(entry);
  if (known) return known;
  const table: SceneLut = { id: entry.id, size: entry.size, data: decodeBase64(entry.data) };
  // Cache keys are made of whole scenes as JSON; the bytes must stay out of them.
  Object.defineProperty(table, 'toJSON', { value: () => ({ id: table.id, size: table.size }) });
  tables.set(entry, table);
  return table;
}

/**
 * Adds the tables that a project lacks. The id follows from the contents, so equal ones need no copy. Where there is no room, tables that
 * nothing uses make way, as nobody could delete them. Throws when the others would be more than a project holds.
 */
export function addLuts(
  project: Pick<Project, 'layers' | 'tracks' | 'luts'>,
  luts: readonly LutEntry[] = [],
): void {
  const { luts: before = [] } = project;
  const missing = luts.filter(({ id }) => !before.some((known) => known.id === id));
  if (!missing.length) return;
  const needed = usedLutIds(project);
  for (const { id } of luts) needed.add(id);
  const spare = before.filter(({ id }) => !needed.has(id));
  const leaving = spare.slice(0, Math.max(0, before.length + missing.length - MAX_LUTS));
  project.luts = normalizeLuts([...before.filter((lut) => !leaving.includes(lut)), ...missing]);
}

/** The tables that some colour correction of the project names. */
export function usedLutIds(project: Pick<Project, 'layers' | 'tracks'>): Set<string> {
  const lanes = (project.tracks ?? []).flatMap((track) => track.effectTracks ?? []);
  const ids = new Set<string>();
  for (const { effect } of [...project.layers, ...lanes].flatMap(heldEffects)) {
    if (effect.lut) ids.add(effect.lut);
  }
  return ids;
}
