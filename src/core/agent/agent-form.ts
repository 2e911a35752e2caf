/**
 * The short form of a project, which agents write by hand and in which documents are stored: media are named by
 * file, effect ranges may sit on their clip, sizes and lengths may be left out.
 */

import { isRecord } from '../base/checks.ts';
import { showsMedia } from '../clips/clips.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import type { EffectId } from '../effects/effect-defaults.ts';
import { graphicSources } from '../graphics/graphic-paint.ts';
import { t } from '../language/i18n.ts';
import { fileSource } from '../media/media-store.ts';
import type { Effect, MotionWindow, TimeRange } from '../records/effects.ts';
import type { Asset, Layer, Project, VideoSettings } from '../records/project.ts';

/** An effect range: in seconds of the timeline, or from its clip's start with `at` and `duration`. */
export interface AgentRange {
  id?: string;
  clipId?: string;
  at?: number;
  duration?: number;
  start?: number;
  end?: number | null;
  preRoll?: boolean;
  /** A preset's name stands for its defaults. */
  effect?: EffectId | Partial<Effect>;
  enabled?: boolean;
  motion?: MotionWindow;
  open?: boolean;
}

export interface AgentClip extends Partial<Omit<Layer, 'effects' | 'timing' | 'video' | 'effect'>> {
  effect?: Partial<Effect>;
  effects?: AgentRange[];
  timing?: Partial<TimeRange>;
  video?: Partial<VideoSettings>;
}

export type AgentAsset = Partial<Omit<Asset, 'video'>> & { video?: Partial<VideoSettings> };

export interface AgentProject extends Partial<Omit<Project, 'layers' | 'assets'>> {
  layers: AgentClip[];
  assets?: AgentAsset[];
  /** Seconds. */
  duration?: number;
}

/** One medium that a project needs before it can open. */
export interface MediaRequest {
  /** The source as the project names it. */
  src: string;
  /** The file name to ask for. */
  name: string;
  kind: 'file' | 'remote' | 'inline';
  font: boolean;
}

/** Throws the first problem of a form. */
export function checkSpec(spec: unknown): asserts spec is AgentProject {
  if (!isRecord(spec) || !Array.isArray(spec.layers)) {
    throw new Error(t('프로젝트에 layers 목록이 필요합니다.'));
  }
  for (const [index, clip] of spec.layers.entries()) {
    if (!isRecord(clip)) throw new Error(t('레이어 형식 오류: ') + (index + 1));
  }
  for (const [index, clip] of (spec.layers as AgentClip[]).entries()) {
    if (showsMedia(clip as Partial<Layer>) && (typeof clip.src !== 'string' || !clip.src)) {
      throw new Error(t('레이어에 src 또는 text가 필요합니다: ') + (clip.id ?? index + 1));
    }
  }
  const clip = repeatedId(spec.layers);
  if (clip !== undefined) {
    throw new Error(t('클립 id "{0}"가 두 번 쓰였습니다. 클립마다 다른 id가 필요합니다.', clip));
  }
  const track = repeatedId(Array.isArray(spec.tracks) ? spec.tracks : []);
  if (track !== undefined) {
    throw new Error(t('트랙 id "{0}"가 두 번 쓰였습니다. 트랙마다 다른 id가 필요합니다.', track));
  }
  const { ok, errors } = validateProjectStructure(spec);
  if (!ok) throw new Error(errors.map(({ path, message }) => `${path}: ${message}`).join('; '));
}

function repeatedId(list: readonly unknown[]): unknown {
  const seen = new Set<unknown>();
  for (const entry of list) {
    const id = isRecord(entry) ? entry.id : undefined;
    if (id === undefined || id === null) continue;
    if (seen.has(id)) return id;
    seen.add(id);
  }
  return undefined;
}

/** The media to load for a form, each once, in the order in which they are first named. */
export function mediaRequests(spec: unknown): MediaRequest[] {
  checkSpec(spec);
  return mediaOf(spec);
}

/** The same for a part of a form, which may name groups and scenes that are not in it. */
export function mediaOf(spec: AgentProject): MediaRequest[] {
  const requests = new Map<string, MediaRequest>();
  collectRequests(spec, requests, (clip) => !clip.focus && !clip.text);
  return [...requests.values()];
}

/** `isLoaded` tells whose own picture is loaded: that of others is made anew. */
function collectRequests(
  project: AgentProject,
  requests: Map<string, MediaRequest>,
  isLoaded: (clip: AgentClip) => boolean,
): void {
  const add = (source: unknown, font = false) => {
    const src = fileSource(source);
    if (!isMediaReference(src) || requests.has(src)) return;
    requests.set(src, { src, name: mediaFileName(src), kind: mediaKind(src), font });
  };
  const items: AgentAsset[] = [...(project.layers as AgentAsset[]), ...(project.assets ?? [])];
  for (const item of items as (AgentAsset & AgentClip)[]) {
    if (isLoaded(item)) add(item.src);
    add(item.originalSrc);
    for (const picture of graphicSources(item)) add(picture);
  }
  for (const font of project.fonts ?? []) add(font.src, true);
  // A scene in the library comes with the pictures of its texts.
  for (const { scene } of project.assets ?? []) {
    if (scene) collectRequests(scene, requests, (clip) => !clip.focus);
  }
}

export function isMediaReference(src: unknown): src is string {
  return typeof src === 'string' && src !== '' && !src.startsWith('blob:');
}

export function mediaKind(src: string): MediaRequest['kind'] {
  if (src.startsWith('data:')) return 'inline';
  return /^(https?:\/\/|\/)/i.test(src) ? 'remote' : 'file';
}

/** The name under which a person knows the file, which may itself hold the signs that end an address: "take #1.mp4". */
export function mediaFileName(src: string): string {
  if (src.startsWith('data:')) return 'media';
  const path = src.replace(mediaKind(src) === 'file' ? /(?<=\.\w+)[?#].*$|[?#][^.]*$/s : /[?#].*$/s, '');
  const name = path.split('/').at(-1) || path;
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** Packages call files and their playable copies by content; the project keeps what they were called before. */
export const calledBefore = (file: string, name: string | undefined) =>
  (/^[0-9a-f]{64}(-proxy)?\./.test(file) && name) || file;
