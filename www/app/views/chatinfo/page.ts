/*
 * Fetches a chat, opens a page for it and keeps that page current until its signal aborts.
 * `drawAbout` renders the head, profile and facts, and `drawShared` the tabs with media, files,
 * recordings and possibly members. Both read `about.chat` afresh on each run, and the bus event of
 * the chat starts them again. The tabs have an abort controller of their own, so they can be
 * replaced while the page stays open.
 */
import type { Chat } from '#common/types';
import { isAdmin } from '#components/members';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { fetchChat, upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { busy, onActs, showError } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stillWanted } from '#kit/pages';
import { type Pane, tabs } from '#kit/tabs';
import { toast } from '#kit/toast';
import { boostCard } from '#screens';
import { type About, aboutOf, isCommunity, showsMembers } from './about';
import { acts, quickActions } from './actions';
import { facts, identity } from './identity';
import { drawMembers } from './members';
import { drawFiles, drawShots } from './shared';
import './chatinfo.css';

/** The page about a chat: its profile, actions, shared media and members. */
export async function openChatInfo(id: number, focus?: 'media'): Promise<void> {
  // Taken before the fetch, so that afterwards it can tell whether the page is still wanted.
  const wanted = stillWanted();
  // A failure is shown to the user and leaves `fetched` empty, so no page opens.
  const fetched = await fetchChat(id).catch(showError);
  if (!fetched || !wanted()) return;

  const { el, signal } = page({
    title: fetched.title,
    chat: id,
    cls: 'about',
    transparentHead: true,
    actions: html`<span class="about-tools"></span>`,
    body: html`<div class="page-body"><div class="about-top"></div><div class="about-vote"></div><div class="about-facts"></div><div class="about-shared"></div></div>`,
  });
  // The panel beside this page has the chat's title as its accessible name, too.
  if (fetched.server || fetched.forum) el.ariaLabel = `Сведения: ${fetched.title}`;
  const about = aboutOf(fetched, signal);
  // Searches the whole page and not just its body, because the `about-tools` element is among the
  // actions of the head.
  const part = (name: string): HTMLElement => $(`.about-${name}`, el)!;
  // Decided once from the fetched chat. Later redraws use the same answer.
  const community = isCommunity(fetched);

  const drawn = new Map<string, string>();
  /** Redraws a part only if its markup has changed: a playing cover would start again, and the focus would be lost. */
  const draw = (name: string, content: Html) => {
    // Compares with the markup this function drew last, not with the document. Changes made to a
    // part by other code go unnoticed here.
    if (drawn.get(name) === content.toString()) return;
    drawn.set(name, content.toString());
    fill(part(name), content);
  };
  const drawAbout = () => {
    // Must be read on each run: a chat kept from the first run would miss later changes.
    const { chat } = about;
    $('.page-head > .title', el)!.textContent = chat.title;
    draw('tools', community ? tools(about) : html``);
    draw('top', html`${identity(chat)}${community && quickActions(about)}`);
    draw('facts', community ? facts(chat) : html``);
  };

  // Whether the tabs on screen include the members. The bus handler compares this with the current
  // state to decide if the tabs must be rebuilt.
  let members = false;
  let shown: AbortController | undefined;
  const drawShared = () => {
    // Ends the tabs of the previous run before new ones are put into the same element.
    shown?.abort();
    shown = new AbortController();
    members = community && showsMembers(about.chat);
    const panes: Record<string, Pane> = {
      media: { label: 'Медиа', draw: (pane, signal) => drawShots(about, pane, signal) },
      files: { label: 'Файлы', draw: (pane, signal) => drawFiles(about, 'files', pane, signal) },
      voice: { label: 'Голосовые', draw: (pane, signal) => drawFiles(about, 'voice', pane, signal) },
    };
    const label = about.chat.type === 'channel' ? 'Подписчики' : 'Участники';
    if (members) panes.members = { label, draw: (pane, signal) => drawMembers(about, pane, signal) };
    // Starts at the members if they are shown, unless the caller asked for the media. Without a
    // members tab it is always the media.
    tabs(part('shared'), panes, {
      label: 'Что есть в чате',
      start: members && focus !== 'media' ? 'members' : 'media',
      signal: shown.signal,
    });
  };
  // Reads `shown` only when the page closes, so it aborts the latest controller and not the first.
  signal.addEventListener('abort', () => shown?.abort());

  drawAbout();
  drawShared();
  // Nothing waits for this card, so the rest of the page works meanwhile. It gets a fresh element
  // inside its part, which `draw` doesn't touch.
  if (community) void boostCard(part('vote').appendChild(h(html`<div></div>`)), 'chat', id, fetched);

  // Each event redraws the profile, but the tabs only when the visibility of the members has
  // changed. Rebuilding them every time would send the user back to the starting tab.
  bus.on(
    `chat:${id}`,
    () => {
      drawAbout();
      // After joining or leaving, the user may or may no longer see the members.
      if (community && members !== showsMembers(about.chat)) drawShared();
    },
    { signal },
  );
  onActs(el, { ...acts(about), verify: (button) => void busy(button, () => verify(about)) }, { signal });
  followScroll(el, signal);
}

/** Buttons in the head for the staff and administrators. */
function tools({ chat, moderates }: About): Html {
  const label = 'Галочка верификации';
  // The two buttons depend on different rights: the first on the account's own `is_admin`, the
  // second on the user's role in this chat.
  return html`${
    state.me?.is_admin &&
    html`<button class="icon-btn" data-act="verify" title="${label}" aria-label="${label}" aria-pressed="${!!chat.verified}">${icon('verified')}</button>`
  }${moderates && isAdmin(chat) && html`<button class="icon-btn" data-act="settings" aria-label="Настройки">${icon('settings')}</button>`}`;
}

async function verify({ id, chat }: About): Promise<void> {
  // Requests the opposite of the current mark, but stores and announces the value in the answer.
  const { verified } = await api.post<Pick<Chat, 'verified'>>(`/api/admin/chats/${id}/verify`, { verified: !chat.verified });
  upsertChat({ id, verified });
  toast(verified ? 'Галочка выдана ✓' : 'Галочка снята');
}

/** Shows the background and title of the head once the chat's name has been scrolled away. */
function followScroll(el: HTMLElement, signal: AbortSignal): void {
  const [head, body] = [$('.page-head', el)!, $('.page-body', el)!];
  // The heading is looked up at each scroll, because redrawing the profile replaces it. With its
  // bottom edge at 40 and that of the head at 56, 40 < 56 makes the head solid; at 56 or more it
  // is transparent. The listener can be passive as it doesn't prevent scrolling.
  body.addEventListener(
    'scroll',
    () => head.classList.toggle('solid', $('.p-who > h2', body)!.getBoundingClientRect().bottom < head.getBoundingClientRect().bottom),
    { signal, passive: true },
  );
}
