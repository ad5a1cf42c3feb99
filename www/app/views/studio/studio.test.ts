import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import { bus } from '#core/bus';
import { type Asked, service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, handleBack, page } from '#kit/pages';
import { choose, press, shown, toasted, write } from '#kit/testing';
import { openDevStudio } from './page';

const INFO = {
  status: 'running',
  error: '',
  logs: [],
  hosting: true,
  entry: 'main.js',
  mem_limit: 1000,
  usage: 10,
  quota: 100,
  site_url: 'https://bots.example/b/rain_bot/',
  site: true,
  autorestart: true,
  env_keys: ['CITY'],
  templates: { echo: { title: 'Эхо', desc: 'Повторяет', files: ['main.js', 'lib/a.js'] } },
};
/**
 * Folders are entries of their own, listed before the files in them.
 */
const LISTING = {
  files: [
    { path: 'main.js', dir: false },
    { path: 'lib', dir: true },
    { path: 'lib/a.js', dir: false },
    { path: 'public', dir: true },
    { path: 'public/page.js', dir: false },
  ],
  entry: 'main.js',
  usage: 10,
  quota: 100,
};
/** Requests that are answered automatically. Tests remove those that they want to delay. */
let answers: Record<string, unknown>;

// The viewport belongs to the browser and not to the document, so without this the wide size would
// stay after these tests.
afterAll(() => browser.viewport(390, 844));
beforeEach(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="app"></div>';
  answers = { 'GET script': INFO, 'GET files': LISTING, 'GET file': { text: '' } };
  service.open = [];
  service.log = [];
  // The pattern strips the bot's address and the query: `GET /api/mybots/7/file?path=main.js` is
  // looked up as `GET file`. A key without an entry gives undefined, which leaves the request
  // waiting. The clone keeps the page from changing the constants that the tests share.
  service.always = ({ method, path }: Asked) => structuredClone(answers[`${method} ${path.replace(/^\/api\/mybots\/7\/|\?.*/g, '')}`]);
});
afterEach(() => {
  closePanels();
  closeAllPages();
});

const open = () => openDevStudio({ id: 7, name: 'Дождь', username: 'rain_bot' });
const pill = () => $('.ds-state')!.textContent!.trim();
const names = () => $$('.ds-file .name').map(({ textContent }) => textContent);
const asked = (what: string) => service.next(`${what.replace(' ', ' /api/mybots/7/')}`);
const status = (status: 'running' | 'error', error = '', bot_id = 7) => bus.emit('ws:bothost:status', { bot_id, status, error });
/**
 * Focus comes first because the test of the hosting panel checks that the field still has it after
 * a repaint.
 */
const type = (field: HTMLInputElement, text: string) => {
  field.focus();
  write(field, text);
};
const answerDialog = async (text: string) => {
  type(await shown(() => $<HTMLInputElement>('.modal:not([inert]) input')), text);
  await press('Готово');
};

test('the state of the bot is the newest that came to be known', async () => {
  delete answers['GET script'];
  open();
  const first = await asked('GET script');
  // The frame overtakes the first record. The pill keeps its '…' until the record is there, and
  // then shows the error of the frame, not the older 'running' of the answer. Of the 200
  // characters of the error, 70 are shown.
  status('error', 'x'.repeat(200));
  expect(pill()).toBe('…');
  first.answer(INFO);
  await until(() => expect(pill()).toBe(`Ошибка · ${'x'.repeat(70)}`));
  // A frame for bot 8 must not change the pill of bot 7.
  status('running', '', 8);
  expect(pill()).toContain('Ошибка');

  // An answer to a request from before the change must not undo it.
  bus.emit('resync');
  const old = await asked('GET script');
  await press('Запустить');
  await asked('POST script/start').then((start) => start.answer({ ...INFO, status: 'starting' }));
  await until(() => expect(pill()).toBe('Запускается…'));
  old.answer({ ...INFO, status: 'stopped' });
  // The outdated answer is followed by another request. Its status is one that the pill has no
  // word for, which is expected to read as stopped, with the button offering a start.
  await asked('GET script').then((again) => again.answer({ ...INFO, status: 'a new one' }));
  await until(() => expect(pill()).toBe('Остановлен'));
  expect($('[data-act="run"]')!.textContent).toContain('Запустить');
});

test('folders fold with all that is in them', async () => {
  open();
  await until(() => expect(names()).toEqual(['main.js', 'lib', 'a.js', 'public', 'page.js']));
  // The tree begins unfolded and shows only the last part of each path, so folding `lib` takes
  // away 'a.js' alone.
  await press('lib');
  expect(names()).toEqual(['main.js', 'lib', 'public', 'page.js']);
});

test('a new file never empties one that is there, also one that nobody has listed yet', async () => {
  open();
  await until(() => expect(names()).toContain('a.js'));
  // The tree has already loaded, so the page doesn't know of data.json yet. Only a fresh list can
  // tell it that the file exists.
  answers['GET files'] = { ...LISTING, files: [...LISTING.files, { path: 'data.json', dir: false }] };
  await press('Новый файл');
  // The space and the leading slash are dropped, so this means the existing data.json. The dialog
  // closes as after a success, but no PUT may be sent.
  await answerDialog(' /data.json');
  await until(() => expect($('.modal')).toBeNull());
  expect(service.count('PUT')).toBe(0);

  await press('Новый файл');
  // The doubled slash collapses, so the request names `tools/b.js`. The first line of the new text
  // holds the name without its folder.
  await answerDialog('tools//b.js');
  const write = await asked('PUT file');
  expect(write.body).toEqual({ path: 'tools/b.js', text: '// b.js\n\nmodule.exports = {};\n' });
  // After a refusal, the name can be corrected in the dialog.
  write.answer({ error: 'Нет места' }, 400);
  await until(() => expect($('.modal [role="alert"]')!.textContent).toBe('Нет места'));
});

test('what changes the project waits for what changes it already', async () => {
  open();
  await until(() => expect(names()).toContain('a.js'));
  const menu = (name: string) => press(`Действия: ${name}`);
  await menu('a.js');
  await press('Переименовать / переместить');
  await answerDialog('lib/b.js');
  const rename = await asked('POST files/op');
  expect(rename.body).toMatchObject({ op: 'rename', path: 'lib/a.js', to: 'lib/b.js' });
  // The rename stays unanswered on purpose. Its dialog is cleared away so that the next menu can
  // be used meanwhile.
  closePanels();
  await until(() => expect($('.modal')).toBeNull());
  await menu('lib');
  await press('Удалить');
  await shown(() => $('.modal:not([inert])'));
  expect($('.modal p')!.textContent).toContain('вместе со всем содержимым');
  await press('Удалить');
  await until(() => expect($('.modal')).toBeNull());
  // The deletion is confirmed but not sent: the one POST so far is the rename. Sent at once, the
  // deletion of `lib` could overtake the rename of a file inside it.
  expect(service.count('POST')).toBe(1);
  rename.answer({});
  const remove = await asked('POST files/op');
  expect(remove.body).toMatchObject({ op: 'delete', path: 'lib' });
  remove.answer({});
});

test('the hosting panel keeps what is being typed, and a switch its last turn', async () => {
  open();
  await until(() => expect(pill()).toBe('Работает'));
  await press('Хостинг');
  const value = await shown(() => $<HTMLInputElement>('.ds-host [name="value"]'));
  type(value, 'секрет');
  // The caret stands inside the word, after two of six letters. A repaint that rebuilt the field
  // would lose the focus or move the caret to another place.
  value.setSelectionRange(2, 2);
  status('error', 'упал');
  expect($('.ds-host dl')!.textContent).toContain('Ошибка');
  expect([document.activeElement, value.value, value.selectionStart]).toEqual([value, 'секрет', 2]);

  const site = () => $('.ds-host [data-act="site-on"]')!;
  site().click();
  const off = await asked('POST script/settings');
  expect(off.body).toEqual({ site: false });
  // While the request for false is under way, these clicks turn the switch on and off again. It
  // ends at false, which was already sent, so no second POST may follow.
  site().click();
  site().click();
  // This request was sent before the change, so another one follows.
  answers['GET script'] = { ...INFO, site: false };
  off.answer(answers['GET script']);
  await toasted('Сохранено');
  expect(site().ariaChecked).toBe('false');
  expect(service.count('POST')).toBe(1);

  // The name is still empty, so this is refused with a toast. The typed value must survive, since
  // the next attempt sends it.
  await press('Добавить');
  await toasted('Имя: латиница, цифры и _');
  type($<HTMLInputElement>('.ds-host [name="name"]')!, ' API_KEY ');
  await press('Добавить');
  const add = await asked('POST script/settings');
  // The spaces around the name are gone from the request.
  expect(add.body).toEqual({ env: { API_KEY: 'секрет' } });
  answers['GET script'] = { ...INFO, env_keys: ['CITY', 'API_KEY'] };
  add.answer(answers['GET script']);
  await toasted('Сохранено — перезапустите бота');
  expect(value.value).toBe('');
  expect($$('.ds-host code.grow').map(({ textContent }) => textContent)).toEqual(['CITY', 'API_KEY']);
  // The choice of the main file offers two of the three listed files: `public/page.js` isn't among
  // them.
  expect($$('.ds-host option').map(({ textContent }) => textContent)).toEqual(['main.js', 'lib/a.js']);
});

test.each([
  ['an empty project without a question', { ...LISTING, files: [] }, false],
  ['a project with files after one', LISTING, true],
  ['a project that nobody could list after one', undefined, true],
])('a template goes into %s', async (_, listing, asks) => {
  answers['GET files'] = listing;
  open();
  // Only the case without a listing leaves this request waiting. After the error the page can't
  // know whether the project is empty, so it has to ask as if it had files.
  if (!listing) await asked('GET files').then((request) => request.answer({ error: 'Нет' }, 500));
  await until(() => expect(pill()).toBe('Работает'));
  await press('Ещё');
  await press('Шаблоны проектов');
  await press('Эхо');
  if (asks) {
    await shown(() => $('.modal:not([inert])'));
    expect($('.modal p')!.textContent).toContain('«Эхо» (main.js, lib/a.js)');
    // The question names the files that the template brings, and nothing is sent before the user
    // agrees.
    expect(service.count('POST')).toBe(0);
    await press('Создать');
  }
  const fill = await asked('POST template');
  expect(fill.body).toEqual({ name: 'echo' });
  // Set before the answer, so that a list requested after it already shows the filled project.
  answers['GET files'] = LISTING;
  fill.answer(INFO);
  await toasted('Шаблон создан');
});

test('nothing is typed that the files of an archive would take away', async () => {
  const sent: XMLHttpRequest[] = [];
  const sending = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    sent.push(this);
  });
  open();
  const field = () => $<HTMLTextAreaElement>('.ds-main textarea')!;
  await until(() => expect(field().readOnly).toBe(false));
  await press('Ещё');
  await press('Загрузить проект');
  await choose(new File(['x'], 'rain.zip'));
  await press('Добавить к проекту');
  await until(() => expect(sent).toHaveLength(1));
  // Both the open file and one that is opened now are read-only.
  for (const file of ['main.js', 'lib/a.js']) {
    $(`.ds-tree [data-act="open"][data-id="${file}"]`)!.click();
    await until(() => expect(field().ariaLabel).toBe(file));
    expect(field().readOnly).toBe(true);
    // `readOnly` only stops typing by the browser. A dispatched key still reaches the page's own
    // handlers, so they must leave the text alone too.
    field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
    expect(field().value).toBe('');
  }
  // A failed upload has to release the lock as well, or the editor would stay read-only.
  sent[0].onerror?.(new ProgressEvent('error'));
  await until(() => expect(field().readOnly).toBe(false));
  sending.mockRestore();
});

test('changes that nobody saved hold one back, whichever way one leaves', async () => {
  open();
  const field = await shown(() => $<HTMLTextAreaElement>('.ds-main textarea'));
  write(field, 'x');
  expect($('.ds-tree .ds-dirty')).not.toBeNull();
  // Each way is cancelled in its question, so the studio is still open, with its unsaved text, for
  // the next one.
  for (const leave of [handleBack, () => press('Назад')]) {
    await leave();
    await shown(() => $('.modal:not([inert])'));
    await press('Отмена');
    await until(() => expect($('.modal')).toBeNull());
  }
  // On a Russian layout the S key gives 'ы', so the shortcut has to go by `code` and not by `key`.
  const key = () => new KeyboardEvent('keydown', { key: 'ы', code: 'KeyS', ctrlKey: true, bubbles: true, cancelable: true });
  field.dispatchEvent(key());
  const save = await asked('PUT file');
  expect(save.body).toEqual({ path: 'main.js', text: 'x' });
  save.answer({});
  await toasted('Сохранено');

  // Shortcuts don't work while something covers the studio.
  write(field, 'y');
  await press('Ещё');
  document.body.dispatchEvent(key());
  closePanels();
  page({ title: 'Справка' });
  document.body.dispatchEvent(key());
  expect(service.count('PUT')).toBe(1);
});
