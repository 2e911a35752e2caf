/*
 * Sends JSON bodies that aren't objects to the routes that may take a body, and expects no answer
 * of 500 or above. The cases share one served project, which is started before them and closed
 * after them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createWorkshop, type Served } from '../testing/served-project.ts';
import { routes } from './routes.ts';

const workshop = createWorkshop();
let service: Served;
beforeAll(async () => {
  service = await workshop.serve(workshop.write({ 'project.vimbrel': { layers: [] } }));
});
afterAll(workshop.close);

test.each([null, 5, 'text', []])('no route takes a body of %j for a fault of its own', async (value) => {
  const { revision } = await service.read();
  const asked = routes.filter(([method]) => ['POST', 'PUT', '*'].includes(method));
  const answers = asked.map(async ([method, pattern]) => {
    // Parameters and wildcards become a plain segment: `assets/:id/content` is asked as
    // `assets/a/content`.
    const route = pattern.replace(/:\w+|\*/g, 'a');
    const { status, text } = await service.call(method === '*' ? 'POST' : method, route, {
      body: JSON.stringify(value),
      headers: { 'If-Match': revision, 'X-Vimbrel-Project': service.projectId },
    });
    return { route, status, text };
  });
  const found = await Promise.all(answers);
  expect(found.filter(({ status }) => status >= 500)).toEqual([]);
  // One known refusal shows that the requests reach the handlers.
  expect(found).toContainEqual({ route: 'folder', status: 400, text: 'A JSON object is required' });
});
