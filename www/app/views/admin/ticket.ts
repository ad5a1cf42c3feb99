import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { ago } from '#core/format';
import { isKind } from '#core/kinds';
import { all, type Check, checkMessage, checkUser, number, object, word } from '#core/records';
import { resender } from '#core/resend';
import type { Message } from '#core/types';
import { busy, onActs } from '#kit/actions';
import { autoGrow } from '#kit/autogrow';
import { avatar } from '#kit/avatar';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';
import { openUser, openViewer } from '#screens';
import type { SupportTicket } from './types';

const read: Check<SupportTicket> = (value) => {
  const answer = object<SupportTicket>(value);
  const ticket = object<SupportTicket['ticket']>(answer?.ticket);
  if (!answer || !ticket) return undefined;
  return {
    ticket: { user: checkUser(ticket.user), status: word<'open' | 'closed'>(ticket.status) ?? 'open' },
    messages: all(checkMessage)(answer.messages)!,
    bot_id: number(answer.bot_id) ?? 0,
  };
};

function content(message: Message): Html | string {
  if (message.type === 'text') return message.text ?? '';
  if (isKind(message, 'image') && message.media?.url) {
    const { url, w, h } = message.media;
    // It has its place before it comes: the end of the thread stays in sight.
    const picture = html`<img src="${mediaUrl(url)}" width="${w}" height="${h}" alt="" loading="lazy">`;
    return html`<button type="button" data-act="look" data-id="${url}" aria-label="Открыть фото">${picture}</button>${message.text}`;
  }
  return `📎 ${message.type}`;
}

const bubble = (message: Message, bot: number): Html => html`
  <div class="msg first last${message.sender?.id === bot && ' out'}" data-id="${message.id}">
    <div class="col"><div class="bubble tail"><div class="m-text">${content(message)}<span class="meta">${ago(message.created_at)}</span></div></div></div>
  </div>`;

/** Everything that one person has asked the support, and the place to answer. `onChange` runs after each change made here. */
export function supportChat(userId: number, onChange?: () => void): void {
  const path = `/api/admin/support/${userId}`;
  const { el, signal } = page({
    title: 'Обращение',
    cls: 'chat-page adm-ticket',
    actions: html`<button type="button" class="icon-btn" data-act="close" aria-label="Закрыть обращение" title="Закрыть обращение" disabled>${icon('check')}</button>`,
    body: html`<div class="page-body"><div class="adm-thread"></div></div>`,
  });
  el.append(
    h(html`
      <footer class="composer">
        <div class="c-box"><div class="line"><textarea rows="1" placeholder="Ответ пользователю…" aria-label="Ответ пользователю" maxlength="4000"></textarea></div></div>
        <button type="button" class="send ready" data-act="send" aria-label="Отправить">${icon('send')}</button>
      </footer>`),
  );
  const field = $<HTMLTextAreaElement>('textarea', el)!;
  const refit = autoGrow(field);
  const button = $<HTMLButtonElement>('[data-act="close"]', el)!;
  const body = $('.page-body', el)!;
  const thread = $('.adm-thread', el)!;
  const resend = resender();
  let shown: SupportTicket | undefined;

  const view = remote<SupportTicket>(thread, {
    load: () => api.get(path, { as: read, signal }),
    draw(answer) {
      const follows = !shown || body.scrollHeight - body.scrollTop - body.clientHeight < 120;
      shown = answer;
      const { user, status } = answer.ticket;
      $('.page-head > .title', el)!.textContent = user?.name || 'Обращение';
      button.disabled = false;
      button.ariaLabel = button.title = status === 'open' ? 'Закрыть обращение' : 'Открыть обращение';
      redraw(
        thread,
        html`
          <div class="list">
            <button type="button" class="item" data-act="user">
              ${avatar(user ?? { name: '' }, 40)}
              <span class="grow"><b class="name">${user?.name}</b><small class="adm-link">@${user?.username} · ${status === 'open' ? 'открыто' : 'закрыто'}</small></span>${icon('chevron', 20)}
            </button>
          </div>
          <div class="msg-list">${answer.messages.map((message) => bubble(message, answer.bot_id))}</div>`,
      );
      if (follows) body.scrollTop = body.scrollHeight;
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });
  const reload = () => view.reload();
  bus.on('ws:support', ({ user_id }) => user_id === userId && void reload(), { signal });
  bus.on('resync', () => void reload(), { signal });

  const answer = async () => {
    const text = field.value.trim();
    if (!text) return;
    await resend(text, (key) => api.post(path, { text, key }));
    // What was typed meanwhile is the next answer.
    if (field.value.trim() === text) field.value = '';
    refit();
    await reload();
    onChange?.();
  };
  const turn = async () => {
    const close = shown?.ticket.status === 'open';
    await api.post(path, { close });
    toast(close ? 'Обращение закрыто' : 'Обращение открыто');
    onChange?.();
    await reload();
  };
  onActs(el, {
    send: (element) => void busy(element, answer),
    close: (element) => void busy(element, turn),
    user: () => openUser(userId),
    look: ({ dataset }) => openViewer([{ url: dataset.id!, type: 'image' }]),
  });
}
