import { quoted } from '#common/format';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { postText } from '#core/messages/outbox';
import { state } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { closeAllPages, isDesk, stillWanted } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { confirmLink, offerProxy, openInvite, openPrivate, previewTheme } from '#screens';
import { NAME, openLinked, type StartLink } from './startlink';

/** Opens what a start address asks for. */
export function openStartLink({ tab, chat, message, theme, name, saved, share }: StartLink): void {
  if (tab) closeAllPages(() => switchTab(tab));
  if (chat) openLinked(chat, message);
  if (theme) void previewTheme(theme, undefined, true);
  if (name) {
    const wanted = stillWanted();
    after(400, () => wanted() && void openNameLink(name));
  }
  if (saved) {
    const own = [...state.chats.values()].find((entry) => entry.saved);
    if (own) bus.emit('open:chat', own.id);
    // The saved messages are the private chat with oneself. Opening it creates it.
    else if (state.me) void openPrivate(state.me.id);
  }
  if (share) void shareText(share);
}

/** Sends a text shared from another application. A web page may have done that, so the user sees the text before it is sent. */
async function shareText(text: string): Promise<void> {
  const { shareToChats } = await import('#components/pickers');
  shareToChats(async ({ id, title }) => {
    const agreed = await confirmDlg(`Отправить в чат ${quoted(title)}?`, '', 'Отправить', false, true, text);
    return agreed ? postText(id, { type: 'text', text }) : null;
  });
}

/** Opens what a link names. Any web page may have opened the link, so its questions are `unasked`: no tap meant for something else accepts them. */
export async function openNameLink(text: string): Promise<void> {
  if (text.startsWith('+')) return openInvite(text.slice(1), true);
  if (text.startsWith('qr:')) return confirmLink(text.slice(3));
  if (text.startsWith('proxy:')) return offerProxy(text.slice(6));
  const post = new RegExp(`^@?(${NAME})/(\\d+)$`).exec(text);
  const { openMention } = await import('#components/links');
  const open = () => (post ? openMention(post[1], { jumpTo: Number(post[2]) }) : openMention(text.replace(/^@/, '')));
  if (!isDesk()) return open();
  closeAllPages(() => {
    switchTab('chats');
    void open();
  });
}
