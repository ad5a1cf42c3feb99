import { afterEach, beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { press, shown, toasted, write } from '#kit/testing';
import { openScript } from './page';

const INFO = { status: 'stopped', error: '', logs: [{ text: 'раз', t: 1000 }], hosting: true, code: '', template: 'sample();\n' };

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  // Both lists outlive a test, so they are emptied before the page sends its first request.
  [service.open, service.log] = [[], []];
  // Nothing is answered automatically here: each request waits for its test.
  service.always = () => undefined;
  openScript({ id: 7, name: 'Дождь', username: 'rain_bot' });
});
afterEach(() => {
  closePanels();
  closeAllPages();
});

const field = () => $<HTMLTextAreaElement>('.ds-script textarea')!;
const lines = () => $$('.ds-log p > span').map(({ textContent }) => textContent);
const asked = (what: string) => service.next(what.replace(' ', ' /api/mybots/7/'));

test('a bot without a script begins with the sample, which the first start saves', async () => {
  (await asked('GET script')).answer(INFO);
  await until(() => expect(field().value).toBe('sample();\n'));
  // The newline at the end of the sample opens a second line, so two numbers are expected.
  expect($('.ds-script-code > pre')!.textContent).toBe('1\n2');
  await press('Запустить');
  const save = await asked('PUT script');
  expect(save.body).toEqual({ code: 'sample();\n', version: '' });
  save.answer({ ...INFO, code: 'sample();\n' });
  await toasted('Скрипт сохранён');

  // The start clears the log. Lines that have already arrived as frames aren't added twice.
  const start = await asked('POST script/start');
  expect(lines()).toEqual([]);
  bus.emit('ws:bothost:log', { bot_id: 8, text: 'чужая' });
  // This line arrives before the answer that also holds it. The answer's older line must still
  // come to stand above it.
  bus.emit('ws:bothost:log', { bot_id: 7, text: 'два', t: 2000 });
  start.answer({ ...INFO, code: 'sample();\n', status: 'running', logs: [...INFO.logs, { text: 'два', t: 2000 }] });
  await until(() => expect(lines()).toEqual(['раз', 'два']));
  // With the two lines above, 299 more make 301. The log keeps 300, so the oldest, 'раз', drops
  // out and 'два' is first.
  for (let t = 0; t < 299; t++) bus.emit('ws:bothost:log', { bot_id: 7, text: `${t}`, t: 3000 + t });
  expect([lines().length, lines()[0]]).toEqual([300, 'два']);

  // After a refused start, the old lines are still there.
  bus.emit('ws:bothost:status', { bot_id: 7, status: 'stopped', error: '' });
  await press('Запустить');
  (await asked('POST script/start')).answer({ error: 'Хостинг выключен' }, 403);
  await toasted('Хостинг выключен');
  (await asked('GET script')).answer({ ...INFO, code: 'sample();\n' });
  await until(() => expect(lines()).toEqual(['раз']));
});

test('what was typed before the script came stays, and leaving asks for it', async () => {
  write(field(), 'mine();');
  (await asked('GET script')).answer({ ...INFO, code: 'old();' });
  await until(() => expect($('.ds-state')!.textContent).toBe('Остановлен'));
  expect(field().value).toBe('mine();');
  // The sample would replace the typed text, so the page asks first, and a cancelled question must
  // leave the text alone.
  await press('Пример');
  await shown(() => $('.modal:not([inert])'));
  await press('Отмена');
  expect(field().value).toBe('mine();');
  await press('Назад');
  await shown(() => $$('.modal:not([inert]) p').find(({ textContent }) => textContent === 'Скрипт не сохранён.'));
  await press('Выйти');
  await until(() => expect($('.ds-script-page.show')).toBeNull());
});

test('what another window has saved is overwritten only when the user says so', async () => {
  (await asked('GET script')).answer({ ...INFO, entry: 'main.js', code: 'old();', version: 'a' });
  await until(() => expect(field().value).toBe('old();'));
  write(field(), 'mine();');
  await press('Сохранить');
  const save = await asked('PUT script');
  expect(save.body).toEqual({ code: 'mine();', version: 'a' });
  save.answer({ error: 'main.js уже изменили' }, 409);
  await shown(() => $$('.modal:not([inert]) p').find(({ textContent }) => textContent?.includes('«main.js»')));
  await press('Сохранить мой');
  const again = await asked('PUT script');
  // The first request named version 'a' and was refused with 409. The agreed overwrite leaves
  // `version` out, so there is nothing to compare.
  expect(again.body).toEqual({ code: 'mine();' });
  again.answer({ ...INFO, code: 'mine();', version: 'c' });
  await toasted('Скрипт сохранён');
});
