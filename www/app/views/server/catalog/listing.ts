/*
 * Lets a manager choose whether a server is listed in the catalogue and under which games and
 * topics. Edits change the local `listing` and are redrawn from it; nothing is sent until the save
 * button is pressed. Beside it, `seen` keeps the values last received or saved, and the difference
 * between the two is what the user has changed. Fresh data, whether from the first load or from a
 * chat update, goes through `take`, which merges it with those unsaved edits. Saving sends just
 * the differences.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import { changesOf, merged } from '#common/merged';
import type { CatalogListing } from '#common/records/server';
import type { Chat } from '#common/types';
import { followChat } from '#components/followchat';
import { api } from '#core/api';
import { tapped } from '#core/chosen';
import { all, list, record, text } from '#core/records';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { pageIntro, saveFoot } from '../rights/parts';
import './catalog.css';

/**
 * `games` and `tags` are required because every edit works on them; the offered lists fall back to
 * empty ones.
 */
const answer = record<CatalogListing>(
  { games: list(text), tags: list(text), games_list: all(text), topics: all(text), username: text },
  ['games', 'tags'],
  { games_list: [], topics: [] },
);

/** Edits the server's entry in the catalogue. */
export function editCatalog({ id }: Chat, onDone?: () => void): void {
  const path = `/api/servers/${id}/catalog`;
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Каталог', body, chat: id });
  let listing: CatalogListing | undefined;
  /** The settings as the page last got them: `merged` finds the user's changes by them. */
  let seen: Pick<CatalogListing, 'listed' | 'games' | 'tags'>;
  // Narrows a listing to the three values a user can edit, so the offered lists and the link never
  // enter a merge or a save.
  const choice = ({ listed, games, tags }: CatalogListing) => ({ listed, games, tags });
  /** Games that the user has added keep their chip while the page is open, even when they are deselected. */
  let games: string[] = [];

  // `all` decides which chips exist and `chosen` which are pressed, so a deselected name remains
  // on offer.
  const chips = (act: 'game' | 'tag', all: string[], chosen: string[]) => html`
    <div class="chips srv-picks">${all.map((name) => {
      const on = chosen.includes(name);
      return html`<button type="button" class="chip ${on && 'active'}" data-act="${act}" data-id="${name}" aria-pressed="${on}">${name}</button>`;
    })}</div>`;
  const draw = () => {
    if (!listing) return;
    const { listed, is_public, username, topics, tags } = listing;
    redraw(
      body,
      html`
        ${pageIntro('compass', 'Каталог серверов', 'Люди найдут ваш сервер по игре или теме и вступят в один клик.')}
        ${
          !(is_public && username) &&
          html`<p class="card srv-warns">${icon('info', 20)}<span>Сервер закрытый. Чтобы попасть в каталог, сделайте его публичным и задайте ссылку @ (Настройки сервера → Тип).</span></p>`
        }
        <div class="list">${switchRow('listed', 'Показывать в каталоге', listed)}</div>
        <h2 class="section">Игры (до ${MOST_OF.games})</h2>
        ${chips('game', games, listing.games)}
        <form data-keep="other"><label class="field"><input name="game" placeholder=" " maxlength="${LENGTHS.game}" autocomplete="off" enterkeyhint="done"><span class="field-name">Другая игра — введите и нажмите Enter</span></label></form>
        <h2 class="section">Темы</h2>
        ${chips('tag', topics, tags)}${saveFoot}`,
    );
  };
  // A name already chosen is ignored before the limit is checked, so repeating one at the limit
  // gives no warning. With ten games chosen, an eleventh shows the toast and changes nothing.
  const addGame = (name: string) => {
    if (!listing || listing.games.includes(name)) return;
    if (listing.games.length >= MOST_OF.games) return void toast(`Не больше ${MOST_OF.games} игр`);
    listing.games = [...listing.games, name];
    if (!games.includes(name)) games = [...games, name];
  };

  const load = () => api.get(path, { as: answer, signal });
  const take = (now: CatalogListing) => {
    // Another manager may have changed the entry since.
    listing = { ...now, ...(listing && merged(choice(now), seen, choice(listing))) };
    // Holds the server's values, not the merged ones, so that unsaved edits still count as
    // changes.
    seen = choice(now);
    // The Set drops repeats and keeps the first position: offered games lead, then chips already
    // on the page, then chosen games found in neither.
    games = [...new Set([...now.games_list, ...games, ...listing.games])];
    draw();
  };
  remote(body, { load, draw: take, signal });
  followChat(id, load, take, signal);
  onActs(body, {
    listed(element) {
      // `flip` has already changed the switch on the page, so no redraw is needed.
      if (listing) listing.listed = flip(element);
    },
    game({ dataset: { id: name = '' } }) {
      haptic(6);
      // Removing is always possible; adding goes through `addGame` and may be refused at the
      // limit.
      if (listing?.games.includes(name)) listing.games = tapped(listing.games, name);
      else addGame(name);
      draw();
    },
    tag({ dataset: { id: name = '' } }) {
      if (!listing) return;
      haptic(6);
      listing.tags = tapped(listing.tags, name);
      draw();
    },
    save: (button) =>
      void busy(button, async () => {
        if (!listing) return;
        // A snapshot, so edits made while the request runs are not taken for saved ones.
        const now = choice(listing);
        await inTurn(path, () => api.post(path, changesOf(seen, now)));
        // Reached only when the request succeeds. After a failure `seen` is unchanged, and the
        // next save sends the same differences again.
        seen = now;
        toast(now.listed ? 'Сервер в каталоге' : 'Сохранено');
        onDone?.();
      }),
  });
  // Enter in the game field submits its small form. The default is prevented because the browser
  // would otherwise navigate away.
  body.addEventListener('submit', (event) => {
    event.preventDefault();
    const input = $<HTMLInputElement>('[name="game"]', body)!;
    const name = input.value.trim();
    if (!name) return;
    input.value = '';
    addGame(name);
    draw();
  });
}
