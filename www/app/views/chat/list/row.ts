import { plural } from '#common/format';
import { isKind } from '#common/messages/content';
import type { Message } from '#common/types';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, $$, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { bodyOf } from '../bubbles';
import { type Drawn, type Frame, frameOf } from '../bubbles/frame';
import { whenLabelShort } from '../bubbles/meta';
import { reactsHtml } from '../bubbles/reacts';
import { unknown } from '../bubbles/text';
import { keyboardHtml } from '../keyboards/inline';
import { shownOf } from '../secret/shown';
import type { ChatView } from '../view';
import { writerOf } from './spoken';
import { unreadHtml } from './unread';

const isPicked = (view: ChatView, id: number | null): string | false => view.selection.has(id) && ' picked';

function systemLine(view: ChatView, { id, text, media }: Message<'system'>): Html {
  const when = media?.starts_at ? ` · ${whenLabelShort(media.starts_at, media.all_day)}` : '';
  return html`<div class="sys${media?.open && ' open'}${isPicked(view, id)}" data-id="${id}">${text}${when}</div>`;
}

/** The button below a channel's post that opens its comments. */
function commentsBar(view: ChatView, { id, comments = 0 }: Message): Html | null {
  if (!view.isChannel || !id) return null;
  const count = comments ? plural(comments, 'комментарий', 'комментария', 'комментариев') : 'Комментировать';
  return html`<button class="m-comments" data-act="comments">${icon('comment', 17)}${count}${icon('chevron', 20)}</button>`;
}

/** An invisible button for screen readers, which have no long press. */
const menuButton = html`<button class="unseen" data-act="menu" tabindex="-1" aria-label="Действия с сообщением"></button>`;

/** The button that plays a message's effect again. */
const effectMark = html`<button class="m-effect" data-act="effect" title="Повторить эффект" aria-label="Повторить эффект">${icon('sparkles', 13)}</button>`;

const odd = new Set<number | null>();

/** Logs once that a message can't be drawn. Other clients may send odd records, and one of them must not take down the whole list. */
function noteOdd(id: number | null, error: unknown): void {
  if (!odd.has(id)) console.warn(`message ${id} can't be drawn`, error);
  odd.add(id);
}

function body(frame: Frame): Drawn {
  try {
    return bodyOf(frame.message)(frame);
  } catch (error) {
    noteOdd(frame.message.id, error);
    return unknown(frame);
  }
}

function bubble(view: ChatView, message: Message, own: boolean): Html {
  const { content, look, width } = body(frameOf(view, message, own));
  return html`<div class="${look ? `bubble ${look}` : 'bubble'}" role="group" aria-label="${writerOf(view, message)}" ${width && html`style="width:${width}px"`}>${content}${message.effect && effectMark}${reactsHtml(message)}${commentsBar(view, message)}${message.id !== null && menuButton}</div>`;
}

function face({ sender }: Message): Html {
  const picture = avatar(sender ?? {}, 36);
  return sender ? html`<button class="m-face" data-act="sender"><span class="unseen">${sender.name}</span>${picture}</button>` : picture;
}

const keyMark = ({ id, temp }: Message): Html => (id === null ? html`data-temp="${temp}"` : html`data-id="${id}"`);

function row(view: ChatView, record: Message): Html {
  const nick = record.sender && view.chat.nicks?.[record.sender.id];
  const message = nick ? { ...record, sender: { ...record.sender!, name: nick } } : record;
  if (isKind(message, 'system')) return systemLine(view, message);
  const own = isMe(message.sender) && !view.isChannel;
  const unread = unreadHtml(view, message.id);
  return html`<div class="msg${own && ' out'}${unread && ' unread'}${isPicked(view, message.id)}" ${keyMark(message)} data-sender="${view.isChannel ? 'ch' : (message.sender?.id ?? 0)}" data-t="${message.created_at}">${unread}${
    view.chat.type === 'group' && !own && face(message)
  }<div class="col">${bubble(view, message, own)}${keyboardHtml(message)}</div></div>`;
}

/**
 * The markup of a message's row, as text: a whole list goes in with one insertion. In a group it always has the
 * sender's name and avatar, and the style sheet hides them by the classes `first` and `last`. Within a run, only the
 * first `.bubble` gets a `tail`, unless it is `clean` or `big`.
 */
export function rowHtml(view: ChatView, message: Message): Html {
  try {
    return row(view, shownOf(view, message));
  } catch (error) {
    noteOdd(message.id, error);
    return html`<div class="msg" ${keyMark(message)}><div class="col"><div class="bubble"><p class="m-warn">Сообщение не удаётся показать</p></div></div></div>`;
  }
}

const PICTURE = 'img:not([data-ae], .stk-p)';
/** Elements that move into the new row whole, since they are animated or playing. */
const EMOJI = ['.ae', '.cemoji', '.m-sticker > .stk'];
const WHOLE = [...EMOJI, '.m-note'];

function sourceOf(element: HTMLElement): string | null {
  const { ce, stk } = element.dataset;
  if (ce || stk) return (ce ?? stk)!;
  const file = $('video, img', element) ?? element;
  return file.dataset.ae ?? file.getAttribute('src');
}

/** Moves loaded pictures and playing videos into the new row: otherwise they would flicker and stop. */
function keepMedia(old: HTMLElement, fresh: HTMLElement): void {
  const sent = old.dataset.id === fresh.dataset.id;
  for (const kind of sent ? [...WHOLE, PICTURE, 'video'] : [...EMOJI, PICTURE]) {
    const known = $$(kind, old);
    const wanted = $$(kind, fresh);
    if (known.length !== wanted.length) continue;
    known.forEach((element, i) => {
      const whole = WHOLE.includes(kind);
      const source = sourceOf(element);
      // The pending copy showed `blob:` addresses, and the service's record has others for the same pictures.
      const local = kind === PICTURE && (!sent || source?.startsWith('blob:'));
      const same = local ? !!(element as HTMLImageElement).naturalWidth : source === sourceOf(wanted[i]);
      if (same && (whole || element.className === wanted[i].className)) wanted[i].replaceWith(element);
    });
  }
}

/** Spoilers that the user has opened stay open while the text is the same. */
function keepOpen(old: HTMLElement, fresh: HTMLElement): void {
  const words = $$('.spoiler', fresh);
  $$('.spoiler', old).forEach((word, i) => {
    if (word.matches('.on') && word.textContent === words[i]?.textContent) words[i].classList.add('on');
  });
}

/** Builds the row of a message. Media of the row that it replaces go on in it. */
export function msgEl(view: ChatView, message: Message, replaced?: HTMLElement | null): HTMLElement {
  const row = h(rowHtml(view, message));
  if (replaced) {
    keepMedia(replaced, row);
    keepOpen(replaced, row);
  }
  return row;
}
