/** What is done to a project, in steps that can be told, counted and repeated. */

export type Way =
  | 'click'
  | 'double-click'
  | 'right-click'
  | 'control-click'
  /** Dragged from the library to the end of a track, to its beginning, or onto the stage. */
  | 'drop'
  | 'drop first'
  | 'drop on stage'
  /** Files of the disk, dropped here. */
  | 'drop film'
  | 'drop files'
  | 'drop project'
  /** Dragged a little: onwards, back, down or up. */
  | 'drag'
  | 'drag back'
  | 'drag down'
  | 'drag up'
  /** Across other clips and tracks. */
  | 'drag far'
  | 'drag far back'
  | 'drag far down'
  | 'drag far up'
  /** Onwards, with a key held. */
  | 'drag with Alt'
  | 'drag with Shift'
  /** Held for a while, in which others may change the project. */
  | 'drag slowly'
  /** Given up before the hand is off. */
  | 'drag with Escape'
  /** A key, where a clip or an effect has the focus. */
  | 'press'
  /** The next entry of a list. */
  | 'choose'
  /** A number, by one step. */
  | 'raise'
  /** A number, as far as it goes. */
  | 'highest'
  | 'lowest'
  | 'fill'
  /** A number that is typed, and not yet given when something else is pressed. */
  | 'begin'
  | 'begin and give up'
  /** Several lines on the stage, of which a part is selected in the end. */
  | 'type'
  /** An agent runs the tool. */
  | 'tell';

export interface Step {
  way: Way;
  /** What is pressed: a thing with its kind of media, as "clip video", or the part of the page that a control is in. */
  on: string;
  /** How the page calls it. */
  name: string;
  /** The same for every clip, track and number that it may name. */
  general: string;
  /** Gives an agent's operation its random arguments again. */
  seed?: number;
}

export type Command = readonly Step[];

/** Steps of one kind count as one command. */
export const kindOf = ({ way, on, general }: Step) => `${way} ${on}${general && ': '}${general}`;

export const inWords = (command: Command): string =>
  command
    .filter(({ on }) => on !== 'tab')
    .map(({ way, on, name }) => `${way} ${on} “${name}”`)
    .join(' → ');
