/**
 * The contract between the desktop application's main process and its pages: the object `vimbrelDesktop`, which every
 * page of the application finds before its own scripts run, and which no browser has.
 *
 * A request that fails rejects with the main process's own message.
 */
import type { LanguageCode } from '../language/locales.ts';
import type { MediaPolicyReport, MediaResources } from '../media/adaptive-media.ts';
import type { AiModelProgress, AiModelRequests } from './ai-components.ts';

/** The `code` of a failure that only says that the person cancelled the opening of a project. */
export const OPEN_CANCELED = 'OPEN_CANCELED';

export type ThemeChoice = 'system' | 'light' | 'dark';
export type WindowTheme = 'light' | 'dark';

export interface AiSearchSettings {
  enabled: boolean;
  /** How many pictures go to the model at once, 1 to 16. */
  batch: number;
}

export interface DesktopSettings {
  /** The language of this run. It never changes while the application runs. */
  lang: LanguageCode;
  /** The language of the next run. */
  langNext: LanguageCode;
  /** Every start follows the system's language. */
  langAuto: boolean;
  theme: ThemeChoice;
  projectsFolder: string;
  startup: 'launcher' | 'last';
  /** Write the agent guide into the folder of each project that opens. */
  agentGuide: boolean;
  aiSearch: AiSearchSettings;
}

/** What a page may ask to change. A `lang` of "auto" follows the system; other keys are stored as they are. */
export interface SettingsPatch extends Partial<Omit<DesktopSettings, 'lang' | 'aiSearch'>> {
  lang?: LanguageCode | 'auto';
  aiSearch?: Partial<AiSearchSettings>;
}

export interface LanguageTable {
  languages: { code: LanguageCode; name: string }[];
  next: LanguageCode;
  current: LanguageCode;
  auto: boolean;
  system: LanguageCode;
}

export interface RecentProject {
  /** The project's folder or package. */
  root: string;
  name?: string;
  /** Milliseconds since 1970. */
  openedAt?: number;
}

export interface ListedProject extends RecentProject {
  exists: boolean;
  /** A PNG as a data address. */
  thumbnail: string | null;
}

export interface TemplateEntry {
  key: string;
  name: string;
  vertical: boolean;
  tags: string[];
  /** The address of its still picture. */
  preview: string;
}

/** What the start and settings windows show. */
export interface LauncherState {
  version: string;
  platform: string;
  settings: DesktopSettings;
  recent: ListedProject[];
  templates: TemplateEntry[];
  /** Keys of the sizes for a new project. */
  presets: string[];
}

export interface NewProject {
  name: string;
  /** The folder to create it in; without one, the projects folder of the settings. */
  parent?: string;
  preset?: string;
  template?: string;
}

export interface CliStatus {
  installed: boolean;
  /** The installed tool runs this application. */
  current: boolean;
  path: string;
  folder: string;
  onPath: boolean;
  /** The shell profile that puts the tool's folder on the path. */
  profile?: string;
}

/** What an editor page reports while its project opens. "ready" shows the window, "error" ends the opening. */
export interface EditorLoading {
  phase: 'media' | 'layout' | 'text' | 'history' | 'presentation' | 'ready' | 'error';
  file?: string;
  done?: number;
  total?: number;
  error?: string;
}

export type LoadingPhase =
  | Exclude<EditorLoading['phase'], 'error'>
  | 'prepare'
  | 'index'
  | 'archive'
  | 'cache'
  | 'verify'
  | 'probe'
  | 'convert'
  | 'download';

/** How far an opening project is. Each record replaces the one before. */
export interface LoadingProgress {
  /** Grows by one with each record. */
  sequence: number;
  phase?: LoadingPhase;
  done?: number;
  total?: number;
  file?: string;
  bytesDone?: number;
  bytesTotal?: number;
  /** 0 to 1. */
  fraction?: number;
  /** The opening failed, with this message. */
  error?: string;
}

export interface PageDiagnostic {
  event: string;
  level: 'info' | 'error';
  at?: unknown;
  details?: unknown;
  context?: unknown;
  recent?: unknown;
}

export interface ProcessMetrics {
  /** Milliseconds since 1970. */
  sampledAt: number;
  /** The asking page's process and the GPU's. Memory in KiB. */
  processes: {
    pid: number;
    type: string;
    cpu: { percentCPUUsage: number; cumulativeCPUUsage: number };
    memory: { workingSetSize: number };
  }[];
}

export interface LoadingReport {
  /** The project became ready. */
  complete: boolean;
  totalMs: number;
  phasesMs: Record<string, number>;
}

export interface PerformanceDiagnostics extends ProcessMetrics {
  mediaParallelism: MediaPolicyReport[];
  tracePath: string | null;
  appVersion: string;
  platform: string;
  arch: string;
  hostVersion: string;
  browserVersion: string;
  cpu: string | null;
  logicalCpus: number;
  totalMemoryMiB: number;
  availableMemoryMiB: number;
  gpuFeatures: unknown;
  gpuDevices: unknown[];
  loading: LoadingReport | null;
}

export type TraceState = { recording: true } | { recording: false; path: string | null };

/** `folder`: a new folder beside the project's file, into which that moves. `current`: the folder it lies in. */
export type WorkspaceLayout = 'folder' | 'current';

export interface AgentModeRequest {
  action: 'status' | 'enable';
  /** Without one the person is asked. */
  layout?: WorkspaceLayout;
}

export interface AgentWorkspace {
  enabled: boolean;
  folder: string;
  projectFile: string;
  /** The instructions to read first. */
  guide: string | null;
  /** What a person pastes into a coding agent. */
  prompt: string | null;
  /** The package was moved into a new folder. */
  moved?: boolean;
  /** Instruction files that were left as the person wrote them. */
  preserved?: string[];
}

/** What the main process tells pages unasked. */
export interface DesktopNotices {
  settings: DesktopSettings;
  recent: undefined;
  /** This window fills the screen, or no longer. */
  fullscreen: boolean;
  /** The same of a panel's window, told to its editor. */
  'panel-fullscreen': { name: string; full: boolean };
  'project-loading': LoadingProgress;
  'ai-model-progress': AiModelProgress;
}

export interface DesktopBridge {
  /** "darwin", "win32", "linux". */
  readonly platform: string;
  readonly resources: { temporalCacheBytes: number };

  // Answered at once, so that a page knows them before it draws.
  language(): LanguageCode;
  languages(): LanguageTable;
  aiSearchSettings(): AiSearchSettings;
  /** Where a dropped file lies on the disk. Empty for a file that doesn't lie there. */
  pathForFile(file: Blob): string;
  /** Calls the listener with each notice's value, until the returned function is called. */
  on<Name extends keyof DesktopNotices>(
    name: Name,
    listener: (value: DesktopNotices[Name]) => void,
  ): () => void;

  state(): Promise<LauncherState>;
  /** The settings; with a patch, after storing it. */
  settings(patch?: SettingsPatch): Promise<DesktopSettings>;
  /** Chooses the language of the next run, or "auto" for the system's, and offers to restart now. */
  setLanguage(language: string): Promise<DesktopSettings>;
  /** Opens a project in a window of its own. Settles once that window shows. */
  open(target: string): Promise<true>;
  /** Lets the person choose a project file and opens it. Null when they cancel. */
  choose(options?: object): Promise<string | null>;
  /** Makes a new project, opens it and tells its path. */
  create(project: NewProject): Promise<string>;
  chooseFolder(current?: string): Promise<string | null>;
  /** Takes a project off the recent list. */
  forget(root: string): Promise<true>;
  /** Lets the person find a project that has moved, and opens it. Null when they cancel. */
  locate(root: string): Promise<string | null>;
  /** Shows a file in the system's file manager. */
  reveal(path: string): Promise<true>;
  showLauncher(): Promise<true>;
  showSettings(): Promise<true>;
  /** Gives the window's frame the colours of a theme. */
  windowTheme(theme: WindowTheme): Promise<{ fullscreen: boolean }>;
  /** The same for a detached panel of this editor. */
  panelWindowTheme(name: string, theme: WindowTheme): Promise<{ fullscreen: boolean }>;

  cliStatus(): Promise<CliStatus>;
  installCli(): Promise<CliStatus>;
  addCliToPath(): Promise<CliStatus>;
  /** Answers with what went wrong, or nothing. */
  openLogs(): Promise<string>;

  // Only for the page of a loading window; null elsewhere.
  loadingState(): Promise<LoadingProgress | null>;

  // Only for editor pages.
  /** True when the report counted. */
  projectLoading(report: EditorLoading): Promise<boolean>;
  /** What the editor proves itself with to its project service. */
  editorAuthorization(): Promise<string>;
  /** The person's answer to a request to delete an asset. */
  resolveAssetDeletion(id: string, choice: 'allow' | 'deny'): Promise<unknown>;
  recordDiagnostic(record: PageDiagnostic): Promise<boolean>;
  performanceSample(): Promise<ProcessMetrics>;
  mediaResources(): Promise<MediaResources>;
  /** Starts or ends a recording of what the window's processes do. */
  performanceTrace(): Promise<TraceState>;
  performanceDiagnostics(): Promise<PerformanceDiagnostics>;
  exportProject(options: {
    usedOnly?: boolean;
    includeHistory?: boolean;
  }): Promise<{ file: string; usedOnly: boolean } | { canceled: true }>;
  renameProject(name: string): Promise<{ name: string; unchanged?: true }>;
  /** Tells of the folder in which a coding agent works on this project, or prepares it. */
  agentMode(request: AgentModeRequest): Promise<AgentWorkspace | { canceled: true }>;

  /** The models behind AI search and speech recognition. */
  readonly aiModel: AiModelRequests;

  cacheInfo(): Promise<{ bytes: number; openProjects: number }>;
  clearCache(): Promise<{ cleared: true; bytes: number } | { cleared: false; openProjects: number }>;
}
