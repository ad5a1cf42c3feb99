import type { Role, User } from '#common/types';
import { roleChip, roleName } from '#components/rolechip';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { actionSheet } from '#kit/sheet';

const EVERYONE = '👥 Все участники';
const MOST_PEOPLE = 200;

/** Whose rights are edited: those of all members, a role or a person. */
export type Who = 'everyone' | `${'roles' | 'users'} ${number}`;

/** The name to show. With `chip`, a role is drawn in its colour. */
export function nameOf(one: Who, roles: readonly Role[], people: ReadonlyMap<number, User>, chip = false): Html | string {
  if (one === 'everyone') return EVERYONE;
  const [kind, key] = one.split(' ');
  if (kind === 'roles') {
    const role = roles.find((role) => role.id === Number(key))!;
    return (chip ? roleChip(role) : roleName(role)) ?? '';
  }
  const person = people.get(Number(key));
  return html`${avatar(person ?? { id: Number(key), name: 'Участник' }, 22)}<span class="name">${person?.name ?? 'Участник'}</span>`;
}

/** Lets the user choose a role or a person. */
export async function pickWho(roles: readonly Role[], fetchPeople: () => Promise<User[]>): Promise<Who | undefined> {
  const picked = await actionSheet<Who | 'person'>(
    [
      ...roles.map(({ id, name }) => ({ label: name, icon: 'crown' as const, value: `roles ${id}` as Who })),
      { label: 'Участник…', sub: 'Особые права для одного человека', icon: 'user', value: 'person' },
    ],
    'Кому настроить права',
  );
  if (picked && picked !== 'person') return picked;
  if (!picked) return undefined;
  const members = await fetchPeople();
  const person = await actionSheet(
    members.slice(0, MOST_PEOPLE).map(({ id, name }) => ({ label: name, icon: 'user', value: id })),
    'Участник',
  );
  return person ? `users ${person}` : undefined;
}
