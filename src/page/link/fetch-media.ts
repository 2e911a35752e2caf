/** Imports a medium that a project names by its address or carries inside itself. */
import type { MediaRequest } from '#core/agent/agent-form.ts';
import type { ImportedSource } from '#core/agent/clip-media.ts';
import { mediaExtension } from '#core/library/asset-names.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { importMedia } from '../media/import-media.ts';
import { session } from '../session/session.ts';

export async function fetchAgentMedia({ src, name, kind, font }: MediaRequest): Promise<ImportedSource> {
  // Other sites learn nothing of who opens the project.
  const response = await fetch(src, { credentials: 'omit' });
  if (!response.ok) throw new Error(String(response.status));
  const bytes = await response.blob();
  if (font) return { src: registerMedia(bytes) };
  const type = bytes.type.replace(/;.*$/s, '');
  if (!/^(?:image|video|audio)\//.test(type)) throw new Error(type);
  const fileName = kind === 'inline' ? `media.${mediaExtension('', type)}` : name;
  return importMedia(new File([bytes], fileName, { type }), { fps: session.state.fps });
}
