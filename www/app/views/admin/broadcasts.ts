/*
 * Lets staff see the recent broadcasts and correct or retract them. The remote part loads the
 * records, keeps the last answer in `list` and draws a row for each of them. A pressed button
 * leads back to its record through `data-id`, which gives both the address of the request and the
 * old text for the dialog. After a correction or a deletion has gone through, the part loads
 * again, so the rows come from the server and are never patched in place.
 */
import { ago } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { Broadcast } from '#common/records/admin';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { all, number, record, text, time } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';

const read = all(record<Broadcast>({ id: number, text, image: text, created_at: time }, ['id'], { text: '', created_at: 0 }));

/** The preview of a broadcast. */
export const broadcastQuote = (words: string, image?: string | null): Html =>
  html`<div class="adm-quote">${image && html`<img src="${mediaUrl(image)}" alt="Картинка рассылки">`}${words}</div>`;

/**
 * A broadcast without words is named after its picture, so its row isn't left without a name.
 */
const row = ({ id, text: words, image, created_at }: Broadcast): Html => html`
  <div class="item">
    <span class="grow"><span class="name">${words || (image ? 'Картинка' : '')}</span><small>${ago(created_at)}</small></span>
    <button type="button" class="icon-btn" data-act="correct" data-id="${id}" aria-label="Исправить">${icon('edit', 20)}</button>
    <button type="button" class="icon-btn danger" data-act="retract" data-id="${id}" aria-label="Отозвать">${icon('trash', 20)}</button>
  </div>`;

/** The latest broadcasts, which can be edited or deleted for everybody. */
export function lastBroadcasts(signal: AbortSignal): { el: HTMLElement; reload(): void } {
  const el = h(html`<div class="adm-box adm-block"></div>`);
  let list: Broadcast[] = [];
  const view = remote<Broadcast[]>(el, {
    load: () => api.get('/api/admin/broadcasts', { as: read, signal }),
    draw(answer) {
      list = answer;
      // `!!` makes a length of 0 into false, so no 0 is handed to the template when there are no
      // broadcasts.
      return html`${!!list.length && html`<h2 class="section">Последние рассылки</h2><div class="list">${list.map(row)}</div>`}`;
    },
    waits: html``,
    signal,
  });
  const pathOf = ({ dataset }: HTMLElement) => `/api/admin/broadcasts/${dataset.id}`;
  onActs(el, {
    async correct(button) {
      // `dataset` holds strings while the records have numeric ids, hence `Number`. If the record
      // is gone from `list`, the dialog gets undefined as its first text.
      const before = list.find(({ id }) => id === Number(button.dataset.id))?.text;
      const send = (words: string) => api.patch(pathOf(button), { text: words.trim() });
      // The dialog is given `send` to save the text. A result of null ends the action here,
      // without a toast or a reload.
      if ((await promptDlg('Исправить рассылку', before, 'Текст рассылки', true, LENGTHS.broadcast, send)) === null) return;
      toast('Рассылка исправлена');
      await view.reload();
    },
    retract: (button) =>
      void busy(button, async () => {
        if (!(await confirmDlg('Отозвать рассылку?', 'Сообщение пропадёт у всех.', 'Отозвать', true))) return;
        await api.del(pathOf(button));
        toast('Рассылка отозвана');
        await view.reload();
      }),
  });
  // The promise is dropped, so a caller can start a reload but not wait for it.
  return { el, reload: () => void view.reload() };
}
