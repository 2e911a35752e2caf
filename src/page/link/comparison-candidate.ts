/** A document that an agent proposes, as the editor would open it, without a change of what is open. */
import { type AgentProject, mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { pictureSources } from '#core/agent/clip-media.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { fileSource, releaseMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { registerTemporaryFonts } from '../draw/fonts.ts';
import { drawTexts, readableFonts, renderAgentText } from '../media/text-pictures.ts';
import { session } from '../session/session.ts';
import type { Bridge } from './bridge.ts';
import { completeProject, sourceRoles } from './load-project.ts';
import { bridgeMedia } from './media.ts';
import type { MediaCache, MediaRecord } from './media-cache.ts';
import { isBridgePath } from './service-address.ts';

/** What the caller has to take back, also when building the candidate fails. */
export interface Temporary {
  /** Sources that were registered for this document only. */
  sources: Set<string>;
  cleanups: (() => void)[];
}

/** Takes back whatever was registered for a document that isn't open. */
export function releaseTemporary({ sources, cleanups }: Temporary): void {
  for (const cleanUp of cleanups) cleanUp();
  for (const source of sources) releaseMedia(source);
}

export async function comparisonCandidate(
  spec: unknown,
  b: Bridge,
  { sources, cleanups }: Temporary,
): Promise<Project> {
  const requests = mediaRequests(spec);
  const proposal = spec as AgentProject & Project;
  const held = heldSources(b);
  const note = (source: string | undefined) => {
    if (source && !held.has(source)) sources.add(source);
  };
  const cache: MediaCache = {
    media: new Map(b.media),
    originalMedia: new Map(b.originalMedia),
    saved: new Set(),
    paths: b.paths,
  };
  const isOriginal = sourceRoles([proposal]);
  const media = new Map<string, MediaRecord>();
  for (const request of requests) {
    const { src, kind } = request;
    if (kind !== 'file' || !isBridgePath(src)) throw new Error('Comparison media must be folder-relative');
    const options = { cache, interactive: false, asTheyAre: true };
    const record = await bridgeMedia(b.client, { ...request, original: isOriginal(src) }, options);
    note(record.src);
    note(record.originalSrc);
    media.set(src, record);
  }
  const resolve = pictureSources(media);

  const fonts = (proposal.fonts ?? []).map((font) => ({ ...font, src: resolve(font.src) }));
  const known = new Set((session.state.fonts ?? []).map((font) => font.id));
  cleanups.push(await registerTemporaryFonts(fonts, known));

  // The open project may have damaged ones.
  const readable = await readableFonts(session.state.fonts);
  const texts = await drawTexts(proposal as Project, async (clip, width) => {
    const picture = await renderAgentText(readable(clip), width, resolve);
    sources.add(picture.src);
    return picture;
  });
  const project = completeProject(expandAgentProject(spec, { media, texts }));
  for (const { src } of [...project.layers, ...(project.assets ?? [])])
    if (src.startsWith('blob:')) note(src);
  return project;
}

/** Everything that the open project plays or may go back to. */
function heldSources(b: Bridge): Set<string> {
  const cached = [...b.media.values(), ...b.originalMedia.values()];
  const held = new Set(cached.flatMap(({ media }) => [media.src, media.originalSrc]));
  for (const item of mediaItems(session.state)) for (const source of itemSources(item)) held.add(source);
  for (const source of [...held]) if (source) held.add(fileSource(source));
  return held as Set<string>;
}
