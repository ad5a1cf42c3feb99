import { previewText } from '#core/messages/preview';
import { fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { ChatView } from '../view';

/** Draws the bar above the text: the message that is being answered or edited. */
export function renderBar(view: ChatView): void {
  const bar = view.$('.c-bar');
  const { editing, reply, quote } = view.writing;
  const about = editing ?? reply;
  if (!bar) return;
  bar.hidden = !about;
  // Screen readers read the bar out together with the text field.
  if (about) view.ta?.setAttribute('aria-describedby', `about-${view.id}`);
  else view.ta?.removeAttribute('aria-describedby');
  if (!about) return;
  const name = about.sender?.name ?? view.chat.title;
  const title = editing ? 'Редактирование' : quote ? `Цитата · ${name}` : name;
  fill(
    bar,
    html`${icon(editing ? 'edit' : quote ? 'quote' : 'reply')}
      <span class="grow" id="about-${view.id}"><span class="unseen">${!editing && 'Ответ: '}</span><b>${title}</b> <span>${quote ?? previewText(about)}</span></span>
      <button class="icon-btn" data-act="unbar" aria-label="Закрыть">${icon('close', 20)}</button>`,
  );
}
