import { opener } from '#core/async';
import { bus } from '#core/bus';
import type { Folder } from '#core/types';
import { $$, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { rollSideways } from '#kit/strip';
import { haptic, longPress } from '#kit/touch';
import { myFolders } from './folders';

const ALL = 'all';
let filter = ALL;

/** The folder whose chats the list shows, none for all. */
export const currentFolder = (): Folder | undefined => myFolders().find((folder) => filter === `f:${folder.id}`);

export const folderName = (folder: Folder): string => `${folder.emoji ? `${folder.emoji} ` : ''}${folder.name}`;

const withEditor = opener(() => import('./foldereditor'));

/** The strip of folders above the list. `changed` is told when the list shows another selection. */
export function filterStrip(root: HTMLElement, changed: (chosen: boolean) => void): void {
  let drawn = '';
  const draw = () => {
    // The profile changes more often than its folders.
    const folders = JSON.stringify(myFolders());
    if (folders === drawn) return;
    const first = !drawn;
    drawn = folders;
    const gone = filter !== ALL && !currentFolder();
    if (gone) filter = ALL;
    const chip = (key: string, label: string) =>
      html`<button class="chip${key === filter && ' active'}" role="tab" aria-selected="${key === filter}" data-filter="${key}">${label}</button>`;
    fill(
      root,
      html`
        ${chip(ALL, 'Все')}${myFolders().map((folder) => chip(`f:${folder.id}`, folderName(folder)))}
        <button class="chip" data-new title="Новая папка" aria-label="Новая папка">${icon('plus', 18)}</button>`,
    );
    if (gone) root.scrollLeft = 0;
    if (!first) changed(false);
  };

  root.onclick = (event) => {
    const chip = (event.target as Element).closest<HTMLElement>('.chip');
    if (!chip) return;
    if (chip.dataset.filter === undefined) return withEditor(({ editFolder }) => editFolder());
    filter = chip.dataset.filter;
    haptic(6);
    for (const other of $$('.chip', root)) {
      other.classList.toggle('active', other === chip);
      if (other.dataset.filter) other.ariaSelected = String(other === chip);
    }
    chip.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'smooth' });
    changed(true);
  };
  longPress(
    root,
    (_event, chip) => {
      const id = chip.dataset.filter?.slice(2);
      if (id) withEditor(({ folderMenu }) => folderMenu(id));
    },
    { match: '[data-filter^="f:"]' },
  );
  rollSideways(root);
  bus.on('folders', draw);
  bus.on('me:changed', draw);
  draw();
}
