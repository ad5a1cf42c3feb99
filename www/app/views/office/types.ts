/** What the office page hands to an editor. */
export interface EditorHost {
  /** The content area. A loading mark stands in it until the editor fills it. */
  body: HTMLElement;
  /** The toolbar under the page's head, hidden while it is empty. */
  tool: HTMLElement;
  /** The status line at the foot of the page. */
  foot: HTMLElement;
  /** Says whether there are changes that no file holds yet. */
  setDirty: (dirty: boolean) => void;
  /** The file's name as the user sees it now. */
  name: () => string;
  /** Fires when the page closes. */
  signal: AbortSignal;
}

/** One open document. */
export interface OfficeEditor {
  /** The ending, without its dot, of the file that `save` makes. */
  ext: () => string;
  save: () => Promise<Blob>;
  print: (title: string) => void | Promise<void>;
  /** The current sheet, where there are sheets. */
  csv?: () => Blob | Promise<Blob>;
}

/** Makes an editor of a file's bytes. Without any, the document begins empty. */
export type EditorFactory = (host: EditorHost, bytes?: Uint8Array<ArrayBuffer>) => Promise<OfficeEditor>;
