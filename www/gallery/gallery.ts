/* Every component of the kit in both themes. Only the dev server has this page. */

import { coins } from '#common/money';
import type { User } from '#common/types';
import { openCodePad } from '#components/codepad';
import { ApiError } from '#core/api';
import { sleep } from '#core/async';
import { onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { banner } from '#kit/banner';
import { choices, segmented } from '#kit/choices';
import { birthField } from '#kit/datepick';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { bindForm, field, selectField } from '#kit/form';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { momentField } from '#kit/moment';
import { page } from '#kit/pages';
import { userItem } from '#kit/people';
import { remoteList } from '#kit/remotelist';
import { checkRow, choiceRow, factRow, flip, row, switchRow } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { emptyState, fault, skeletonList } from '#kit/states';
import { tabs } from '#kit/tabs';
import { toast } from '#kit/toast';
import '#kit/ripple';

/**
 * A very long name and one in Arabic are included on purpose for the layout: they show how rows
 * deal with overflow and with right-to-left letters.
 */
const NAMES = ['Лена Орлова', 'Глеб Новиков', 'Константин Бронеславович Задунайский', 'Марина Соколова', 'أمينة', 'Илья'];
/**
 * Derives a user from the id alone, apart from the clock in last_seen, so the same id gives the
 * same person everywhere. For id 9, the name is number 9 % 6 = 3 with " 9" added, the color is 1,
 * the user is online, and was last seen 9 minutes ago. The cast lets the other fields of User be
 * absent.
 */
const person = (id: number): User =>
  ({ id, name: `${NAMES[id % NAMES.length]} ${id}`, color: id % 8, online: id % 3 === 0, last_seen: Date.now() - id * 60_000 }) as User;

const buttons = html`
  <div class="show-row">
    <button class="btn primary">Продолжить</button><button class="btn">Отмена</button><button class="btn danger">Удалить</button>
    <button class="btn ghost">Забыли пароль?</button><button class="btn primary busy">Войти</button><button class="btn primary" disabled>Войти</button>
    <button class="btn primary small">Добавить</button><button class="btn soft small">Добавить</button><button class="btn small">Войти</button>
    <button class="icon-btn" aria-label="Искать">${icon('search')}</button><button class="icon-btn fill" aria-label="Позвонить">${icon('phone')}</button>
  </div>`;

/**
 * The online option is true for id 1 only, independently of the online field that person() sets
 * for ids 0 and 3.
 */
const marks = html`
  <div class="show-row">
    ${[0, 1, 2, 3, 4].map((id) => avatar(person(id), 48, { online: id === 1 }))}
    <span class="badge">3</span><span class="badge muted">128</span><span class="badge danger">5</span>
    <span class="tag">бот</span><span class="tag green">штурман</span><span class="spin"></span>
  </div>`;

/**
 * Also the body of the page that the "page" action opens, so a change here shows in both places.
 */
const rows = html`
  <div class="section">Экономия трафика</div>
  <div class="list">
    ${row('open', 'Размер текста', { icon: 'textSize', tint: 'blue', value: 16 })}
    ${switchRow('flip', 'Отправлять фото в меньшем размере', true, { icon: 'data', tint: 'green', sub: 'Меньше трафика при отправке' })}
    ${row('open', 'Кошелёк', { icon: 'wallet', tint: 'orange', value: coins(12_480.5) })}
    ${factRow('Файлы', '1,2 ГБ', { icon: 'folder', tint: 'violet' })}
    ${checkRow('flip', 'Фотографии', true)}${checkRow('flip', 'Голосовые', false)}
    ${row('open', 'Выйти', { icon: 'logout', tint: 'red', danger: true })}
  </div>
  <p class="note">Кнопки и сообщения подписаны для экранных дикторов.</p>
  <div class="section">Тип группы</div>
  <div class="list" role="radiogroup" aria-label="Тип группы">
    ${choiceRow('closed', 'Частная', true, { icon: 'lock' })}${choiceRow('open', 'Публичная', false, { icon: 'globe' })}
  </div>`;

const requests = html`
  <button class="btn primary small" data-act="accept">Принять</button>
  <button class="icon-btn" data-act="decline" aria-label="Отклонить">${icon('close', 20)}</button>`;
const people = html`
  <div class="list">
    ${userItem(person(1), { end: html`<span class="tag">владелец</span>` })}${userItem(person(2), { buttons: () => requests })}
    ${userItem(person(3), { checked: true })}
  </div>`;

/**
 * Builds a new form on each call, because each theme needs its own element with its own listeners.
 */
const form = () => {
  const el = h<HTMLFormElement>(html`
    <form class="form">
      ${field('name', 'Имя', { value: 'Марина', max: 40 })}${field('mail', 'Электронная почта', { type: 'email', hint: 'На неё придёт код' })}
      ${selectField('language', 'Язык', [
        ['ru', 'Русский'],
        ['en', 'English'],
      ])}${field('about', 'О себе', { lines: true })}
      ${segmented('Пол', [
        { value: 'm', label: 'Мужской' },
        { value: 'f', label: 'Женский' },
      ])}
      <button class="btn primary wide">Сохранить</button>
    </form>`);
  // The last child is the submit button, so both fields land directly above it. Anything added
  // after the button in the template would move them.
  el.lastElementChild!.before(birthField(), momentField('Начало', { from: Date.now() }));
  // Nothing here needs the chosen value. The call is made just so that the segments can be
  // switched.
  choices($('.segmented', el)!, () => {});
  bindForm(el, {
    // False means that the field is fine, and a string is its error. "marina" gets the message,
    // while "a@" passes, since only the sign is looked for.
    check: ({ mail }) => ({ mail: !mail.includes('@') && 'Проверьте адрес: не хватает домена' }),
    // Fails every time, after 1.2 seconds: long enough to see the busy state, and then the error
    // that belongs to the name field.
    submit: async () => {
      await sleep(1200);
      throw new ApiError('Это имя занято', 409, { field: 'name' });
    },
  });
  return el;
};

const longList = () => {
  const el = h(html`<div class="window"></div>`);
  // The number is the type of the cursor: the offset at which the next portion begins.
  remoteList<User, number>(el, {
    search: 'Поиск участников',
    // Returns portions of 200, and null as the cursor after the last one. Without a query, the
    // first call gives 0 to 199 and next = 200, and the call with after = 9800 ends the list, as
    // 10,000 is not less than 10,000. The query "Илья" matches 1,666 people, so its last portion
    // starts at 1600 and has 66.
    load: async ({ query, after = 0 }) => {
      await sleep(700);
      if (query === '!') throw new ApiError('Нет соединения с сервером');
      // Built anew on every call. The offsets still fit from one portion to the next, because
      // names and order depend on the index only. The search is case-sensitive, and digits find
      // people by the id in their names.
      const all = Array.from({ length: 10_000 }, (_, i) => person(i)).filter(({ name }) => name.includes(query));
      return { items: all.slice(after, after + 200), next: after + 200 < all.length ? after + 200 : null };
    },
    row: (user) => userItem(user),
    acts: { open: (user) => void toast(user.name) },
    empty: emptyState('users', 'Никого не найдено'),
  });
  return el;
};

const parts = () => {
  const el = h(html`<div><div></div><div></div></div>`);
  // The label goes in as a plain string, which append() turns into a text node. A pane keeps no
  // state and draws into the box it is given, so both sets of tabs can share the same panes.
  const pane = (label: string) => ({ label, draw: (box: HTMLElement) => box.append(label) });
  const panes = { media: pane('Медиа'), files: pane('Файлы'), voice: pane('Голосовые') };
  tabs(el.children[0] as HTMLElement, panes, { label: 'Вложения' });
  tabs(el.children[1] as HTMLElement, panes, { label: 'Вложения', segments: true });
  return el;
};

/**
 * Each data-act here needs a handler of the same name in the onActs call at the end.
 */
const overlays = html`
  <div class="show-row">
    <button class="btn" data-act="sheet">Лист</button><button class="btn" data-act="ask">Вопрос</button>
    <button class="btn" data-act="prompt">Ввод</button><button class="btn" data-act="toast">Строка</button><button class="btn" data-act="code">Код</button>
    <button class="btn" data-act="banner">Уведомление</button><button class="btn" data-act="page">Страница</button>
  </div>`;

/**
 * The content is a function because it runs once per theme. A DOM element can be in one place
 * only, so a shared one would move from the dark half to the light one. Html constants can be
 * shared, since they are parsed again for each section.
 */
const SECTIONS: [title: string, content: () => Html | HTMLElement][] = [
  ['Кнопки', () => buttons],
  ['Знаки', () => marks],
  ['Строки', () => rows],
  ['Люди', () => people],
  ['Форма', form],
  ['10 000 участников; «!» — ошибка', longList],
  ['Части страницы', parts],
  ['Загрузка', () => html`<div class="list">${skeletonList(3)}</div>`],
  ['Пусто', () => emptyState('chat', 'Здесь пока пусто', 'Начните общение', html`<button class="btn primary">Новый чат</button>`)],
  ['Ошибка', () => fault(new ApiError('Нет соединения с сервером'))],
  ['Поверх всего', () => overlays],
];

/**
 * The theme is set on the two halves instead of the whole document, which lets both be seen at
 * once.
 */
const gallery = h(html`<main class="gallery"><div data-theme="dark"></div><div data-theme="light"></div></main>`);
for (const theme of gallery.children) {
  for (const [title, content] of SECTIONS) {
    const shown = content();
    const section = h(html`<section><h2>${title}</h2></section>`);
    // An element goes in as it is and keeps the listeners it was built with, while Html is first
    // parsed into a new div.
    section.append(shown instanceof HTMLElement ? shown : h(html`<div>${shown}</div>`));
    theme.append(section);
  }
}
$('#app')!.append(gallery);
// Each group is wired separately, so a choice in one theme leaves the other alone. The segments of
// the form are not matched here, as form() has wired them already.
for (const group of gallery.querySelectorAll<HTMLElement>('.list[role="radiogroup"]')) choices(group, (value) => void toast(value));
// One call on the common root serves the buttons of both themes, so it isn't repeated for each
// section.
onActs(gallery, {
  flip: (element) => void flip(element),
  open: () => void toast('Откроется страница'),
  sheet: () =>
    void actionSheet(
      [
        { label: 'Закрепить', icon: 'pin' },
        { label: 'Удалить', icon: 'trash', danger: true },
      ],
      'Поход на Ладогу',
    ),
  ask: () => void confirmDlg('Выйти из аккаунта?', 'Черновики на этом устройстве сохранятся.', 'Выйти', true),
  prompt: () => void promptDlg('Новая папка', 'Поездки', 'Название'),
  toast: () => void toast('Скопировано'),
  code() {
    // The callbacks use pad before its declaration is complete. That works because they run on the
    // user's actions, when openCodePad has already returned.
    const pad = openCodePad({
      level: 'chat code',
      title: 'Введите код',
      text: 'Подойдёт 1234',
      length: 4,
      way: { label: 'Отмена', run: () => pad.close() },
      onBack: () => pad.close(),
      // 1234 closes the pad, and any other code is turned down with a message, so both outcomes
      // can be tried.
      submit: (code) => (code === '1234' ? pad.close() : pad.reject('Неверный код')),
    });
  },
  banner: () =>
    void banner(
      html`${avatar(person(3), 42)}<span class="grow"><b class="name">Марина</b><small class="name">Захвати зонт!</small></span>`,
    ),
  page: () => void page({ title: 'Страница', body: html`<div class="page-body">${rows}</div>` }),
});
