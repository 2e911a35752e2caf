/** What a run of the tool uses of its process; tests bring their own. */
export interface Surroundings {
  /** Takes the one result, or failure, of a run. */
  print(text: string): void;
  /** Takes everything else: paths of written files, help, the text of a failure. */
  note(text: string): void;
  /** All of standard input. */
  readInput(): Promise<string>;
  /** Starts the application on a target, and leaves it alone. */
  launch(target: string): void;
}

/** Runs one command and gives its result. `args` are those behind the command. */
export type Command = (args: string[], around: Surroundings) => Promise<object>;
