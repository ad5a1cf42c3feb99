import type { MessageMedia, MessageType } from '#core/types';
import type { UploadJob } from '#core/uploads';
import type { TrayOptions } from './tray';
import type { ChatView } from './view';

/** Uploads a file and sends it. Rejects when that failed; the user has been told by then. */
export async function sendMedia(
  _view: ChatView,
  _type: MessageType,
  _file: Blob,
  _name: string,
  _extra: MessageMedia = {},
  _caption = '',
  _price = 0,
): Promise<void> {}

/** Sends 2 to 10 pictures and videos as one message. */
export async function sendAlbum(
  _view: ChatView,
  _files: readonly File[],
  _caption = '',
  _price = 0,
  _flags: Pick<TrayOptions, 'spoiler'> = {},
): Promise<void> {}

/** Sends a set of files as the tray does: as albums, single pictures and videos, and files. */
export async function sendFiles(
  _view: ChatView,
  _files: readonly File[],
  _asFile = false,
  _price = 0,
  _flags: Pick<TrayOptions, 'spoiler' | 'once'> = {},
  _caption = '',
): Promise<void> {}

/** Paints the progress of an upload into its pending row. */
export function setProgress(_view: ChatView, _temp: number, _fraction: number, _job?: UploadJob): void {}
