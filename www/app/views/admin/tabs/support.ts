/*
 * Shows the support conversations, open or closed, and opens the chat with the chosen user. The
 * chips hold the status, which is read anew for each page, and the next page starts from the
 * `last_at` of an earlier row. News and support events reload the list, while the minute event
 * only draws the present rows again.
 */
import { ago } from '#common/format';
import type { TicketRow } from '#common/records/admin';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { all, checkUser, number, record, text, time } from '#core/records';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, fill, type Html, html } from '#kit/html';
import { remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { pager } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { supportChat } from '../ticket';

const tickets = all(
  record<TicketRow>({ user: checkUser, last_text: text, last_at: time, unread: number }, [], { last_text: '', last_at: 0, unread: 0 }),
);

/**
 * A conversation can outlive its account. It then gets an avatar with an empty name and the word
 * "Удалён".
 */
const row = ({ user, last_text, last_at, unread }: TicketRow): Html => html`
  <button type="button" class="item" data-act="open">
    ${avatar(user ?? { name: '' }, 44)}
    <span class="grow"><b class="name">${user ? `${user.name}${user.premium ? ' ⭐' : ''}` : 'Удалён'}</b><small class="name">${last_text}</small></span>
    <span class="value adm-when">${ago(last_at)}${unread > 0 && html`<span class="badge">${unread}</span>`}</span>
  </button>`;

/** The support's conversations. */
function supportDesk(box: HTMLElement, { signal, onNews }: Tab): void {
  fill(
    box,
    html`
      <div class="chips" role="radiogroup" aria-label="Обращения">
        <button type="button" class="chip" role="radio" data-value="open" aria-checked="true">Открытые</button>
        <button type="button" class="chip" role="radio" data-value="closed">Закрытые</button>
      </div>
      <div></div>`,
  );
  // `list` is declared below. That works because the handler runs only on a later choice.
  const chips = choices($('.chips', box)!, () => void list.reload(true));
  const page = pager<TicketRow>(
    (path) => api.get(path, { as: tickets, signal }),
    ({ last_at }) => last_at,
  );
  // The list gets the empty last element for itself, so its drawing doesn't touch the chips.
  const list = remoteList<TicketRow, number>(box.lastElementChild as HTMLElement, {
    load: ({ after }) => page(`/api/admin/support?status=${chips.value}`, after),
    // A deleted account has no id, so the time of the last message identifies the row, as in "gone
    // 1700".
    key: ({ user, last_at }) => user?.id ?? `gone ${last_at}`,
    row,
    acts: {
      open: ({ user }) => (user ? supportChat(user.id, () => void list.reload(), signal) : toast('Аккаунт удалён: отвечать некому')),
    },
    empty: () =>
      emptyState(
        'headphones',
        chips.value === 'closed' ? 'Пусто' : 'Новых обращений нет',
        'Пользователи пишут в чат поддержки (Настройки → Поддержка)',
      ),
    signal,
  });
  onNews(() => list.reload());
  // Updates the waiting times.
  bus.on('minute', () => $('[data-act="open"]', box) && list.show(list.items), { signal });
  bus.on('ws:support', () => void list.reload(), { signal });
}

export default {
  key: 'sup',
  title: 'Поддержка',
  icon: 'headphones',
  sub: 'Обращения пользователей',
  place: ['Модерация', 2],
  duty: 'support',
  draw: supportDesk,
} satisfies StaffTab;
