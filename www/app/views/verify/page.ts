/*
 * Builds the page on which a user asks for the badge, and fills it by the state that the server
 * reports. `openVerify` shows a spinner first; `draw` then fetches the state and puts one of three
 * views into the same body: approved, waiting or the form. The closure holds what the form needs
 * between actions: the code, the address of the uploaded photo and the birth date field. `take`
 * sets the photo, and `send` checks the data, posts it and calls `draw` again. The entry's
 * `signal` ends fetching, uploading and listening together, but isn't given to the post.
 */
import { LENGTHS } from '#common/limits';
import type { VerificationState } from '#common/records/verify';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upload } from '#core/net/upload';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { birthField } from '#kit/datepick';
import { animEmoji } from '#kit/emoji';
import { pickFiles, shrinkPicture } from '#kit/files';
import { field } from '#kit/form';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { type PageEntry, page, stack } from '#kit/pages';
import { fault } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import './verify.css';

const approved = html`
  <div class="verify-done">
    ${animEmoji('✅', 110)}<h2>Аккаунт подтверждён</h2>
    <p>Рядом с вашим именем отображается официальный значок ${icon('verified', 20)}. Он показывает собеседникам, что это действительно вы.</p>
    <p class="note">Если вы смените имя в профиле, значок будет снят.</p>
  </div>`;

const pending = html`
  <div class="verify-done">
    ${animEmoji('⏳', 100)}<h2>Заявка на проверке</h2>
    <p>Администратор проверит фото и данные — обычно это занимает до 24 часов. Мы пришлём уведомление о результате.</p>
  </div>`;

/** A person holding a sheet of paper beside their face. */
const SELFIE = html`
  <svg width="96" height="80" viewBox="0 0 96 80" fill="none" stroke="currentColor" stroke-width="3" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">
    <path opacity=".45" d="M4 18V10a6 6 0 0 1 6-6h8M78 4h8a6 6 0 0 1 6 6v8M92 62v8a6 6 0 0 1-6 6h-8M18 76h-8a6 6 0 0 1-6-6v-8"/>
    <circle cx="36" cy="30" r="12"/><path d="M14 66c1-13 10-19 22-19 5 0 9 1 13 3"/><rect x="52" y="38" width="30" height="24" rx="4"/><path d="M59 47h16M59 54h10"/>
  </svg>
  <b>Сделать селфи</b><small>Держите лист с кодом рядом с лицом. Лицо и код должны быть хорошо видны</small>`;

function request({ status, code, reason }: VerificationState): Html {
  const name = state.me?.name.trim() ?? '';
  // The first word becomes the given name and the rest the family name: "A B C" gives `first` "A"
  // and `last` "B C". An empty name splits into one empty string, so both fields start empty.
  const [first, ...last] = name.split(/\s+/);
  return html`
    <div class="verify-head">${icon('verified', 64)}<h2>Официальный аккаунт</h2><p>Подтвердите личность и получите синюю галочку рядом с именем</p></div>
    ${status === 'rejected' && html`<div class="verify-alert">${icon('info')}<p>Прошлая заявка отклонена${reason && `: ${reason}`}. Исправьте и отправьте снова.</p></div>`}
    <h2 class="section">Шаг 1. Ваш код</h2>
    <div class="card verify-code">
      <small>Напишите от руки на листе бумаги</small><b>${code}</b>
      <button type="button" class="btn small" data-act="copy">${icon('copy', 18)}Копировать</button>
    </div>
    <h2 class="section">Шаг 2. Фото с кодом</h2>
    <button type="button" class="verify-photo" data-act="photo">${SELFIE}</button>
    <h2 class="section">Шаг 3. Данные</h2>
    <div class="verify-fields">
      ${field('last_name', 'Фамилия', { value: last.join(' '), max: LENGTHS.realName, autocomplete: 'family-name' })}
      ${field('first_name', 'Имя', { value: first, max: LENGTHS.realName, autocomplete: 'given-name' })}
    </div>
    <p class="note">Имя и фамилия должны совпадать с именем в вашем профиле: <b>${name}</b>. Фото видит только администратор.</p>
    <button type="button" class="btn primary wide" data-act="send">Отправить на проверку</button>`;
}

/**
 * Kept between calls, so that a second opening can tell whether its page is already on top of the
 * stack.
 */
let shown: PageEntry | undefined;

/** The page for requesting a verification badge. */
export async function openVerify(): Promise<void> {
  // The notice about the result also opens this page.
  if (shown && shown === stack.at(-1)) return;
  const body = h(html`<div class="page-body"><span class="spin verify-wait"></span></div>`);
  shown = page({ title: 'Верификация', body });
  const { signal } = shown;
  // Made once, outside `draw`, so that each new form receives the same field instead of a blank
  // one.
  const birth = birthField('', { optional: false });
  let code = '';
  // True while the waiting view is shown. The `resync` handler reads it.
  let waits = false;
  let photo = '';

  const draw = async () => {
    try {
      const answer = await api.get<VerificationState>('/api/verify', { signal });
      code = answer.code;
      waits = answer.status === 'pending';
      // Each request has a new code, which must be on a new photo.
      photo = '';
      // Any status other than these two leads to the form, so a rejected request can be sent
      // again.
      fill(body, answer.status === 'approved' ? approved : answer.status === 'pending' ? pending : request(answer));
      // Only the form has this element; for the other views the lookup finds nothing and the field
      // stays detached.
      $('.verify-fields', body)?.append(birth);
    } catch (error) {
      // A request that was aborted also ends here, but then there is no page left that needs an
      // error.
      if (!signal.aborted) fill(body, fault(error));
    }
  };

  const take = async (button: HTMLElement) => {
    const [file] = await pickFiles('image/*', false, 'user');
    // Choosing a file can take long, and the page may be gone by then.
    if (!file || signal.aborted) return;
    toast('Загрузка фото…');
    await busy(button, async () => {
      // The address is assigned only after shrinking and uploading have succeeded, so a failure
      // keeps the previous photo.
      photo = (await upload(await shrinkPicture(file, 1600, 0.9), 'verify.jpg', undefined, signal)).url;
      haptic(10);
      // Only the content of the button changes. Its `data-act` stays, so pressing the picture
      // takes another photo.
      fill(button, html`<img src="${mediaUrl(photo)}" alt="Ваше фото с кодом">`);
    });
  };

  const send = async (button: HTMLElement) => {
    const value = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, body)!.value.trim();
    const [first_name, last_name, birth_date] = [value('first_name'), value('last_name'), birth.value];
    // The checks stop at the first missing value, so one toast is shown at a time.
    if (!photo) return toast('Сделайте фото с кодом');
    if (!first_name || !last_name) return toast('Укажите имя и фамилию');
    if (!birth_date) return toast('Укажите дату рождения');
    const sent = await busy(button, () => api.post('/api/verify', { first_name, last_name, birth_date, photo }));
    // Without a result the form stays as it is. Calling `draw` here would discard the photo and
    // the names typed in.
    if (!sent) return;
    toast('Заявка отправлена');
    await draw();
  };

  onActs(body, {
    // If copying doesn't succeed, the toast shows the code itself, so that it can still be read.
    copy: async () => (await copyText(code, 'Код скопирован')) || toast(code),
    photo: take,
    send,
    again: (button) => busy(button, draw),
  });
  bus.on('ws:notify', ({ kind }) => kind === 'verify' && void draw(), { signal });
  // A form that is being filled in must not be replaced, only the "waiting" state.
  bus.on('resync', () => waits && void draw(), { signal });
  // The listeners are attached before this wait, so a notice that arrives during the first request
  // isn't missed.
  await draw();
}
