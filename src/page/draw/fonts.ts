/**
 * The fonts that a project brings along, and the loading of every font before a text is drawn with it: a canvas
 * doesn't load fonts by itself. A version counts what was installed or removed, for those who keep drawn texts.
 */

import { allEnded } from '#core/base/all-ended.ts';
import { textStart } from '#core/base/text-start.ts';
import { fontCss, fontsOf } from '#core/graphics/text/text-fonts.ts';
import { t } from '#core/language/i18n.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import type { ProjectFont } from '#core/records/project.ts';

/** File name extensions and their media types. */
export const FONT_TYPES: ReadonlyMap<string, string> = new Map([
  ['ttf', 'font/ttf'],
  ['otf', 'font/otf'],
  ['woff', 'font/woff'],
  ['woff2', 'font/woff2'],
]);
export const MAX_FONT_BYTES = 50 * 1024 * 1024;

type Status = 'loading' | 'ready' | 'error';

/** The latest registration of a font id. */
interface Request {
  name: string;
  status: Status;
  ready: Promise<FontFace | null>;
}

type UsedFonts = Pick<TextRecord, 'content' | 'fontFamily' | 'runs'>;

const GENERIC = new Set(['sans-serif', 'serif', 'monospace']);
const registrations = new Map<string, Promise<FontFace | null>>();
const requests = new Map<string, Request>();
const families = new Map<string, { status: Status }>();
const observed = new WeakSet<FontFace>();
let version = 0;

export function textFontVersion(): number {
  return version;
}

function unquoted(family: string): string {
  return family.replace(/^"|"$/g, '');
}

/** The first family of a font's CSS list. */
function familyOf(id: string): string {
  return unquoted(fontCss(id).split(',')[0]!);
}

/** The page's faces by family: there are hundreds, and every text asks in every frame. */
let faces = { size: -1, version: -1, byFamily: new Map<string, FontFace[]>() };

function facesOf(id: string): readonly FontFace[] {
  const { size } = document.fonts;
  if (faces.size !== size || faces.version !== version) {
    const byFamily = new Map<string, FontFace[]>();
    for (const face of document.fonts) {
      const family = unquoted(face.family);
      const known = byFamily.get(family);
      if (known) known.push(face);
      else byFamily.set(family, [face]);
    }
    faces = { size, version, byFamily };
  }
  return faces.byFamily.get(familyOf(id)) ?? [];
}

/**
 * A face whose file didn't come, as without a network, stays failed for as long as its rule stands. Puts the rules of such faces
 * there anew, so that their files are asked for again. Others stay loaded.
 */
function renewFailedFaces(id: string): void {
  const failed = facesOf(id).filter(({ status }) => status === 'error');
  if (!failed.length) return;
  const isFailed = ({ style }: CSSFontFaceRule) =>
    unquoted(style.getPropertyValue('font-family')) === familyOf(id) &&
    failed.some(
      ({ weight, unicodeRange }) =>
        style.getPropertyValue('font-weight') === weight &&
        style.getPropertyValue('unicode-range') === unicodeRange,
    );
  for (const sheet of document.styleSheets) {
    for (const [index, rule] of Array.from(sheet.cssRules).entries()) {
      if (!(rule instanceof CSSFontFaceRule && isFailed(rule))) continue;
      const { cssText } = rule;
      sheet.deleteRule(index);
      sheet.insertRule(cssText, index);
    }
  }
  faces.size = -1;
}

function observe(face: FontFace): void {
  if (observed.has(face)) return;
  observed.add(face);
  version += 1;
}

/** Puts a face in the place of any other of its family. */
function install(face: FontFace): void {
  if (document.fonts.has(face)) return;
  const id = unquoted(face.family);
  for (const old of facesOf(id)) document.fonts.delete(old);
  document.fonts.add(face);
  // Also for a face that was there before and comes back.
  observed.add(face);
  version += 1;
  if (families.get(id)?.status !== 'loading') families.delete(id);
}

/**
 * Reads a font file; the browser's own reader is the test of its content. A variable font has all its weights: taken for one of
 * usual weight, it would never be bold.
 */
async function createFace(id: string, bytes: ArrayBuffer): Promise<FontFace> {
  const face = await new FontFace(id, bytes, { weight: 'auto' }).load().catch(() => null);
  // Some browsers don't know the word.
  return face ?? new FontFace(id, bytes).load();
}

async function fetchFace(font: Pick<ProjectFont, 'id' | 'src'>, failure: string): Promise<FontFace> {
  const answer = await fetch(font.src);
  if (!answer.ok) throw new Error(failure);
  return createFace(font.id, await answer.arrayBuffer());
}

/** Checks and installs a font file that a person adds to the project. */
export async function readFontFile(file: File): Promise<{ id: string; name: string; blob: Blob }> {
  const dot = file.name.lastIndexOf('.');
  const type = dot < 0 ? undefined : FONT_TYPES.get(file.name.slice(dot + 1).toLowerCase());
  if (!type) throw new Error(t('TTF · OTF · WOFF · WOFF2 글꼴 파일을 선택하세요.'));
  if (file.size > MAX_FONT_BYTES) throw new Error(t('글꼴 파일은 50MB 이하만 사용할 수 있습니다.'));
  const bytes = await file.arrayBuffer();
  const id = `userfont-${crypto.randomUUID()}`;
  try {
    install(await createFace(id, bytes));
  } catch (cause) {
    throw new Error(t('글꼴 파일을 읽지 못했습니다. 다른 파일을 선택하세요.'), { cause });
  }
  const name = textStart(file.name.slice(0, dot).trim(), 120);
  return { id, name: name || id, blob: new Blob([bytes], { type }) };
}

/** Registers a project's fonts. Tells for each whether it can be used; never fails as a whole. */
export function registerFonts(fonts: readonly ProjectFont[] = []): Promise<boolean[]> {
  return Promise.all(fonts.map(register));
}

async function register(font: ProjectFont): Promise<boolean> {
  const key = `${font.id}\n${font.src}`;
  let ready = registrations.get(key);
  if (!ready) {
    ready = fetchFace(font, 'Cannot load font').catch(() => {
      // Another try may succeed.
      registrations.delete(key);
      return null;
    });
    registrations.set(key, ready);
  }
  const known = requests.get(font.id);
  const status = known?.ready === ready ? known.status : 'loading';
  const request: Request = { name: font.name, status, ready };
  requests.set(font.id, request);
  const face = await ready;
  request.status = face ? 'ready' : 'error';
  // A newer registration of the same id wins, whichever download ends first.
  if (face && requests.get(font.id) === request) install(face);
  return face !== null;
}

/** Whether a text can be drawn in its own fonts right now. */
export function textFontsReady(text: Partial<UsedFonts>): boolean {
  for (const id of fontsOf(text)) {
    const request = requests.get(id);
    const family = families.get(id);
    if ((request && request.status !== 'ready') || (family && family.status !== 'ready')) return false;
    if (GENERIC.has(familyOf(id))) continue;
    const known = facesOf(id);
    if (!known.length || (!family && !known.some((face) => face.status === 'loaded'))) return false;
  }
  return true;
}

/** Whether every character of a text is there in its fonts: the larger ones come in many files. */
export function textFontsComplete(text: Partial<UsedFonts>): boolean {
  if (!textFontsReady(text)) return false;
  const { content = '' } = text;
  return [...fontsOf(text)].every((id) =>
    ['400', '700'].every((weight) => document.fonts.check(`${weight} 48px ${fontCss(id)}`, content)),
  );
}

/** Loads what the given texts need, in both weights. Pass texts together: one request then serves them all. */
export async function loadTextFonts(
  texts: Partial<UsedFonts> | readonly Partial<UsedFonts>[],
): Promise<void> {
  const contents = new Map<string, string>();
  for (const text of [texts].flat()) {
    for (const id of fontsOf(text)) contents.set(id, (contents.get(id) ?? '') + (text.content ?? ''));
  }
  await allEnded(Array.from(contents, ([id, content]) => loadFont(id, content)));
}

async function loadFont(id: string, content: string): Promise<void> {
  const known = families.get(id);
  // While a font gets more characters, texts are drawn on with those it has: an export may be at one of them.
  const entry = known?.status === 'ready' ? known : { status: 'loading' as Status };
  families.set(id, entry);
  try {
    let request = requests.get(id);
    while (request) {
      const face = await request.ready;
      const latest = requests.get(id);
      if (latest === request) {
        if (!face) throw new Error('Cannot load font');
        break;
      }
      // The font was registered again meanwhile.
      request = latest;
    }
    if (!GENERIC.has(familyOf(id)) && !facesOf(id).length) throw new Error('No such font');
    renewFailedFaces(id);
    const characters = Array.from(new Set(content)).join('');
    const loaded = await Promise.all(
      ['400', '700'].map((weight) => document.fonts.load(`${weight} 48px ${fontCss(id)}`, characters)),
    );
    for (const face of loaded.flat()) observe(face);
    entry.status = 'ready';
  } catch (cause) {
    if (entry.status === 'loading') entry.status = 'error';
    const name = requests.get(id)?.name ?? id;
    throw new Error(
      t`글꼴 “${name}”을 불러오지 못했습니다. 글꼴 파일을 다시 추가하거나 다른 글꼴을 선택하세요.`,
      { cause },
    );
  }
}

/**
 * Installs the fonts of another document beside those of the live one, whose ids are `existing`.
 * Resolves with what removes them again.
 */
export async function registerTemporaryFonts(
  fonts: readonly ProjectFont[],
  existing: ReadonlySet<string> = new Set(),
): Promise<() => void> {
  const added: FontFace[] = [];
  const remove = () => {
    for (const face of added.splice(0)) if (document.fonts.delete(face)) version += 1;
  };
  try {
    for (const font of fonts) {
      if (existing.has(font.id)) continue;
      const face = await fetchFace(font, 'Cannot load comparison font');
      install(face);
      added.push(face);
    }
  } catch (error) {
    remove();
    throw error;
  }
  return remove;
}
