/*
 * Lists requests for the verification badge, each with its photo and the user's details, and lets
 * the staff approve or reject them. The photos arrive separately from the requests: drawing a card
 * starts the download, and its end refreshes that card. The `photos` map, which lives as long as
 * the tab, links the two steps. A rejection first asks for a reason in a dialog, and both
 * decisions go through `list.decide`.
 */
import { LENGTHS } from '#common/limits';
import type { VerificationRequest } from '#common/records/admin';
import { fetchBytes } from '#core/net/rawfile';
import { all, checkUser, number, record, text, word } from '#core/records';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openViewer } from '#screens';
import { type Requests, requests, toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { asker, writtenDay } from '../who';

const read = all(
  record<VerificationRequest>(
    {
      id: number,
      user: checkUser,
      photo: text,
      code: text,
      last_name: text,
      first_name: text,
      birth_date: text,
      status: word,
      reason: text,
      created_at: number,
    },
    ['id'],
    { photo: '', code: '', last_name: '', first_name: '', birth_date: '', status: 'pending', created_at: 0 },
  ),
);

/** Marks a photo that couldn't be loaded. */
const FAILED = 'failed';

/**
 * `photo` has three states: empty while loading, `FAILED`, or an address for `<img>`. A failed
 * photo gets a button that loads it again instead of the one that opens the viewer.
 */
const card = ({ user, code, last_name, first_name, birth_date, status, reason, created_at }: VerificationRequest, photo = ''): Html => {
  // The keys are the visible labels, and their order here is the order on the card. Empty values
  // appear as a dash.
  const facts = { Код: code, Фамилия: last_name, Имя: first_name, 'Дата рождения': writtenDay(birth_date), 'Имя в профиле': user?.name };
  return html`
    <article class="card adm-req">
      ${asker(user, created_at, undefined, false)}
      <div class="adm-proof">
        ${
          photo === FAILED
            ? html`<button type="button" data-act="again" aria-label="Снимок не загрузился. Повторить">${icon('refresh')}</button>`
            : html`<button type="button" data-act="look" aria-label="Открыть снимок">${photo && html`<img src="${photo}" alt="">`}</button>`
        }
        <dl>${Object.entries(facts).map(([name, value]) => html`<div><dt>${name}</dt><dd>${value || '—'}</dd></div>`)}</dl>
      </div>
      ${
        status === 'pending'
          ? html`
            <p>Проверьте, что на фото виден человек и код <b>${code}</b> написан от руки.</p>
            <div class="adm-acts">
              <button type="button" class="btn" data-act="reject">Отклонить</button>
              <button type="button" class="btn soft" data-act="approve">${icon('verified', 20)}Подтвердить</button>
            </div>`
          : toned(status === 'approved' ? 'ok' : 'bad', status === 'approved' ? 'Одобрено' : `Отклонено${reason ? `: ${reason}` : ''}`)
      }
    </article>`;
};

const REASONS = [
  'Код на фото не виден или не совпадает',
  'Лицо не видно на фото',
  'Данные не совпадают с профилем',
  'Подозрение на подделку',
];

/** Asks for a reason: a predefined one, an own text, or both. */
function askWhy(value?: string): Promise<string | null> {
  // Finds the field inside the given dialog, for the button that collects the text and for the
  // ready-made reasons.
  const input = (dialog: Element) => $<HTMLInputElement>('[name="reason"]', dialog)!;
  const asked = modal({
    title: 'Причина отказа',
    html: html`
      <div class="actions adm-reasons">${REASONS.map((reason) => html`<button type="button" class="action">${reason}</button>`)}</div>
      ${field('reason', 'Своя причина', { max: LENGTHS.reason, value })}`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Отклонить', cls: 'danger', collect: (dialog) => input(dialog).value.trim() || 'Данные не прошли проверку' },
    ],
  });
  // Looked up without waiting for `asked`, which settles only when the dialog is answered. The
  // dialog must therefore be in the document as soon as `modal` returns.
  const list = $('.modal .adm-reasons')!;
  list.addEventListener('click', ({ target }) => {
    // A click in the gap between the buttons finds no `.action` and is ignored.
    const reason = (target as Element).closest('.action')?.textContent;
    if (!reason) return;
    const own = input(list.closest('.modal')!);
    own.value = reason;
    // Setting `value` from code fires no event, so one is sent by hand for whatever listens to
    // typing in the field.
    own.dispatchEvent(new Event('input', { bubbles: true }));
    own.focus();
  });
  // Null means cancelled. A blank text never comes back, since the danger button replaces it with
  // a general reason.
  return asked;
}

/** Requests for the verification badge. */
function verifications(box: HTMLElement, tab: Tab): void {
  /** Photos as `blob:` addresses. The files need the staff's token, so `<img>` can't load them directly. */
  const photos = new Map<number, string>();
  // Object URLs keep their data in memory until they are revoked. The map may also hold an empty
  // string or `FAILED`, and revoking those does nothing.
  tab.signal.addEventListener('abort', () => photos.forEach((url) => void URL.revokeObjectURL(url)));
  const photoOf = ({ id }: VerificationRequest): string => {
    const known = photos.get(id);
    // Compared with undefined because an empty string is a known state too: the photo is on its
    // way.
    if (known !== undefined) return known;
    // Stored before the request starts, so that drawing the card again meanwhile doesn't fetch the
    // photo a second time.
    photos.set(id, '');
    const show = (photo: string) => {
      photos.set(id, photo);
      // The refreshed card asks `photoOf` again and now finds the stored result. After the tab has
      // closed there is nothing to redraw.
      if (!tab.signal.aborted) list.refresh(id);
    };
    // Both callbacks run later, when `list` below has already been assigned.
    fetchBytes(`/api/admin/verifications/${id}/photo`, 'Снимок не загрузился', tab.signal).then(
      (bytes) => show(URL.createObjectURL(bytes)),
      () => show(FAILED),
    );
    return '';
  };
  const list: Requests<VerificationRequest> = requests<VerificationRequest>(box, tab, {
    path: '/api/admin/verifications',
    read,
    statuses: [
      { value: 'pending', label: 'Новые' },
      { value: 'approved', label: 'Одобренные' },
      { value: 'rejected', label: 'Отклонённые' },
    ],
    card: (request) => card(request, photoOf(request)),
    acts: {
      again({ id }) {
        // Without its entry the photo counts as unknown, so the refreshed card starts a new
        // download.
        photos.delete(id);
        list.refresh(id);
      },
      // While the photo is loading, the address is empty and the tap does nothing.
      look: (request) => photoOf(request) && openViewer([{ url: photoOf(request), type: 'image' }]),
      approve: (request, button) => list.decide(request, button, { action: 'approve' }, 'Аккаунт подтверждён'),
      async reject(request, button) {
        // If an earlier attempt to decide this request failed, its reason is offered again.
        const reason = await askWhy(list.failed(request)?.reason);
        if (reason !== null) await list.decide(request, button, { action: 'reject', reason }, 'Заявка отклонена');
      },
    },
    empty: ['verified', 'Новых заявок нет', 'Пользователи отправляют заявки в Настройки → Верификация'],
  });
}

export default {
  key: 'vf',
  title: 'Верификация',
  icon: 'verified',
  sub: 'Заявки на галочку верификации',
  place: ['Модерация', 3],
  duty: 'service',
  waits: 'verifications',
  news: 'verify',
  draw: verifications,
} satisfies StaffTab;
