import type { BotHostInfo, HostLogEntry, ProjectFile } from '#common/records/studio';
import type { PageEntry } from '#kit/pages';

export interface StudioBot {
  id: number;
  name: string;
  username?: string | null;
}

export type BottomPanel = 'term' | 'logs' | 'host';
export type StudioPanel = 'files' | 'code' | BottomPanel;

/** An open file. The object stays the same while the file is open, also after renaming. */
export interface EditorTab {
  path: string;
  /** The text in the editor; null for a file that isn't text. */
  text: string | null;
  /** The text on the service. */
  saved: string | null;
  /** Whether `text` and `saved` differ. */
  dirty: boolean;
  /** The version of the text on the service. */
  version?: string;
  size?: number;
  /** The content of a picture, sound or video, for its preview. */
  bytes?: Blob;
}

/** The state that the panels share. What only one panel needs stays in it. */
export interface StudioState {
  /** Null until the first record has loaded. */
  info: BotHostInfo | null;
  /** Null until the first list has loaded: the project may not be empty. */
  files: ProjectFile[] | null;
  /** The main file, according to the last list. */
  entry: string;
  /** The open files in the order of their tabs. */
  open: EditorTab[];
  cur: EditorTab | null;
  /** The visible panel of a narrow window. */
  mobile: StudioPanel;
  /** The panel below the editor of a wide window. */
  bottom: BottomPanel;
}

interface Ground {
  readonly bot: StudioBot;
  readonly state: StudioState;
  readonly entry: PageEntry;
  readonly signal: AbortSignal;
  /** An API address for this bot: `of('file')` is `/api/mybots/7/file`. */
  of(path: string): string;
  /** Runs changes of the project one after another. `send` must not call `inTurn` itself: it would wait forever. */
  inTurn<T>(send: () => Promise<T>): Promise<T>;
  /**
   * Call this when tabs were opened, closed or renamed, or when `dirty` has changed. It updates the file tree and the
   * question before leaving.
   */
  tabsChanged(): void;
  /** Opens the reference for scripts. */
  docs(): void;
}

export interface Layout {
  setBottom(panel: BottomPanel): void;
  setMobile(panel: StudioPanel): void;
  /** The panel below the editor of a wide window, or the only one of a narrow window. */
  front(): StudioPanel;
  /** Shows a panel, in either layout. */
  bring(panel: BottomPanel): void;
  /** Marks the tab of the log after an error, unless the log is visible. */
  markLog(): void;
}

/** The bot's record and its process. */
export interface Process {
  /** Loads and shows the record. Null after an error, which has a toast. */
  loadInfo(): Promise<BotHostInfo | null>;
  /** Sends a change and takes over the record in its answer. */
  change(path: string, body?: object): Promise<BotHostInfo>;
  /** Saves all files and restarts the bot. */
  restart(): Promise<void>;
}

/** The file tree. */
export interface Files {
  /** Loads and shows the list of files. Returns false after an error. */
  loadFiles(): Promise<boolean>;
  paintTree(): void;
  /** Creates a file and opens it. By default it lies in the folder of the current file. */
  newFile(folder?: string): Promise<void>;
}

/** Tabs and editor. */
export interface Editor {
  /** Opens a file. With `stay`, a narrow window doesn't switch to the editor. */
  openFile(path: string, stay?: boolean): Promise<void>;
  /** Saves the current file and returns whether that worked. */
  saveFile(): Promise<boolean>;
  /** Saves all changed files and returns their number. */
  saveAll(): Promise<number>;
  /** Updates the tabs after a file or folder was moved. */
  renameTabs(from: string, to: string): void;
  /** Closes the tabs of these files without a question, even with unsaved changes. */
  closeTabs(which: (path: string) => boolean): void;
  /** Locks the editor during an action that closes tabs: text typed meanwhile would be lost. */
  whileLocked<T>(run: () => Promise<T>): Promise<T>;
  /** A file has changed on the service. Its tab loads the new text, unless it has unsaved changes. */
  fileReplaced(path: string): void;
}

export interface Terminal {
  focusTerminal(): void;
  clearTerminal(): void;
}

export interface Log {
  /** Adds a new line. */
  addLog(entry: HostLogEntry): void;
  /** Adds stored lines, like `addAll` in `console/lines.ts`. */
  addLogs(entries: readonly HostLogEntry[], missed?: boolean): void;
  clearLog(): void;
  /** Runs when the log becomes visible, and scrolls to its end. */
  logShown(): void;
}

export interface Hosting {
  paintHost(): void;
  exportZip(): Promise<void>;
  importZip(): Promise<void>;
  templates(): Promise<void>;
}

/**
 * An open studio. Each part is created by a function that gets the studio and returns the part's operations. These can
 * be called only after all parts were created.
 */
export interface Studio extends Ground, Layout, Process, Files, Editor, Terminal, Log, Hosting {}
