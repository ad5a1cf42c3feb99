/*
 * Lists the people banned from a chat, bans further ones and lifts bans. `bansOf` and `ban` make
 * their requests without needing the page, so other screens can use them alone. Within the page, a
 * ban or its lifting that succeeds ends in `changed`, which reloads the list and tells the caller.
 */
import type { Ban } from '#common/records/manage';
import { nameLine, pickMember } from '#components/members';
import { members } from '#core/answers';
import { api } from '#core/api';
import { all, checkUser, number, record, text } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { facts, row } from '#kit/rows';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { openUser } from '#screens';
import type { Managed } from './types';
import './manage.css';

/**
 * `user_id` alone is named in the second argument. The rows below manage without a user, a name or
 * a reason, but the id is their key and goes into the requests.
 */
const bans = all(record<Ban>({ user_id: number, user: checkUser, by: text, reason: text }, ['user_id']));

export const bansOf = (id: number, signal?: AbortSignal): Promise<Ban[]> => api.get(`/api/chats/${id}/bans`, { as: bans, signal });

/** Removes somebody from a chat and keeps them from joining again. */
export async function ban(id: number, userId: number): Promise<void> {
  // A refusal is thrown to the caller before the toast, so success is announced only once the
  // server has agreed.
  await api.post(`/api/chats/${id}/ban/${userId}`, {});
  toast('Заблокирован(а)');
}

const about = ({ by, reason }: Ban): Html => facts(by && `Заблокировал(а) ${by}`, reason);

/** The page with the banned people. */
export function bansPage(managed: Managed, onChange: () => unknown = () => {}): void {
  const { id } = managed;
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Чёрный список', body, chat: id });
  const list = remoteList<Ban>(body, {
    // A ban has no `id` of its own, so the person's id tells the rows apart.
    key: ({ user_id }) => user_id,
    load: () => bansOf(id, signal),
    head: ({ length }) => html`
      <p class="note manage-about">Заблокированные пользователи удалены и не могут вернуться по ссылке или приглашению.</p>
      <div class="list">${row('ban', 'Заблокировать участника', { icon: 'userX', tint: 'red' })}</div>
      <h2 class="section"><span>Заблокированы</span><span>${length}</span></h2>`,
    // A ban may come without its `user`; spreading undefined adds nothing, and the id and a
    // general name still make a complete row. The id stands after the spread, so `user_id` wins
    // over whatever the user record holds.
    row: (one) =>
      userItem(
        { ...one.user, id: one.user_id, name: one.user?.name || 'Пользователь' },
        {
          size: 42,
          sub: about(one),
          buttons: (named) =>
            html`<button type="button" class="btn small" data-act="free" ${named('Разблокировать')}>Разблокировать</button>`,
        },
      ),
    empty: emptyState('ban', 'Список пуст'),
    acts: {
      open: ({ user_id }) => openUser(user_id),
      free: ({ user_id }, button) =>
        busy(button, async () => {
          // The toast and the reload wait for the server: if it refuses, the person stays on the
          // list.
          await api.del(`/api/chats/${id}/ban/${user_id}`);
          toast('Разблокирован(а)');
          changed();
        }),
    },
    signal,
  });
  const changed = () => {
    void list.reload();
    onChange();
  };
  const add = async () => {
    const owns = managed.chat.role === 'owner';
    // Nobody can pick the owner, and only the owner can pick administrators. People who have left
    // have no role and pass both tests.
    const fits = ({ role }: { role?: string | null }) => role !== 'owner' && (owns || role !== 'admin');
    const member = await pickMember(managed.chat, {
      title: 'Кого заблокировать',
      fits,
      // Empty parts are dropped, so no separator is left standing alone.
      sub: (one) => [nameLine(one), !one.role && 'уже не здесь'].filter(Boolean).join(' · '),
      // People who have left are searched for at an address of their own. URLSearchParams escapes
      // the typed text, so an `&` in it stays part of the name.
      more: (q, signal) => api.get(`/api/chats/${id}/left?${new URLSearchParams({ q })}`, { as: members, signal }),
    });
    // Closing the choice without picking anybody ends here, with no request.
    if (!member) return;
    await ban(id, member.id);
    changed();
  };
  onActs(body, { ban: add });
}
