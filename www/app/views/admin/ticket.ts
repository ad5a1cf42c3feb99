import { ago } from '#common/format';
import { LENGTHS } from '#common/limits';
import { filesOf, isKind } from '#common/messages/content';
import { labelOf } from '#common/messages/kinds';
import type { SupportTicket, TicketStatus } from '#common/records/admin';
import type { Message } from '#common/types';
import { openFile } from '#components/files';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { all, type Check, checkMessage, checkUser, number, object, word } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { autoGrow } from '#kit/autogrow';
import { avatar } from '#kit/avatar';
import { $, $$, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { changed } from '#kit/resting';
import { toast } from '#kit/toast';
import { openUser, openViewer, type ViewerItem } from '#screens';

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

const TURNED: Record<TicketStatus, string> = { open: 'Обращение открыто', closed: 'Обращение закрыто' };
const WIDEST = 220;

/** A picture or video that can be opened in the viewer. */
type Shot = Pick<ViewerItem, 'url' | 'type' | 'w' | 'h'>;

/** The pictures and videos of a message, including those sent as files. */
function shotsOf(message: Message): Shot[] {
  if (isKind(message, 'album')) return message.media?.items ?? [];
  const { url, w, h, mime = '', virus, warn } = filesOf(message);
  if (!url || virus || warn) return [];
  const type = isKind(message, 'video', 'videonote')
    ? 'video'
    : isKind(message, 'image')
      ? 'image'
      : /^(?:image|video)(?=\/)/.exec(mime)?.[0];
  return type ? [{ url, type, w, h }] : [];
}

function shot({ url, type, w, h }: Shot, width?: number): Html {
  const video = type === 'video';
  // With its size known, the picture doesn't move the text when it loads.
  const shown = video
    ? html`<video src="${mediaUrl(url)}#t=0.1" width="${w}" height="${h}" preload="metadata" muted playsinline tabindex="-1"></video><span class="m-play">${icon('play', 20)}</span>`
    : html`<img src="${mediaUrl(url)}" width="${w}" height="${h}" alt="" loading="lazy">`;
  return html`<button type="button" class="media-box" data-act="look" data-id="${url}" data-type="${type}" aria-label="${video ? 'Открыть видео' : 'Открыть фото'}" style="${width && `width:${width}px`}">${shown}</button>`;
}

function content(message: Message): Html | string {
  const { type, text } = message;
  if (type === 'text') return text ?? '';
  const shots = shotsOf(message);
  // An album arrives as one message.
  if (shots.length > 1) return html`<div class="adm-shots">${shots.map((one) => shot(one))}</div>${text}`;
  if (shots.length) return html`${shot(shots[0], Math.min(shots[0].w || WIDEST, WIDEST))}${text}`;
  const { url } = filesOf(message);
  const named = labelOf(message) || `📎 ${type}`;
  return html`${url ? html`<button type="button" class="adm-link" data-act="file" data-id="${message.id}">${named}</button>` : named}${text && html`<br>${text}`}`;
}

const bubble = (message: Message, bot: number): Html => html`
  <div class="msg first last${message.sender?.id === bot && ' out'}" data-id="${message.id}">
    <div class="col"><div class="bubble tail"><div class="m-text">${content(message)}<span class="meta">${ago(message.created_at)}</span></div></div></div>
  </div>`;

/** Unsent answers by user id. They come back when the ticket is opened again. */
const drafts = new Map<number, string>();
const resend = resender();

/**
 * The support's conversation with a user. `onChange` runs after each change made here. The page closes together with
 * the `desk` that has opened it: somebody who loses the support role must not go on reading.
 */
export function supportChat(userId: number, onChange?: () => void, desk?: AbortSignal): void {
  const path = `/api/admin/support/${userId}`;
  const { el, signal, close } = page({
    title: 'Обращение',
    cls: 'chat-page adm-ticket',
    actions: html`<button type="button" class="icon-btn" data-act="close" aria-label="Закрыть обращение" title="Закрыть обращение" disabled>${icon('check')}</button>`,
    body: html`<div class="page-body"><div class="adm-thread"></div></div>`,
  });
  el.append(
    h(html`
      <footer class="composer">
        <div class="c-box"><div class="line"><textarea rows="1" placeholder="Ответ пользователю…" aria-label="Ответ пользователю" maxlength="${LENGTHS.reply}"></textarea></div></div>
        <button type="button" class="send ready" data-act="send" aria-label="Отправить">${icon('send')}</button>
      </footer>`),
  );
  desk?.addEventListener('abort', () => close(), { signal });
  const field = $<HTMLTextAreaElement>('textarea', el)!;
  field.value = drafts.get(userId) ?? '';
  const refit = autoGrow(field);
  field.addEventListener('input', () => drafts.set(userId, field.value));
  const button = $<HTMLButtonElement>('[data-act="close"]', el)!;
  const body = $('.page-body', el)!;
  const thread = $('.adm-thread', el)!;
  let shown: SupportTicket | undefined;
  /** The ticket is being closed or reopened from here. */
  let turning = false;

  // Late pictures and the on-screen keyboard change the height: a reader at the end stays there.
  let atEnd = true;
  const keepEnd = () => {
    if (atEnd) body.scrollTop = body.scrollHeight;
  };
  body.addEventListener('scroll', () => (atEnd = body.scrollHeight - body.scrollTop - body.clientHeight < 120), { passive: true });
  const sizes = new ResizeObserver(keepEnd);
  for (const part of [body, thread]) sizes.observe(part);
  signal.addEventListener('abort', () => sizes.disconnect());

  const draw = (answer: SupportTicket) => {
    const { user, status } = answer.ticket;
    if (shown && shown.ticket.status !== status) {
      // The button does the opposite now: a tap on its way to it was meant for what it did before.
      if (!turning) {
        changed(button);
        toast(TURNED[status]);
      }
    }
    shown = answer;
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
    keepEnd();
  };
  const view = remote<SupportTicket>(thread, {
    load: () => api.get(path, { as: read, signal }),
    draw,
    waits: html`<span class="spin"></span>`,
    signal,
  });
  /** A message has come while the page was hidden. It must stay unread for the other staff members. */
  let missed = false;
  const reload = async () => {
    missed = document.hidden;
    if (!missed) await view.reload();
  };
  document.addEventListener('visibilitychange', () => missed && void reload(), { signal });
  bus.on('ws:support', ({ user_id }) => user_id === userId && void reload(), { signal });
  bus.on('resync', () => void reload(), { signal });
  bus.on('minute', () => shown && draw(shown), { signal });

  const answer = async () => {
    const text = field.value.trim();
    if (!text) return;
    // Deleted before the answer arrives: otherwise, reopening the ticket would bring back a text that was already sent.
    drafts.delete(userId);
    try {
      await resend([userId, text], (key) => api.post(path, { text, key }));
    } catch (error) {
      if (!drafts.get(userId)) drafts.set(userId, text);
      throw error;
    }
    // Text typed during the request belongs to the next answer.
    const typed = field.value.trimStart();
    if (typed.startsWith(text)) field.value = typed.slice(text.length).trimStart();
    if (drafts.get(userId)?.trimStart() === typed) drafts.set(userId, field.value);
    refit();
    atEnd = true;
    await reload();
    onChange?.();
  };
  const turn = async () => {
    const close = shown?.ticket.status === 'open';
    turning = true;
    try {
      await api.post(path, { close });
      toast(TURNED[close ? 'closed' : 'open']);
      onChange?.();
      await reload();
    } finally {
      turning = false;
    }
  };
  onActs(el, {
    send: (element) => void busy(element, answer),
    close: (element) => void busy(element, turn),
    user: () => openUser(userId),
    file: ({ dataset }) => openFile(shown!.messages.find(({ id }) => String(id) === dataset.id)!),
    look(chosen) {
      const pictures = $$('[data-act="look"]', chosen.parentElement!);
      openViewer(
        pictures.map(({ dataset }) => ({ url: dataset.id!, type: dataset.type })),
        pictures.indexOf(chosen),
      );
    },
  });
  // "Отправить" doesn't take the focus from the field: a phone would close its keyboard.
  $('.send', el)!.addEventListener('mousedown', (event) => document.activeElement === field && event.preventDefault());
}
