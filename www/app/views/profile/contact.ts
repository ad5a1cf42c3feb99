/*
 * Asks for a private name and note in a dialog, posts them and announces the change. The request
 * is made by the dialog's own button through `send`; the code after the dialog only reports the
 * result. Listeners of `contacts:changed`, such as an open profile, then load their data again.
 */
import { LENGTHS } from '#common/limits';
import type { UserProfile } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';

interface Label {
  name: string;
  note: string;
}

/** Saves a person under a name and with a note that only the user sees. */
export async function editContact(user: UserProfile): Promise<void> {
  const { id, name, contact, real_name, contact_note } = user;
  const label = await modal<Label>({
    title: contact ? 'Изменить контакт' : 'Добавить в контакты',
    html: html`<div class="form">
      ${field('name', 'Как подписать (видите только вы)', { value: name, max: LENGTHS.label })}
      ${field('note', 'Заметка, например «коллега из отдела продаж»', { value: contact_note, max: LENGTHS.note, lines: true })}
    </div>`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Сохранить',
        cls: 'primary',
        collect(dialog) {
          const read = (field: string) => $<HTMLInputElement>(`[name="${field}"]`, dialog)!.value.trim();
          // An emptied name falls back to the person's own one. If a contact is shown as "Коллега"
          // and `real_name` is "Анна", clearing the field sends "Анна".
          return { name: read('name') || real_name || name, note: read('note') };
        },
        // Removing a contact uses the same key, `contact ${id}`, so both kinds of request for one
        // person share a turn.
        send: (label) => inTurn(`contact ${id}`, () => api.post('/api/contacts', { user_id: id, ...label })),
      },
    ],
  });
  // Cancelling gives null, and then there is neither a toast nor an event.
  if (!label) return;
  toast('Контакт сохранён');
  bus.emit('contacts:changed');
}
