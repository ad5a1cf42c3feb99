/*
 * Draws the list of a server's channels, or in its place the rules to accept. `drawChannels`
 * splits the data into groups, `groupOf` draws a category's head with the rows that its folded
 * state lets through, and `channelRow` adds a channel's marks, counts and voice lines. The
 * `ServerView`, the folded categories and the running call are read at the time of drawing, so a
 * change to them shows only after another draw.
 */
import type { ServerChannel } from '#common/records/server';
import { afterFrame } from '#core/async';
import { running } from '#core/calls';
import { isTopicMuted } from '#core/chats/muting';
import { $, each, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { namedFor } from '#kit/rows';
import { type Group, groupsOf, isVoice, KIND, kindOf } from '../channels/grouping';
import { isCollapsed } from '../memory';
import { voiceLines } from '../voice/lines';
import { gate } from './gate';
import type { ServerView } from './view';

const mark = (sign: IconName, text: string): Html =>
  html`<span class="srv-mark" role="img" title="${text}" aria-label="${text}">${icon(sign, 16)}</span>`;

const isUnread = ({ chat }: ServerView, { id, unread }: ServerChannel): boolean => !!unread && !isTopicMuted(chat, id);

/** The number of people in a voice channel, and its limit. */
function seats({ voice, user_limit: limit }: ServerChannel): Html | false {
  // Nothing is shown for an empty channel without a limit. 3 people give 3, and with a limit of 10
  // they give 3/10; an empty channel with that limit gives 0/10.
  const count = voice?.count ?? 0;
  return (
    !!(count || limit) &&
    html`<small><span class="unseen">, в канале </span>${count}${!!limit && html`<span aria-hidden="true">/</span><span class="unseen"> из </span>${limit}`}</small>`
  );
}

function channelRow(server: ServerView, channel: ServerChannel): Html {
  const { id, title, about, kind, closed, nsfw, unread = 0 } = channel;
  const { chat, active, data } = server;
  const talks = isVoice(channel);
  const muted = isTopicMuted(chat, id);
  // A missing `can_send` or `can_connect` counts as granted, hence the comparison with false.
  const shut = kind === 'announce' || closed || channel.can_send === false || channel.can_connect === false;
  // The names become classes of the row's button. A group call belongs to this channel if its chat
  // id is the channel's id negated.
  const states = {
    unread: isUnread(server, channel),
    muted,
    live: !!channel.voice?.count,
    active: active === id,
    joined: running.group?.chatId === -id,
  };
  const names = Object.entries(states).flatMap(([name, on]) => (on ? [name] : []));
  return html`
    <div class="srv-row" data-id="${id}">
      <button class="srv-ch ${names.join(' ')}" data-act="open" data-id="${id}" ${about && html`title="${about}"`} ${active === id && html`aria-current="page"`}>
        ${icon(KIND[kindOf(channel)]?.icon ?? 'hash', 22)}
        <span class="grow">
          ${!talks && !channel.general && channel.icon && html`<span>${channel.icon}</span>`}<span class="name">${title}</span>
          ${talks && html`<span class="unseen">, голосовой канал${states.joined ? ', вы здесь' : ''}</span>`}
          ${muted && mark('bellOff', 'Без звука')}
          ${shut && mark('lock', talks ? 'Нет доступа' : 'Только чтение')}
          ${channel.private && mark('eyeOff', 'Скрытый канал — виден только выбранным ролям')}
        </span>
        ${talks && seats(channel)}${nsfw && html`<small>18+</small>`}
        ${!talks && !!unread && html`<span class="badge ${(muted || chat.muted) && 'muted'}">${unread > 99 ? '99+' : unread}</span><span class="unseen"> непрочитанных</span>`}
      </button>
      ${data?.can_channels && html`<button class="icon-btn" data-act="edit" data-id="${id}" title="Настройки канала" ${namedFor(title)('Настройки канала')}>${icon('settings', 20)}</button>`}
    </div>
    ${voiceLines(server, channel)}`;
}

function groupOf(server: ServerView, { category, channels }: Group): Html | false {
  const { chat, data, active } = server;
  const rows = (list: ServerChannel[]) => each(list, (channel) => channelRow(server, channel));
  // Channels without a category have no head, so they can't be folded.
  if (category === null) return html`${rows(channels)}`;
  // An empty category is left out, except for those who may add channels to it.
  if (!channels.length && !data?.can_channels) return false;
  const shut = isCollapsed(chat.id, category);
  // A closed category still shows unread and busy channels, and the open one.
  const shown = shut ? channels.filter(({ id, unread, voice }) => unread || voice?.count || id === active) : channels;
  // The dot on a closed category leaves muted channels out, although their unread messages keep
  // their rows in sight.
  return html`
    <div class="srv-cat ${shut && 'shut'}" data-id="${category}">
      <button data-act="fold" data-id="${category}" aria-expanded="${!shut}">
        ${icon('chevron', 18)}<span class="name">${category}</span>${shut && channels.some((channel) => isUnread(server, channel)) && html`<i></i>`}
      </button>
      ${data?.can_channels && html`<button class="icon-btn" data-act="addTo" data-id="${category}" title="Создать канал" ${namedFor(category)('Создать канал')}>${icon('plus', 20)}</button>`}
    </div>
    ${rows(shown)}`;
}

/** So many rows fill any window. */
const SCREENFUL = 40;

/** Draws the channels, or the rules that the user has to accept first. */
export function drawChannels(server: ServerView, all = false): void {
  const { data, hero, list, signal } = server;
  if (!data) return;
  hero.hidden = !!data.rules_pending;
  if (data.rules_pending) return redraw(list, gate(server));
  const groups = groupsOf(data);
  // On a large server, the rows in sight are drawn first, and the others after this frame.
  let room = all || $('.srv-row', list) ? Number.POSITIVE_INFINITY : SCREENFUL;
  // A group is drawn whole if any room is left when its turn comes: with 30, 20 and 10 channels,
  // room falls from 40 to 10 and then to -10, so the first two are drawn and the third waits. The
  // count relies on visiting the groups in order.
  const first = groups.filter(({ channels }) => {
    const fits = room > 0;
    room -= channels.length;
    return fits;
  });
  redraw(list, html`${first.map((group) => groupOf(server, group))}`);
  // The second call has unlimited room, so it takes in every group and schedules nothing more.
  if (first.length < groups.length) void afterFrame().then(() => signal.aborted || drawChannels(server, true));
}
