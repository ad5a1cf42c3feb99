import { afterFrame } from '#core/async';
import { untilLoaded } from '#core/net/untilanswered';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { opens } from '#kit/opens';
import { searchField } from '#kit/remotelist';
import { emptyState, skeletonList } from '#kit/states';
import { archiveRow } from './archiverow';
import './chats.css';
import { currentFolder, filterStrip } from './filters';
import { inFolder } from './folders';
import { ChatList } from './list';
import { onlineStrip } from './online';

const newMenu = opens(async () => (await import('./new')).newMenu);
const openArchive = opens(async () => (await import('./archive')).openArchive);

/** Scrolled further than so many pixels, the head of the tab is out of sight. */
const HEAD = 60;

const emptyTab = () =>
  emptyState(
    'chat',
    'Здесь пока пусто',
    'Начните общение с друзьями, создайте группу или канал',
    html`<button class="btn primary" data-act="new">${icon('plus', 20)}Новый чат</button>`,
  );

/**
 * Hides the round button while the user scrolls down, since it covers times and counters. It shows only when the head,
 * which has the same button, is out of sight.
 */
function stepAside(button: HTMLElement, scroller: HTMLElement): void {
  let last = 0;
  scroller.addEventListener(
    'scroll',
    () => {
      // A hidden tab fires `scroll` with 0, and gets its old position back when it shows again.
      if (!scroller.classList.contains('active')) return;
      const { scrollTop: top } = scroller;
      if (Math.abs(top - last) < 8 && top > HEAD) return;
      button.classList.toggle('aside', top >= last || top <= HEAD);
      last = top;
    },
    { passive: true },
  );
}

export function drawTab(tab: HTMLElement): void {
  fill(
    tab,
    html`
      <header class="topbar"><h1>Чаты</h1><button class="icon-btn" data-act="new" title="Создать" aria-label="Создать">${icon('edit')}</button></header>
      <div class="pad">${searchField('Поиск чатов, людей, каналов')}</div>
      <div class="chats-all">
        <div class="online-strip" hidden></div>
        <div class="chips chats-filters pad"></div>
        <div class="chats-archived"></div>
        <div class="chats-list">${skeletonList(8)}</div>
      </div>
      <div class="chats-found" hidden></div>`,
  );
  // Inside the scrolling area, the button would scroll away.
  const plus = h(
    html`<button class="fab icon-btn aside" data-act="new" title="Новый чат" aria-label="Новый чат">${icon('plus', 28)}</button>`,
  );
  tab.append(plus);
  stepAside(plus, tab);

  const list = new ChatList($('.chats-list', tab)!, {
    accept: (chat) => {
      const folder = currentFolder();
      return !folder || inFolder(chat, folder);
    },
    // A list with nothing but the saved messages counts as empty.
    empty: (chats) => (chats.every((chat) => chat.saved && !currentFolder()) ? emptyTab() : null),
  });
  const drawArchive = archiveRow($('.chats-archived', tab)!, () => !!currentFolder());
  filterStrip($('.chats-filters', tab)!, (chosen) => {
    drawArchive();
    list.redraw(chosen);
  });
  onlineStrip($('.online-strip', tab)!);
  list.redraw(true);
  // The search waits until the chats are on screen.
  void afterFrame()
    .then(() => untilLoaded(() => import('./search')))
    .then(({ bindSearch }) => bindSearch(tab));

  tab.addEventListener('click', (event) => {
    const act = (event.target as Element).closest<HTMLElement>('[data-act]')?.dataset.act;
    if (act === 'new') void newMenu();
    if (act === 'archive') void openArchive();
  });
}
