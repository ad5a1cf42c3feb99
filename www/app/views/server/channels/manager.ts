/*
 * Draws the categories and channels of a chat as one list and passes taps on its buttons to the
 * functions that change them. The functions share one server object: reload() fetches into it and
 * render() draws from its data. Buttons carry a channel id or a category name, which is resolved
 * only at the tap. Bus events lead to another reload, and everything bound to the page ends with
 * its signal.
 */
import { quoted } from '#common/format';
import type { ServerChannel, ServerData } from '#common/records/server';
import type { Chat } from '#common/types';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { onActs, showError } from '#kit/actions';
import { each, fill, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { namedFor, row } from '#kit/rows';
import { fault, skeletonList } from '#kit/states';
import { fetchServer, type ServerBase } from '../base';
import { createCategory, deleteCategory, moveCategory, renameCategory } from './categories';
import { createChannel, editChannel, moveChannel } from './editor';
import { type Group, groupsOf, KIND, kindOf } from './grouping';
import '../order/automodnotice';
import '../server.css';
import '../people/gamestatus';

const button = (act: string, id: string | number, sign: IconName, label: string, name: string, off = false): Html =>
  html`<button class="icon-btn ${act === 'deleteCategory' && 'danger'}" data-act="${act}" data-id="${id}" title="${label}" ${namedFor(name)(label)} ${off && html`disabled`}>${icon(sign, 20)}</button>`;

/**
 * The index and length are those of the channel's own group, not of the whole server. So the
 * arrows are disabled at the group's ends, where channelMoved() would return null anyway.
 */
function channelRow(channel: ServerChannel, at: number, { length }: ServerChannel[]): Html {
  const { id, title, about } = channel;
  const kind = KIND[kindOf(channel)];
  return html`
    <div class="item" data-id="${id}">
      ${icon(kind?.icon ?? 'hash', 22)}
      <span class="grow"><span class="name">${title}</span><small class="name">${[kind?.label, about].filter(Boolean).join(' · ')}</small></span>
      <span class="srv-steps">
        ${button('channelUp', id, 'arrowUp', 'Выше', title, at === 0)}${button('channelDown', id, 'down', 'Ниже', title, at === length - 1)}${button('edit', id, 'edit', 'Изменить', title)}
      </span>
    </div>`;
}

/**
 * The group without a category has no buttons of its own and is left out when empty. A named
 * category is drawn even without channels, because its heading and its row for adding a channel
 * must stay within reach.
 */
function groupOf({ category, channels }: Group, { categories }: ServerData): Html | false {
  const rows = each(channels, (channel, at) => channelRow(channel, at, channels));
  if (category === null) return !!channels.length && html`<h2 class="section">Без категории</h2><div class="list">${rows}</div>`;
  return html`
    <h2 class="section srv-order" data-id="${category}">
      <span class="name">${category}</span>
      <span class="srv-steps">
        ${button('categoryUp', category, 'arrowUp', 'Категорию выше', category, category === categories[0])}
        ${button('categoryDown', category, 'down', 'Категорию ниже', category, category === categories.at(-1))}
        ${button('renameCategory', category, 'edit', 'Переименовать категорию', category)}
        ${button('deleteCategory', category, 'trash', 'Удалить категорию', category)}
      </span>
    </h2>
    <div class="list">${rows}${row('addTo', `Канал в ${quoted(category)}`, { icon: 'plus', id: category })}</div>`;
}

const content = (data: ServerData): Html => html`
  <div class="qa-row">
    <button class="qa" data-act="addChannel">${icon('plus')}Канал</button><button class="qa" data-act="addCategory">${icon('folder')}Категория</button>
  </div>
  ${groupsOf(data).map((group) => groupOf(group, data))}`;

/** The page on which channels and categories are arranged. */
export function openChannelManager(chat: Chat): void {
  const body = h(html`<div class="page-body">${skeletonList()}</div>`);
  const { signal } = page({ title: 'Каналы и категории', body, chat: chat.id });
  const server: ServerBase = {
    chat,
    render() {
      // There is nothing to draw before the first answer, and an answer that arrives after the
      // page has closed must not touch it.
      if (server.data && !signal.aborted) redraw(body, content(server.data));
    },
    async reload() {
      try {
        await fetchServer(server);
        server.render();
      } catch (error) {
        // After closing, the error concerns nobody. With a list on the page, the error is only
        // reported and the list stays; without one, it takes the place of the skeleton.
        if (signal.aborted) return;
        if (server.data) showError(error);
        else fill(body, fault(error));
      }
    },
  };
  // Work may return a plain value or a promise; Promise.resolve() accepts both, so a rejection of
  // either kind of handler ends in showError.
  const run = (work: unknown) => void Promise.resolve(work).catch(showError);
  // For these buttons, data-id holds the category's name, which serves as its key.
  const named =
    (act: (server: ServerBase, name: string) => unknown) =>
    ({ dataset }: HTMLElement) =>
      run(act(server, dataset.id ?? ''));
  const withChannel =
    (act: (channel: ServerChannel) => unknown) =>
    ({ dataset }: HTMLElement) => {
      // The dataset holds text, so the id is converted before comparing. Looking the channel up
      // now gives the newest record, and a tap on one that has since gone does nothing.
      const channel = server.data?.channels.find(({ id }) => id === Number(dataset.id));
      if (channel) run(act(channel));
    };
  onActs(body, {
    addChannel: () => run(createChannel(server)),
    addTo: named(createChannel),
    addCategory: () => createCategory(server),
    channelUp: withChannel((channel) => moveChannel(server, channel, -1)),
    channelDown: withChannel((channel) => moveChannel(server, channel, 1)),
    edit: withChannel((channel) => editChannel(server, channel)),
    categoryUp: named((_, name) => moveCategory(server, name, -1)),
    categoryDown: named((_, name) => moveCategory(server, name, 1)),
    renameCategory: named(renameCategory),
    deleteCategory: named(deleteCategory),
    again() {
      fill(body, skeletonList());
      void server.reload();
    },
  });
  // Another manager may change the order at the same time: the next change here has to build on theirs.
  const soon = debounce(300, () => void server.reload());
  // A reload that is still waiting for its 300 ms would otherwise start after the page has closed.
  signal.addEventListener('abort', soon.cancel);
  // Changes in other chats are ignored. Several messages in quick succession lead to one reload.
  bus.on('ws:topics:changed', ({ chat_id }) => chat_id === chat.id && soon(), { signal });
  bus.on('resync', soon, { signal });
  void server.reload();
}
