/**
 * The handles of the page's panels and editors. Each is empty until its `install…` has run, so that the session
 * can call a panel without importing it, and nothing breaks while a panel doesn't exist yet. Whoever builds a
 * panel owns its handle's type here, and sets the handle when installing.
 */
import type { AgentCommand, CommandArgs } from '#core/agent/types.ts';
import type { DeletionRequest } from '#core/desktop/project-service.ts';
import type { FrameScene } from '#core/frame/types.ts';
import type { Point } from '#core/records/effects.ts';
import type { Sprite } from '#core/records/graphics.ts';
import type { Asset, Layer, Project } from '#core/records/project.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import type { View } from '../kit/view.ts';
import type { EditorLayout } from '../kit/windows/pane-layout.ts';
import type { Work } from '../kit/work-panel.ts';
import type { EditorHandles } from './editor-handles.ts';
import type { PreviewMixer } from './mixer-handle.ts';
import type { StageView } from './stage-view.ts';

/** The inspector's tabs. */
export type TabName =
  'effect' | 'video' | 'timing' | 'place' | 'anim' | 'text' | 'shape' | 'lamp' | 'transform';

/** The one line for messages to the person. */
export interface StatusLineHandle {
  show(text: string): void;
}

/** stage/: boxes, the GPU preview and everything drawn over them. Call it through refresh.ts. */
export interface StageHandle {
  draw(): void;
  /** Brings films and sounds to the playhead, and leaves the picture as it is. */
  playOn(): void;
  /** In each animation frame of a playback: whether another frame is heard now, and so has to be drawn. */
  passTime(now: number): boolean;
  /** Makes every clip's box anew; media elements stay while their source does. */
  rebuildViews(): void;
  /** Sounds whose pitch an edit has changed play another file. */
  followPitches(): void;
  scheduleDraw(): void;
  schedulePreview(): void;
  /** Renders the GPU picture that was asked for now, not in the next animation frame. */
  flushPreview(): void;
  /** Pictures and fonts that the document's texts and shapes are drawn with. */
  prepareGraphics(project: Project): Promise<unknown>;
  /** Forgets what was kept of the document before: past poses of moving pictures. */
  forgetPast(): void;
  /** Whether the GPU draws the stage. Without it the boxes themselves show the clips. */
  readonly hasGpu: boolean;
}

/** stage/: the buttons and readouts of the transport bar. */
export interface TransportHandle {
  showPlaying(playing: boolean): void;
  /** Playback waits for media. Called in every animation frame. */
  showHeld(held: boolean): void;
  updateTime(): void;
  loops(): boolean;
  /** Whether the playhead stays inside the output range. */
  locked(): boolean;
}

/** stage/: the bar over the full-screen preview. */
export interface PresentationHandle {
  syncBar(): void;
}

/** stage/: what is drawn over the clips. Each call hides what has nothing to show. */
export interface StageOverlaysHandle {
  /** The quick-action bar; called while stopped only. */
  syncToolbar(): void;
  drawCanvasHandles(): void;
  /** The frame's scene, where members of groups needed it, places a box around them. */
  drawGroupBox(scene: FrameScene | null): void;
  drawGroupFrame(): void;
  /** The overlays' elements, which every rebuild appends to the canvas in this order. */
  elements(): readonly Element[];
}

/** The one that keeps clips' media elements in step with the playhead. */
export interface MediaHandle {
  /** `localFrame` counts from the clip's start; `live` clips are on screen or heard now. */
  sync(clip: Layer, view: StageView, localFrame: number, live: boolean): void;
  /** Ends a frame: those that play are kept together, and those held back start once nothing blocks them. */
  flushStarts(): void;
  /** Begins a frame: who waits to start is asked anew, and the parts of cut clips follow each other. */
  beginFrame(): void;
  /** Playback started, stopped, or goes on from another place. */
  playbackChanged(): void;
  /** A clip that must start now can't yet: the playback clock holds. */
  readonly waiting: boolean;
}

/** sound/: the mixer that plays every clip, the level meter and ducking. */
export interface SoundHandle {
  readonly mixer: PreviewMixer;
  /** Wakes the mixer and resets its meter; playback begins. */
  resume(): void;
  /** Takes every clip out of the mixer; the media synchronisation puts them back when they next play. */
  detachAll(): void;
  /** Hands the master's and the tracks' settings to the mixer. */
  syncMix(): void;
  /** Finds anew where speech turns other clips down, if anything changed that. Settles when it is done. */
  refreshDucks(): Promise<void>;
  /** The address of a sound's copy at another pitch, or null until `requestPitched` has made it. */
  pitchedUrl(src: string, semitones: number): string | null;
  requestPitched(src: string, semitones: number, onReady: () => void): void;
}

/** Measuring the selected clip's loudness, and cutting the silence out of sounds. */
export interface ClipSoundHandle {
  /** With `pack` what is left closes up. */
  trimSilence(clipId: string, pack: boolean): Promise<void>;
}

/** The volume and pitch curves on the bars of sound clips. */
export interface CurveEditorHandle {
  /** Puts the curve that the clip's track shows onto its bar, or takes it off again. */
  attach(bar: HTMLElement, clip: Layer): void;
}

/** A row of the timeline: one half in the names pane, one in the tracks pane. */
export interface RowHalves {
  name: View;
  track: View;
}

/** The lane of scenes under the timeline's ruler, and the box of the selected one on the stage. */
export interface SceneLaneHandle {
  /** The scene that the timeline shows alone. */
  readonly activeId: string | null;
  row(): RowHalves;
  /** What tints the scenes' time behind the tracks. */
  tint(): View | null;
  /** Selects a scene, or none; the timeline then shows that scene alone. */
  activate(id: string | null): void;
  /** Selects no scene, and leaves the clips that are selected. The caller refreshes the timeline. */
  showAll(): void;
  /** Hides the scene's box; what the timeline shows stays. */
  deselect(): void;
}

/** Merging the clips picked together into one picture. */
export interface ClipMergeHandle {
  merge(): void;
}

/** timeline/ */
export interface TimelineHandle {
  /** Draws what changed since the last time. */
  render(): void;
  /** The same during a gesture: bars follow it, and nothing is measured. */
  followGesture(): void;
  /** Gives the focus to the bar of what is selected. */
  focusSelected(): void;
  /** After clips were added: they are in sight, and whoever did it by keys goes on with the selected one. */
  turnToNew(clips: readonly Layer[]): void;
  placePlayhead(): void;
  /** Scrolls so that the playhead can be seen. */
  revealPlayhead(): void;
  /** Ends a gliding zoom at once, painted. */
  settleZoom(): void;
  /** Makes the bars that a scroll or a step of a zoom has brought near the view. */
  followView(): void;
  /** Fits panes and ruler to the panel's size. */
  layOut(): void;
  /** Draws the bars' pictures anew for the panel's size. */
  refreshMedia(): void;
  /** Stops a gliding zoom; a fresh project also starts at 100 % and at the left edge. */
  reset(fresh: boolean): void;
  /** Opens or closes a group clip's rows, and keeps `session.expandedGroups`. */
  toggleGroup(id: string): void;
  /** Whether a clip is a sound in the folded section, which is seen nowhere else. */
  hidesSound(clip: Layer): boolean;
  /** Places the output range on the ruler and over the tracks. */
  updateOutputMarkers(force?: boolean): void;
  /** Remembers a track as one that shows its effect lanes. */
  rememberExpanded(trackId: string): void;
  /** Drops the selection of the scene lane. */
  deselectScene(): void;
  /** Shows where the dragged asset (library/asset-drag.ts) would land; beside the timeline it shows nothing. */
  previewAssetDrop?(point: DropPoint): void;
  /** Hides what shows where something would land. */
  clearDrop?(): void;
  /**
   * Scrolls while a drag holds the pointer near an edge, and repeats the drag's last move as it does. `isOn` tells
   * whether the drag still runs, `origin` where it was pressed.
   */
  edgeScroll?(move: PointerEvent, repeat: () => void, isOn: () => boolean, origin: Point | null): void;
}

/** Where something is held over the page, or let go. */
export interface DropPoint {
  target: Element | null;
  clientX: number;
  altKey: boolean;
}

/** inspector/ */
export interface InspectorHandle {
  /** The whole refresh, or its light form during a gesture. The whole one ends with `renderTimeline` and `updateUndo`. */
  sync(): void;
  showTab(name: TabName): void;
  /** How many picked items an edit reaches. */
  updateBulkInfo(): void;
}

/** library/ */
export interface LibraryHandle {
  render(): void;
  /** Renders a little later, and only if the list can be seen. */
  scheduleRefresh(): void;
  cancelItemDrag(): void;
  /** Playback begins: the asset preview stops its own players and gives the stage back. */
  takeStage(): void;
  /** The asset preview went into a window of its own or came back; at the start neither. */
  previewMoved(detached?: boolean): void;
  /** Shows the selected asset in the asset preview. */
  previewSelected(): void;
  /** Takes files into the library, by default into its current folder; nothing while another import runs. */
  importFiles(files: readonly File[], target?: DropTarget): void;
  /** The document for a file of its own: it takes the library's folders along when they are those of the disk. */
  withRealFolders<P extends Partial<Project>>(project: P): P;
  /** Files are coming in, which are lost when another project opens. */
  readonly isImporting: boolean;
  /** Another project is open now: the library shows its top level. */
  showTopLevel(): void;
  /** Puts an asset onto the timeline, by default on a new track. */
  placeAsset(id: string, place: TimelinePlace): void;
  /** What can be added beside media: effects, lights, texts and shapes. */
  showTab(name: AssetTab): void;
}

/** The tabs of the panel on the left. */
export type AssetTab = 'files' | 'tools' | 'effects' | 'lights' | 'more';

/** In seconds. With `auto` a track that suits is found where none is given. */
export interface TimelinePlace {
  at: number;
  trackId?: string | undefined;
  auto?: boolean;
  /** How the picture is cut into frames. With its file it becomes one undo step. */
  sprite?: Partial<Sprite>;
}

/** Where dropped files go: to a place on the timeline, or into a folder of the library. */
export interface DropTarget {
  placement?: TimelinePlace;
  folderBase?: string;
}

/** files/: names, the window's title, opening projects and the browser's backup. */
export interface FilesHandle {
  updateTitle(): void;
  scheduleBackup(delay?: number): void;
  /** A backup that was due during playback is written now. */
  playbackStopped(): void;
  /** From now on backups may be written. */
  allowBackup(): void;
  /**
   * Offers back what a crashed or closed page left. With `resume` it is restored unasked, first of all the backup of that key.
   * Waits for no answer.
   */
  offerRestore(options: { resume: string | null }): Promise<void>;
  /** Lets the person choose a project file. */
  openProjectDialog(): void;
  /** Copies the project in the short form that chats with an AI understand. */
  copyForAgent(): void;
  /** Opens projects and imports media, whatever files and folders a drop brings. Called while it is handled. */
  drop(data: DataTransfer | null, target?: DropTarget): void;
}

/** files/: the ways to save the project, as the menus offer them. */
export interface SavingHandle {
  readonly isRunning: boolean;
  /** A project service keeps every edit by itself, so there is nothing to save by hand. */
  readonly isAutomatic: boolean;
  save(): void;
  /** Saving to other places and in other forms. */
  modes(): MenuEntry[];
}

/** The browser's offer to install the page as an application. */
export interface AppOfferHandle {
  readonly isOpen: boolean;
  accept(): void;
}

/** The desktop's tools for finding out why dragging or playing is slow. */
export interface DiagnosticsHandle {
  copyReport(): void;
  openDragMenu(): void;
}

/** A project that a project service has open for this window. */
export interface ServiceProject {
  /** It isn't on screen yet. */
  readonly isOpening: boolean;
  /** Older projects are served from a copy: their own file never changes. */
  readonly storage: 'folder' | 'archive' | 'legacy';
  /** A live folder. Everything else is a package. */
  readonly isFolder: boolean;
  /** Why the last save failed, or why none can be tried. */
  readonly saveError: string | null;
  /** Where the file of a medium lies in the project; null for one that only the page has. */
  pathOf(source: string): string | null;
  /** The folder's files; null for a package, whose media have no places of their own. */
  readonly files: ProjectFiles | null;
}

/** The files of a project that is a folder, as the last look found them. The library shows them as its folders. */
export interface ProjectFiles {
  /** Every folder below the project's own, with "/" between names. */
  readonly folders: readonly string[];
  /** Where the file of a medium lies. */
  pathOf(source: string): string | null;
  /**
   * Runs a change of the files between the project's saves. Then the folder is read anew, the library with it, also
   * when the change failed.
   */
  change<T>(edit: (files: FileChanges) => Promise<T>): Promise<T>;
}

/** A refused change is thrown, with the reason for the person. */
export interface FileChanges {
  createFolder(path: string): Promise<void>;
  /** A file, or a folder with everything in it. The project's media follow. */
  move(from: string, to: string): Promise<void>;
  /** A file, whose place the project then forgets, or an empty folder. */
  remove(path: string): Promise<void>;
}

/** How a job waits for what takes long: the person's edits are saved meanwhile. */
export type LongWait = <T>(wait: Promise<T>) => Promise<T>;

/** link/: the project service behind a desktop window, and what the page's address names. */
export interface LinkHandle {
  readonly project: ServiceProject | null;
  scheduleAutosave(): void;
  /** Saves without the pause that follows an edit. */
  saveNow(): Promise<void>;
  /** Lets the person choose a file for a package of the project. */
  exportPackage(options: { usedOnly: boolean }): Promise<void>;
  /** Another project takes the place of the service's. */
  disconnect(): void;
  /** Runs a job between the service's saves. Inside of one, asking for another would wait for ever. */
  enqueue<T>(job: (awaited: LongWait) => Promise<T>): Promise<T>;
  /**
   * Writes a file into the project, into a folder of its library, and gets it ready to play. Called inside a job. Other work that it
   * is a part of shows how far it is, and gives it up.
   */
  importMedia(file: File, folder: string, work?: Work): Promise<Asset[]>;
  /** Writes the media of assets into the project that aren't in it yet. Called inside a job. */
  addMedia(assets: readonly Asset[]): Promise<void>;
  /** Opens what the page's address names: the service's project, or an agent's project in a link. */
  openLinkedProject(): Promise<void>;
  /** Gives an undo step what has come since: still pictures of its videos, and files that were missing. */
  fillLate(project: Project): void;
  /** What is open there, for the diagnostics log. */
  readonly info: { projectId: string; editorRevision: string | null; diskRevision: string | null } | null;
}

/** search/: finding assets by what they show or say. */
export interface AssetSearchHandle {
  /** What was found for this text, by the asset's id; null when nobody searched for it. */
  rankingFor(text: string): ReadonlyMap<string, FoundAsset> | null;
  /** The search field says something else now. */
  input(text: string): void;
  /** The library may have new assets. */
  sync(): void;
  openDialog(): void;
}

export interface FoundAsset {
  score: number;
  /** The second of a sound that fits best. */
  time?: number;
}

/** search/: what agents look for. Each answer is a record that the agent reads as it is; a failure carries a code. */
export interface AgentSearchHandle {
  findAssets(args: CommandArgs): Promise<{ results: readonly unknown[] }>;
  timeline(action: TimelineSearchAction, args: CommandArgs): Promise<object>;
}

export type TimelineSearchAction = 'index' | 'status' | 'cancel' | 'search' | 'seek';

/** agent/: the commands that agents send through the project service. Each is answered once. */
export interface AgentCommandsHandle {
  run(command: AgentCommand): void;
  /** The service takes a long job back, named by its command. */
  cancel(id: string): void;
}

/** agent/: projects that an AI has written in its short form, and the files that they still need. */
export interface AgentProjectsHandle {
  /**
   * Opens one; the person has agreed to leave the live project. `files` may hold its media, and `isWanted` tells whether they have not
   * chosen another one meanwhile.
   */
  open(
    project: object,
    options: { files: readonly File[]; fallbackName: string; isWanted: () => boolean },
  ): Promise<void>;
  /** Takes dropped files while it asks for media. Tells whether it did. */
  takeFiles(files: readonly File[]): boolean;
}

/** One entry of the list of what an agent did. */
export interface AgentActivity {
  text: string;
  picture?: Blob | null;
  /** What the person can do about it. */
  action?: { label: string; run(): void };
  /** A time on the timeline, in seconds, that the entry offers to go to. */
  seek?: number;
}

/** agent/: what the connected agent looked at and changed, as the person sees it. */
export interface AgentActivityHandle {
  log(activity: AgentActivity): void;
  /** Something happened that counts only while an agent is at work; else the status line is enough. */
  note(text: string): void;
  /** An agent has given a command just now. */
  agentSpoke(): void;
  /** A project is open through which agents come, or no longer. */
  setConnected(connected: boolean): void;
  /** The list shows what was done before in the project that was just opened. */
  showStored(): void;
  /** What agents ask to delete, all requests that are known. */
  showDeletions(requests: readonly DeletionRequest[]): void;
}

/** menus/: the undo and redo buttons and the history dialog. */
export interface HistoryHandle {
  update(): void;
}

/** The editor's one popup menu. */
export interface MenuHandle {
  /**
   * Opens at a point of the window that shows `page`, by default the main one. `trigger` is the control that opened it,
   * if one did.
   */
  open(
    x: number,
    y: number,
    entries: readonly MenuEntry[],
    page?: Document,
    trigger?: HTMLElement | null,
  ): void;
  close(options?: { restoreFocus?: boolean }): void;
}

/** menus/: the editor's own clipboard. */
export interface ClipboardHandle {
  /** Puts copies of the selected clips, or of the selected effect range, behind them. */
  duplicateSelection(): void;
}

/** The main window's own size. */
export interface WindowHandle {
  /** The window is being resized: the stage keeps its last picture. */
  readonly resizing: boolean;
  /** Something changed the layout: the pane sizes, or the screen's pixel density. */
  notifyResize(): void;
  finishResize(): void;
}

export interface Panels extends EditorHandles {
  statusLine?: StatusLineHandle;
  stage?: StageHandle;
  transport?: TransportHandle;
  presentation?: PresentationHandle;
  overlays?: StageOverlaysHandle;
  media?: MediaHandle;
  sound?: SoundHandle;
  clipSound?: ClipSoundHandle;
  curveEditor?: CurveEditorHandle;
  sceneLane?: SceneLaneHandle;
  clipMerge?: ClipMergeHandle;
  timeline?: TimelineHandle;
  inspector?: InspectorHandle;
  library?: LibraryHandle;
  files?: FilesHandle;
  saving?: SavingHandle;
  appOffer?: AppOfferHandle;
  diagnostics?: DiagnosticsHandle;
  link?: LinkHandle;
  agentCommands?: AgentCommandsHandle;
  agentProjects?: AgentProjectsHandle;
  agentActivity?: AgentActivityHandle;
  agentSearch?: AgentSearchHandle;
  assetSearch?: AssetSearchHandle;
  history?: HistoryHandle;
  menu?: MenuHandle;
  clipboard?: ClipboardHandle;
  window?: WindowHandle;
  /** The sizes of the panes. */
  layout?: EditorLayout;
}

export const panels: Panels = {};
