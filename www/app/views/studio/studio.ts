import type { BotHostInfo, HostLogEntry, ProjectFile } from '#common/records/studio';
import type { PageEntry } from '#kit/pages';

/** Whose studio it is. */
export interface StudioBot {
  id: number;
  name: string;
  username?: string | null;
}

export type BottomPanel = 'term' | 'logs' | 'host';
export type StudioPanel = 'files' | 'code' | BottomPanel;

/** An open file. It stays the same object for as long as it is open: a rename gives it another path and nothing else. */
export interface EditorTab {
  path: string;
  /** What the editor holds; null for a file that isn't text. */
  text: string | null;
  /** The text as the service has it. */
  saved: string | null;
  /** Whether the two differ. */
  dirty: boolean;
  /** Names the text that the service has. */
  version?: string;
  size?: number;
  /** What a picture, sound or video is shown from. */
  bytes?: Blob;
}

/** What the panels of one open studio share. What only one of them needs is its own. */
export interface StudioState {
  /** Null until the first record has come. */
  info: BotHostInfo | null;
  /** Null until the first listing has come: until then nobody knows whether the project is empty. */
  files: ProjectFile[] | null;
  /** The file that a start runs, as the last listing tells. */
  entry: string;
  /** The open files, in the order of their tabs. */
  open: EditorTab[];
  cur: EditorTab | null;
  /** What a narrow window shows. */
  mobile: StudioPanel;
  /** What a wide window shows beneath the editor. */
  bottom: BottomPanel;
}

interface Ground {
  readonly bot: StudioBot;
  readonly state: StudioState;
  readonly entry: PageEntry;
  /** Fires when the studio closes. */
  readonly signal: AbortSignal;
  /** The address of something of this bot: `of('file')` is `/api/mybots/7/file`. */
  of(path: string): string;
  /** Sends what changes files of the project when everything before it has its answer. Nothing may wait for another turn inside. */
  inTurn<T>(send: () => Promise<T>): Promise<T>;
  /** To be called whenever tabs came, went, were renamed, or have changes to save or none any more: the tree shows it, and leaving asks. */
  tabsChanged(): void;
  /** Opens the reference of what a bot's code can call. */
  docs(): void;
}

/** Which panels show. */
export interface Layout {
  setBottom(panel: BottomPanel): void;
  setMobile(panel: StudioPanel): void;
  /** What shows beneath the editor of a wide window, or alone in a narrow one. */
  front(): StudioPanel;
  /** Brings a panel to the front, whichever layout there is. */
  bring(panel: BottomPanel): void;
  /** An error is in the log: marks its tab, unless the log shows. */
  markLog(): void;
}

/** The bot's record and its process. */
export interface Process {
  /** Asks for the record and shows it. Null when it didn't come, which the user has been told then. */
  loadInfo(): Promise<BotHostInfo | null>;
  /** Sends a change that the service answers with the record, and takes that over. */
  change(path: string, body?: object): Promise<BotHostInfo>;
  /** Saves everything and starts the bot anew. */
  restart(): Promise<void>;
}

/** The column of files. */
export interface Files {
  /** Asks for the listing and shows it; false when it did not come. */
  loadFiles(): Promise<boolean>;
  paintTree(): void;
  /** Asks for a name and opens the new file. Begins in the folder of the current file. */
  newFile(folder?: string): Promise<void>;
}

/** Tabs and editor. */
export interface Editor {
  /** Opens a file, or shows its tab. A narrow window stays on its panel when `stay`. */
  openFile(path: string, stay?: boolean): Promise<void>;
  /** Saves the current file; true when it is saved. */
  saveFile(): Promise<boolean>;
  /** Saves all that has changed and says so; the number of files saved. */
  saveAll(): Promise<number>;
  /** The service has moved a file or folder: the tabs of it and of all beneath go with it. */
  renameTabs(from: string, to: string): void;
  /** Closes these tabs without a question, also those with changes. */
  closeTabs(which: (path: string) => boolean): void;
  /** Does what ends with closed tabs. Nothing can be typed into them meanwhile: it would be lost without a question. */
  whileLocked<T>(run: () => Promise<T>): Promise<T>;
  /** The service has other contents of a file now: a tab without changes reads them, one with changes keeps its text. */
  fileReplaced(path: string): void;
}

export interface Terminal {
  focusTerminal(): void;
  clearTerminal(): void;
}

export interface Log {
  /** A line that has just come. */
  addLog(entry: HostLogEntry): void;
  /** The lines that the service has kept: `addAll` of `console/lines.ts`. */
  addLogs(entries: readonly HostLogEntry[], missed?: boolean): void;
  clearLog(): void;
  /** It has just come into sight: scrolls to its end. */
  logShown(): void;
}

export interface Hosting {
  paintHost(): void;
  exportZip(): Promise<void>;
  importZip(): Promise<void>;
  templates(): Promise<void>;
}

/**
 * One open studio: what its parts offer each other. Each is a function that gets the studio, and its element if it has one,
 * and answers its operations. None may be called before all parts stand.
 */
export interface Studio extends Ground, Layout, Process, Files, Editor, Terminal, Log, Hosting {}
