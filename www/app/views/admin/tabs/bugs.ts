/*
 * Shows users' bug reports as cards that staff can move to another state, answer or delete.
 * `requests` runs the filters, the paging and the list, while the code here says how an answer is
 * read, what a card looks like and what its buttons do. Each answer passes through `read`, which
 * also updates the numbers on the filters and in the menu before the reports become cards. A
 * change of state goes through `found.decide`; replies and deletions send their own request and
 * then reload the list.
 */
import { ago } from '#common/format';
import { LENGTHS } from '#common/limits';
import { own } from '#common/own';
import type { BugReport, BugReports, BugStatus } from '#common/records/admin';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { all, checkUser, list, number, object, record, text, time, word } from '#core/records';
import { busy } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { openViewer } from '#screens';
import { type Requests, requests, toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { BUG_ST } from '../tables';

/**
 * `user` and `reply` have no default, so `card` must cope without them. The other fields beside
 * `id` fall back to an empty or neutral value.
 */
const reports = all(
  record<BugReport>(
    {
      id: number,
      user: checkUser,
      text,
      images: list(text),
      app_version: text,
      device: text,
      created_at: time,
      status: word,
      reply: text,
    },
    ['id'],
    { text: '', images: [], app_version: '', device: '', created_at: 0, status: 'new' },
  ),
);

/** Shortens the name of a browser. The first brackets contain little of use. */
export const deviceText = (device: string): string => device.replace(/\s*\([^)]*\)\s*/, ' ').slice(0, 90);

/**
 * The keys are the statuses to send and also the names of the handlers in `acts`. There is no step
 * back to `new`.
 */
const STEPS: [status: BugStatus, label: string][] = [
  ['work', 'В работу'],
  ['fixed', 'Исправлено'],
  ['rejected', 'Не баг'],
];

const card = ({ id, user, text, images, app_version, device, created_at, status, reply }: BugReport): Html => {
  // A status without an entry in `BUG_ST` is shown by its own name and without a tone, so that the
  // card can still be drawn. `work` gives "В работе" with the tone `wait`.
  const { label = status, tone } = own<{ label: string; tone?: 'bad' | 'wait' | 'ok' }>(BUG_ST, status) ?? {};
  return html`
    <article class="card adm-req">
      <div class="item">
        ${user && avatar(user, 38)}
        <span class="grow"><b class="name">${user?.name ?? 'Пользователь'}</b><small class="adm-link">${user && `@${user.username} · `}${ago(created_at)} · #${id}</small></span>
        ${toned(tone, label)}
      </div>
      <p class="adm-words">${text}</p>
      ${
        images.length > 0 &&
        html`<div class="adm-shots">${images.map(
          (url, at) =>
            html`<button type="button" data-act="look" data-at="${at}" aria-label="Снимок ${at + 1} из ${images.length}"><img src="${mediaUrl(url)}" alt="" loading="lazy"></button>`,
        )}</div>`
      }
      <p>Версия ${app_version || '—'} · ${deviceText(device)}${reply && html`<br><b>Ответ:</b> <span class="adm-words">${reply}</span>`}</p>
      <div class="adm-acts adm-many">
        ${STEPS.map(
          ([key, name]) =>
            key !== status && html`<button type="button" class="btn small${key === 'fixed' && ' soft'}" data-act="${key}">${name}</button>`,
        )}
        <button type="button" class="btn small" data-act="reply">Ответить</button>
        <button type="button" class="icon-btn danger" data-act="delete" aria-label="Удалить">${icon('trash', 20)}</button>
      </div>
    </article>`;
};

/** Bug reports: their state, and an answer to the author. */
function bugs(box: HTMLElement, tab: Tab): void {
  // The order of `BUG_ST` matters: `requests` opens with the first filter and treats it as the one
  // for open requests, which has to be `new`.
  const chips = Object.entries(BUG_ST).map(([value, { label }]) => ({ value, label }));
  // Makes the handler for one target state. `was` tells the service which state the card showed
  // when it was tapped. `found` is assigned further down, which works because handlers run only
  // after a tap.
  const move = (status: BugStatus) => (report: BugReport, button: HTMLElement) =>
    found.decide(report, button, { status, was: report.status }, 'Пользователь получил уведомление');

  const found: Requests<BugReport> = requests<BugReport>(box, tab, {
    path: '/api/admin/bugs',
    // Runs for each answer, including those for further pages. The filters are already in the box
    // by then, since `requests` draws them before it creates the list.
    read(answer) {
      const { list: given, counts = {} } = object<BugReports>(answer) ?? {};
      for (const { value, label } of chips) {
        const count = counts[value as BugStatus];
        // Writes the whole label anew, so numbers don't pile up: 3 new reports give "Новые · 3",
        // and with 0 or no number "Новые" stands alone.
        $(`[data-value="${value}"]`, box)!.textContent = count ? `${label} · ${count}` : label;
      }
      // Keeps the number in the menu in step with the filters, whichever filter is open. A missing
      // count becomes 0.
      tab.setCounts({ bugs: counts.new ?? 0 });
      return reports(given);
    },
    statuses: chips,
    card,
    acts: {
      work: move('work'),
      fixed: move('fixed'),
      rejected: move('rejected'),
      look({ images }, thumb) {
        // `data-at` is the picture's index in `images`, so the viewer gets the pictures in the
        // order of the thumbnails and opens on the tapped one.
        openViewer(
          images.map((url) => ({ url, type: 'image' })),
          Number(thumb.dataset.at),
        );
      },
      async reply(report) {
        // Given to the dialog as the step that sends the text. An empty text sends nothing, so an
        // earlier reply can't be erased this way.
        const send = (reply: string) => (reply ? api.post(`/api/admin/bugs/${report.id}`, { reply }) : Promise.resolve());
        const reply = await promptDlg('Ответ пользователю', report.reply, 'Текст ответа', true, LENGTHS.reply, send);
        // Ends here after a cancelled dialog or an empty text, and when the tab was left
        // meanwhile.
        if (!reply || tab.signal.aborted) return;
        toast('Ответ отправлен');
        await found.reload();
      },
      async delete({ id }, button) {
        if (!(await confirmDlg('Удалить сообщение?', '', 'Удалить', true))) return;
        // The button stays busy until the list has been loaded again, so the card of a deleted
        // report can't be used in between.
        await busy(button, async () => {
          await api.del(`/api/admin/bugs/${id}`);
          await found.reload();
        });
      },
    },
    empty: ['check', 'Здесь пусто'],
  });
}

/**
 * `waits` names the same field that `read` passes to `setCounts`.
 */
export default {
  key: 'bugs',
  title: 'Баги',
  icon: 'code',
  sub: 'Сообщения об ошибках от пользователей',
  place: ['Модерация', 4],
  duty: 'service',
  waits: 'bugs',
  news: 'bug',
  draw: bugs,
} satisfies StaffTab;
