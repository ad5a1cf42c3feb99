import type { ChatView } from './view';

/** One file that waits above the field. */
export interface Attachment {
  id: number;
  file: File;
  /** A picture or a video. */
  visual: boolean;
  /** The local address of its preview, for visual files. */
  url?: string;
}

/** How the tray is sent. */
export interface TrayOptions {
  /** Pictures and videos go as plain files, as they are. */
  asFile?: boolean;
  spoiler?: boolean;
  /** View-once media. */
  once?: boolean;
  /** Rubles asked for a paid post. */
  price?: number;
}

/** Puts files above the field, where they wait for a caption and the send button. */
export function addAttachments(_view: ChatView, _files: readonly File[], _options: TrayOptions = {}): void {}

export function renderTray(_view: ChatView): void {}
