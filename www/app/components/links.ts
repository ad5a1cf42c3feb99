/*
 * Sorts addresses into routes and opens them. `routeOf` only parses, by trying patterns in a fixed
 * order, and `openLink` passes the result to the matching screen, to `openMention` for names, or
 * out of the application. `openMention` needs a request first, so it checks afterwards whether its
 * result is still wanted.
 */
import type { Chat, User } from '#common/types';
import { type ApiError, api, offlineError } from '#core/api';
import { SITE } from '#core/net/servers';
import { checkChat, checkUser, record } from '#core/records';
import { openOutside } from '#kit/outside';
import { stillWanted } from '#kit/pages';
import { toast } from '#kit/toast';
import { type OpenChat, openChat, openInvite, openUser, payInvoiceLink, previewTheme } from '#screens';

/** The target of an address. Addresses in a form that the service doesn't use lead outside. */
export type Route =
  | { to: 'invoice' | 'theme' | 'invite' | 'name'; code: string }
  | { to: 'chat'; id: number; message?: number }
  | { to: 'outside' }
  | { to: 'nowhere' };

/**
 * The group doesn't capture, so that group 1 of every pattern built from it remains the code or
 * id.
 */
const APP = '(?:vantiro|quorvex)://';
const WEB = 'https?://';
const END = '/?(?:[?#].*)?$';
const site = `${WEB}(?:www\\.)?${new URL(SITE).host.replace(/^www\./, '').replaceAll('.', '\\.')}`;

/**
 * Invoices and themes are accepted on any host, invites and names on the web only on the service's
 * own.
 */
const FORMS: [to: 'invoice' | 'theme' | 'invite' | 'name', form: RegExp][] = [
  ['invoice', new RegExp(`^${WEB}[^/]+/invoice/([\\w-]{8,40})/?$`, 'i')],
  ['theme', new RegExp(`^(?:${WEB}[^/]+|vantiro:/)/theme/([\\w-]{4,24})/?$`, 'i')],
  ['invite', new RegExp(`^(?:${APP}join/|${site}/\\+)([a-z\\d]{6,32})${END}`, 'i')],
  ['name', new RegExp(`^${site}/@([a-z]\\w{2,31})${END}`, 'i')],
];

/**
 * Chats and the listed forms must come before the general fallback, which would read "chat/42" as
 * the name "42".
 */
export function routeOf(address: string): Route {
  const chat = new RegExp(`^${APP}chat/(\\d+)(?:/(\\d+))?`, 'i').exec(address);
  if (chat) return { to: 'chat', id: Number(chat[1]), message: chat[2] ? Number(chat[2]) : undefined };
  for (const [to, form] of FORMS) {
    const code = form.exec(address)?.[1];
    if (code) return { to, code };
  }
  // A web address that fits no form leads outside, but one with an app scheme stays inside, even
  // when it leads nowhere.
  if (!new RegExp(`^${APP}`, 'i').test(address)) return { to: 'outside' };
  // Takes all that follows the first path slash: "user/lena" gives "lena", while a lone "lena" has
  // no slash and leads nowhere.
  const name = new RegExp(`^${APP}\\w+/(.+)$`, 'i').exec(address)?.[1];
  return name ? { to: 'name', code: name } : { to: 'nowhere' };
}

/** Opens an address: inside the application where it can, else outside. A page or a bot may want that, `unasked`. */
export function openLink(address: string, unasked?: boolean): void {
  const route = routeOf(address);
  if (route.to === 'chat') return void openChat(route.id, null, { jumpTo: route.message });
  if (route.to === 'outside') return openOutside(address);
  if (route.to === 'invoice') void payInvoiceLink(route.code);
  else if (route.to === 'theme') void previewTheme(route.code, undefined, unasked);
  else if (route.to === 'invite') void openInvite(route.code, unasked);
  else if (route.to === 'name') void openMention(route.code);
}

/** The owner of a public name: one of the two. */
interface Resolved {
  chat?: Chat;
  user?: User;
}
const resolved = record<Resolved>({ chat: checkChat, user: checkUser });

/** Opens the chat or person with this public name (without "@"). */
export async function openMention(name: string, options?: OpenChat): Promise<void> {
  // Must be taken before the request, since it marks the moment against which later navigation is
  // judged.
  const wanted = stillWanted();
  let found: Resolved;
  try {
    // The fallback in `routeOf` can yield a name with slashes; encoding keeps it a single path
    // segment.
    found = await api.get(`/api/resolve/${encodeURIComponent(name)}`, { as: resolved });
  } catch (error) {
    toast(offlineError(error) ? (error as ApiError).message : `Не найдено: @${name}`);
    return;
  }
  if (!wanted()) return;
  if (found.chat) await openChat(found.chat.id, found.chat, options);
  else if (found.user) await openUser(found.user.id);
}
