import { LENGTHS } from '#common/limits';
import type { VerificationRequest } from '#common/records/admin';
import { ignore } from '#core/async';
import { fetchBytes } from '#core/net/rawfile';
import { all, checkUser, number, record, text, word } from '#core/records';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openViewer } from '#screens';
import type { Tab } from '../panel';
import { type Requests, requests, toned } from '../requests';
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

const card = ({ user, code, last_name, first_name, birth_date, status, reason, created_at }: VerificationRequest, photo = ''): Html => {
  const facts = { Код: code, Фамилия: last_name, Имя: first_name, 'Дата рождения': writtenDay(birth_date), 'Имя в профиле': user?.name };
  return html`
    <article class="card adm-req">
      ${asker(user, created_at, undefined, false)}
      <div class="adm-proof">
        <button type="button" data-act="look" aria-label="Открыть снимок">${photo && html`<img src="${photo}" alt="">`}</button>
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

/** One of the usual reasons, an own one, or the two together. */
function askWhy(value?: string): Promise<string | null> {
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
  const list = $('.modal .adm-reasons')!;
  list.addEventListener('click', ({ target }) => {
    const reason = (target as Element).closest('.action')?.textContent;
    if (!reason) return;
    const own = input(list.closest('.modal')!);
    own.value = reason;
    own.dispatchEvent(new Event('input', { bubbles: true }));
    own.focus();
  });
  return asked;
}

/** People who want the badge show who they are. */
export default function verifications(box: HTMLElement, tab: Tab): void {
  /** Only the staff gets the pictures, so no address leads to them. */
  const photos = new Map<number, string>();
  tab.signal.addEventListener('abort', () => photos.forEach((url) => void URL.revokeObjectURL(url)));
  const photoOf = ({ id }: VerificationRequest): string => {
    const known = photos.get(id);
    if (known !== undefined) return known;
    photos.set(id, '');
    fetchBytes(`/api/admin/verifications/${id}/photo`, 'Снимок не загрузился', tab.signal).then((bytes) => {
      photos.set(id, URL.createObjectURL(bytes));
      list.refresh(id);
    }, ignore);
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
      look: (request) => photoOf(request) && openViewer([{ url: photoOf(request), type: 'image' }]),
      approve: (request, button) => list.decide(request, button, { action: 'approve' }, 'Аккаунт подтверждён'),
      async reject(request, button) {
        const reason = await askWhy(list.failed(request)?.reason);
        if (reason !== null) await list.decide(request, button, { action: 'reject', reason }, 'Заявка отклонена');
      },
    },
    empty: ['verified', 'Новых заявок нет', 'Пользователи отправляют заявки в Настройки → Верификация'],
  });
}
