/*
 * Builds the DOM of a conversation's page, pushes it on the page stack and connects its buttons,
 * file drops and stray typing. `buildPage` fills the element fields of the `ChatView` before
 * anything else, since the code that draws and handles the page reaches its elements through them.
 * The button and drop handlers live as long as the view's signal. The key listener at the end is
 * registered once for the whole document, and finds its conversation by comparing `openPages` with
 * the top of the stack.
 */
import { pinMessage } from '#core/chats/setinchat';
import { busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { isField } from '#kit/focus';
import { $$, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { overlayStack } from '#kit/overlays';
import { type PushOptions, push, stack } from '#kit/pages';
import { joinGroupCall, openChatInfo, openUser, startCall, subscribeToChannel } from '#screens';
import { deskInput } from './ahead';
import { renderComposer } from './composer/composer';
import { focusComposer } from './composer/field';
import { addAttachments } from './composer/tray';
import { gather } from './feature';
import { renderHead, renderPinned } from './head/head';
import { notLoaded } from './list/empty';
import { focusRow } from './list/focus';
import { jumpOrLoad, loadList, toEnd } from './list/load';
import { openChatMenu } from './menu/chatmenu';
import { isVisual } from './sending/batches';
import { sendSticker } from './sending/send';
import { type ChatView, openPages } from './view';

/** Builds the page of a conversation, pushes it and draws everything but the messages. */
export function buildPage(view: ChatView, options: PushOptions): void {
  view.el = h(html`
    <section class="page chat-page">
      <div class="wall"></div>
      <header class="page-head chat-head">
        <button class="icon-btn" data-back aria-label="Назад">${icon('back')}</button>
        <div class="head-info"></div>
      </header>
      <div class="chat-strip pinned" hidden></div>
      <div class="chat-strip call" hidden></div>
      <div class="msgs bare" data-moves>
        <div class="unloaded" hidden>${notLoaded()}</div>
        <div class="spin older" hidden></div>
        <div class="msg-clip"><div class="msg-list"></div></div>
      </div>
      <div class="way-down">
        <button class="to-end" data-act="to-end" aria-label="Вниз">${icon('down')}<span class="badge"></span></button>
      </div>
      <div class="composer"></div>
    </section>`);
  view.scroller = view.$('.msgs')!;
  view.list = view.$('.msg-list')!;
  // `some` stops at the first handler that returns a truthy value, so a feature that uses up the
  // Back press keeps the later ones from running.
  view.el.__onBack = () => gather('onBack').some((goBack) => goBack(view));
  // The entry is kept on the view because the key listener below compares it with the top of
  // `stack`.
  view.entry = push(view.el, options);
  pageActs(view);
  acceptFiles(view);
  renderHead(view);
  renderPinned(view);
  renderComposer(view);
}

/** Asks before a stream begins: its button lies close to others, and all subscribers see the stream at once. */
async function goOnAir(view: ChatView): Promise<void> {
  // Joining a stream that already runs needs no question. Only a chat without an `active_call`
  // asks, and a refusal returns before anything is started.
  const asks = !view.chat.active_call;
  if (asks && !(await confirmDlg('Начать прямой эфир?', 'Подписчики сразу увидят и услышат вас.', 'Начать эфир'))) return;
  await joinGroupCall(view.chat, true, 'stream');
}

function pageActs(view: ChatView): void {
  const { id, el, signal } = view;
  // `call(true)` only makes the handler. The chat and the peer are read at the press, so changes
  // since the page was built count. A chat that is no group and has no peer does nothing.
  const call = (video: boolean) => () => {
    if (view.chat.type === 'group') void joinGroupCall(view.chat, video);
    else if (view.peer) void startCall(view.peer, video);
  };
  onActs(
    el,
    {
      // A topic leads to the chat's info even in a private chat; the person's own page opens only
      // outside topics.
      about: () => (view.chat.type === 'private' && view.peer && !view.topic ? openUser(view.peer.id) : openChatInfo(id)),
      call: call(false),
      'video-call': call(true),
      stream: () => goOnAir(view),
      'join-call': () => joinGroupCall(view.chat, false, view.chat.active_call ? (view.chat.active_call.mode ?? 'call') : 'room'),
      'chat-menu': () => void openChatMenu(view),
      pinned: () => void jumpOrLoad(view, view.pinned?.id ?? 0),
      unpin: (button) => void busy(button, () => pinMessage(id, null, view.topicId)),
      'to-end': (button) => {
        // The button hides at the end of the list, and the focus would be lost with it: it goes to the newest message.
        const byKeys = button.matches(':focus-visible');
        void busy(button, async () => {
          await toEnd(view);
          // `byKeys` was read before the wait, while the button still had its focus. `:scope >`
          // takes only direct children of the list, and the last of them with an id is the newest
          // row.
          if (byKeys) focusRow($$(':scope > [data-id]', view.list).at(-1));
        });
      },
      wave: () => void sendSticker(view, { builtin: 'noto', emoji: '👋' }),
      paywall: () => subscribeToChannel(view.chat),
      reload: (button) => void busy(button, () => loadList(view)),
    },
    { signal },
  );
}

/**
 * Puts files that are dropped on the page into the tray. Where the user may not write, the drop is still handled: the
 * browser would open the files in place of the application.
 */
function acceptFiles(view: ChatView): void {
  const { el, signal } = view;
  // The types are readable while the drag is still going on, so a dragged piece of text or a link
  // is told apart early and left to the browser.
  const carries = ({ dataTransfer }: DragEvent): boolean => !!dataTransfer?.types.includes('Files');
  el.addEventListener(
    'dragover',
    (event) => {
      if (!carries(event)) return;
      // An element accepts drops only if `dragover` is cancelled.
      event.preventDefault();
      // `view.ta` is the text field, and stands for the right to write here: without it the
      // pointer shows that nothing can be dropped, and the page gets no highlight.
      event.dataTransfer!.dropEffect = view.ta ? 'copy' : 'none';
      el.classList.toggle('drop', !!view.ta);
    },
    { signal },
  );
  // `dragleave` also bubbles up from children as the pointer moves between them. Only when the
  // element entered next lies outside the page is the highlight removed; outside the window it is
  // null, which `contains` answers with false.
  el.addEventListener('dragleave', (event) => !el.contains(event.relatedTarget as Node | null) && el.classList.remove('drop'), { signal });
  el.addEventListener(
    'drop',
    (event) => {
      if (!carries(event)) return;
      event.preventDefault();
      el.classList.remove('drop');
      const files = [...event.dataTransfer!.files];
      // One file that isn't visual makes the whole drop go as files: two photos with a PDF give
      // `asFile: true`, two photos alone give false.
      if (view.ta && files.length) addAttachments(view, files, { asFile: !files.every(isVisual) });
    },
    { signal },
  );
}

/** Typing anywhere on the page focuses the text field of the conversation on top. */
document.addEventListener(
  'keydown',
  (event) => {
    const { key } = event;
    // Shortcuts, input methods that are composing a character and open overlays keep their keys.
    if (event.ctrlKey || event.metaKey || event.altKey || event.isComposing || !deskInput() || overlayStack.length) return;
    // Named keys such as "Enter" are longer than one character, while "a" is exactly one. The
    // spread counts code points, so a character made of two UTF-16 units still counts as one.
    if (key !== 'Backspace' && [...key].length !== 1) return;
    const focused = document.activeElement;
    if (isField(focused)) return;
    // Space presses a focused button or link, and must not be taken from it.
    if (key === ' ' && focused?.matches('button, a, summary')) return;
    const top = [...openPages.values()].find((view) => view.entry === stack.at(-1));
    // The focus moves during `keydown`, before the browser inserts the character, so the first
    // typed letter already lands in the field.
    if (top) focusComposer(top);
  },
  true,
);
