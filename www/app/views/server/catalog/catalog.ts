/*
 * Shows a searchable page of public servers and lets the user join or open one. The search text
 * and the chosen chip are read when a request starts, and its answer replaces `servers`, from
 * which the cards are drawn. Typing waits for a pause, while a chip asks at once; both first drop
 * the answer still on its way. Joining, and losing a chat elsewhere, change `joined` on the entry
 * in `servers` and redraw, so the button follows without another request. The page's signal ends
 * the requests, the timer and the bus listener.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { CatalogAnswer, CatalogServer } from '#common/records/server';
import type { Chat } from '#common/types';
import { cover } from '#components/cover';
import { api } from '#core/api';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { bringChat, upsertChat } from '#core/chats/chats';
import { list, number, record, text } from '#core/records';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, each, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { page, stillWanted } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { searchField } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { rollSideways } from '#kit/strip';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChat } from '#screens';
import { createServer } from '../screens';
import '../order/automodnotice';
import '../server.css';
import './catalog.css';
import '../people/gamestatus';

const names = list(text);
/**
 * Only `id` is required; the fields in the last argument have fallbacks, so a card can count and
 * slice them without checks.
 */
const found = record<CatalogServer>(
  { id: number, title: text, description: text, games: names, tags: names, online: number, members: number, in_voice: number },
  ['id'],
  { title: '', games: [], tags: [], online: 0, members: 0, in_voice: 0 },
);
const answer = record<CatalogAnswer>({ servers: list(found), games: names, topics: names }, ['servers'], { games: [], topics: [] });

/** A filter of the catalogue: a game or a topic. Both empty: all servers. */
interface Filter {
  game: string;
  tag: string;
}

/**
 * The id in `data-id` is how the click handler finds the server again. `& 7` keeps the colour
 * class within g0 to g7: colour 9 gives g1, and a missing colour becomes NaN and gives g0.
 */
const card = (server: CatalogServer): Html => {
  const { id, description, games, tags, online, members, in_voice, joined } = server;
  return html`
    <article class="srv-found" data-id="${id}">
      <div class="srv-banner g${Number(server.color) & 7}">${cover(server.banner)}</div>
      ${avatar(server, 52)}
      <div>
        <h3><span class="name">${server.title}</span>${vb(server)}</h3>
        ${description && html`<p class="srv-words">${description}</p>`}
        <div class="srv-tags">
          ${games.slice(0, 4).map((name) => html`<span class="tag">${name}</span>`)}${tags.slice(0, 2).map((name) => html`<span class="tag theme">${name}</span>`)}
        </div>
        <p class="srv-count">
          <span><i></i>${fmt(online)} в сети</span><span>${fmt(members)} ${pluralForm(members, 'участник', 'участника', 'участников')}</span>
          ${in_voice > 0 && html`<span>${icon('speaker', 16)}${fmt(in_voice)} в голосе</span>`}
        </p>
        <button type="button" class="btn wide ${!joined && 'primary'}" data-act="enter" data-id="${id}">${joined ? 'Открыть' : 'Вступить'}</button>
      </div>
    </article>`;
};

/**
 * Its button is handled by the `create` action of the page, since the block is drawn inside the
 * page body.
 */
const nobody = emptyState(
  'search',
  'Ничего не нашлось',
  'Создайте свой сервер — и он появится здесь.',
  html`<button type="button" class="btn primary" data-act="create">Создать сервер</button>`,
);

/** The catalogue of public servers. */
export function openCatalog(): void {
  const body = h(html`
    <div class="page-body srv-catalog">
      <div class="srv-seek">
        <h2>Найдите свой сервер</h2><p>Публичные игровые сообщества: тиммейты, турниры, голосовые каналы</p>
        ${searchField('Поиск: игра, название, тема')}
      </div>
      <div class="chips" role="radiogroup" aria-label="Игры и темы"></div>
      <div class="srv-finds"></div>
    </div>`);
  const { signal } = page({ title: 'Каталог серверов', body });
  const input = $<HTMLInputElement>('input', body)!;
  const chips = $('.chips', body)!;
  const box = $('.srv-finds', body)!;
  let servers: CatalogServer[] = [];
  /** The filters from the first answer. They stay, so that no chip moves under the finger. */
  let filters: Filter[] = [];
  // Replaced as a whole when a chip is chosen, so a game and a topic are never set together.
  let filter: Filter = { game: '', tag: '' };

  const draw = () => redraw(box, servers.length ? html`${each(servers, card)}` : nobody);
  const drawFilters = ({ games, topics }: CatalogAnswer) => {
    // Later answers are narrowed by the query, but the chips keep the first set and the user's
    // selection among them.
    if (filters.length) return;
    // The chips do not exist before this point, so `filter` is still the empty one and becomes
    // «Все» at index 0. With two games and one topic, the games get 1 and 2 and the topic gets 3.
    filters = [filter, ...games.map((game) => ({ game, tag: '' })), ...topics.map((tag) => ({ game: '', tag }))];
    const chip = ({ game, tag }: Filter, at: number) =>
      html`<button type="button" class="chip ${tag && 'theme'}" role="radio" aria-checked="${at === 0}" data-value="${at}">${game || tag || 'Все'}</button>`;
    fill(chips, html`${filters.map(chip)}`);
    // The chip's value is its index in `filters`, not a name, so a game and a topic with the same
    // name stay apart.
    choices(chips, (value) => {
      filter = filters[Number(value)];
      ask();
    });
    rollSideways(chips);
  };
  // `load` reads the field and the filter on each call, so a retry also asks for what is selected
  // now.
  const part = remote(box, {
    load: () => api.get(`/api/server-catalog?${new URLSearchParams({ q: input.value.trim(), ...filter })}`, { as: answer, signal }),
    draw(catalog) {
      ({ servers } = catalog);
      drawFilters(catalog);
      draw();
    },
    signal,
  });
  // A pending typing timer is cancelled first, otherwise the same query would be sent again up to
  // 300 ms later. `forget` comes before `reload` so that an older answer cannot overwrite the new
  // one.
  const ask = () => {
    soon.cancel();
    part.forget();
    void part.reload();
  };
  const soon = debounce(300, ask);
  // Without this a timer started just before the page closed would still ask the server.
  signal.addEventListener('abort', soon.cancel);
  input.addEventListener('input', () => {
    // The results of the previous query no longer match the field.
    part.forget();
    soon();
  });

  // A refused join throws at the `post`, so `joined` stays false, nothing opens, and the error
  // goes to `busy`, which runs this.
  const enter = async (server: CatalogServer) => {
    const { id, joined } = server;
    // Taken before the first await, so that the check at the end can tell whether the user has
    // moved on in the meantime.
    const wanted = stillWanted();
    if (joined) await bringChat(id);
    else {
      upsertChat(await api.post<Chat>(`/api/chats/${id}/join`));
      haptic(30);
      toast('Вы вступили на сервер 🎉');
      // This is the object held in `servers`, so the redraw turns its button from «Вступить» into
      // «Открыть».
      server.joined = true;
      draw();
    }
    // The join stands even if the user has left; only the jump to the chat is skipped.
    if (wanted()) await openChat(id, state.chats.get(id));
  };
  onActs(body, {
    create: () => void createServer(),
    enter(button) {
      // `data-id` is a string, while the ids in `servers` are numbers.
      const server = servers.find(({ id }) => id === Number(button.dataset.id));
      if (server) void busy(button, () => enter(server));
    },
  });
  // When the user leaves or loses a listed server elsewhere, its card offers joining again. Chats
  // that are not listed, or not marked as joined, cause no redraw.
  bus.on(
    'chat_removed',
    (gone) => {
      const left = servers.find(({ id, joined }) => id === gone && joined);
      if (!left) return;
      left.joined = false;
      draw();
    },
    { signal },
  );
}
