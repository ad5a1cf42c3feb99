/*
 * Shows all accounts in a searchable list that loads page by page, with chips that narrow it. The
 * search text and the chosen chip both go into the request, so the server does the filtering.
 * Opening a row shows the user's card, which gets a callback for reloading the list.
 */
import { coins } from '#common/money';
import type { AdminUserRow } from '#common/records/admin';
import { api } from '#core/api';
import { all, type Fields, flag, number, PERSON, record } from '#core/records';
import { busy } from '#kit/actions';
import { choices } from '#kit/choices';
import { $, h, html } from '#kit/html';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { pager, toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { userCard } from '../usercard/card';

const read = all(
  record<AdminUserRow>({ ...(PERSON as Fields<AdminUserRow>), banned: flag, balance: number }, ['id'], {
    name: '',
    banned: false,
    balance: 0,
  }),
);

/**
 * The first item of each pair goes into the request as `filter`, the second is the label. The
 * empty value stands for no filter.
 */
const FILTERS = [
  ['', 'Все'],
  ['premium', 'Premium'],
  ['verified', 'Подтверждённые'],
  ['banned', 'Заблокированные'],
];

/** The list of all accounts, with a search by name or id. */
function users(box: HTMLElement, tab: Tab): void {
  const { signal } = tab;
  // `!value` is true only for the empty value, so «Все» starts as the checked chip.
  const chips = h(html`
    <div class="chips" role="radiogroup" aria-label="Кого показать">${FILTERS.map(
      ([value, label]) =>
        html`<button type="button" class="chip" role="radio" data-value="${value}" aria-checked="${!value}">${label}</button>`,
    )}</div>`);
  // `list` is declared further down, so this callback must not run before that line has been
  // reached.
  const filter = choices(chips, () => void list.reload(true));
  const page = pager<AdminUserRow>((path) => api.get(path, { as: read, signal }));
  const list = remoteList<AdminUserRow, number>(box, {
    search: 'Имя, @логин или ID',
    // The query is encoded because users type freely: `a&b` becomes `a%26b` and can't add a
    // parameter of its own.
    load: ({ query, after }) => page(`/api/admin/users?q=${encodeURIComponent(query)}&filter=${filter.value ?? ''}`, after),
    row: (user) =>
      // Without the emoji status, the mark for Premium is visible.
      userItem(
        { ...user, emoji_status: undefined },
        {
          size: 44,
          sub: `@${user.username} · ID ${user.id}`,
          tag: user.banned && toned('bad', 'бан'),
          end: html`<span class="value">${coins(user.balance)}</span>`,
        },
      ),
    acts: { open: ({ id }, row) => busy(row, () => userCard(id, tab, () => void list.reload())) },
    empty: html`<div class="list"><div class="item"><span class="grow">Никого не найдено</span></div></div>`,
    signal,
  });
  // The chips go in last, because `.remote-list` exists only after `remoteList` has built it.
  $('.remote-list', box)!.before(chips);
  tab.onNews(() => list.reload());
}

export default {
  key: 'users',
  title: 'Пользователи',
  icon: 'users',
  sub: 'Поиск, баланс, Premium, галочки и блокировки',
  place: ['Главное', 2],
  duty: 'service',
  draw: users,
} satisfies StaffTab;
