import { expect, test } from 'vitest';
import { inWords } from './command.ts';
import { runCommands } from './run.ts';
import { openWorkplace } from './workplace.ts';

const { SEED = '1', MINUTES = '10', KEEP, TRACE, HASTY } = process.env;
const workplace = openWorkplace();

test(`seed ${SEED}, for ${MINUTES} minutes`, async () => {
  const end = Date.now() + Number(MINUTES) * 60_000;
  const { found, tried, held, faults, untried } = await runCommands(workplace, {
    ...{
      seed: Number(SEED),
      projects: [workplace.firstProject, ...(await workplace.fromTemplates())],
      commands: 25,
      keep: KEEP,
    },
    mayGoOn: () => Date.now() < end,
    report: console.log,
    hasty: !!HASTY,
    ...(TRACE && { trace: (command) => console.log(`  ${inWords(command)}`) }),
  });
  console.log(`Not tried: ${untried.join(', ')}`);
  console.log(
    `${tried} commands tried of ${found} found, ${held} reopenings without a fault, ${faults.length} faults`,
  );
  expect(faults).toEqual([]);
});
