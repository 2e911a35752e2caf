/*
 * Checks the two promises of the report: withoutAddresses blanks out every address in an error
 * text, and pageReport joins the application's media jobs with the page's own while no stage
 * preview exists.
 */
import { expect, test } from 'vitest';
import { openProject } from '../session/testing.ts';
import { pageReport, withoutAddresses } from './diagnostics.ts';

test('a report holds no address of the project’s service', () => {
  const secret = 'Failed to fetch "http://127.0.0.1:9123/secret-token/project" (HTTPS://x.test/a b)';
  // The scheme is found in capitals too, and a match ends at a quote or a space, so the closing
  // quote and " b)" stay.
  expect(withoutAddresses(secret)).toBe('Failed to fetch "[URL omitted]" ([URL omitted] b)');
  expect(withoutAddresses('')).toBeNull();
});

test('the application’s list of media jobs comes before the page’s own', () => {
  openProject([]);
  Object.assign(globalThis, { window: { devicePixelRatio: 2 } });
  const report = pageReport({ mediaParallelism: ['desktop'] });
  expect(report.mediaParallelism[0]).toBe('desktop');
  expect(report.preview).toMatchObject({ renderer: null, surface: null, softwareRenderer: null });
  expect(JSON.parse(JSON.stringify(report)).drag.flags).toEqual({ preview: true, snap: true, media: true });
});
