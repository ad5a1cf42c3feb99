/*
 * Opens the music page and joins its tabs, search and player. One `view` object goes to each tab's
 * draw function, which gives back the part now in use; the search, a finished upload and the
 * return from a page above all work on that part. Typed words go into `view.query` first, then to
 * the part's own search or, if it has none, to the catalogue. The waiting search and the listener
 * for the player end with the page's signal.
 */
import type { Face } from '#common/types';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import { onActs } from '#kit/actions';
import { artBg, trackSeed } from '#kit/art';
import { $, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { smoothly } from '#kit/motion';
import { page } from '#kit/pages';
import { searchField } from '#kit/remotelist';
import { type Pane, tabs } from '#kit/tabs';
import { player } from '#media/player/player';
import { drawCatalogue } from './catalogue';
import { drawHome } from './home';
import { drawPlaylists } from './playlists';
import { drawTracks } from './tracks';
import { uploadTracks } from './upload';
import './music.css';

export type PartName = 'home' | 'tracks' | 'lists' | 'all';

/** The part below the tabs. */
export interface Part {
  /** Loads the part again. */
  reload(): unknown;
  /** Called when the text of the search has changed. */
  search?(): unknown;
}

/** An open music page, for its parts. */
export interface MusicView {
  /** The id of the music's owner; undefined for the user. */
  readonly owner?: number;
  /** The text of the search. */
  readonly query: string;
  show(part: PartName): void;
  upload(): void;
}

const bodyHtml = html`
  <div class="music-search" hidden>${searchField('Треки, исполнители')}<button type="button" class="icon-btn" data-act="clear" aria-label="Закрыть поиск">${icon('close', 16)}</button></div>
  <div class="music-glow" aria-hidden="true"><i></i><i></i></div>
  <div class="page-body"></div>`;

/** Opens somebody's music, or without `user` the user's own. */
export function openMusic(user?: Face): void {
  // Undefined stands for the user's own music, both without `user` and when `user` is the user.
  // Only then are the start tab and the upload button there.
  const owner = isMe(user) ? undefined : user?.id;
  const { el, signal } = page({
    title: owner ? html`Музыка<small class="music-whose">${user!.name}</small>` : 'Музыка',
    cls: 'music',
    actions: html`
      <button type="button" class="icon-btn" data-act="search" aria-label="Поиск" aria-expanded="false">${icon('search', 22)}</button>
      ${!owner && html`<button type="button" class="icon-btn" data-act="upload" aria-label="Загрузить">${icon('upload', 22)}</button>`}`,
    body: bodyHtml,
    // A page above this one may have changed the music.
    onTop: (top) => top && part.reload(),
  });
  if (owner) el.ariaLabel = `Музыка: ${user!.name}`;
  const [glow, search, body] = ['.music-glow', '.music-search', '.page-body'].map((name) => $(name, el)!);
  const input = $('input', search) as HTMLInputElement;

  // Replaced whenever a tab is drawn, so reloads and searches reach the tab that was drawn last.
  let part: Part;
  const view = {
    owner,
    query: '',
    // `bar` is set further down, so `show` works only once `tabs` has returned.
    show: (name: PartName) => bar.show(name),
    // The page may be closed before the upload ends; then nothing is loaded again.
    upload: () => uploadTracks(() => !signal.aborted && part.reload()),
  };
  const pane = (name: IconName, label: string, draw: (view: MusicView, pane: HTMLElement, signal: AbortSignal) => Part): Pane => ({
    label: html`${icon(name, 22)}${label}`,
    draw(pane, signal) {
      part = draw(view, pane, signal);
    },
  });
  const own = !owner && { home: pane('home', 'Главная', drawHome) };
  const panes = {
    ...own,
    tracks: pane('musicFill', owner ? 'Треки' : 'Моя музыка', drawTracks),
    lists: pane('queue', 'Плейлисты', drawPlaylists),
    all: pane('compass', 'Каталог', drawCatalogue),
  };
  // The cast hides that `home` is missing for another owner, so nothing on such a page may show
  // that tab.
  const bar = tabs<PartName>(body, panes as Record<PartName, Pane>, { label: 'Музыка', signal });
  // `body` has no children until `tabs` has filled it, so this must come after.
  body.firstElementChild!.addEventListener('click', () => body.scrollTo({ top: 0, behavior: smoothly() }));

  const find = () => {
    const words = input.value.trim();
    // Trimmed words are compared, so a space typed after "jazz" starts no new search.
    if (words === view.query) return;
    // Set before the part is told, because the parts read the words from here.
    view.query = words;
    if (part.search) part.search();
    else if (words) view.show('all');
  };
  // Searches after a pause of 250 ms in the typing, not at each letter.
  const soon = debounce(250, find);
  input.oninput = soon;
  // A waiting search must not run once the page is closed.
  signal.addEventListener('abort', soon.cancel);
  const openSearch = (open: boolean) => {
    search.hidden = !open;
    $('[data-act="search"]', el)!.ariaExpanded = String(open);
    if (open) input.focus();
  };
  const endSearch = () => {
    input.value = '';
    // Setting the value in code fires no input event, so `find` is called by hand. The waiting
    // call is dropped first, as this one takes its place without the delay.
    soon.cancel();
    find();
    openSearch(false);
  };
  // Escape and a step back close the search first.
  el.__onBack = () => {
    if (search.hidden) return false;
    endSearch();
    // The search field is hidden now, so the focus goes to the button that opens it.
    $('[data-act="search"]', el)!.focus();
    return true;
  };
  onActs(el, {
    // Shows or hides the field and keeps its words, while `clear` also empties them.
    search: () => openSearch(!!search.hidden),
    clear: endSearch,
    upload: view.upload,
  });

  const colour = () => {
    for (const layer of glow.children as HTMLCollectionOf<HTMLElement>)
      layer.style.background = artBg(player.current ? trackSeed(player.current) : 'vantiro-music');
  };
  // A track may be playing already, so the first colours don't wait for the event.
  colour();
  bus.on('player:track', colour, { signal });
}
