/*
 * Draws the strip of folder chips above the chat list and keeps the choice. The choice lives in
 * the module variable `filter`, so it outlasts a single strip, and `currentFolder` turns it back
 * into a folder. Choosing a chip calls `changed(true)`, while a later change to the folders
 * themselves calls `changed(false)`.
 */
import type { Folder } from '#common/types';
import { myFolders } from '#core/account/me';
import { bus } from '#core/bus';
import { choices } from '#kit/choices';
import { $, each, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { longPress } from '#kit/longpress';
import { opens } from '#kit/opens';
import { rollSideways } from '#kit/strip';

const ALL = 'all';
/**
 * Holds `all`, or `f:` and a folder's id, such as `f:ab12`. The prefix keeps a folder with the id
 * `all` apart from the chip for all chats.
 */
let filter = ALL;

/** The folder whose chats are listed; undefined for all chats. */
export const currentFolder = (): Folder | undefined => myFolders().find((folder) => filter === `f:${folder.id}`);

export const folderName = (folder: Folder): string => `${folder.emoji ? `${folder.emoji} ` : ''}${folder.name}`;

const editFolder = opens(async () => (await import('./foldereditor')).editFolder);
const folderMenu = opens(async () => (await import('./foldereditor')).folderMenu);

/** Draws the folders above the list. `changed` is called when the list has to show another selection. */
export function filterStrip(root: HTMLElement, changed: (chosen: boolean) => void): void {
  fill(
    root,
    html`
      <div class="chips" role="tablist" aria-label="Папки"></div>
      <button class="chip" data-new title="Новая папка" aria-label="Новая папка">${icon('plus', 18)}</button>`,
  );
  const strip = $('[role="tablist"]', root)!;
  const group = choices(strip, (chosen) => {
    filter = chosen;
    changed(true);
  });
  let drawn = '';
  const draw = () => {
    // `state.me` changes for many reasons, but only other folders need a redraw.
    const folders = JSON.stringify(myFolders());
    if (folders === drawn) return;
    // `drawn` is empty only before the first drawing, since even a user without folders gives the
    // text `[]`.
    const first = !drawn;
    drawn = folders;
    // The chosen folder has been deleted: `filter` still says `f:ab12`, but `currentFolder` finds
    // nothing. The fallback to all chats has to come before `group.choose`, which would otherwise
    // look for a chip that isn't drawn.
    const gone = filter !== ALL && !currentFolder();
    if (gone) filter = ALL;
    const chip = (key: string, label: string) => html`<button class="chip" role="tab" data-value="${key}">${label}</button>`;
    fill(strip, html`${chip(ALL, 'Все')}${each(myFolders(), (folder) => chip(`f:${folder.id}`, folderName(folder)))}`);
    group.choose(filter);
    if (gone) root.scrollLeft = 0;
    if (!first) changed(false);
  };

  $('[data-new]', root)!.onclick = () => void editFolder();
  longPress(
    strip,
    (_event, chip) => {
      // Cuts off the prefix, so `f:ab12` gives `ab12`. The chip for all chats has no prefix, and
      // `match` leaves it out.
      const id = chip.dataset.value?.slice(2);
      if (id) void folderMenu(id);
    },
    { match: '[data-value^="f:"]' },
  );
  rollSideways(root);
  bus.on('folders', draw);
  bus.on('me:changed', draw);
  draw();
}
