/** The built application and the web editor, for a file of tests. */
import { extname, join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { templates } from '#core/templates/templates.ts';
import { createVideoProject } from '#desktop/app/new-project.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { defaultOutput } from '../../tools/build.mjs';
import { serveEditor } from '../support/editor.ts';
import { builtApplication } from '../support/main-process.ts';
import { playInBrowser } from './browser-round.ts';
import { type FirstProject, firstProject } from './first-project.ts';
import { writeImports } from './imports.ts';
import { playRound, type Workplace } from './round.ts';

const assetsRoot = join(defaultOutput, 'site/image-effects/assets');

/** Everybody calls its commands by their English names. `inBrowser` uses those of the web editor. */
export function openWorkplace({ inBrowser = false, chapters = 1 } = {}) {
  const application = builtApplication({ language: 'en', isToolBound: true });
  const editor = serveEditor();
  const workshop = createWorkshop();
  let first: FirstProject;
  beforeAll(async () => {
    first = await firstProject(workshop, chapters);
  });
  afterAll(workshop.close);

  const imports = writeImports(workshop);
  const workplace: Workplace = {
    application,
    imports,
    play: (round, work) =>
      inBrowser
        ? playInBrowser({ editor, imports, tool: application.tool }, round, work)
        : playRound(workplace, round, work),
    typeAfter: (project) => (inBrowser ? '.vbrv' : extname(project)),
    async openInBrowser(file) {
      const context = await editor.newContext();
      const page = await editor.open({}, context);
      await page.setInputFiles('#load', file);
      const said = await page.waitForFunction(() => {
        const words = document.getElementById('status')!.textContent;
        return /을\(를\) 열었습니다|못했습니다|오류|손상|필요/.test(words) && words;
      });
      const words = String(await said.jsonValue());
      await context.close();
      return words.includes('을(를) 열었습니다') ? '' : words;
    },
  };
  return {
    ...workplace,
    get firstProject() {
      return first.file;
    },
    get firstFolder() {
      return first.folder;
    },
    /** Made as the start window makes them. */
    fromTemplates: () =>
      Promise.all(
        Object.keys(templates).map((template) =>
          createVideoProject({ parent: workshop.folder, name: template, template, lang: 'en', assetsRoot }),
        ),
      ),
  };
}
