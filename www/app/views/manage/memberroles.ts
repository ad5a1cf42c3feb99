import { roleDot } from '#components/rolechip';
import { api } from '#core/api';
import { changesOf } from '#core/merged';
import type { Chat, ChatMember } from '#core/types';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { $$, html } from '#kit/html';
import { flip, switchRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

const rolesOf = ({ role_ids, role_id }: ChatMember): number[] => role_ids ?? (role_id ? [role_id] : []);

/** The names of a member's roles, the most senior first. */
export const namesOf = ({ roles = [] }: Chat, member: ChatMember): string =>
  roles
    .filter(({ id }) => rolesOf(member).includes(id))
    .map(({ name }) => name)
    .join(', ');

/** Gives a member of a server their roles: there one may have several. */
export function memberRoles({ id, roles }: Chat, member: ChatMember, onDone: () => void): void {
  if (!roles?.length) return void toast('Сначала создайте роли: Настройки → Роли');
  const held = rolesOf(member);
  const { body, el, close } = sheet({
    title: `Роли: ${member.name}`,
    body: html`<div class="actions">${roles.map((role) =>
      switchRow('flip', role.name, held.includes(role.id), {
        id: role.id,
        picture: roleDot(role),
      }),
    )}</div>`,
    foot: html`<button type="button" class="btn primary wide" data-act="save">Сохранить</button>`,
  });
  onActs(el, {
    flip: (role) => void flip(role),
    save: (button) =>
      void busy(button, async () => {
        const role_ids = $$('[aria-checked="true"]', body).map(({ dataset }) => Number(dataset.id));
        const changes = changesOf({ role_ids: held }, { role_ids });
        await inTurn(`roles of ${member.id} in ${id}`, () => api.post(`/api/chats/${id}/members/${member.id}/roles`, changes));
        close();
        toast('Роли сохранены');
        onDone();
      }),
  });
}
