/*
 * Opens the form that makes a member an administrator or changes an administrator's rights. The
 * catalogue of roles is needed first, and without it nothing opens. Saving and removing both go
 * through `send` and then `done`, so a failed request leaves the form open and `onDone` uncalled.
 */
import type { Chat, ChatMember } from '#common/types';
import { adminForm } from '#components/adminform';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { busy } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { rolesFor } from './catalogue';

export async function adminEditor(chat: Chat, member: ChatMember, onDone = () => {}): Promise<void> {
  const catalogue = await rolesFor(chat);
  if (!catalogue) return;
  const { admin_rights, admin_defaults, my_rights } = catalogue;
  const isNew = member.role !== 'admin';
  const send = (body: object) => inTurn(`admin ${chat.id} ${member.id}`, () => api.post(`/api/chats/${chat.id}/admins/${member.id}`, body));
  // An administrator starts from the rights already held. A new one, or one without stored rights,
  // starts from the catalogue's defaults.
  const { close } = adminForm(member, {
    chat,
    title: isNew ? 'Назначить администратора' : 'Права администратора',
    about: isNew ? 'Новый администратор' : 'Администратор',
    label: 'Должность (видна рядом с именем), например «Модератор»',
    heading: 'Что может этот администратор',
    rights: admin_rights,
    given: (!isNew && member.rights) || admin_defaults,
    own: my_rights,
    isNew,
    button: isNew ? 'Назначить администратором' : 'Сохранить права',
    remove: isNew
      ? undefined
      : {
          label: 'Снять права администратора',
          act: (button) =>
            void busy(button, async () => {
              if (!(await confirmDlg('Снять права администратора?', member.name, 'Снять', true))) return;
              await send({ admin: false });
              done('Права сняты');
            }),
        },
    async save(rank) {
      await send({ admin: true, ...rank });
      haptic(10);
      done(isNew ? `${member.name} теперь администратор` : 'Права сохранены');
    },
  });
  // The callbacks above may name `done` before this line because they run only when the user acts,
  // after it has been assigned.
  const done = (words: string) => {
    close();
    toast(words);
    onDone();
  };
}
