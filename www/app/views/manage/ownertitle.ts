/*
 * Opens a sheet where the owner edits the title beside their name, by typing or by taking a ready
 * one from the chips. A chip only fills the field; nothing is sent until the form is submitted.
 * The sheet closes and onDone runs after the request has succeeded.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat, ChatMember } from '#common/types';
import { rankForm } from '#components/rankform';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { onActs } from '#kit/actions';
import { bindForm } from '#kit/form';
import { $, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** The default title of an owner. */
const USUAL = 'Владелец';

const TITLES = [USUAL, 'Руководитель', 'Основатель', 'Главный редактор', 'Директор', 'Автор'];

/** Edits the title beside the owner's name. */
export function ownerTitle(chat: Chat, owner: ChatMember, onDone: () => void): void {
  const path = `/api/chats/${chat.id}/my-title`;
  const { el, close } = sheet({
    title: 'Должность',
    body: html`
      <form class="form">
        ${rankForm(owner, `Ваша должность ${kindName(chat).at}`, 'Должность — видна участникам рядом с вашим именем')}
        <div class="chips">${TITLES.map((title) => html`<button type="button" class="chip" data-act="take">${title}</button>`)}</div>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  onActs(el, {
    take({ textContent }) {
      const input = $<HTMLInputElement>('[name="title"]', el)!;
      // The default title clears the field instead of being written into it, while a chip such as
      // "Директор" is copied as it stands.
      input.value = textContent === USUAL ? '' : (textContent ?? '');
      input.focus();
    },
  });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: $('.btn.primary', el),
    async submit({ title }) {
      // The path doubles as the key of the turn, so sends for the same chat share it. A rejected
      // request skips the lines below, which leaves the sheet open with the typed text.
      await inTurn(path, () => api.post(path, { title }));
      haptic(10);
      close();
      toast('Должность сохранена');
      onDone();
    },
  });
}
