/*
 * Leads the user from the choice of a phone book to the people found in it. One stage element
 * holds in turn the intro, a waiting line and the matches; `run` moves it forward, and `drawIntro`
 * is the way back. The intro is drawn at once from defaults, then again when the answers about the
 * user's number and friends arrive, provided it is still on show.
 */
import { plural } from '#common/format';
import type { OwnPhone, User } from '#common/types';
import { friendLists } from '#core/answers';
import { api } from '#core/api';
import { hasNative } from '#core/platform';
import { busy, onActs, showError } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { row } from '#kit/rows';
import { privacyKeyPage } from '#screens';
import { faces } from './faces';
import { lookup } from './lookup';
import { showMatches } from './matches';
import { changePhone } from './phone';
import { contactsFile, hasPicker, nativeContacts, pickedContacts } from './sources';
import type { BookEntry } from './vcard';
import './discover.css';

/** The page on which users find contacts who use the application. */
export function discoverPage(): void {
  const { el, signal } = page({ title: 'Найти знакомых', body: h(html`<div class="known"></div>`) });
  const stage = $('.known', el)!;
  // Until the answer arrives, the account counts as one without a number, on a server without SMS.
  let own: OwnPhone = { phone: null, sms: false };
  let friends: readonly User[] = [];

  const intro = (): Html => html`
    <div class="page-body">
      <div class="known-hero">
        ${faces(friends)}
        <p>Узнайте, кто из ваших знакомых уже в Vantiro. На сервер отправляются только зашифрованные отпечатки номеров и почты — сами контакты не передаются и не сохраняются.</p>
      </div>
      <div class="list">
        ${
          (hasNative('getContacts') || hasPicker()) &&
          row('book', 'Контакты телефона', {
            icon: 'users',
            tint: 'orange',
            sub: hasNative('getContacts') ? 'Разрешите доступ к контактам' : 'Выберите, кого проверить',
          })
        }
        ${row('file', 'Файл контактов (.vcf)', {
          icon: 'file',
          tint: 'blue',
          sub: 'iPhone: Контакты → выбрать → «Поделиться»; Google Контакты → «Экспорт»',
        })}
      </div>
      <h2 class="section">Как вас найдут</h2>
      <div class="list">
        ${row('phone', 'Номер телефона', {
          icon: 'phone',
          tint: 'green',
          sub: own.phone ?? (own.sms ? 'Привязать номер — подтверждение по SMS' : 'SMS на сервере не настроены — вас найдут по почте'),
        })}
        ${row('rule', 'Кто может найти меня', { icon: 'eye', tint: 'violet', sub: 'Настройка конфиденциальности' })}
      </div>
      <p class="note">Найти вас можно по подтверждённой почте${own.phone && ' и номеру телефона'}. Отключить — «Кто может найти меня» → «Никто».</p>
    </div>`;
  const drawIntro = () => fill(stage, intro());
  // Only the intro has the file row, so its presence tells what the stage holds. Late answers
  // check this in order not to draw over the waiting line or the matches.
  const isIntro = () => !!$('[data-act="file"]', stage);

  /** Reads a phone book and searches it. An empty one means that the picker was cancelled. */
  const run = async (source: () => Promise<BookEntry[]>) => {
    try {
      const entries = await source();
      // The signal is checked after each wait, so that an aborted page shows neither matches nor
      // errors.
      if (!entries.length || signal.aborted) return;
      fill(
        stage,
        html`<div class="known-waits" role="status"><span class="spin"></span>Проверяем ${plural(entries.length, 'контакт', 'контакта', 'контактов')}…</div>`,
      );
      const matches = await lookup(entries);
      // `total` counts entries, not what was looked up: a person with three numbers is one.
      if (!signal.aborted) showMatches(stage, { matches, total: entries.length, signal, again: drawIntro });
    } catch (error) {
      if (signal.aborted) return;
      showError(error);
      // A failure to read the book leaves the intro in place, but one in `lookup` comes when the
      // waiting line has replaced it, and the user needs the sources back.
      if (!isIntro()) drawIntro();
    }
  };

  onActs(stage, {
    // Where both exist, the phone's application is preferred to the browser's picker.
    book: (element) => void busy(element, () => run(hasNative('getContacts') ? nativeContacts : pickedContacts)),
    file: () => run(contactsFile),
    phone: (element) =>
      void busy(element, async () => {
        // On a cancel `changePhone` returns the old number, so its result can be stored in every
        // case.
        own = { ...own, phone: await changePhone(own) };
        if (isIntro()) drawIntro();
      }),
    rule: () => privacyKeyPage('discover'),
  });
  drawIntro();
  // These only complete the page, so their errors are ignored.
  const later = <T>(asked: Promise<T>, take: (answer: T) => void) =>
    void asked.then(
      (answer) => {
        // Has to run before the redraw, because `intro` reads `own` and `friends` at the time of
        // the call.
        take(answer);
        if (isIntro()) drawIntro();
      },
      () => {},
    );
  later(api.get<OwnPhone>('/api/me/phone', { signal }), (answer) => {
    own = answer;
  });
  later(api.get('/api/friends', { as: friendLists, signal }), (answer) => {
    friends = answer.friends;
  });
}
