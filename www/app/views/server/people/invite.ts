/*
 * Picks the address to share, offers the ways to share it in a menu, then runs the chosen one.
 * Each menu entry holds a function as its value, so nothing happens until the menu has returned a
 * choice. Without an address there is no menu, just a message.
 */
import { quoted } from '#common/format';
import { shareToChats } from '#components/pickers';
import { postText } from '#core/messages/outbox';
import { inviteAddress, SITE } from '#core/net/servers';
import { copyText } from '#kit/clipboard';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { linksPage } from '#screens';
import type { ServerBase } from '../base';

/** Offers ways to share the server's address: the public name, or the invite link. */
export async function invite(server: ServerBase): Promise<void> {
  const { username, invite_link, title } = server.chat;
  // A public name wins over the invite link, even if the server has both.
  const link = username ? `${SITE}/@${username}` : inviteAddress(invite_link);
  if (!link) return void toast('Приглашать могут администраторы');
  const text = `🎮 Заходи на сервер ${quoted(title)}!\n${link}`;
  const run = await actionSheet<() => unknown>(
    [
      {
        label: 'Отправить друзьям',
        icon: 'send',
        value: () => shareToChats(({ id }) => postText(id, { type: 'text', text })),
      },
      { label: 'Скопировать ссылку', sub: link, icon: 'copy', value: () => copyText(link, 'Ссылка скопирована') },
      // The service sends `invite_link` only to people who may invite.
      !!invite_link && {
        label: 'Управление ссылками',
        icon: 'link',
        // The server is reloaded through the callback of the links page, so that a changed link
        // reaches this menu the next time.
        value: () => linksPage(server.chat, () => void server.reload()),
      },
    ],
    'Пригласить на сервер',
  );
  // Closing the menu without a choice gives no function to run.
  await run?.();
}
