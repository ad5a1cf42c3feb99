/*
 * Starts from a bot and asks which of the user's groups or channels it should join. The candidates
 * are taken once from the shared chat state, filtered and sorted; typing then narrows that fixed
 * array, so chats that arrive later don't appear. Choosing one closes the sheet and leaves the
 * rest to configureBot.
 */
import { folded } from '#common/messages/plaintext';
import { fmt } from '#common/money';
import type { Chat, User } from '#common/types';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, fill, html } from '#kit/html';
import { LongList } from '#kit/longlist';
import { vb } from '#kit/names';
import { readyToType } from '#kit/overlays';
import { searchField } from '#kit/remotelist';
import { sheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { configureBot } from './configure';
import { canAddTo, wordsOf } from './words';
import './chatbots.css';

/**
 * A chat without messages counts by its creation time, and one with neither gets 0 and sinks to
 * the end.
 */
const newsOf = ({ last_message, created_at }: Chat): number => last_message?.created_at ?? created_at ?? 0;

const rankIn = ({ role, admin_title }: Chat): string => (role === 'owner' ? admin_title || 'вы владелец' : 'вы администратор');

/** Lets the user choose a chat to which the bot is added. */
export function addBotToChat(bot: User, kind: 'group' | 'channel'): void {
  const fits = (chat: Chat) => chat.type === kind && !chat.hidden && canAddTo(chat);
  // The values are copied into an array first, so sorting doesn't touch the order in the state.
  // Times of 100, 300 and 0 come out as 300, 100, 0.
  const chats = [...state.chats.values()].filter(fits).sort((a, b) => newsOf(b) - newsOf(a));
  // With no candidates the sheet isn't opened at all.
  if (!chats.length)
    return void toast(
      kind === 'channel'
        ? 'Нет каналов, куда вы можете добавить бота — создайте канал или попросите права у владельца'
        : 'Нет групп, куда вы можете добавлять участников',
    );
  const words = wordsOf({ type: kind });
  const { body, close, signal } = sheet({
    title: `Добавить @${bot.username} в ${words.into}`,
    full: true,
    body: html`<p class="note bots-about">${words.about}</p>${searchField(words.search)}<div class="actions"></div><div></div>`,
  });
  const input = $<HTMLInputElement>('input', body)!;
  const list = new LongList<Chat>($('.actions', body)!, {
    key: (chat) => chat.id,
    row: (chat) => html`
      <button type="button" class="item" data-id="${chat.id}">
        ${avatar(chat, 42)}
        <span class="grow">
          <span class="line"><span class="name">${chat.title}</span>${vb(chat)}</span>
          <small>${fmt(chat.members_count ?? 0)} ${words.people} · ${rankIn(chat)}</small>
        </span>
      </button>`,
    acts: {
      open(chat) {
        // The chooser goes away first because configureBot may open a sheet of its own.
        close();
        return configureBot(chat, bot);
      },
    },
    signal,
  });
  const draw = () => {
    const query = folded(input.value.trim());
    // Title and query are folded alike so that they can be compared. An empty query is part of
    // every title and therefore shows all chats.
    const found = chats.filter(({ title }) => folded(title ?? '').includes(query));
    list.show(found);
    fill(body.lastElementChild!, html`${!found.length && emptyState('search', 'Ничего не найдено')}`);
  };
  input.oninput = draw;
  // The handler runs only on typing, so the first list has to be drawn by hand.
  draw();
  readyToType(input);
}
