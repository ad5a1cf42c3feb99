import { openMention } from '#components/links';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { postText } from '#core/outbox';
import { state } from '#core/state';
import { closeAllPages, isDesk } from '#kit/pages';
import { switchTab } from '#kit/shell';
import { confirmCode, offerProxy, openInvite, openPrivate, previewTheme } from '#screens';

const CODE = '[A-Za-z0-9]{6,32}';
const NAME = '[A-Za-z]\\w{2,31}';

/** What a start address asks to open once the user is signed in. */
export interface StartLink {
  /** "+" and an invitation code, "qr:" and a sign-in code, or a name with an optional message number. */
  name?: string;
  theme?: string;
  chat?: number;
  saved?: boolean;
  share?: string;
}

/** Reads a start address; null when it asks for nothing. */
export function parseStart(address: string): StartLink | null {
  const url = new URL(address);
  const fragment = url.hash.slice(1);
  const query = (key: string): string => url.searchParams.get(key) ?? '';
  const match = (pattern: string, text = fragment) => new RegExp(`^${pattern}$`).exec(text);
  const link: StartLink = {};

  if (fragment === 'tab=chats') return link;
  if (fragment === 'saved') return { saved: true };
  if (fragment === 'share') {
    return { share: [query('title'), query('text'), query('url')].filter(Boolean).join('\n') };
  }

  const code = match(`(?:\\+|join/)(${CODE})`);
  const invite = code ?? match(`(${CODE})`, query('join'));
  if (invite) link.name = `+${invite[1]}`;
  const name = (!code && match(`@?(${NAME}(?:/\\d+)?)`)) || match(`@?(${NAME})`, query('u') || query('open'));
  if (name) link.name = name[1];
  const qr = match('qr=([A-Za-z0-9-]{6,16})');
  if (qr) link.name = `qr:${qr[1].toUpperCase().replaceAll('-', '')}`;
  const theme = match('theme=([\\w-]{4,24})');
  if (theme) link.theme = theme[1];
  const chat = match('chat=(\\d+)');
  if (chat) link.chat = Number(chat[1]);
  return Object.keys(link).length ? link : null;
}

let waiting: StartLink = {};

/** Keeps what the start address or the native side asks for until somebody is signed in. */
export function keepStartLink(): void {
  const link = parseStart(location.href);
  if (link) {
    waiting = link;
    // Who invited a newcomer stays for the sign-up to read.
    const ref = new URLSearchParams(location.search).get('ref');
    history.replaceState(null, '', location.pathname + (ref ? `?ref=${encodeURIComponent(ref)}` : ''));
  }
  window.quorvexOpenLink = (name) => {
    if (state.me) void openNameLink(name);
    else waiting.name = name;
  };
  window.quorvexOpenChat = (given) => {
    const id = Number(given);
    if (!(id > 0)) return;
    if (state.me) bus.emit('open:chat', id);
    else waiting.chat = id;
  };
  // The browser holds back what the worker says until the page is read, and no longer.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'open-chat') window.quorvexOpenChat?.(data.id);
  });
}

/** Opens what was kept. */
export function openStartLink(): void {
  const { chat, theme, name, saved, share } = waiting;
  waiting = {};
  if (chat) bus.emit('open:chat', chat);
  if (theme) previewTheme(theme);
  if (name) after(400, () => void openNameLink(name));
  if (saved) {
    const own = [...state.chats.values()].find((entry) => entry.saved);
    if (own) bus.emit('open:chat', own.id);
    // The saved messages are the chat with oneself; the service makes it anew.
    else if (state.me) void openPrivate(state.me.id);
  }
  if (share) void shareText(share);
}

async function shareText(text: string): Promise<void> {
  const { shareToChats } = await import('#components/pickers');
  shareToChats((chat) => postText(chat.id, { type: 'text', text }));
}

async function openNameLink(text: string): Promise<void> {
  if (text.startsWith('+')) return openInvite(text.slice(1));
  if (text.startsWith('qr:')) return confirmCode(text.slice(3));
  if (text.startsWith('proxy:')) return offerProxy(text.slice(6));
  const post = new RegExp(`^@?(${NAME})/(\\d+)$`).exec(text);
  const open = () => (post ? openMention(post[1], { jumpTo: Number(post[2]) }) : openMention(text.replace(/^@/, '')));
  if (!isDesk()) return open();
  closeAllPages(() => {
    switchTab('chats');
    void open();
  });
}
