/*
 * Carries out a user's answer to a chat's sale or to a request to import history. Refusing either
 * one asks for confirmation and then posts to the service. Agreeing to an import first shows the
 * messages in a sheet, and `takeHistory` posts the acceptance only if the sheet was closed with
 * its button.
 */
import { dayMonth, hm, pluralForm } from '#common/format';
import { labelOf } from '#common/messages/kinds';
import { fmt } from '#common/money';
import type { HistoryLine, Message } from '#common/types';
import { api } from '#core/api';
import { all, flag, number, record, text, word } from '#core/records';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, type Html, html } from '#kit/html';
import { type Page, remoteList } from '#kit/remotelist';
import { sheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { sourceOf } from './offers';

/**
 * Posts nothing unless the user confirms. A failure is shown here and not passed on, so callers
 * can't tell from the promise whether anything was ended.
 */
async function end(path: string, question: string): Promise<void> {
  if (await confirmDlg(question, '', 'Да', true)) await api.post(path).catch(showError);
}

/** Ends a chat's sale: the buyer refuses it, or the seller takes it back. */
export const endSale = ({ media }: Message<'chat_sale'>, question: string): Promise<void> =>
  end(`/api/chat-sales/${media?.sale_id}/cancel`, question);

/** Ends an import that needs the other person's consent, from either side. */
export const endImport = ({ media }: Message<'import_req'>, question: string): Promise<void> =>
  end(`/api/import/requests/${media?.req_id}/decline`, question);

const line = record<HistoryLine>({ id: number, name: text, mine: flag, type: word, text, created_at: number }, ['id'], {
  name: '',
  mine: false,
  text: '',
});
const lines = record<{ items: HistoryLine[]; next?: number }>({ items: all(line), next: number }, ['items']);

const lineHtml = ({ name, mine, type, text, created_at }: HistoryLine): Html => html`
  <div class="item"><span class="grow"><small><b>${mine ? 'Вы' : name}</b> · ${dayMonth(created_at)}, ${hm(created_at)}</small>${labelOf({ type }, text)}</span></div>`;

/** Shows the messages to be imported before the user agrees: some will stand under the user's own name. */
const isRead = (path: string, words: string): Promise<boolean> =>
  new Promise((resolve) => {
    // The promise is settled by the closing of the sheet, however that happens. Only the button
    // sets this to true, and it must do so before `close()`, or the answer could be read too
    // early.
    let agreed = false;
    const { el, body, signal, close } = sheet({
      title: 'Перенести историю?',
      full: true,
      body: html`<p class="note">${words}</p><div></div>`,
      foot: html`<button type="button" class="btn primary wide">Подтвердить</button>`,
      onClose: () => resolve(agreed),
    });
    // The list fills the empty `div` after the note. Its first page has no cursor and starts from
    // 0.
    remoteList<HistoryLine, number>(body.lastElementChild as HTMLElement, {
      load: ({ after = 0 }): Promise<Page<HistoryLine, number>> => api.get(`${path}/messages?after=${after}`, { as: lines, signal }),
      row: lineHtml,
      look: 'actions',
      height: 64,
      empty: emptyState('chat', 'Здесь ничего нет'),
      signal,
    });
    $('.sheet-foot > .btn', el)!.onclick = () => {
      agreed = true;
      close();
    };
  });

export async function takeHistory(message: Message<'import_req'>): Promise<void> {
  const media = message.media ?? {};
  const path = `/api/import/requests/${media.req_id}`;
  // The verb is part of each form because it changes with the number too: 1 "сообщение появится",
  // 2 "сообщения появятся", 5 "сообщений появятся".
  const words = `${fmt(media.count)} ${pluralForm(media.count ?? 0, 'сообщение появится', 'сообщения появятся', 'сообщений появятся')} в этом чате у вас обоих. Ваши сообщения из ${sourceOf(media)} будут от вашего имени.`;
  // A sheet closed without agreeing only ends the function: the request is not declined by it and
  // can still be answered.
  if (!(await isRead(path, words))) return;
  toast('Переносим историю…');
  try {
    await api.post(`${path}/accept`, {}, { once: true, held: true });
    toast('История перенесена 📥');
  } catch (error) {
    showError(error);
  }
}
