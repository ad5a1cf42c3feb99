/*
 * Opens the settings page of one chat and connects its rows to deeper pages, prompts and switches.
 * The chat is fetched first; after that managed.chat reads the shared state, and the page is
 * redrawn on the bus event of this chat, so the actions needn't draw anything themselves. The
 * numbers of administrators and bans come from separate requests, made at the opening, after a
 * resync and when a page opened from here reports a change.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat } from '#common/types';
import { leaveAsked } from '#components/leave';
import { openLink } from '#components/links';
import { adminsOf } from '#components/members';
import { owedText } from '#components/owed';
import { setKind } from '#components/topics';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { fetchChat, upsertChat } from '#core/chats/chats';
import { setInChat } from '#core/chats/setinchat';
import { state } from '#core/state';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg, ifChanged, promptDlg } from '#kit/dialog';
import { h, html } from '#kit/html';
import { page, stillWanted } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import {
  botsPage,
  createGiveaway,
  editChat,
  linksPage,
  openBoosts,
  openChannelManager,
  openOwnership,
  openStats,
  rolesPage,
  setChannelPrice,
} from '#screens';
import { adminsPage } from './admins';
import { bansOf, bansPage } from './bans';
import { membersPage } from './members';
import { permsPage } from './perms';
import { SLOW, settingsOf, webPage } from './rows';
import type { Managed } from './types';
import './manage.css';

const titleOf = ({ server, type }: Chat): string =>
  server ? 'Настройки сервера' : type === 'channel' ? 'Управление каналом' : 'Управление группой';

export async function openManage(id: number): Promise<void> {
  // Must be taken before the await. The user may go elsewhere while the chat is being fetched, and
  // the page must not open over what they see by then.
  const wanted = stillWanted();
  const fetched = await fetchChat(id).catch(showError);
  if (!fetched || !wanted()) return;

  const body = h(html`<div class="page-body manage-page"></div>`);
  const { signal, close } = page({ title: titleOf(fetched), body, chat: id });
  const managed: Managed = {
    id,
    // A getter, so that each read gives the newest record. With a copy kept from the opening, a
    // second tap on a switch would compute the same value as the first. The fetched chat serves
    // only when the state has no record.
    get chat() {
      return state.chats.get(id) ?? fetched;
    },
  };
  // Zeros are drawn as blanks, so the page can appear before the numbers have arrived.
  let counts = { admins: 0, bans: 0 };
  const draw = () => redraw(body, settingsOf(managed.chat, counts));
  // Counts can overlap, for example at a resync during the first one. Only the newest may write
  // its numbers, or a late answer would bring back old ones.
  const begin = latest();
  const count = async () => {
    const current = begin();
    try {
      // The two requests stand or fall together: if either fails, both earlier numbers stay. The
      // signal ties them to the page.
      const [admins, bans] = await Promise.all([adminsOf(id, signal), bansOf(id, signal)]);
      if (!current()) return;
      counts = { admins: admins.length, bans: bans.length };
      draw();
    } catch {
      // The page works without these numbers. The pages behind them show the error.
    }
  };
  const refresh = () => void fetchChat(id).catch(showError);

  draw();
  void count();
  // The signal ends both listeners with the page; without it they would go on working for a page
  // that is gone.
  bus.on(`chat:${id}`, draw, { signal });
  bus.on('resync', () => void count(), { signal });

  // The keys must match the act names given to the rows in rows.ts, since a tap is matched to its
  // handler by that name.
  const acts: Record<string, (row: HTMLElement) => unknown> = {
    ...switches(managed),
    edit: () => editChat(managed.chat),
    link: () => linksPage(managed.chat, refresh),
    // `count` is passed as the callback for changes, so the numbers here follow what is done on
    // that page.
    admins: () => adminsPage(managed, count),
    roles: () => rolesPage(managed.chat, refresh),
    members: () => membersPage(managed, count),
    bots: () => botsPage(managed.chat, count),
    bans: () => bansPage(managed, count),
    channels: () => openChannelManager(managed.chat),
    website: () => askWebsite(managed.chat),
    perms: () => permsPage(managed),
    slow: () => askSlowness(managed.chat),
    paid: () => setChannelPrice(managed.chat),
    webopen: () => openLink(webPage(managed.chat)),
    boost: () => openBoosts('chat', id, managed.chat, refresh),
    give: () => createGiveaway(managed.chat),
    stats: () => openStats(managed.chat),
    owner: () => openOwnership(managed.chat, close),
    delete: () => deleteAsked(managed.chat),
  };
  // Returns the act's own result, so that a promise, and its rejection, reaches onActs instead of
  // being lost here.
  const felt = (act: (row: HTMLElement) => unknown) => (row: HTMLElement) => {
    haptic(6);
    return act(row);
  };
  onActs(body, Object.fromEntries(Object.entries(acts).map(([name, act]) => [name, felt(act)])));
}

/** The page's switches. They don't redraw it: the chat's new record does. */
function switches(managed: Managed): Record<string, (row: HTMLElement) => unknown> {
  const { id } = managed;
  const ofServer = (key: 'voice_sounds' | 'change_nick') => () => {
    // These settings are on unless they are exactly false, as rows.ts shows them. A missing value
    // therefore counts as on, and the first tap sends false.
    const on = managed.chat[key] === false;
    return setInChat(id, key, on, () => api.post(`/api/servers/${id}/settings`, { [key]: on }));
  };
  return {
    vsounds: ofServer('voice_sounds'),
    nicks: ofServer('change_nick'),
    room() {
      // Here a missing value counts as off, so the first tap sends true.
      const enabled = !managed.chat.voice_room;
      return setInChat(id, 'voice_room', enabled, () => api.post(`/api/chats/${id}/voice-room`, { enabled }));
    },
    async webprev() {
      const enabled = managed.chat.web_preview === false;
      // Awaited so that the toast comes after the change has gone through and not after a failed
      // one.
      await setInChat(id, 'web_preview', enabled, () => api.post(`/api/chats/${id}/web-preview`, { enabled }));
      toast(enabled ? 'Посты канала видны в интернете' : 'Страница канала скрыта');
    },
    // This changes the whole conversation, so the switch waits for the service.
    async forum(row) {
      const enabled = !managed.chat.forum;
      const text =
        'Сообщения группы будут разделены на темы. Текущая переписка останется в теме «Общее». Участники смогут создавать новые темы.';
      // Only turning topics on asks first; turning them off goes straight to the request.
      if (enabled && !(await confirmDlg('Включить темы?', text, 'Включить'))) return;
      await busy(row, async () => {
        // The toast follows the record that came back, not the value that was asked for.
        const { forum } = await setKind(managed.chat, 'forum', enabled);
        toast(forum ? 'Темы включены' : 'Темы выключены');
      });
    },
  };
}

async function askSlowness({ id, slow_mode = 0 }: Chat): Promise<void> {
  const seconds = await actionSheet<number>(
    SLOW.map(([value, label]) => ({
      label: value ? label : 'Выключить',
      icon: value ? 'timer' : 'close',
      value,
      current: value === slow_mode,
    })),
    'Медленный режим',
  );
  // Compared with null because 0 is a real choice: "Выключить" gives 0, which must be sent, while
  // a sheet closed without a choice must change nothing.
  if (seconds === null) return;
  await setInChat(id, 'slow_mode', seconds, () => api.post(`/api/chats/${id}/slowmode`, { seconds }));
  toast(seconds ? 'Медленный режим включён' : 'Медленный режим выключен');
}

function askWebsite({ id, website }: Chat): Promise<unknown> {
  // Also the text that the prompt starts with, so the user can type the address right behind the
  // prefix.
  const before = website || 'https://';
  const send = ifChanged(before, async (text) => {
    const body = { website: text === 'https://' ? '' : text };
    // The record is stored inside the turn, so that with two quick edits the answers are stored in
    // the order of sending. The key includes the chat's id, which keeps other servers out of this
    // turn.
    const chat = await inTurn(`website of ${id}`, async () => upsertChat(await api.post<Chat>(`/api/servers/${id}/settings`, body)));
    toast(chat.website ? 'Сайт добавлен — кнопка «Сайт» появилась на сервере' : 'Сайт убран');
  });
  return promptDlg('Сайт сервера', before, 'Например, https://example.com', false, 300, send);
}

async function deleteAsked(chat: Chat): Promise<void> {
  const text = `Все сообщения будут удалены для всех участников.${await owedText(chat)}`;
  // The dialog's promise is passed on without an await: the question opens at once, and leaveAsked
  // gets the pending answer.
  await leaveAsked(chat, confirmDlg(`Удалить ${kindName(chat).whom} навсегда?`, text, 'Удалить', true));
}
