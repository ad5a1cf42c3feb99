import { quoted } from '#common/format';
import type { ThemeRecord } from '#common/records/themes';
import { shareToChats } from '#components/pickers';
import { postText } from '#core/messages/outbox';
import { copyText } from '#kit/clipboard';
import { actionSheet } from '#kit/sheet';

/** Hands a saved theme on: its address, or a message with it. */
export async function shareTheme({ name, link }: ThemeRecord): Promise<void> {
  const way = await actionSheet(
    [
      { label: 'Скопировать ссылку', icon: 'link', value: 'link' },
      { label: 'Отправить в чат', icon: 'send', value: 'chat' },
    ],
    name,
  );
  if (way === 'link') await copyText(link, 'Ссылка скопирована');
  if (way === 'chat') shareToChats((chat) => postText(chat.id, { type: 'text', text: `🎨 Тема оформления ${quoted(name)}\n${link}` }));
}
