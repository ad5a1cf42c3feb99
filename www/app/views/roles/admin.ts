import { rankForm } from '#components/rankform';
import { api } from '#core/api';
import type { Chat, ChatMember } from '#core/types';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { bindForm } from '#kit/form';
import { $, html } from '#kit/html';
import { checkRow, flip, row } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { rightMap, rolesFor } from './catalogue';
import './roles.css';

/** Rights that mean nothing there: nobody calls in a channel, and in a group everybody writes. */
const senseless = ({ type }: Chat): string => (type === 'channel' ? 'manage_calls' : 'post_messages');

export async function adminEditor(chat: Chat, member: ChatMember, onDone = () => {}): Promise<void> {
  const catalogue = await rolesFor(chat);
  if (!catalogue) return;
  const { admin_rights, admin_defaults, my_rights } = catalogue;
  const isNew = member.role !== 'admin';
  const given = (!isNew && member.rights) || admin_defaults;
  const keys = Object.keys(admin_rights).filter((key) => key !== senseless(chat));
  const { el, close } = sheet({
    title: isNew ? 'Назначить администратора' : 'Права администратора',
    full: true,
    body: html`
      <form class="form">
        ${rankForm(member, isNew ? 'Новый администратор' : 'Администратор', 'Должность (видна рядом с именем), например «Модератор»')}
        <div class="section">Что может этот администратор</div>
        <div class="actions">${keys.map((key) => checkRow('flip', admin_rights[key], !!given[key], { id: key, disabled: !my_rights[key] }))}</div>
        ${Object.values(my_rights).includes(0) && html`<p class="note">Серые пункты недоступны: нельзя выдать право, которого нет у вас.</p>`}
        ${!isNew && html`<div class="actions">${row('remove', 'Снять права администратора', { icon: 'userX', danger: true })}</div>`}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${isNew ? 'Назначить администратором' : 'Сохранить права'}</button>`,
  });
  const send = (body: object) => inTurn(`admin ${chat.id} ${member.id}`, () => api.post(`/api/chats/${chat.id}/admins/${member.id}`, body));
  const done = (words: string) => {
    close();
    toast(words);
    onDone();
  };
  onActs(el, {
    flip: (element) => void flip(element),
    remove: (button) =>
      void busy(button, async () => {
        if (!(await confirmDlg('Снять права администратора?', member.name, 'Снять', true))) return;
        await send({ admin: false });
        done('Права сняты');
      }),
  });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: $('.sheet-foot .btn', el),
    async submit({ title }) {
      await send({ admin: true, rights: rightMap(keys, (key) => $(`[data-id="${key}"]`, el)?.ariaChecked === 'true'), title });
      haptic(10);
      done(isNew ? `${member.name} теперь администратор` : 'Права сохранены');
    },
  });
}
