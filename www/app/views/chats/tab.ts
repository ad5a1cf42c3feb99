import { opener } from '#core/async';
import { bus } from '#core/bus';
import { sortedChats } from '#core/chatorder';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { skeletonList } from '#kit/people';
import { registerTab } from '#kit/shell';
import { openChat } from '#screens';
import { currentFolder, filterStrip } from './filters';
import { inFolder } from './folders';
import { chatList } from './list';
import { onlineStrip } from './online';
import { bindSearch } from './search';

const withNew = opener(() => import('./new'));
const withArchive = opener(() => import('./archive'));

/** The archive stands above the chats as one row. */
function archiveRow() {
  const archived = currentFolder() ? [] : sortedChats(true);
  if (!archived.length) return null;
  const unread = archived.reduce((sum, chat) => sum + (chat.unread ?? 0), 0);
  return html`
    <button class="chat-item" data-act="archive">
      <span class="avatar g7" style="--sz:58px"><span class="av">${icon('archive', 26)}</span></span>
      <span class="grow">
        <span class="line"><span class="title"><span class="name">Архив</span></span></span>
        <span class="line">
          <span class="preview">${archived
            .slice(0, 4)
            .map((chat) => chat.title)
            .join(', ')}</span>
          ${unread > 0 && html`<span class="badge muted">${unread}</span>`}
        </span>
      </span>
    </button>`;
}

const emptyTab = () => html`
  <div class="empty">
    ${icon('chat', 52)}<h3>Здесь пока пусто</h3><p>Начните общение с друзьями, создайте группу или канал</p>
    <button class="btn primary" data-act="new">${icon('plus', 20)}Новый чат</button>
  </div>`;

registerTab('chats', (tab) => {
  fill(
    tab,
    html`
      <header class="topbar"><h1>Чаты</h1><button class="icon-btn" data-act="new" title="Создать" aria-label="Создать">${icon('edit')}</button></header>
      <div class="pad"><label class="search">${icon('search', 20)}<input type="search" placeholder="Поиск чатов, людей, каналов" aria-label="Поиск чатов, людей, каналов" autocomplete="off"></label></div>
      <div class="chats-all"><div class="online-strip" hidden></div><div class="chips chats-filters pad" role="tablist"></div><div class="chats-list">${skeletonList(8)}</div></div>
      <div class="chats-found" hidden></div>`,
  );
  // Outside the area that scrolls, or the button would scroll away with it.
  tab.append(h(html`<button class="fab icon-btn" data-act="new" title="Новый чат" aria-label="Новый чат">${icon('plus', 28)}</button>`));

  const list = chatList($('.chats-list', tab)!, {
    accept: (chat) => {
      const folder = currentFolder();
      return !folder || inFolder(chat, folder);
    },
    empty: emptyTab,
    top: archiveRow,
  });
  filterStrip($('.chats-filters', tab)!, (chosen) => list.redraw(chosen));
  onlineStrip($('.online-strip', tab)!);
  bindSearch(tab);
  list.redraw(true);

  tab.addEventListener('click', (event) => {
    const act = (event.target as Element).closest<HTMLElement>('[data-act]')?.dataset.act;
    if (act === 'new') withNew(({ newMenu }) => newMenu());
    if (act === 'archive') withArchive(({ openArchive }) => openArchive());
  });
});

bus.on('open:chat', (id) => void openChat(id));
