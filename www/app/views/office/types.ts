/** A document to open, given by its address or content. Without either, it is a new one. */
export interface OfficeSource {
  /** The ending decides which editor opens. */
  name: string;
  url?: string;
  blob?: Blob;
  /** Sends the finished file to the document's chat. Rejects on failure. */
  onSend?(file: Blob, name: string): Promise<void>;
  /** The conversation in which the document reopens if the page ends before it is saved. Without one, the document isn't stored. */
  place?: Place;
  /** The unsaved changes of an earlier visit. */
  left?: Left;
}

export interface Place {
  chat: number;
  topic?: number | null;
}

/** A document stored on the device. */
export interface Left {
  /** Its key in the storage. */
  key: string;
  /** The file name, which the user may have changed. */
  name: string;
  /** The result of the editor's `draft`. */
  draft: unknown;
  /** Called when the page closes, so that another tab may open the document. */
  release(): void;
}

/** What the office page gives an editor. */
export interface EditorHost {
  /** The content area. It shows a spinner until the editor fills it. */
  body: HTMLElement;
  /** The toolbar below the page's head; hidden while empty. */
  tool: HTMLElement;
  /** The status bar. */
  foot: HTMLElement;
  /** Call this after every change, also during a save: whether there are changes that no saved file has. */
  setDirty: (dirty: boolean) => void;
  /** Whether text is being typed that isn't part of the document yet. Leaving the page would lose it. */
  setDraft: (writing: boolean) => void;
  /** The present file name. */
  name: () => string;
  /** The result of `draft` from an earlier visit. */
  draft?: unknown;
  signal: AbortSignal;
}

export interface OfficeEditor {
  /** The ending of the file that `save` creates, without the dot. */
  ext: () => string;
  /** Creates a file of the document at the moment of the call. The user may go on editing meanwhile. */
  save: () => Promise<Blob>;
  /** The changes to the opened file, in a form that can be stored. `EditorHost.draft` gives them back after a reload. */
  draft: () => unknown;
  /** Descriptions of content that the opened file had and the saved one lacks, because this editor can't show it. */
  lost?: () => string[];
  print: (title: string) => void | Promise<void>;
  /** The current sheet as CSV, for spreadsheets. */
  csv?: () => Blob | Promise<Blob>;
}

/** Opens a file in an editor. Without `bytes`, the document is new. */
export type EditorFactory = (host: EditorHost, bytes?: Uint8Array<ArrayBuffer>) => Promise<OfficeEditor>;
