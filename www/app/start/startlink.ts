import { bus } from '#core/bus';

const CODE = '[A-Za-z0-9]{6,32}';
/** The public name of a chat or person, as a pattern. */
export const NAME = '[A-Za-z]\\w{2,31}';

/** What a start address asks to open after signing in. */
export interface StartLink {
  /** "+" and an invitation code, "qr:" and a sign-in code, or a name with an optional message number. */
  name?: string;
  theme?: string;
  chat?: number;
  message?: number;
  /** Set for taps on notifications and links in other applications. They open even if the user has opened something else since. */
  tapped?: boolean;
  saved?: boolean;
  share?: string;
  /** The first tab; the feed by default. */
  tab?: 'chats';
}

/** Reads a start address. Null when it asks for nothing. */
export function parseStart(address: string): StartLink | null {
  const url = new URL(address);
  const fragment = url.hash.slice(1);
  const query = (key: string): string => url.searchParams.get(key) ?? '';
  const match = (pattern: string, text = fragment) => new RegExp(`^${pattern}$`).exec(text);
  const link: StartLink = {};

  if (fragment === 'tab=chats') return { tab: 'chats' };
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
  const chat = match('chat=(\\d+)(?:/(\\d+))?');
  if (chat) link.chat = Number(chat[1]);
  if (chat?.[2]) link.message = Number(chat[2]);
  return Object.keys(link).length ? link : null;
}

let waiting: StartLink = {};
/** Set when `takeStartLink` was called. Links before that wait, since the rest of the start would close what they open. */
let ready = false;

/** Opens a chat, at a message if one is given. */
export function openLinked(chat: number, message?: number): void {
  if (message) bus.emit('open:message', { chat_id: chat, id: message });
  else bus.emit('open:chat', chat);
}

/** Remembers what the page's address asks for, and removes it from the address. */
export function keepAddress(): void {
  const link = parseStart(location.href);
  if (!link) return;
  waiting = link;
  // The sign-up page reads who has invited the user.
  const ref = new URLSearchParams(location.search).get('ref');
  history.replaceState(history.state, '', location.pathname + (ref ? `?ref=${encodeURIComponent(ref)}` : ''));
}

/** Remembers links from the start address and the native side until somebody is signed in. */
export function keepStartLink(): void {
  keepAddress();
  window.quorvexOpenLink = (name) => {
    if (ready) bus.emit('open:name', name);
    else Object.assign(waiting, { name, tapped: true });
  };
  const open = (chat: number, message?: number) => {
    if (!(chat > 0)) return;
    if (ready) openLinked(chat, message);
    else Object.assign(waiting, { chat, message, tapped: true });
  };
  window.quorvexOpenChat = (id) => open(Number(id));
  // The browser keeps messages of the service worker only until the page has loaded.
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'open-chat') open(data.id, data.message);
  });
}

export function firstTab(): 'feed' | 'chats' {
  const { tab = 'feed' } = waiting;
  delete waiting.tab;
  return tab;
}

/** Returns the remembered link, once. */
export function takeStartLink(): StartLink {
  ready = true;
  const link = waiting;
  waiting = {};
  return link;
}
