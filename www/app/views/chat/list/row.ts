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

/** Posts of a channel have a bar that leads to their comments. */
function commentsBar(view: ChatView, { id, comments = 0 }: Message): Html | null {
  if (!view.isChannel || !id) return null;
  const count = comments ? plural(comments, 'комментарий', 'комментария', 'комментариев') : 'Комментировать';
  return html`<button class="m-comments" data-act="comments">${icon('comment', 17)}${count}${icon('chevron', 20)}</button>`;
}

/** A button that isn't seen, for screen readers that know no long press. */
const menuButton = html`<button class="unseen" data-act="menu" tabindex="-1" aria-label="Действия с сообщением"></button>`;

/** Plays the effect again that a message came with. */
const effectMark = html`<button class="m-effect" data-act="effect" title="Повторить эффект" aria-label="Повторить эффект">${icon('sparkles', 13)}</button>`;

const odd = new Set<number | null>();

/** Messages come as some client sent them. What can't be drawn must not take the whole conversation with it. */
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
 * The markup of a message's row, so that a whole list goes in with one insertion. In a group it always holds the sender's
 * name and avatar; which rows show them is the style sheet's matter, by `first` and `last` on the row. Besides those two,
 * a run only sets `tail` on the row's first `.bubble`, unless that is `clean` or `big`.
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
/** Drawings that move into the new row as a whole, with what they play. */
const EMOJI = ['.ae', '.cemoji', '.m-sticker > .stk'];
const WHOLE = [...EMOJI, '.m-note'];

function sourceOf(element: HTMLElement): string | null {
  const { ce, stk } = element.dataset;
  if (ce || stk) return (ce ?? stk)!;
  const file = $('video, img', element) ?? element;
  return file.dataset.ae ?? file.getAttribute('src');
}

/** Pictures that have loaded and videos that play move on into the new row: nothing flickers and nothing stops. */
function keepMedia(old: HTMLElement, fresh: HTMLElement): void {
  const sent = old.dataset.id === fresh.dataset.id;
  for (const kind of sent ? [...WHOLE, PICTURE, 'video'] : [...EMOJI, PICTURE]) {
    const known = $$(kind, old);
    const wanted = $$(kind, fresh);
    if (known.length !== wanted.length) continue;
    known.forEach((element, i) => {
      const whole = WHOLE.includes(kind);
      const source = sourceOf(element);
      // The service's record of what was sent from here names the same pictures by other addresses.
      const local = kind === PICTURE && (!sent || source?.startsWith('blob:'));
      const same = local ? !!(element as HTMLImageElement).naturalWidth : source === sourceOf(wanted[i]);
      if (same && (whole || element.className === wanted[i].className)) wanted[i].replaceWith(element);
    });
  }
}

/** Words that the reader has uncovered stay so while the text is the same. */
function keepOpen(old: HTMLElement, fresh: HTMLElement): void {
  const words = $$('.spoiler', fresh);
  $$('.spoiler', old).forEach((word, i) => {
    if (word.matches('.on') && word.textContent === words[i]?.textContent) words[i].classList.add('on');
  });
}

/** A row of its own. What the row that it replaces has loaded, plays or shows goes on in it. */
export function msgEl(view: ChatView, message: Message, replaced?: HTMLElement | null): HTMLElement {
  const row = h(rowHtml(view, message));
  if (replaced) {
    keepMedia(replaced, row);
    keepOpen(replaced, row);
  }
  return row;
}
