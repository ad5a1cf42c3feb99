import type { Folder } from '#core/types';
import { $$, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic, longPress } from '#kit/touch';
import { myFolders } from './folders';

const ALL = 'all';
let filter = ALL;

/** The folder whose chats the list shows, none for all. */
export const currentFolder = (): Folder | undefined => myFolders().find((folder) => filter === `f:${folder.id}`);

export const folderName = (folder: Folder): string => `${folder.emoji ? `${folder.emoji} ` : ''}${folder.name}`;

const editor = () => import('./foldereditor');

/** The strip of folders above the list. */
export function filterStrip(root: HTMLElement, changed: () => void): { draw(): void } {
  const draw = () => {
    if (!currentFolder()) filter = ALL;
    const chip = (key: string, label: string) =>
      html`<button class="chip${key === filter && ' active'}" role="tab" aria-selected="${key === filter}" data-filter="${key}">${label}</button>`;
    fill(
      root,
      html`
        ${chip(ALL, 'Все')}${myFolders().map((folder) => chip(`f:${folder.id}`, folderName(folder)))}
        <button class="chip" data-new title="Новая папка" aria-label="Новая папка">${icon('plus', 18)}</button>`,
    );
  };

  root.onclick = (event) => {
    const chip = (event.target as Element).closest<HTMLElement>('.chip');
    if (!chip) return;
    if (chip.dataset.filter === undefined) return void editor().then(({ editFolder }) => editFolder());
    filter = chip.dataset.filter;
    haptic(6);
    for (const other of $$('.chip', root)) {
      other.classList.toggle('active', other === chip);
      if (other.dataset.filter) other.ariaSelected = String(other === chip);
    }
    chip.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'smooth' });
    changed();
  };
  longPress(
    root,
    (_event, chip) => {
      const id = chip.dataset.filter?.slice(2);
      if (id) void editor().then(({ folderMenu }) => folderMenu(id));
    },
    { match: '[data-filter^="f:"]' },
  );
  draw();
  return { draw };
}
