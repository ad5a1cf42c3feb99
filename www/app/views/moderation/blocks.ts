/*
 * Blocks and unblocks people, and shows the page that lists the blocked ones. `toggleBlock` sends
 * the request and then announces the change on the bus. The page loads its rows from
 * `/api/blocks`, hands a row's button press to `toggleBlock` and reloads itself afterwards.
 */
import type { Face, User } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { busy, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';

const WARNING = 'Пользователь не сможет писать вам, звонить, добавлять в друзья и видеть ваш профиль. Он не узнает о блокировке.';

/**
 * Serves both as the note under the list and as the text of the empty placeholder, which is why
 * `load` hides the note when nobody is blocked.
 */
const ABOUT = 'Заблокированные пользователи не могут писать вам, звонить, добавлять в друзья и видеть ваш профиль.';

/**
 * Null stands for a declined dialog as well as a failed request. The error is shown here and not
 * thrown, so a caller can't tell the two apart.
 */
export async function toggleBlock({ id, name = '' }: Face, blocked: boolean): Promise<boolean | null> {
  if (!blocked && !(await confirmDlg(`Заблокировать ${name}?`, WARNING, 'Заблокировать', true))) return null;
  try {
    // Blocking and unblocking one person share this key, while different people have different
    // keys.
    await inTurn(`block ${id}`, () => (blocked ? api.del(`/api/blocks/${id}`) : api.post(`/api/blocks/${id}`)));
  } catch (error) {
    showError(error);
    return null;
  }
  toast(blocked ? 'Пользователь разблокирован' : 'Пользователь заблокирован');
  bus.emit('blocks');
  return !blocked;
}

export function blacklistPage(): void {
  const { el, signal } = page({
    title: 'Чёрный список',
    body: h(html`
      <div class="page-body">
        <div></div>
        <p class="note">${ABOUT}</p>
      </div>`),
  });
  const list = remoteList<User>($('.page-body > div', el)!, {
    async load() {
      const users = await api.get('/api/blocks', { as: answers.people, signal });
      // An empty list has its own placeholder.
      $('.note', el)!.hidden = !users.length;
      return users;
    },
    row: (user) =>
      userItem(user, {
        size: 44,
        sub: `@${user.username}`,
        buttons: (named) =>
          html`<button type="button" class="btn small" data-act="free" ${named('Разблокировать')}>Разблокировать</button>`,
      }),
    empty: emptyState('block', 'Список пуст', ABOUT),
    acts: {
      free: (user, button) =>
        busy(button, async () => {
          // Everybody in this list is blocked, hence `true`, which also skips the question. The
          // reload follows a failed request too.
          await toggleBlock(user, true);
          await list.reload();
        }),
    },
    signal,
  });
}
