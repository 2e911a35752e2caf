import { expect, test } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { packProject } from '../files/pack-project.ts';
import { type LoadedMedia, takeFile } from './agent-media.ts';

test("an agent's project can be saved though the system takes its font for a document", async () => {
  const media: LoadedMedia = new Map();
  const name = 'title.otf';
  const file = new File(['font'], name, { type: 'application/vnd.oasis.opendocument.formula-template' });
  await takeFile({ src: name, name, kind: 'file', font: true }, file, media);
  const fonts = [{ id: 'title', name, src: media.get(name)!.src }];
  const { json } = await packProject({ fonts } as StoredProject);
  expect(json.fonts![0]!.src).toMatch(/^media\/.*\.otf$/);
});
