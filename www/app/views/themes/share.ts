/*
 * Asks how to share a theme, then copies its link or lets the user pick chats and posts a message
 * there. Closing the sheet without a choice does nothing.
 */
import { quoted } from '#common/format';
import type { ThemeRecord } from '#common/records/themes';
import { shareToChats } from '#components/pickers';
import { postText } from '#core/messages/outbox';
import { copyText } from '#kit/clipboard';
import { actionSheet } from '#kit/sheet';

/** Shares a saved theme by its link or in a message. */
export async function shareTheme({ name, link }: ThemeRecord): Promise<void> {
  const way = await actionSheet(
    [
      { label: 'Скопировать ссылку', icon: 'link', value: 'link' },
      { label: 'Отправить в чат', icon: 'send', value: 'chat' },
    ],
    name,
  );
  if (way === 'link') await copyText(link, 'Ссылка скопирована');
  // The text is put together for each chat that the picker hands over.
  if (way === 'chat') shareToChats((chat) => postText(chat.id, { type: 'text', text: `🎨 Тема оформления ${quoted(name)}\n${link}` }));
}
