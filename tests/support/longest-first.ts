import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Small files that take longest: whoever runs the tests for the first time would start them among the last. */
const longest = [
  'src/core/edits/cut-frames',
  'src/desktop/media/recorded-files',
  'src/desktop/service/packages/killed-writing',
  'src/page/link/at-once',
  'src/page/export/recorded-files.browser',
  'src/page/stage/film-match.browser',
  'tests/crashes',
  'tests/every-command',
  'tests/templates',
  'tests/unseen',
].map((path) => `/${path}.test.ts`);

export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => longest.some((path) => moduleId.endsWith(path));
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}
