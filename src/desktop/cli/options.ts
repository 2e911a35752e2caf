/** Reading the options of one command. */

export interface Options {
  /** In the order in which they were given. */
  given: readonly (readonly [option: string, value: string])[];
  switches: ReadonlySet<string>;
  /** What is no option. */
  words: string[];
}

export interface OptionNames {
  /** Options without a value. */
  switches?: readonly string[];
  /** Options whose value follows them. */
  values?: readonly string[];
}

/** The options that choose a project. */
export const PROJECT_OPTIONS = ['--project', '--folder'];

/** Arguments that a command doesn't take. Its help tells those that it does. */
export class WrongArguments extends Error {}

export function readOptions(args: readonly string[], { switches = [], values = [] }: OptionNames): Options {
  const given: [string, string][] = [];
  const on = new Set<string>();
  const words: string[] = [];
  for (let index = 0; index < args.length; index++) {
    const option = args[index]!;
    if (!option.startsWith('--')) words.push(option);
    else if (switches.includes(option)) on.add(option);
    else if (!values.includes(option)) throw new WrongArguments(`Unknown option: ${option}`);
    else {
      const value = args[++index];
      if (value === undefined || value.startsWith('--')) throw new WrongArguments(`${option} needs a value`);
      given.push([option, value]);
    }
  }
  return { given, switches: on, words };
}

/** The value that was given last. */
export function optionValue({ given }: Options, option: string): string | undefined {
  return given.findLast(([name]) => name === option)?.[1];
}

/** NaN also for an empty text, which a shell makes of a variable that isn't set. */
export const numberIn = (text: string | undefined): number => (text?.trim() ? Number(text) : Number.NaN);
