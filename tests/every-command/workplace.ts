/** The built application and the web editor, for a file of tests. */
import { copyFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { templates } from '#core/templates/templates.ts';
import { createVideoProject } from '#desktop/app/new-project.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { defaultOutput } from '../../tools/build.mjs';
import { serveEditor } from '../support/editor.ts';
import { everyClip } from '../support/every-clip.ts';
import { builtApplication } from '../support/main-process.ts';
import { playInBrowser, savedInBrowser } from './browser-round.ts';
import { cutFilm } from './cut-film.ts';
import { firstProject } from './first-project.ts';
import { writeImports } from './imports.ts';
import { playRound, type Workplace } from './round.ts';

const assetsRoot = join(defaultOutput, 'site/image-effects/assets');

/**
 * Everybody calls its commands by their English names. `inBrowser` uses those of the web editor, in a tab that `isLeft` for another one
 * after each.
 */
export function openWorkplace({ inBrowser = false, isLeft = false, chapters = 1 } = {}) {
  const application = builtApplication({ language: 'en', isToolBound: true });
  const editor = serveEditor({ hasRealTabs: isLeft });
  const workshop = createWorkshop();
  const imports = writeImports(workshop);
  const projects: string[] = [];
  beforeAll(async () => {
    const files = everyClip();
    const films = { First: firstProject(files, chapters), ...(chapters === 1 && { Cut: cutFilm }) };
    for (const [name, film] of Object.entries(films)) {
      const folder = workshop.write({ ...files, 'project.vimbrel': film }, name);
      const file = `${folder}.vbrv`;
      await packFolder(folder, file, { contentAddressed: true });
      projects.push(file, folder);
    }
    // Other films can be imported, too.
    copyFileSync(projects.at(-2)!, join(imports, 'film.vbrv'));
  });
  afterAll(workshop.close);

  const workplace: Workplace = {
    application,
    imports,
    play: (round, work) =>
      inBrowser
        ? playInBrowser({ editor, imports, tool: application.tool, isLeft }, round, work)
        : playRound(workplace, round, work),
    typeAfter: (project) => (inBrowser ? '.vbrv' : extname(project)),
    savedInBrowser: (file) => savedInBrowser(editor, file),
  };
  return {
    ...workplace,
    /** Packages, each followed by the same film as a folder. */
    projects,
    /** Made as the start window makes them. */
    fromTemplates: () =>
      Promise.all(
        Object.keys(templates).map((template) =>
          createVideoProject({ parent: workshop.folder, name: template, template, lang: 'en', assetsRoot }),
        ),
      ),
  };
}
