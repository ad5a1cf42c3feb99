import { after } from '#core/async';
import { socket } from '#core/net/socket';
import { settings } from '#core/settings';
import { state } from '#core/state';
import { onActs } from '#kit/actions';
import { autoGrow } from '#kit/autogrow';
import { goesByKeys } from '#kit/focus';
import { $, $$, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { type FieldPart, gather, inOrder } from '../feature';
import { submit } from '../sending/send';
import type { ChatView } from '../view';
import { takeUp } from './begun';
import { keepDraft, openDraft } from './drafts';
import { focusComposer, updateBtn } from './field';
import { closeBar } from './replybar';
import { bindSendButton } from './sendbutton';
import { INSTEAD, standing, standingActs } from './standing';
import { addAttachments } from './tray';

/** The order of the parts around the text field. */
const ORDER = 'format inline reply files emoji botMenu keysToggle attach keys emojiPanel';

/**
 * Draws the foot of the conversation, in the page's `.composer` element. The text field is built once and only hidden
 * while a button or a note stands in its place, so that text, caret and focus stay.
 */
export function renderComposer(view: ChatView): void {
  const foot = view.$('.composer');
  // The recorder has its own elements in the foot: the foot is drawn when the recording ends.
  if (!foot || view.writing.recording) return;
  if (!foot.childElementCount) bindFoot(view, foot);
  const stands = standing(view);
  const open = stands === 'field';
  if (open && !$('.c-box', foot)) buildField(view, foot);
  for (const part of $$(':scope > :is(.c-box, .send)', foot)) part.hidden = !open;
  view.ta = open ? $<HTMLTextAreaElement>('textarea', foot) : null;
  $(':scope > .c-instead', foot)?.remove();
  if (!open) {
    const instead = h(INSTEAD[stands](view));
    instead.classList.add('c-instead');
    foot.prepend(instead);
    return;
  }
  view.ta!.placeholder = view.ta!.ariaLabel = view.isChannel ? 'Опубликовать…' : view.isSecret ? 'Секретное сообщение' : 'Сообщение';
  for (const { draw } of gather('fieldParts')) draw?.(view);
  updateBtn(view);
}

function bindFoot(view: ChatView, foot: HTMLElement): void {
  const { signal } = view;
  view.writing.onEdit = () => {
    if (!view.canPost) renderComposer(view);
  };
  const acts = { send: () => submit(view), ...standingActs(view) };
  onActs(foot, Object.assign(acts, ...gather('fieldActs').map((actsOf) => actsOf(view))), { signal });
  // The focused element has disappeared, as the last attached file, and the foot got the focus: it goes to the text field.
  foot.addEventListener('focus', () => goesByKeys() && focusComposer(view), { signal });
  // Without this, a press beside the field would take the focus from it, and the on-screen keyboard would close.
  foot.addEventListener(
    'mousedown',
    (event) => {
      const away = !(event.target as Element).closest('textarea, [data-act="attach"]');
      if (away && view.ta && document.activeElement === view.ta) event.preventDefault();
    },
    { signal },
  );
}

function buildField(view: ChatView, foot: HTMLElement): void {
  const parts = inOrder(gather('fieldParts'), ORDER);
  const at = (side: FieldPart['at']) => parts.filter((part) => part.at === side).map(({ markup }) => markup);
  const box = html`
    <div class="c-box">
      ${at('above')}
      <div class="line">${at('before')}<textarea rows="1" autocapitalize="sentences"></textarea>${at('after')}</div>
    </div>
    <button class="send" data-act="send" aria-label="Отправить">${icon('send')}</button>
    ${at('under')}`;
  foot.insertAdjacentHTML('beforeend', box.toString());
  const field = $<HTMLTextAreaElement>('textarea', foot)!;
  openDraft(view);
  field.value = view.writing.draft;
  const refit = autoGrow(field);
  let width = 0;
  const sizes = new ResizeObserver(() => {
    if (field.clientWidth && field.clientWidth !== width) refit();
    width = field.clientWidth;
  });
  sizes.observe(field);
  view.signal.addEventListener('abort', () => sizes.disconnect());

  let typedAt = 0;
  field.addEventListener('input', (event) => {
    if (!view.writing.editing) keepDraft(view, field.value);
    updateBtn(view);
    // `isTrusted` tells the user's typing from texts that the application puts into the field.
    if (!event.isTrusted || !field.value || Date.now() - typedAt <= 3000) return;
    typedAt = Date.now();
    socket.send('typing', { chat_id: view.id, topic_id: view.topicId, kind: 'text' });
  });
  field.addEventListener('keydown', (event) => {
    if (sendsOn(event)) submit(view);
    else if (event.key === 'Escape' && !event.isComposing && (view.writing.editing || view.writing.reply)) closeBar(view);
    else return;
    event.preventDefault();
  });
  field.addEventListener('paste', (event) => {
    const files = pastedFiles(event.clipboardData);
    if (!files.length) return;
    event.preventDefault();
    addAttachments(view, files);
  });
  field.addEventListener('focus', () => {
    field.enterKeyHint = settings.enterSend ? 'send' : 'enter';
  });
  field.addEventListener('pointerdown', () => {
    if (document.activeElement === field) return;
    // A user who starts to write near the end of the list wants to see that end, after the on-screen keyboard has opened.
    after(300, () => view.place.below < 400 && !state.partial.has(view.id) && view.place.toEnd(), view.signal);
  });
  for (const follow of gather('onField')) follow(view, field);
  takeUp(view, field);
  bindSendButton(view, $('.send', foot)!);
}

/** Whether this key press sends the text. An Enter that ends an IME composition only accepts the word. */
export function sendsOn(event: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'isComposing' | 'keyCode'>): boolean {
  // Safari fires `compositionend` before this `keydown`, so `isComposing` is false there: only the code 229 tells.
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing || event.keyCode === 229) return false;
  return settings.enterSend || !matchMedia('(pointer: coarse)').matches;
}

/** Files on the clipboard. Word and Excel add a picture of the copied text to the text: it is left out. */
export function pastedFiles(data: DataTransfer | null): File[] {
  const formatted = data?.types.includes('text/html') && data.getData('text/plain').trim();
  return formatted ? [] : [...(data?.files ?? [])];
}
