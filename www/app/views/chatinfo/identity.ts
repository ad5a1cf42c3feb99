/*
 * Turns a chat into the markup for the top of its page and for its list of facts. These are plain
 * functions of the chat with no state, so the page can call them again after each change and
 * compare the results. Chats that aren't communities get no line about their kind and member
 * count.
 */
import { plural } from '#common/format';
import type { Chat } from '#common/types';
import { cover } from '#components/cover';
import { levelBadge } from '#components/level';
import { inviteAddress } from '#core/net/servers';
import { faceOf } from '#core/people/presence';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { richText } from '#kit/richtext';
import { isCommunity } from './about';

/**
 * The channel test comes first, so `server` matters only for other types. A missing count is shown
 * as 0.
 */
const kindLine = ({ type, server, members_count: count = 0 }: Chat): string =>
  type === 'channel'
    ? `Канал · ${plural(count, 'подписчик', 'подписчика', 'подписчиков')}`
    : `${server ? 'Сервер' : 'Группа'} · ${plural(count, 'участник', 'участника', 'участников')}`;

/** Cover, avatar and name. */
export const identity = (chat: Chat): Html => html`
  ${cover(chat.banner)}
  <div class="p-who">
    ${avatar(faceOf(chat), 100)}<h2><span>${chat.title}</span>${vb(chat)}${levelBadge(chat.level)}</h2>${isCommunity(chat) && html`<p>${kindLine(chat)}</p>`}
  </div>`;

/** The public name of a chat, otherwise its invite link. */
export const linkOf = ({ username, invite_link }: Chat): string => (username ? `@${username}` : inviteAddress(invite_link));

/** Description and link of a chat. */
export function facts(chat: Chat): Html {
  const { description, username } = chat;
  // This is also the text of the copy row. If it is empty, the row is left out.
  const link = linkOf(chat);
  // The outer condition avoids an empty list frame when there is neither description nor link.
  return html`${
    (description || link) &&
    html`<div class="list">
      ${description && html`<div class="item"><span class="grow about-text"><small>Описание</small><span>${richText(description)}</span></span></div>`}
      ${
        link &&
        html`<button type="button" class="item" data-act="link">
          <span class="grow"><small>${username ? 'Ссылка' : 'Пригласительная ссылка'}</small><span class="about-link">${link}</span></span>${icon('copy')}
        </button>`
      }
    </div>`
  }`;
}
