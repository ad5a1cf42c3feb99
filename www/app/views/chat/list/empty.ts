/*
 * Chooses what stands in the list in place of messages: a note fitting the kind of conversation,
 * an offer to subscribe, or a retry after failed loading. `emptyState` tries the cases from top to
 * bottom and the first match wins, so their order matters. The buttons carry just a `data-act`
 * name, and nothing here handles their taps.
 */
import { isLoaded } from '#core/messages/loaded';
import { animEmoji } from '#kit/emoji';
import { type Html, html, none } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import type { ChatView } from '../view';

const block = (sign: IconName, title: string, text: string, button?: Html): Html =>
  html`<div class="empty">${icon(sign, 32)}<h3 aria-level="2">${title}</h3><p>${text}</p>${button}</div>`;

/** The placeholder of a conversation without messages. */
export function emptyState(view: ChatView): Html {
  const { chat, isChannel } = view;
  // Comes before the loading check, since `messagesOf` hides the messages of such a channel even
  // when they are loaded.
  if (!chat.member && chat.sub_price) return paywall(view);
  // Until loading is done, nobody knows whether the conversation is empty, so nothing is claimed.
  if (!isLoaded(chat.id)) return none;
  if (chat.saved) return block('bookmark', 'Избранное', 'Сохраняйте здесь заметки, ссылки и файлы. Пересылайте сюда важные сообщения.');
  if (view.isSecret)
    return block('lock', 'Секретный чат', 'Прочесть его можно только на ваших двух устройствах: даже сервер видит одни шифры.');
  // A topic has to be tried before the chat type, or a group's own title and description would
  // show in its place.
  if (view.topic) return block(chat.server ? 'hash' : 'chat', view.topic.title || 'Общее', view.topic.about || 'Здесь пока ничего нет');
  if (chat.type !== 'private') return block(isChannel ? 'megaphone' : 'group', chat.title, chat.description || 'Здесь пока ничего нет');
  const { peer } = view;
  if (peer?.is_bot) return block('bot', peer.name, peer.bot_description || peer.bio || 'Нажмите «Запустить», чтобы начать общение с ботом');
  const wave = html`${animEmoji('👋', 140)}<h3 aria-level="2">Сообщений пока нет</h3>`;
  // Whoever can't write here gets the same greeting without the button, since a tap couldn't send
  // anything.
  if (!view.canPost || chat.i_blocked || chat.write_restricted) return html`<div class="empty">${wave}</div>`;
  return html`<button class="empty" data-act="wave">${wave}<p>Нажмите, чтобы поздороваться</p></button>`;
}

const paywall = ({ chat }: ChatView): Html => html`
  <div class="empty">
    ${animEmoji('💎', 90)}<h3 aria-level="2">Платный канал</h3><p>${chat.description || 'Эксклюзивные публикации доступны подписчикам'}</p>
    <button class="btn primary" data-act="paywall">Оформить подписку</button>
  </div>`;

/** Shown when loading has failed and no messages are kept on the device. */
export const notLoaded = (): Html =>
  block(
    'chat',
    'Сообщения не загрузились',
    'Проверьте соединение и попробуйте ещё раз',
    html`<button class="btn" data-act="reload">Повторить</button>`,
  );
