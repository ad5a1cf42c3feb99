import type { MessageMedia } from '#core/types';
import type { ChatView } from './view';

/** The composer's send action: the tray, an edit or a text. */
export function submit(_view: ChatView): void {}

export async function sendText(_view: ChatView, _text: string, _at = 0, _effect: string | null = null): Promise<void> {}

export async function sendSticker(_view: ChatView, _sticker: MessageMedia): Promise<void> {}

export async function sendGif(_view: ChatView, _gif: Pick<MessageMedia, 'url' | 'w' | 'h' | 'name'>): Promise<void> {}
