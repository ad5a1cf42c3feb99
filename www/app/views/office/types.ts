/** A document to open, by its address or as it lies here. With neither, it begins empty. */
export interface OfficeSource {
  /** Its ending decides which editor opens. */
  name: string;
  url?: string;
  blob?: Blob;
  /** Sends the finished file to where the document came from. Rejects when that failed. */
  onSend?(file: Blob, name: string): Promise<void>;
  /** The conversation where the document comes back, should the page end before it is saved. Without one, it isn't kept on the device. */
  place?: Place;
  /** What an earlier visit has left unsaved. */
  left?: Left;
}

export interface Place {
  chat: number;
  topic?: number | null;
}

/** A document as it lies on the device. */
export interface Left {
  /** What it is called there. */
  key: string;
  /** The file's name as the user has changed it. */
  name: string;
  /** From `draft` of its editor. */
  draft: unknown;
  /** Called when the page closes: another tab may have the document then. */
  release(): void;
}

/** What the office page hands to an editor. */
export interface EditorHost {
  /** The content area. A loading mark stands in it until the editor fills it. */
  body: HTMLElement;
  /** The toolbar under the page's head, hidden while it is empty. */
  tool: HTMLElement;
  /** The status line at the foot of the page. */
  foot: HTMLElement;
  /** Says whether there are changes that no file holds yet. Called with every change, also while others wait. */
  setDirty: (dirty: boolean) => void;
  /** Says whether something is being written that isn't in the document yet: leaving the page would lose that too. */
  setDraft: (writing: boolean) => void;
  /** The file's name as the user sees it now. */
  name: () => string;
  /** What `draft` gave at an earlier visit, to go on from there. */
  draft?: unknown;
  /** Fires when the page closes. */
  signal: AbortSignal;
}

/** One open document. */
export interface OfficeEditor {
  /** The ending, without its dot, of the file that `save` makes. */
  ext: () => string;
  /** The document as it is at the call: the user may go on while the file is made. */
  save: () => Promise<Blob>;
  /** What it takes, together with the opened file, to go on with the document after the page has ended. It must be fit for storing. */
  draft: () => unknown;
  /** What the opened file had and the one that was just made has no more, although nobody could see it here. In words. */
  lost?: () => string[];
  print: (title: string) => void | Promise<void>;
  /** The current sheet, where there are sheets. */
  csv?: () => Blob | Promise<Blob>;
}

/** Makes an editor of a file's bytes. Without any, the document begins empty. */
export type EditorFactory = (host: EditorHost, bytes?: Uint8Array<ArrayBuffer>) => Promise<OfficeEditor>;
