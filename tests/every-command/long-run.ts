/*
 * Runs one of two tests, chosen by whether REPEAT is set. Without it, seeded commands are run
 * against a shared workplace until the time is up, and any fault fails the test. With it, REPEAT
 * is the path prefix of a kept run, whose commands are played again from the project saved before
 * them.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Command, inWords } from './command.ts';
import { type Ending, theseCommands } from './round.ts';
import { runCommands, shortestWay } from './run.ts';
import { openWorkplace } from './workplace.ts';

/**
 * Values arrive as text, so HASTY=0 still switches it on; only an empty or unset one is off.
 */
const {
  SEED = '1',
  MINUTES = '10',
  KEEP,
  TRACE,
  HASTY,
  REPEAT,
  MOSTLY,
  ENDING,
  WEB,
  TABS,
  CHAPTERS,
} = process.env;
const workplace = openWorkplace({
  inBrowser: !!(WEB || TABS),
  isLeft: !!TABS,
  chapters: Number(CHAPTERS ?? 1),
});

test.runIf(REPEAT)(`${REPEAT} again`, async () => {
  const kept: { ending: Ending; commands: Command[] } = JSON.parse(
    readFileSync(`${REPEAT}-commands.json`, 'utf8'),
  );
  const type = existsSync(`${REPEAT}-before.vbrv`) ? '.vbrv' : '';
  const from = `${REPEAT}-before${type}`;
  const round = {
    from,
    file: join(workplace.application.folder, `Again${workplace.typeAfter(from)}`),
    ending: kept.ending,
  };
  const outcome = await workplace.play(round, theseCommands(kept.commands));
  // The shorter way is sought and printed first, because the failing expectation below ends the
  // test.
  if (outcome.fault) {
    console.log(outcome.fault);
    const way = await shortestWay(workplace, round, outcome);
    console.log(`    after: ${way.map(inWords).join('; ') || 'nothing that leads there again'}`);
  }
  expect(outcome.fault).toBe('');
});

test.skipIf(REPEAT)(`seed ${SEED}, for ${MINUTES} minutes`, async () => {
  // Ten minutes give 600,000 ms. The clock starts before fromTemplates, so that preparation uses
  // up part of them.
  const end = Date.now() + Number(MINUTES) * 60_000;
  const { found, tried, held, faults, untried } = await runCommands(workplace, {
    ...{
      seed: Number(SEED),
      projects: workplace.projects,
      others: CHAPTERS ? [] : await workplace.fromTemplates(),
      // Opening takes as long as dozens of commands.
      commands: 60,
      ...{ keep: KEEP, mostly: MOSTLY, ending: ENDING as Ending | undefined },
    },
    // This only answers when asked and interrupts nothing.
    mayGoOn: () => Date.now() < end,
    report: console.log,
    hasty: !!HASTY,
    ...(TRACE && { trace: (command, said) => console.log(`  ${inWords(command)} ⇒ ${said}`) }),
  });
  console.log(`Not tried: ${untried.join(', ')}`);
  console.log(
    `${tried} commands tried of ${found} found, ${held} reopenings without a fault, ${faults.length} faults`,
  );
  expect(faults).toEqual([]);
});
