/*
 * Starts secret chats and shows their sealed messages while `reveal` works on them. Opening such a
 * chat also marks its element, loads its styles and retries files on `resync`.
 */
import { bus } from '#core/bus';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { typingDots } from '#kit/people';
import { startSecretChat } from '#screens';
import type { Body } from '../bubbles/frame';
import type { Feature } from '../feature';
import { retryFiles, reveal } from '../secret/reveal';
import type { ChatView } from '../view';

function open(view: ChatView): void {
  if (!view.isSecret) return;
  view.el.classList.add('secret');
  void import('../secret/secret.css');
  // The view's signal removes the listener, so a closed chat isn't retried.
  bus.on('resync', () => void retryFiles(view), { signal: view.signal });
}

/**
 * Must return at once, so the placeholder is shown and `reveal` is not awaited.
 */
export const enc: Body<'enc'> = ({ view, message }) => {
  void reveal(view, message);
  return { content: html`<span class="m-sealed" aria-label="Расшифровка">${icon('lock', 16)}${typingDots}</span>` };
};

/** End-to-end encrypted messages. */
export const feature: Feature = {
  chatMenu: [
    {
      key: 'secret',
      icon: 'lock',
      label: 'Начать секретный чат',
      sub: () => 'Сквозное шифрование',
      when: ({ chat, peer }) => chat.type === 'private' && !chat.saved && peer && !peer.is_bot,
      run: ({ peer }) => startSecretChat(peer!),
    },
  ],
  onOpen: open,
};
