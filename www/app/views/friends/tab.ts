import type { FriendLists } from '#common/types';
import { debounce, withFrame } from '#core/async';
import { bus } from '#core/bus';
import { loadFriends } from '#core/people/friends';
import { $, $$, fill, type Html, html } from '#kit/html';
import { searchField } from '#kit/remotelist';
import { switchTab } from '#kit/shell';
import { fault, skeletonList } from '#kit/states';
import { keepStill } from '#kit/steady';
import { type Tabs, tabs } from '#kit/tabs';
import { contacts } from './contacts';
import { filter } from './find/filter';
import { findPeople } from './find/results';
import './friends.css';
import { friends, requests } from './lists';
import { keepFriendships } from './people';

/** The open part of the tab. */
export interface Part {
  /** Draws the known people again, after a change of their presence or relation. */
  draw(): void;
  /** Loads the part again. */
  reload?(): void;
  /** Called when the text of the search has changed. */
  search?(): void;
}

type Name = 'friends' | 'requests' | 'contacts' | 'find';

/** The part that was open last. */
let last: Name = 'friends';
let parts: Tabs<Name> | undefined;

/** Opens the tab with one of its parts. */
export function openPart(name: Name): void {
  last = name;
  switchTab('friends');
  parts?.show(name);
}

/** The rows in sight. Lists change at any time, and these must not move under a finger. */
const rowsInSight = (pane: HTMLElement): HTMLElement[] =>
  $$('.item', pane).filter((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return top >= 0 && bottom <= innerHeight;
  });

export function drawTab(tab: HTMLElement): void {
  fill(
    tab,
    html`
      <header class="topbar"><h1>Друзья</h1></header>
      <div class="friends-search">${searchField('Поиск людей: имя, @логин')}</div>
      <div class="friends-parts"></div>`,
  );
  let lists: FriendLists | undefined;
  let error: unknown;
  let part: Part;

  const load = () =>
    loadFriends().catch((reason) => {
      error = reason;
      part.draw();
    });

  /** A part that shows the lists: placeholders until they have loaded, or an error. */
  const ofLists =
    (begin: typeof friends) =>
    (pane: HTMLElement, signal: AbortSignal): Part => {
      let show: ReturnType<typeof friends> | undefined;
      const draw = () => {
        if (!lists) return fill(pane, error ? fault(error) : html`<div class="list">${skeletonList()}</div>`);
        if (show) return void keepStill(rowsInSight(pane), () => show!(lists!));
        pane.replaceChildren();
        show = begin(pane, signal);
        show(lists);
      };
      draw();
      return { draw };
    };
  const pane = (name: Name, label: string | Html, open: (pane: HTMLElement, signal: AbortSignal) => Part) => ({
    label,
    draw(pane: HTMLElement, signal: AbortSignal) {
      last = name;
      part = open(pane, signal);
    },
  });
  const shown = tabs<Name>(
    $('.friends-parts', tab)!,
    {
      friends: pane('friends', 'Друзья', ofLists(friends)),
      requests: pane('requests', 'Заявки', ofLists(requests)),
      contacts: pane('contacts', 'Контакты', contacts),
      find: pane('find', 'Найти', findPeople),
    },
    { label: 'Друзья', segments: true, start: last },
  );
  parts = shown;

  const words = $<HTMLInputElement>('.friends-search input', tab)!;
  words.oninput = debounce(250, () => {
    filter.q = words.value.trim();
    if (filter.q && shown.current !== 'find') shown.show('find');
    else part.search?.();
  });
  tab.addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('[data-act]')?.dataset.act;
    if (act === 'find') shown.show('find');
    if (act !== 'again') return;
    error = undefined;
    part.draw();
    void load();
  });
  bus.on('friends:lists', (answer) => {
    lists = answer;
    keepFriendships(lists);
    const count = lists.incoming.length;
    shown.relabel('requests', html`Заявки${count > 0 && html`<span class="badge">${count}</span>`}`);
    part.draw();
  });
  const reload = () => {
    void load();
    part.reload?.();
  };
  bus.on('tab:show', (id) => id === 'friends' && reload());
  // People appear under the names that the user has given them.
  bus.on('contacts:changed', reload);
  bus.on(
    'presence',
    withFrame(() => {
      if (tab.classList.contains('active') && shown.current === 'friends') part.draw();
    }),
  );
  void load();
}
