/**
 * What the main process asks of the program that shows its windows. It knows nothing else of that program: tests run
 * the same main process over a browser without a screen, and answer its dialogs.
 *
 * Pages are named by `app://` addresses. Under which address the browser really sees them is the host's business.
 */
import type { ThemeChoice } from '#core/desktop/bridge.ts';

export interface ThemeColors {
  light: string;
  dark: string;
}

export interface WindowSize {
  width: number;
  height: number;
}

/** What windows of one kind have in common. */
export interface WindowKind extends WindowSize {
  /** It always opens in this size, and stays no smaller. The sizes and places of other kinds are remembered. */
  fixed?: boolean;
  /** What one that isn't fixed needs at least. */
  least?: WindowSize;
  /** What shows before the page has painted. */
  background: ThemeColors;
}

export interface WindowOptions {
  title: string;
  /** Stays out of sight until `show`. Its page runs at full speed meanwhile. */
  hidden?: boolean;
}

export interface WindowEvents {
  closed: undefined;
  title: string;
  fullscreen: boolean;
  /** The page's process ended by itself. */
  gone: { reason: string };
  unresponsive: undefined;
  /** The page opened an empty window, of this name. */
  popup: { window: HostWindow; name: string };
}

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface HostWindow {
  readonly id: number;
  readonly isClosed: boolean;
  readonly isFullscreen: boolean;
  readonly title: string;
  /** Settles once the page has loaded, or the window has closed. */
  load(address: string): Promise<void>;
  reload(): void;
  /** Brings the window before all others, whatever state it is in. */
  show(): Promise<void>;
  /** Closes the window without asking anybody. */
  destroy(): void;
  /** From now on a person who closes or reloads the window only causes this call: `destroy` and `reload` do it. */
  holdOpen(onLeave: (wish: 'close' | 'reload') => void): void;
  /** A window that isn't enabled takes no key and no pointer. */
  setEnabled(isEnabled: boolean): Promise<void>;
  /** Who listens for the closing of a window that has closed already hears of it too. */
  on<Name extends keyof WindowEvents>(name: Name, listener: (value: WindowEvents[Name]) => void): void;
  /** Tells the page a notice, to which it listens through the bridge. */
  notify(name: string, value?: unknown): void;
  /** Runs a script in the page and gives what it results in. */
  evaluate(script: string): Promise<unknown>;
  /** A PNG of the page or a part of it, of the given width. A hidden window may take minutes. */
  capture(width: number, area?: Area): Promise<Uint8Array>;
  setBackground(colors: ThemeColors): Promise<void>;
  /** A window that is made smaller grows again. */
  keepAtLeast(size: WindowSize): void;
  toggleFullscreen(): void;
  openDevTools(): void;
  /** What the page's process uses, or null when that can't be told. */
  processUsage(): Promise<ProcessUsage | null>;
}

export interface ProcessUsage {
  pid: number;
  type: string;
  cpu: { percentCPUUsage: number; cumulativeCPUUsage: number };
  /** In KiB. */
  memory: { workingSetSize: number };
}

/** Who asks through the bridge. Only a window's own page can, none that is embedded in it. */
export interface Asker {
  window: HostWindow;
  /** The page's `app://` address. */
  address: string;
}

/** The object that each page finds before its own scripts run. */
export interface PageObject {
  name: string;
  values: Record<string, unknown>;
  /** Answered while the page waits. */
  answers: Record<string, () => unknown>;
  /** A dot in a name makes a record: `model.status` is the page's `model.status()`. */
  requests: Record<string, (asker: Asker, ...values: never[]) => unknown>;
}

export interface FileFilter {
  name: string;
  /** Without dots. */
  extensions: string[];
}

export interface FileQuestion {
  title?: string;
  /** The folder to begin in; for a file to save, its proposed path. */
  start?: string;
  filters?: FileFilter[];
  /** A file to save may replace no other. */
  isNew?: boolean;
  /** The window that the question belongs to. */
  owner?: HostWindow | null;
}

export interface MessageQuestion {
  kind: 'question' | 'warning' | 'error';
  /** Of its window. */
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** The button that Enter presses. */
  main: number;
  /** What closing the dialog means. */
  cancel: number;
  /** Closes the dialog once there is nothing to ask any more. */
  over?: Promise<void>;
  owner?: HostWindow | null;
}

export interface Dialogs {
  openFile(question: FileQuestion): Promise<string | null>;
  openFolder(question: FileQuestion): Promise<string | null>;
  saveFile(question: FileQuestion): Promise<string | null>;
  /** The index of the pressed button. */
  ask(question: MessageQuestion): Promise<number>;
  /** Brings the questions that belong to a window before it. */
  raise(owner: HostWindow): void;
}

export interface MenuCommand {
  label: string;
  /** With Ctrl, on macOS Command. */
  key?: { letter: string; shift?: boolean };
  run(window: HostWindow | null): void;
}

export interface Menu {
  label: string;
  /** Null is a line between commands. */
  items: (MenuCommand | null)[];
}

/** A second start of the application, which has ended after handing this over. */
export interface SecondStart {
  arguments: string[];
  /** The folder in which its relative paths are meant. */
  folder: string;
}

export interface HostApplication {
  /** Answers each request for a page's file. */
  respond(request: Request): Promise<Response>;
  page: PageObject;
  menu: Menu[];
  theme: ThemeChoice;
  /** The person's documents folder, into which pages save at first. */
  documents: string;
  /** The kinds of window by their names, which are lowercase words. */
  windows: Record<string, WindowKind>;
  /** Decides on an address that a page wants to open in a window, or to go to. */
  onLink(address: string): void;
  /** The program that shows the windows ended by itself. They are all closed. */
  onGone(details: { reason: string }): void;
}

export interface Tracing {
  start(categories: string[]): Promise<void>;
  /** Gives the recording, which is JSON. */
  stop(): Promise<AsyncIterable<Buffer>>;
}

export interface Host {
  readonly version: string;
  readonly browserVersion: string;
  readonly dialogs: Dialogs;
  readonly tracing: Tracing;
  /** The origin under which the browser knows the pages of `app://<name>`. */
  originOf(name: string): string;
  /** The system's languages, the preferred one first. */
  languages(): string[];
  start(application: HostApplication): Promise<void>;
  /** The person may have closed it by then. */
  openWindow(kind: string, options: WindowOptions): Promise<HostWindow>;
  setTheme(theme: ThemeChoice): void;
  gpu(): Promise<{ devices: unknown[]; features: unknown }>;
  gpuUsage(): Promise<ProcessUsage | null>;
  openInBrowser(address: string): void;
  /** Opens a folder in the system's file manager. Answers with what went wrong, or nothing. */
  openFolder(folder: string): Promise<string>;
  /** Shows a file in the system's file manager. */
  showFile(file: string): void;
  /** Closes all windows and ends. */
  stop(): Promise<void>;
}
