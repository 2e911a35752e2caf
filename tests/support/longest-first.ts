import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Small files that take longest: whoever runs the tests for the first time would start them among the last. */
const names = ['every-command', 'templates', 'unseen', 'crashes', 'cuts'];
const longest = names.map((name) => `/tests/${name}.test.ts`);

export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => longest.some((name) => moduleId.endsWith(name));
    return [
      ...sorted.filter((file) => file.project.name !== 'app'),
      ...sorted.filter((file) => file.project.name === 'app' && isLong(file)),
      ...sorted.filter((file) => file.project.name === 'app' && !isLong(file)),
    ];
  }
}
