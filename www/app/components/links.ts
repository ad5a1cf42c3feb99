import { type ApiError, api, offlineError } from '#core/api';
import { SITE } from '#core/servers';
import type { Chat, User } from '#core/types';
import { type Html, html, none } from '#kit/html';
import { stillWanted } from '#kit/pages';
import { toast } from '#kit/toast';
import { isReady, type OpenChat, openChat, openInvite, openPrivate, openUser, payInvoiceLink, previewTheme } from '#screens';

const TILES = 'https://tile.openstreetmap.org';
const WEB_MAP = 'https://www.openstreetmap.org';

/** What an address leads to. Whatever is not the service's own form lies outside the application. */
export type Route =
  | { to: 'invoice' | 'theme' | 'invite' | 'name'; code: string }
  | { to: 'chat'; id: number; message?: number }
  | { to: 'outside' }
  | { to: 'nowhere' };

const APP = '(?:vantiro|quorvex)://';
const WEB = 'https?://';
const END = '/?(?:[?#].*)?$';
const site = `${WEB}(?:www\\.)?${new URL(SITE).host.replace(/^www\./, '').replaceAll('.', '\\.')}`;

const FORMS: [to: 'invoice' | 'theme' | 'invite' | 'name', form: RegExp][] = [
  ['invoice', new RegExp(`^${WEB}[^/]+/invoice/([\\w-]{8,40})/?$`, 'i')],
  ['theme', new RegExp(`^(?:${WEB}[^/]+|vantiro:/)/theme/([\\w-]{4,24})/?$`, 'i')],
  ['invite', new RegExp(`^(?:${APP}join/|${site}/\\+)([a-z\\d]{6,32})${END}`, 'i')],
  ['name', new RegExp(`^${site}/@([a-z]\\w{2,31})${END}`, 'i')],
];

export function routeOf(address: string): Route {
  const chat = new RegExp(`^${APP}chat/(\\d+)(?:/(\\d+))?`, 'i').exec(address);
  if (chat) return { to: 'chat', id: Number(chat[1]), message: chat[2] ? Number(chat[2]) : undefined };
  for (const [to, form] of FORMS) {
    const code = form.exec(address)?.[1];
    if (code) return { to, code };
  }
  if (!new RegExp(`^${APP}`, 'i').test(address)) return { to: 'outside' };
  const name = new RegExp(`^${APP}\\w+/(.+)$`, 'i').exec(address)?.[1];
  return name ? { to: 'name', code: name } : { to: 'nowhere' };
}

const OPENERS = { invoice: payInvoiceLink, theme: previewTheme, invite: openInvite, name: openMention };

/**
 * Opens an address: inside the application where it can, else outside. `download` saves the file behind it, under that name
 * when it is one. `fallback` stands in for a map address where no system map answers.
 */
export function openLink(address: string, download: boolean | string = false, fallback = ''): void {
  if (address.startsWith('geo:') && !window.QuorvexNative) return openOutside(fallback, false);
  const route = routeOf(address);
  if (route.to === 'chat') return void openChat(route.id, null, { jumpTo: route.message });
  if (route.to === 'outside') return openOutside(address, download);
  if (route.to === 'nowhere') return;
  const open = OPENERS[route.to];
  // The web page of a link says more than a screen that doesn't exist yet.
  if (!isReady(open) && /^http/i.test(address)) openOutside(address, download);
  else void open(route.code);
}

function openOutside(address: string, download: boolean | string): void {
  const bridge = window.QuorvexNative;
  if (bridge?.openUrl) {
    try {
      return bridge.openUrl(address, !!download);
    } catch {}
  }
  // An empty address would be that of the page itself.
  if (!address || !URL.canParse(address, location.href) || new URL(address, location.href).protocol === 'javascript:') return;
  if (download) void save(address, download === true ? '' : download);
  else window.open(address, '_blank', 'noopener');
}

/** Browsers keep a file's name only for addresses of the page's own origin, so others are saved from a copy. */
async function save(address: string, name: string): Promise<void> {
  let source = address;
  const { origin, protocol, pathname } = new URL(address, location.href);
  if (origin !== location.origin && protocol !== 'data:') {
    toast('Скачиваем файл…');
    const answer = await fetch(address).catch(() => null);
    if (!answer?.ok) return void window.open(address, '_blank', 'noopener');
    source = URL.createObjectURL(await answer.blob());
    setTimeout(() => URL.revokeObjectURL(source), 60_000);
  }
  const link = document.createElement('a');
  link.href = source;
  link.download = name || decodeURIComponent(pathname.split('/').pop() ?? '');
  link.click();
}

type Resolved = { kind: 'chat'; chat: Chat } | { kind: 'user'; user: User };

/** Opens the chat or person with a public name (without the at sign). */
export async function openMention(name: string, options?: OpenChat): Promise<void> {
  const wanted = stillWanted();
  let found: Resolved;
  try {
    found = await api.get<Resolved>(`/api/resolve/${encodeURIComponent(name)}`);
  } catch (error) {
    toast(offlineError(error) ? (error as ApiError).message : `Не найдено: @${name}`);
    return;
  }
  if (!wanted()) return;
  if (found.kind === 'chat') await openChat(found.chat.id, found.chat, options);
  else openPerson(found.user.id);
}

/** Opens a person's profile; the chat with them while there are no profiles. */
export function openPerson(id: number): void {
  if (isReady(openUser)) openUser(id);
  else void openPrivate(id);
}

/** Shows a place in the system's map application, or on the web. */
export function openPlace(lat: number, lng: number): void {
  openLink(`geo:${lat},${lng}?q=${lat},${lng}`, false, `${WEB_MAP}/?mlat=${lat}&mlon=${lng}#map=16/${lat}/${lng}`);
}

const TILE = 256;

/** The tile under a point, and where in it the point lies, in pixels. */
export function tileAt(lat: number, lng: number, zoom: number): { column: number; row: number; dx: number; dy: number } {
  const n = 2 ** zoom;
  const phi = (lat * Math.PI) / 180;
  const x = ((lng + 180) / 360) * n;
  const y = ((1 - Math.log(Math.tan(phi) + 1 / Math.cos(phi)) / Math.PI) / 2) * n;
  const [column, row] = [Math.floor(x), Math.floor(y)];
  return { column, row, dx: (x - column) * TILE, dy: (y - row) * TILE };
}

/** The map around a point: a block of nine tiles that puts it in the middle of the box that holds the block. */
export function osmTiles(lat: number, lng: number, zoom = 15): Html {
  const { column, row, dx, dy } = tileAt(Number(lat), Number(lng), zoom);
  if (!Number.isFinite(column + row)) return none;
  const tiles = [-1, 0, 1].flatMap((down) =>
    [-1, 0, 1].map(
      (right) =>
        html`<img src="${`${TILES}/${zoom}/${column + right}/${row + down}.png`}" alt="" loading="lazy" decoding="async" draggable="false">`,
    ),
  );
  return html`<span class="tiles" style="left:calc(50% - ${Math.round(TILE + dx)}px);top:calc(50% - ${Math.round(TILE + dy)}px)">${tiles}</span>`;
}
