/*
 * Shows the folders and tags of the saved messages as a row of tabs and opens a panel of notes for
 * the chosen one. The state lives in the closure of `attachSavedBar`: answers of the service enter
 * through `take`, choices of the user through `select`, and both redraw the bar. Requests that
 * change a folder answer with the complete `SavedMeta`, so their answer replaces the old one
 * without another load. News on the bus reloads the tabs and, unless it concerns only the folders,
 * the panel too.
 */
import { LENGTHS } from '#common/limits';
import type { SavedFolder, SavedMeta } from '#common/types';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { savedFolders } from '#core/chats/opentopics';
import { untilAnswered } from '#core/net/untilanswered';
import { inTurn } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { longPress } from '#kit/longpress';
import { actionSheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { folderLabel } from './label';
import { makeFolder, savedMeta } from './meta';
import { type NotesPanel, openNotes } from './notes';
import './saved.css';

/** The folder or tag that is open. */
export type Selection = { folder: number } | { tag: string };

const EMOJI = ['📁', '💡', '📚', '🛒', '💼', '🎬', '🎵', '✈️', '🍳', '❤️', '🔑', '📝'];

/** Adds folders and tags below the head of the saved messages. What is written in an open folder is filed there. */
export function attachSavedBar(view: ChatView): void {
  const { id, signal } = view;
  if (signal.aborted) return;
  let meta: SavedMeta = { folders: [], tags: [] };
  let selected: Selection | null = null;
  let panel: NotesPanel | null = null;
  const bar = h(html`<div class="saved-bar"></div>`);
  view.$('.pinned')!.after(bar);

  // Comparing as text works because a selection has a single key, so no order of keys can differ.
  // With nothing selected, no folder or tag matches.
  const isOpen = (one: Selection): boolean => JSON.stringify(one) === JSON.stringify(selected);
  const tab = (act: string, key: string | number, label: Html, on: boolean, cls = ''): Html => html`
    <button class="chip ${cls}${on && ' active'}" role="tab" aria-selected="${on}" data-act="${act}" data-key="${key}">${label}</button>`;
  const draw = () => {
    // Filling the bar replaces its content, so the scroll position is read before and set again
    // after; otherwise a reload would move the tabs under the finger.
    const { scrollLeft } = bar;
    fill(
      bar,
      html`<div role="tablist" aria-label="Папки и теги Избранного">${tab('all', '', html`Все`, !selected)}${meta.folders.map((folder) =>
        tab(
          'folder',
          folder.id,
          html`${folderLabel(folder)}${!!folder.count && html`<small>${folder.count}</small>`}`,
          isOpen({ folder: folder.id }),
        ),
      )}${meta.tags.map(({ tag, count }) =>
        tab('tag', tag, html`#${tag}${count > 1 && html`<small>${count}</small>`}`, isOpen({ tag }), 'hashtag'),
      )}</div><button class="chip" data-act="new" aria-label="Новая папка">${icon('plus', 18)}Папка</button>`,
    );
    bar.scrollLeft = scrollLeft;
  };

  const begin = latest();
  const load = async () => {
    const current = begin();
    // A failed load becomes null and leaves the tabs as they are.
    const answer = await untilAnswered(() => api.get('/api/saved/meta', { as: savedMeta, signal }), signal).catch(() => null);
    if (answer && current()) take(answer);
  };
  /** Shows the service's answer. The open folder may have been deleted on another device. */
  const take = (answer: SavedMeta) => {
    // Starting a new turn here makes a load that is still under way outdated, so its older answer
    // can't overwrite this one.
    begin();
    meta = answer;
    // `isKnown` reads `meta`, so the new answer must be stored first. `select(null)` draws by
    // itself, hence the `else`.
    const gone = selected && 'folder' in selected && !isKnown(selected.folder);
    if (gone) select(null);
    else draw();
  };
  const isKnown = (folder: number): boolean => meta.folders.some((one) => one.id === folder);

  // `selected` is set before `draw`, which marks the active tab by it; only then is there an
  // `.active` to scroll to.
  const select = (next: Selection | null) => {
    selected = next;
    draw();
    bar.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    haptic(6);
    // Only a folder is noted for new messages. Under a tag or «Все» the entry is removed, so
    // nothing is filed.
    if (next && 'folder' in next) savedFolders.set(id, next.folder);
    else savedFolders.delete(id);
    panel?.close();
    panel = next && openNotes(view, next, () => select(null));
  };

  // Null from `ask` means that the user backed out. The view may also have closed while a dialog
  // was open, and then the answer is dropped.
  const change = async (ask: () => Promise<SavedMeta | null>) => {
    try {
      const answer = await ask();
      if (answer && !signal.aborted) take(answer);
    } catch (error) {
      showError(error);
    }
  };
  const make = async () => {
    const name = await promptDlg('Новая папка', '', 'Например, «Рецепты»', false, LENGTHS.savedFolder);
    if (!name) return null;
    const emoji = await actionSheet(
      EMOJI.map((label) => ({ label, icon: 'folder' as const })),
      'Значок папки',
    );
    // Closing the sheet of icons doesn't cancel: the folder is created with 📁. Only a missing name
    // stops it.
    const answer = await makeFolder(name, emoji ?? EMOJI[0]);
    haptic(10);
    return answer;
  };

  onActs(
    bar,
    {
      all: () => select(null),
      folder: ({ dataset }) => select({ folder: Number(dataset.key) }),
      tag: ({ dataset }) => select({ tag: dataset.key! }),
      new: () => void change(make),
    },
    { signal },
  );
  const ask = (_: Event, { dataset }: HTMLElement) => {
    // The key comes back from the markup as text, while folder ids are numbers. A folder that has
    // since left `meta` gets no menu.
    const folder = meta.folders.find((one) => one.id === Number(dataset.key));
    if (folder) void change(() => folderMenu(folder));
  };
  longPress(bar, ask, { match: '[data-act="folder"]', signal });

  const refresh = () => {
    void load();
    panel?.reload();
  };
  bus.on('ws:message', (message) => message.chat_id === id && refresh(), { signal });
  bus.on('msg:edit', (message) => message.chat_id === id && refresh(), { signal });
  bus.on('msg:delete', (gone) => gone.chat_id === id && refresh(), { signal });
  for (const news of ['saved:refresh', 'resync'] as const) bus.on(news, refresh, { signal });
  // Changed folders affect the tabs but not the notes, so the panel isn't reloaded.
  bus.on('ws:saved:folders', () => void load(), { signal });
  signal.addEventListener('abort', () => savedFolders.delete(id));
  // Drawn once with the empty `meta`, so that «Все» and the button for a new folder are there
  // before the answer.
  draw();
  void load();
}

/**
 * Resolves to the new state of all folders, or to null when the user backs out at any step. Both
 * requests use the same `inTurn` key as `makeFolder`.
 */
async function folderMenu(folder: SavedFolder): Promise<SavedMeta | null> {
  const path = `/api/saved/folders/${folder.id}`;
  const picked = await actionSheet(
    [
      { label: 'Переименовать', icon: 'edit', value: 'rename' },
      { label: 'Удалить папку', icon: 'trash', value: 'delete', danger: true },
    ],
    folderLabel(folder),
  );
  if (picked === 'rename') {
    const name = await promptDlg('Название папки', folder.name, '', false, LENGTHS.savedFolder);
    // An unchanged name isn't sent: it would undo a new name from another device.
    return name && name !== folder.name ? inTurn('saved folders', () => api.patch(path, { name }, { as: savedMeta })) : null;
  }
  if (picked !== 'delete') return null;
  const sure = await confirmDlg('Удалить папку?', 'Сообщения останутся в «Избранном».', 'Удалить', true);
  // If the deleted folder was open, `take` misses it in the answer and returns to «Все».
  return sure ? inTurn('saved folders', () => api.del(path, undefined, { as: savedMeta })) : null;
}
