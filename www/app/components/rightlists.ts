import { folded } from '#common/messages/plaintext';
import { $$, type Html, html } from '#kit/html';
import { searchField } from '#kit/remotelist';
import './rightlists.css';

export type RightGroup = readonly [title: string, keys: readonly string[]];

interface Options {
  /** Adds a search field. */
  search?: boolean;
  /** The user's own rights: they can't give or take others. Without it, all can be changed. */
  own?: readonly string[];
  row(key: string, disabled: boolean): Html;
}

/** The note beneath disabled rights. */
export const lackNote = html`<p class="note">Серые пункты недоступны: нельзя выдать или забрать право, которого нет у вас.</p>`;

/** Lists of rights, in the service's order. Empty groups are left out. */
export const rightLists = (groups: readonly RightGroup[], { search = true, own, row }: Options): Html => {
  const lacks = (key: string) => !!own && !own.includes(key);
  return html`
  <div class="right-lists">
    ${search && searchField('Поиск права')}
    ${groups.map(([title, keys]) => keys.length > 0 && html`<h2 class="section">${title}</h2><div class="list">${keys.map((key) => row(key, lacks(key)))}</div>`)}
    ${groups.some(([, keys]) => keys.some(lacks)) && lackNote}
  </div>`;
};

const wordsOf = (row: HTMLElement): string => [...(row.querySelector('.grow')?.childNodes ?? [])].map((node) => node.textContent).join(' ');

/** Makes the search field above the lists work. Call the returned function after redrawing them. */
export function searchRights(root: HTMLElement): () => void {
  const search = () => {
    const query = root.querySelector<HTMLInputElement>('.right-lists > .search > input')?.value ?? '';
    const wanted = folded(query.trim());
    for (const row of $$('.right-lists > .list > *', root)) row.hidden = !folded(wordsOf(row)).includes(wanted);
  };
  root.addEventListener('input', search);
  return search;
}
