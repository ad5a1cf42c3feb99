/*
 * Builds the part of the tab that searches for people. The chips and the filter sheet write into
 * the shared filter object, then a search runs find, whose groups are kept in found and drawn as
 * grids of cards. Buttons look their person up in found, and after a deed the grids are drawn
 * again with the new relation. Since the filter outlives the part, the chips, tags and count are
 * restored from it on opening.
 */
import { plural } from '#common/format';
import { PER_PAGE } from '#common/limits';
import type { PersonResult } from '#common/types';
import { meetCard } from '#components/meet';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { ageOf, ageText } from '#core/people/birthday';
import { userStatus } from '#core/people/presence';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { $, each, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import type { Named } from '#kit/rows';
import { emptyState } from '#kit/states';
import { rollSideways } from '#kit/strip';
import { openUser } from '#screens';
import { deeds, friendshipWith } from '../people';
import type { Part } from '../tab';
import { activeCount, ages, type Found, filter, isPlain, queryOf } from './filter';
import { openFilters } from './sheet';

/**
 * The keys double as values for the callback of the chips: "online" goes to filter.online, "today"
 * and "month" go to filter.bday. Only one chip is chosen at a time, so these filters exclude each
 * other.
 */
const CHIPS = { '': 'Все', online: 'В сети', today: '🎂 ДР сегодня', month: 'ДР в этом месяце' };

const WAITS = html`<div class="find-grid">${Array(6).fill(html`<article class="meet sk"></article>`)}</div>`;

/** With fewer suggestions than this, more people are added below. */
const FEW = 12;

/**
 * Any set filter leads to one search with one group. Otherwise suggestions come first, and a
 * second request follows only if they are few: 12 are enough, 11 are not.
 */
async function find(): Promise<Found[]> {
  if (!isPlain(filter)) {
    const people = await api.get(`/api/people/search?${queryOf(filter)}`, { as: answers.foundPeople });
    // The count is that of one answer, so a full page gets a plus. If a page held 50, then 50
    // people would read "50+" and 49 just "49".
    return [{ title: `Найдено: ${people.length}${people.length >= PER_PAGE.people ? '+' : ''}`, people }];
  }
  const known = await api.get('/api/friends/suggestions', { as: answers.foundPeople });
  const found = [{ title: 'Возможно, вы знакомы', people: known }];
  if (known.length >= FEW) return found;
  const all = await api.get('/api/people/search', { as: answers.foundPeople });
  // Drops people who are already among the suggestions, so nobody appears in both groups.
  const isThere = ({ id }: PersonResult) => known.some((other) => other.id === id);
  return [...found, { title: 'Люди в Vantiro', people: all.filter((person) => !isThere(person)) }];
}

/**
 * Picks the line under the name: age and city, else the number of mutual friends, else the login.
 * The test against null drops only an unknown age; with a city alone, no separator is left over.
 */
function about({ birthday, city, mutual, username }: PersonResult): string {
  const age = ageOf(birthday);
  const facts = [age !== null && ageText(age), city].filter(Boolean).join('\u00A0· ');
  if (facts) return facts;
  if (mutual) return plural(mutual, 'общий друг', 'общих друга', 'общих друзей');
  return username ? `@${username}` : '';
}

/**
 * Asks friendshipWith instead of the search record, so a relation changed since the search shows
 * the right button. Without a relation, the last button offers to add the person.
 */
function offer(person: PersonResult, named: Named): Html {
  const friend = friendshipWith(person);
  if (friend === 'friends')
    return html`<button type="button" class="btn small" data-act="write" ${named('Написать')}>${icon('chat', 18)}Написать</button>`;
  if (friend === 'incoming')
    return html`<button type="button" class="btn small primary" data-act="befriend" ${named('Принять')}>Принять</button>`;
  if (friend === 'outgoing')
    return html`<button type="button" class="btn small" disabled ${named('Заявка отправлена')}>Заявка отправлена</button>`;
  return html`<button type="button" class="btn small soft" data-act="befriend" ${named('Добавить')}>${icon('addUser', 18)}Добавить</button>`;
}

const card = (person: PersonResult, at: number): Html =>
  meetCard(person, {
    act: 'open',
    at,
    size: 76,
    online: !!userStatus(person).online,
    sub: about(person),
    more: !!person.bday_today && html`<small class="find-today">🎂 Сегодня день рождения</small>`,
    // The relation is read when the card is drawn, which is why drawing again is enough after a
    // request was sent or accepted.
    button: (named) => offer(person, named),
  });

const tags = (): Html | false =>
  activeCount(filter) > 0 &&
  html`
    ${filter.city && html`<span>${icon('location', 16)}${filter.city}</span>`}
    ${!!(filter.age_min || filter.age_max) && html`<span>${ages(filter)} лет</span>`}
    ${filter.gender && html`<span>${filter.gender === 'm' ? 'Мужчины' : 'Женщины'}</span>`}
    <button type="button" class="btn ghost small" data-act="reset">Сбросить</button>`;

const filterButton = (): Html => {
  const count = activeCount(filter);
  return html`Фильтры${count > 0 && html`<span class="badge">${count}</span>`}${icon('select', 18)}`;
};

/** The search for people. Without a query it shows suggestions. */
export function findPeople(pane: HTMLElement, signal: AbortSignal): Part {
  fill(
    pane,
    html`
      <div class="find-bar chips">
        <button type="button" class="chip" data-act="filters"></button>
        <div class="chips" role="radiogroup" aria-label="Кого показать">
          ${Object.entries(CHIPS).map(([key, label]) => html`<button type="button" class="chip" role="radio" data-value="${key}">${label}</button>`)}
        </div>
      </div>
      <div class="find-tags"></div>
      <div class="find-results"></div>`,
  );
  // Relies on the order of the three blocks in the markup above.
  const [bar, marks, box] = [...pane.children] as HTMLElement[];
  let found: Found[] | undefined;

  // Leaves the box alone while found is undefined, so placeholders stay during a search. Groups
  // without people lose their title too, and if none remain, the empty state is shown.
  const draw = () => {
    const parts = found?.filter(({ people }) => people.length);
    if (!parts) return;
    const grids = parts.map(
      ({ title, people }) => html`<h2 class="section">${title}</h2><div class="find-grid">${each(people, card)}</div>`,
    );
    redraw(box, parts.length ? html`${grids}` : emptyState('search', 'Никого не нашли', 'Попробуйте изменить фильтры'));
  };
  const results = remote(box, {
    load: find,
    draw(answer) {
      found = answer;
      draw();
    },
    waits: WAITS,
    signal,
  });
  /** Starts a new search after a filter has changed. */
  const search = () => {
    // New friend lists may call draw while the search is running. Without this line, that would
    // put the results of the old filter back.
    found = undefined;
    void results.reload(true);
  };

  const chips = choices($('[role="radiogroup"]', bar)!, (chip) => {
    filter.online = chip === 'online';
    // Choosing "online" or the first chip also clears the birthday filter.
    filter.bday = chip === 'today' || chip === 'month' ? chip : '';
    search();
  });
  chips.choose(filter.online ? 'online' : filter.bday);
  const drawFilters = () => {
    const button = $('[data-act="filters"]', bar)!;
    fill(button, filterButton());
    button.classList.toggle('find-set', activeCount(filter) > 0);
    fill(marks, html`${tags()}`);
  };
  // The filter must be changed first, because both the tags and the query read it. It is changed
  // in place, as other modules hold the same object.
  const change = (changes: Partial<typeof filter>) => {
    Object.assign(filter, changes);
    drawFilters();
    search();
  };
  drawFilters();
  rollSideways(bar);

  // Without a data-id the number is NaN, which equals no id, so nobody is found. The same goes for
  // the time when found is cleared.
  const personOf = (element: Element) => {
    const id = Number(element.closest<HTMLElement>('[data-id]')?.dataset.id);
    return found?.flatMap(({ people }) => people).find((person) => person.id === id);
  };
  // Wraps a deed for a button. The draw at the end replaces the button with the one for the new
  // relation.
  const ask = (deed: (person: PersonResult) => Promise<void>) => (button: HTMLElement) => {
    const person = personOf(button);
    if (person) void busy(button, () => deed(person)).then(draw);
  };
  onActs(pane, {
    filters: () => openFilters(change),
    reset: () => change({ city: '', age_min: 0, age_max: 0, gender: '' }),
    open: (element) => openUser(personOf(element)!.id),
    write: ask(deeds.write),
    befriend: ask(deeds.befriend),
  });
  // Unlike search, reload keeps found, so the people already loaded can still be drawn meanwhile.
  return { draw, search, reload: () => void results.reload() };
}
