/*
 * Suggests channels and people, both in rows between the feed's posts and in a side column of wide
 * windows, which also lists popular posts. Everything is drawn from `known`, the last answer of
 * the service, and `done`, the suggestions already acted on. A tap finds its suggestion by the
 * `data-id` around the button, sends the request, adds the suggestion to `done` and draws both
 * places again. `meeting` has to be called to load anything; until then `suggestions` draws no
 * carousels.
 */
import { counted, fnum } from '#common/format';
import type { FeedSuggestions } from '#common/types';
import { follow } from '#components/follow';
import { meetCard } from '#components/meet';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { SITE } from '#core/net/servers';
import { untilAnswered } from '#core/net/untilanswered';
import { befriend } from '#core/people/friends';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, each, type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import { nameHtml, vb } from '#kit/names';
import { redraw } from '#kit/redraw';
import { type Named, namedFor } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openUser } from '#screens';

type Channel = FeedSuggestions['channels'][number];
type Person = FeedSuggestions['people'][number];

/**
 * Replaced as a whole by each successful load. `done` remembers the objects in here, not their
 * ids, so a mark lasts as long as its object is shown.
 */
let known: FeedSuggestions = { channels: [], people: [], trending: [] };
/** Channels that the user has joined here, and people who got a friend request. */
const done = new WeakSet<Channel | Person>();

/**
 * These limits apply to the side column only; the carousels show everything in `known`.
 */
const SIDE_CHANNELS = 5;
const SIDE_PEOPLE = 4;

/**
 * The three words are the Russian forms after 1, 2 and 5.
 */
const readers = ({ members }: Channel) => counted(members, 'подписчик', 'подписчика', 'подписчиков');
/**
 * Without mutual friends, also when the number is 0, the username is shown, and without that an
 * empty line.
 */
const ties = ({ mutual, username }: Person) =>
  mutual ? counted(mutual, 'общий друг', 'общих друга', 'общих друзей') : username ? `@${username}` : '';

/**
 * Being disabled and without `data-act`, it can't send the request a second time.
 */
const doneButton = (named: Named, label: string): Html => html`<button class="btn small" disabled ${named(label)}>${label}</button>`;

const channelCard = (channel: Channel): Html =>
  meetCard(channel, {
    act: 'meetChannel',
    sub: readers(channel),
    // `done` is read while drawing, so a card changes its button only with the next `draw`.
    button: (named) =>
      done.has(channel)
        ? doneButton(named, 'Вы подписаны')
        : html`<button class="btn small soft" data-act="meetJoin" ${named('Подписаться')}>Подписаться</button>`,
  });

const personCard = (person: Person): Html =>
  meetCard(person, {
    act: 'meetPerson',
    sub: ties(person),
    button: (named) =>
      done.has(person)
        ? doneButton(named, 'Заявка отправлена')
        : html`<button class="btn small soft" data-act="meetFriend" ${named('Добавить')}>${icon('addUser', 18)}Добавить</button>`,
  });

/**
 * Gives `false` for an empty list, so that no heading stands without cards.
 */
const carousel = (title: string, cards: Html[]): Html | false =>
  cards.length > 0 && html`<section class="meet-block"><h2 class="section">${title}</h2><div class="meet-row">${cards}</div></section>`;

/** The suggestions between the posts: people and channels, or channels only. */
export const suggestions = (name: 'meet' | 'channels'): Html => html`
  <div>
    ${carousel('Рекомендуемые каналы', each(known.channels, channelCard))}
    ${name === 'meet' && carousel('Возможные друзья', each(known.people, personCard))}
  </div>`;

/**
 * `data-id` is on the row, not on the buttons: both find it through `closest`.
 */
const sideChannel = (channel: Channel): Html => html`
  <div class="item" data-id="${channel.id}">
    <button class="item-main" data-act="meetChannel">${avatar(channel, 40)}<span class="grow"><span class="line"><b class="name">${channel.title}</b>${vb(channel)}</span><small>${readers(channel)}</small></span></button>
    ${
      done.has(channel)
        ? html`<span class="icon-btn" title="Вы подписаны">${icon('check', 20)}</span>`
        : html`<button class="icon-btn fill" data-act="meetJoin" ${namedFor(channel.title)('Подписаться')} title="Подписаться">${icon('plus', 20)}</button>`
    }
  </div>`;

/**
 * The whole row is the button here and carries the id itself, as `closest` begins with the
 * element. Friend requests are sent only from the cards.
 */
const sidePerson = (person: Person): Html => html`
  <button class="item" data-act="meetPerson" data-id="${person.id}">
    ${avatar(person, 40)}<span class="grow"><span class="line">${nameHtml(person, 'name')}${vb(person)}</span><small>${ties(person)}</small></span>
  </button>`;

/**
 * `at` counts from 0, so the first post gets rank 1. A post without text gets a general label
 * instead.
 */
const sidePost = ({ author, text, likes, comments }: FeedSuggestions['trending'][number], at: number): Html => html`
  <div class="item">
    <span class="rank">${at + 1}</span>
    <span class="grow"><b class="name">${author.name}</b><p>${text || 'Публикация с медиа'}</p><small>${icon('heart', 14)}${fnum(likes)} · ${icon('comment', 14)}${fnum(comments)}</small></span>
  </div>`;

const sideList = (title: string, rows: Html[]): Html | false =>
  rows.length > 0 && html`<div class="list"><h2 class="section">${title}</h2>${rows}</div>`;

/**
 * The keys are paths below `SITE`, so the slash in `download/` ends up in the link.
 */
const PAGES = { rules: 'Правила', privacy: 'Конфиденциальность', terms: 'Соглашение', 'download/': 'Скачать' };

/** The side column of wide windows. */
const side = (): Html => html`
  ${sideList('Рекомендуемые каналы', each(known.channels.slice(0, SIDE_CHANNELS), sideChannel))}
  ${sideList('Популярное за неделю', each(known.trending, sidePost))}
  ${sideList('Возможные друзья', each(known.people.slice(0, SIDE_PEOPLE), sidePerson))}
  <nav>${Object.entries(PAGES).map(([path, label]) => html`<a href="${SITE}/${path}" data-ext="1">${label}</a>`)}</nav>`;

/** Whether the side column has room. */
const wide = matchMedia('(min-width: 1180px)');

/** Fills the feed's suggestions and handles taps on them. The returned function loads new ones. */
export function meeting(tab: HTMLElement, redrawList: () => void): () => Promise<void> {
  // Draws from what is already loaded, without a request. In a narrow window the side column is
  // emptied, while the list is redrawn at any width.
  const draw = () => {
    redraw($('.feed-side', tab)!, wide.matches ? side() : none);
    redrawList();
  };
  const ask = () => api.get('/api/feed/suggestions', { as: answers.suggestions });
  // The default value is evaluated at each call, so `load()` sends a new request, while the first
  // load passes in a promise of its own. If the request fails, the previous suggestions stay and
  // are drawn again.
  const load = async (answer = ask()) => {
    known = await answer.catch(() => known);
    draw();
  };
  // Needs a `data-id` on the element or around it. The number is required because `once` compares
  // ids with `===`.
  const idOf = (element: HTMLElement) => Number(element.closest<HTMLElement>('[data-id]')!.dataset.id);
  /** Handles a suggestion's button: sends the request, and marks the suggestion as done unless `ask` resolves with false. */
  const once =
    (kind: 'channels' | 'people', ask: (id: number) => Promise<unknown>, said = '') =>
    (button: HTMLElement) =>
      busy(button, async () => {
        // Looked up at the time of the tap: if a load has replaced `known` and the id is no longer
        // in it, nothing is sent.
        const found = known[kind].find(({ id }) => id === idOf(button));
        if (!found) return;
        // Only `false` itself counts as a refusal; `undefined` is a success. If `ask` rejects, the
        // lines below are skipped as well, so the suggestion keeps its button.
        if ((await ask(found.id)) === false) return;
        // Must come before `draw`, which reads `done` to choose the button.
        done.add(found);
        haptic(15);
        if (said) toast(said);
        draw();
      });
  onActs(tab, {
    meetChannel: (element) => bus.emit('open:chat', idOf(element)),
    meetPerson: (element) => openUser(idOf(element)),
    meetJoin: once('channels', follow, 'Вы подписались'),
    meetFriend: once('people', befriend),
  });
  // Crossing the width of 1180 pixels fills or empties the side column from `known`.
  wide.addEventListener('change', draw);
  void load(untilAnswered(ask));
  // Wrapped in a function, so that an argument from the caller can't end up as `answer`.
  return () => load();
}
