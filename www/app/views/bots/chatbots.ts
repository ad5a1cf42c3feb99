/*
 * Provides a sheet for choosing a bot and a page that manages the bots of one chat. The page loads
 * its list through botsOf and hands each change to configureBot or removeBot, which call back when
 * they succeed; the list then reloads and the page's opener is told. Adding a bot chains the two
 * halves: the choice from pickBot goes straight into configureBot.
 */
import type { FoundBot } from '#common/records/bots';
import type { Chat, ChatMember } from '#common/types';
import { api } from '#core/api';
import { all, flag, PERSON, record } from '#core/records';
import { onActs } from '#kit/actions';
import { h, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { row } from '#kit/rows';
import { actionSheet, sheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { openUser } from '#screens';
import { botsOf, configureBot, removeBot } from './configure';
import { canAddTo, wordsOf } from './words';
import './chatbots.css';

const foundBots = all(record<FoundBot>({ ...PERSON, my_bot: flag }, ['id'], { name: '' }));

/** Lets the user choose a bot, their own first; null when the sheet is closed. */
export function pickBot(title: string): Promise<FoundBot | null> {
  return new Promise((resolve) => {
    let picked: FoundBot | null = null;
    // The promise is settled in onClose alone, so a choice and a dismissal end the same way and
    // differ only in what picked holds by then.
    const { body, close, signal } = sheet({ title, full: true, onClose: () => resolve(picked) });
    const list = remoteList<FoundBot>(body, {
      search: '@логин или имя бота',
      look: 'actions',
      // The query is encoded because it is free text: "a&b" would otherwise end the parameter
      // after "a".
      load: ({ query }) => api.get(`/api/bots/search?q=${encodeURIComponent(query)}`, { as: foundBots, signal }),
      head: (_, query) => html`<h2 class="section">${query ? 'Найденные боты' : 'Мои боты'}</h2>`,
      row: (bot) => userItem(bot, { size: 42, sub: `@${bot.username}`, end: !!bot.my_bot && html`<span class="tag">мой</span>` }),
      empty: (query) =>
        emptyState(
          'bot',
          query ? 'Ботов не найдено' : 'У вас пока нет ботов — создайте в Настройках → «Мои боты» или найдите бота по логину',
        ),
      acts: {
        open(bot) {
          // This has to precede close(), whose onClose resolves with the current value; the other
          // way round, a choice could be reported as null.
          picked = bot;
          close();
        },
      },
      signal,
    });
    readyToType(list.input);
  });
}

/**
 * An administrator's own title wins over the general word, and any role other than admin reads as
 * a plain participant.
 */
const rankOf = ({ role, admin_title }: ChatMember): string => (role === 'admin' ? admin_title || 'администратор' : 'участник');

/** The page with the bots of a group or channel. */
export function botsPage(chat: Chat, onChange = () => {}): void {
  const words = wordsOf(chat);
  const body = h(html`
    <div class="page-body">
      <div></div>
      <p class="note">Разработчикам: бот получает события о новых участниках (new_chat_members, chat_member), может публиковать сообщения с цветными и анимированными кнопками, изменять и удалять их. Подробнее — в документации Bot API.</p>
    </div>`);
  const { signal } = page({ title: 'Боты', body, chat: chat.id });
  // It refers to list before that constant is set, which works only because it is first called
  // after the page has been built.
  const changed = () => {
    void list.reload();
    onChange();
  };
  // The list fills the empty first div, so the note for developers stays below it.
  const list = remoteList<ChatMember>(body.firstElementChild as HTMLElement, {
    load: () => botsOf(chat, signal),
    head: ({ length }) => html`
      <p class="note bots-about">${words.about}</p>
      ${canAddTo(chat) && html`<div class="list">${row('add', 'Добавить бота', { icon: 'bot', tint: 'orange' })}</div>`}
      <h2 class="section"><span>Боты</span><span>${length}</span></h2>`,
    row: (bot) => userItem(bot, { size: 42, sub: `@${bot.username} · ${rankOf(bot)}` }),
    empty: emptyState('bot', words.none),
    acts: {
      async open(bot) {
        // The values are functions, so nothing starts until the user has chosen, and a dismissed
        // sheet leaves nothing to run.
        const run = await actionSheet<() => unknown>(
          [
            {
              label: bot.role === 'admin' ? 'Права бота' : 'Сделать администратором',
              icon: 'admin',
              value: () => configureBot(chat, bot, changed),
            },
            { label: 'Профиль бота', icon: 'user', value: () => openUser(bot.id) },
            { label: `Удалить из ${words.of}`, icon: 'userX', danger: true, value: () => removeBot(chat, bot, changed) },
          ],
          bot.name,
        );
        await run?.();
      },
    },
    signal,
  });
  const add = async () => {
    const found = await pickBot(words.pick);
    // A bot that is already listed is passed on as its member record. Its role spares configureBot
    // a second request for the members and opens the rights of an administrator for editing
    // instead of adding the bot anew.
    if (found) await configureBot(chat, list.items.find(({ id }) => id === found.id) ?? found, changed);
  };
  onActs(body, { add });
}
