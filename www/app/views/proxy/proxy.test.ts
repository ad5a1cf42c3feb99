import { afterEach, beforeEach, expect, test } from 'vitest';
import { ls } from '#core/ls';
import { SERVER } from '#core/net/servers';
import { regionInfo } from '#core/people/regions';
import { type Asked, service, until } from '#core/standin';
import { $, $$, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { awake, tap } from '#kit/testing';
import { parseProxy } from './address';
import { proxyPage } from './page';
import { offerProxy } from './proxy';
import { regionRows } from './regions';

let proxy = '';
const bridge = () => ({
  getProxy: () => proxy,
  setProxy(address: string) {
    proxy = address;
  },
});
const words = (element: Element) => [...element.childNodes].map(({ textContent }) => textContent!.trim()).filter(Boolean);
const rows = (root: ParentNode) =>
  $$('.item', root).map((row) => [...words($('.grow', row)!), row.ariaPressed === 'true' && 'выбран'].filter(Boolean).join(', '));
const row = (text: string) => $$('.page .item').find(({ textContent }) => textContent!.includes(text))!;
const said = () => $$('.toast').map(({ textContent }) => textContent);

async function answerPrompt(text: string): Promise<void> {
  await until(() => {
    $<HTMLInputElement>('.modal input')!.value = text;
  });
  $('.modal .btn.primary')!.click();
  await until(() => expect($('.modal')).toBeNull());
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.clear();
  proxy = '';
  Object.assign(regionInfo, { current: null, list: [], failed: [] });
  service.always = ({ path }: Asked) => path.startsWith('/api/health') && { ok: true, region: 'local', region_name: 'Этот компьютер' };
});
afterEach(() => {
  closePanels();
  closeAllPages();
  delete window.QuorvexNative;
});

test.each([
  ['vantiro://proxy?server=a.example&port=1080&type=HTTPS', 'http://a.example:1080'],
  ['?port=1080&server=10.0.0.1', 'socks5://10.0.0.1:1080'],
  ['?server=%5B2001%3Adb8%3A%3A1%5D&port=80', 'socks5://[2001:db8::1]:80'],
  [' a.example:1080 ', 'socks5://a.example:1080'],
  ['SOCKS://a.example:1080', 'socks5://a.example:1080'],
  ['https://a.example:443', 'https://a.example:443'],
  ['?server=%E0%A4%A&port=1', null],
  ['socks5://user:word@a.example:1080', null],
  ['a b.example:1080', null],
  ['a.example:108000', null],
  ['a.example', null],
  ['javascript://a.example:1', null],
])('"%s" is the proxy %s', (text, address) => expect(parseProxy(text)).toBe(address));

test('each region is one row, its fastest address; silent ones stand below, and a pin counts for its whole region', () => {
  const at = (url: string, region: string, region_name: string, ms: number) => ({ url, region, region_name, ms });
  regionInfo.list = [
    at('https://b.example', 'EU', 'Европа', 40),
    at(SERVER, 'RU', 'Россия', 50),
    at('https://eu.a.example', 'EU', 'Европа', 90),
  ];
  regionInfo.failed = ['https://eu.c.example', 'https://spare.example'];
  regionInfo.current = regionInfo.list[1];
  const shown = () => rows(h(html`<div>${regionRows()}</div>`));
  const [eu, ru, silent] = ['Европа, 40 мс', 'Россия, 50 мс · подключено', 'spare.example, нет ответа'];
  expect(shown()).toEqual(['Автоматически, Сейчас: Россия · 50 мс, выбран', eu, ru, silent]);
  ls.set('server_pin', 'https://eu.a.example');
  expect(shown()).toEqual(['Автоматически, Сейчас: Россия · 50 мс', `${eu}, выбран`, ru, silent]);
  Object.assign(regionInfo, { current: null, list: [], failed: [] });
  expect(shown().at(-1)).toBe('Проверяем серверы…');
});

test('the page measures the server in use; in the application it sets a proxy, tries it and ends it', async () => {
  window.QuorvexNative = bridge();
  proxyPage();
  await until(() => expect(row('подключено').textContent).toContain('Этот компьютер'));
  for (const [typed, answer] of [
    ['a.example', 'Формат: socks5://адрес:порт или http://адрес:порт'],
    ['a.example:1080', 'Прокси включён'],
  ]) {
    row('Добавить прокси').click();
    await answerPrompt(typed);
    expect(said()).toContain(answer);
  }
  expect(row('Прокси включён').textContent).toContain('socks5://a.example:1080');
  await until(() => expect(said().join()).toMatch(/Сервер доступен через прокси · \d+ мс/));
  service.always = () => undefined;
  row('Проверить соединение').click();
  (await service.next('GET /api/health')).fail();
  await until(() => expect(row('Проверить соединение').textContent).toContain('Нет ответа — попробуйте другой прокси'));
  row('Прокси включён').click();
  await answerPrompt('');
  expect([proxy, !!row('Добавить прокси')]).toEqual(['', true]);
});

test('a link offers its proxy, where there can be one', async () => {
  await offerProxy('?server=a.example&port=1080');
  expect(said()).toEqual(['Прокси можно включить в приложении для Android или Windows']);
  window.QuorvexNative = bridge();
  await offerProxy('?server=a%20b&port=1');
  expect(said()).toContain('Некорректная ссылка на прокси');
  const offered = offerProxy('?server=a.example&port=1080');
  expect($('.modal')!.textContent).toContain('socks5://a.example:1080');
  const agree = () => tap($$('.modal .btn').at(-1)!);
  await agree();
  expect(proxy, 'a tap that was meant for something else').toBe('');
  await awake();
  await agree();
  await offered;
  expect(proxy).toBe('socks5://a.example:1080');
});
