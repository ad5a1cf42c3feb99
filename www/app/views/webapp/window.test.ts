import '/www/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { isForeign } from '#core/net/foreign';
import { SITE } from '#core/net/servers';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { handleBack } from '#kit/pages';
import { awake, freshApp, press, shown, tap, toasted } from '#kit/testing';
import { launchAddress } from './address';
import { openWebApp as openByTap, payInvoiceLink } from './screens';
import { themeParams, toHex } from './theme';
import type { AppOptions } from './types';
import { openWebApp } from './window';

/** A page that passes on all messages in both directions. */
const PAGE = URL.createObjectURL(
  new Blob(
    [
      `<script>
        addEventListener('message', ({ data }) => {
          for (let times = data.times ?? 1; times--; ) parent.postMessage(data.say ?? { heard: JSON.parse(data) }, '*');
        });
        parent.postMessage({ heard: { eventType: 'loaded' } }, '*');
      </script>`,
    ],
    { type: 'text/html' },
  ),
);

interface Heard {
  eventType: string;
  eventData?: unknown;
}
let heard: Heard[] = [];
// The page wraps what it has received in `heard`, which tells it apart from the messages it sends
// on behalf of `say`.
addEventListener('message', ({ data }) => data?.heard && heard.push(data.heard));

const bot = { id: 5, name: 'Кофе рядом', username: 'coffee_bot' };
/**
 * A window that is closing may still be in the document, but inert. It must not count as the
 * present one.
 */
const frame = () => $<HTMLIFrameElement>('.webapp:not([inert]) iframe');
const windows = () => $$('.webapp:not([inert])').length;
/**
 * The detour through the page is necessary: `listen` drops a message whose source isn't the
 * frame's own window.
 */
const say = (eventType: string, eventData?: unknown) =>
  frame()!.contentWindow!.postMessage({ say: JSON.stringify({ eventType, eventData }) }, '*');
const answer = (eventType: string) =>
  until(() => {
    // Takes the oldest message of this type and removes it, so a second call waits for another
    // one. Messages of other types stay for later calls.
    const at = heard.findIndex((one) => one.eventType === eventType);
    if (at < 0) throw new Error(`${eventType} is not there yet`);
    return heard.splice(at, 1)[0].eventData;
  });
const opened = async (options: Partial<AppOptions> = {}) => {
  // Not awaited, because the window can't open before the request below has its answer.
  void openWebApp({ botId: 5, ...options });
  const request = await service.next('POST /api/webapp/open');
  request.answer({ url: PAGE, init_data: 'user=1&hash=2', bot, query_id: 'q1' });
  await answer('loaded');
  return request;
};
/** Whatever the page has said before has been heard. */
const settled = async () => {
  // Messages arrive in order, so the answer to this one shows that the handlers of the earlier
  // ones have been started. Asynchronous handlers may still be running then.
  say('web_app_request_theme');
  await answer('theme_changed');
};
const dialog = () => shown(() => $$('.modal:not([inert])').at(-1));

beforeEach(() => {
  freshApp();
  heard = [];
  // The tests of payments rely on this balance: 100 can be paid, 501 can't.
  service.always = ({ path }) => (path === '/api/wallet' ? { balance: 500, history: [] } : undefined);
});

test('colours and addresses as mini-apps expect them', () => {
  for (const [colour, hex] of [
    ['#AbC', '#aabbcc'],
    ['#FF6A00', '#ff6a00'],
    ['rgba(10, 20, 30, 0.5)', '#0a141e'],
    ['rgb(10 20 30)', '#0a141e'],
    ['#11223344', 'none'],
    ['red', 'none'],
    ['', 'none'],
  ])
    expect([colour, toHex(colour, 'none')]).toEqual([colour, hex]);
  // The expected colours come from the imported stylesheet. Background and text differ from the
  // fallbacks in `themeParams`, so a variable that isn't read would be noticed.
  document.documentElement.dataset.theme = 'light';
  const theme = themeParams();
  expect(theme).toMatchObject({ bg_color: '#f5f5f7', secondary_bg_color: '#ffffff', button_color: '#ff6a00', text_color: '#131315' });
  document.documentElement.dataset.theme = 'dark';
  expect(themeParams()).toMatchObject({ bg_color: '#08080a', section_bg_color: '#151518' });

  const launch = { init_data: 'a=1&b=2', theme };
  const rest = `tgWebAppData=a%3D1%26b%3D2&tgWebAppVersion=8.0&tgWebAppPlatform=weba&tgWebAppThemeParams=${encodeURIComponent(JSON.stringify(theme))}`;
  expect(launchAddress({ ...launch, url: 'https://a.example/x?q=1' })).toBe(`https://a.example/x?q=1#${rest}`);
  // This address already has a "#", so the parameters are joined to its fragment with "&" instead
  // of a second "#".
  expect(launchAddress({ ...launch, url: 'https://a.example/#/menu', startParam: 'a b' })).toBe(
    `https://a.example/#/menu&${rest}&tgWebAppStartParam=a%20b`,
  );

  // A mirror counts with its port: the same host without `:8443` is still foreign.
  localStorage.setItem('qx_mirrors', '["https://eu.example:8443"]');
  for (const [address, foreign] of [
    ['https://a.example/', true],
    ['https://eu.example/', true],
    ['https://eu.example:8443/b/some_bot/', false],
    [`${location.origin}/b/some_bot/`, false],
    ['/b/some_bot/', false],
    ['//a.example', false],
    ['https://', false],
    ['javascript:alert(1)', false],
    ['data:text/html,x', false],
  ] as const)
    expect([address, isForeign(address)]).toEqual([address, foreign]);
  localStorage.removeItem('qx_mirrors');
});

test('one window at a time; it asks before it closes only where its page wants that', async () => {
  void openByTap({ botId: 5 });
  void openByTap({ botId: 5, startParam: 'second' });
  const first = await service.next('POST /api/webapp/open');
  // The first tap may or may not have sent a request of its own before the second one. Both cases
  // are accepted, as long as a single window remains.
  const second = first.body?.start_param ? first : await service.next('POST /api/webapp/open');
  for (const request of [first, second]) request.answer({ url: PAGE, init_data: '', bot, query_id: '' });
  await answer('loaded');
  expect(windows()).toBe(1);
  // Without this token the browser gives the page an opaque origin, so it can't reach the
  // application's document or storage, although the blob was created by the same origin.
  expect(frame()!.sandbox.contains('allow-same-origin')).toBe(false);
  expect($('.webapp-head small')!.textContent).toBe('');

  say('web_app_setup_closing_behavior', { need_confirmation: true });
  say('web_app_request_viewport');
  // This answer also proves that the message before it has been handled, so the window asks before
  // it closes from here on.
  expect(await answer('viewport_changed')).toEqual({ height: frame()!.clientHeight, is_state_stable: true, is_expanded: true });
  expect(handleBack()).toBe(true);
  expect((await dialog()).textContent).toContain('Закрыть приложение?');
  await press('Отмена');
  await until(() => expect($('.modal')).toBeNull());
  expect(windows()).toBe(1);

  // The next mini-app replaces this one without a question, and so does a page that closes itself.
  await opened({ source: 'menu', chatId: 7 });
  expect(windows()).toBe(1);
  // The page wants a question here too, but its own `web_app_close` runs `close` and not `leave`,
  // so none appears.
  say('web_app_setup_closing_behavior', { need_confirmation: true });
  say('web_app_close');
  await until(() => expect(windows()).toBe(0));

  void openWebApp({ botId: 6 });
  (await service.next('POST /api/webapp/open')).answer({ error: 'У этого бота нет приложения' }, 404);
  await toasted('У этого бота нет приложения');
  expect(windows()).toBe(0);
});

test('a page shapes the window around it, and nobody else does', async () => {
  await opened();
  const say_as_stranger = JSON.stringify({ eventType: 'web_app_close' });
  // This message comes from the application's window and not from the frame, so it must not close
  // anything.
  window.postMessage(say_as_stranger, '*');
  frame()!.contentWindow!.postMessage({ say: '{"eventType":' }, '*');
  // The first two names exist on the prototype of every plain object and must not be taken for
  // handlers. The other two have no handler at all.
  for (const odd of ['constructor', '__proto__', 'web_app_open_scan_qr_popup', 7]) say(odd as string);
  say('iframe_ready', null);
  // An answer after all that nonsense shows that the listener has survived it, and that `null` as
  // event data is accepted.
  expect(await answer('theme_changed')).toEqual({ theme_params: themeParams() });
  expect(windows()).toBe(1);

  // The secondary button stands first in the footer.
  const [sec, main] = $$<HTMLButtonElement>('.webapp-foot > .btn');
  say('web_app_setup_main_button', { is_visible: true, text: '<b>640 ₽', is_active: false, color: '#00ff00', is_progress_visible: true });
  say('web_app_setup_secondary_button', { is_visible: true, text: 'Позже' });
  await settled();
  // The tag appears as plain text, since the label is put in as text and not as markup.
  expect([main.textContent, main.disabled, getComputedStyle(main).backgroundColor]).toEqual(['<b>640 ₽', true, 'rgb(0, 255, 0)']);
  expect(getComputedStyle(sec).backgroundColor).toBe('rgba(0, 0, 0, 0)');
  sec.click();
  await answer('secondary_button_pressed');
  // An empty state hides the button, because only `is_visible: true` shows it. With both buttons
  // hidden the whole footer goes.
  say('web_app_setup_main_button', {});
  say('web_app_setup_secondary_button', { is_visible: false });
  await settled();
  expect(main.parentElement!.hidden).toBe(true);

  const head = $('.webapp-head')!;
  say('web_app_set_header_color', { color: '#fafafa' });
  // `paint` accepts only hex colours, so this one is ignored and `#fafafa` stays. Its brightness
  // is 250, above the limit of 140, which makes the header's theme light.
  say('web_app_set_header_color', { color: 'red' });
  say('web_app_setup_back_button', { is_visible: true });
  await settled();
  expect([getComputedStyle(head).backgroundColor, head.dataset.theme]).toEqual(['rgb(250, 250, 250)', 'light']);
  await press('Назад');
  await answer('back_button_pressed');

  say('web_app_setup_settings_button', { is_visible: true });
  await settled();
  await press('Ещё');
  await press('Настройки');
  await answer('settings_button_pressed');
  await press('Ещё');
  await press('Обновить');
  await answer('loaded');
  // The new page hasn't asked for a back button, so the one of the page before must be gone.
  await vi.waitFor(() => expect([windows(), $('.webapp-cover'), $('.webapp [data-act="back"]')!.hidden]).toEqual([1, null, true]));
});

test('what the application may use, a page may not until the user says so', async () => {
  vi.spyOn(navigator.permissions, 'query').mockImplementation(async ({ name }) => {
    // The application already holds geolocation and microphone, so these two are kept from the
    // page. The camera stays allowed, because the browser itself would still ask the user.
    return { state: name === 'camera' ? 'prompt' : 'granted' } as PermissionStatus;
  });
  await opened();
  expect(frame()!.allow).toBe('clipboard-write; fullscreen; autoplay; camera');
  await press('Ещё');
  await press('Разрешить геопозицию и микрофон');
  await answer('loaded');
  expect(frame()!.allow).toBe('clipboard-write; fullscreen; autoplay; geolocation; camera; microphone');
  // The permission was for the other bot only.
  void openWebApp({ botId: 6 });
  (await service.next('POST /api/webapp/open')).answer({ url: PAGE, init_data: '', bot: { ...bot, id: 6 }, query_id: '' });
  await answer('loaded');
  expect(frame()!.allow).not.toContain('microphone');
  vi.restoreAllMocks();
});

test('what a page asks the user comes back to it', async () => {
  await opened();
  const buttons = [{ id: 7, type: 'cancel' }, { type: 'destructive', text: 'Удалить' }, { id: 'c' }, { id: 'd' }, { id: 'e' }];
  say('web_app_open_popup', { title: 'т'.repeat(100), message: 'м'.repeat(300), buttons });
  const asked = await dialog();
  expect($('h2', asked)!.textContent).toHaveLength(64);
  expect($('p', asked)!.textContent).toHaveLength(256);
  // Five buttons were given and three are shown. A text of its own wins, then the caption of the
  // type, and a button with neither gets "OK".
  expect($$('.btn', asked).map(({ textContent }) => textContent)).toEqual(['Отмена', 'Удалить', 'OK']);
  await press('Удалить');
  // The pressed button had no id, which arrives as an empty string. `null` is kept for a popup
  // closed without a button.
  expect(await answer('popup_closed')).toEqual({ button_id: '' });

  say('web_app_open_popup', { buttons: [] });
  expect($('h2', await dialog())!.textContent).toBe('Кофе рядом');
  handleBack();
  expect(await answer('popup_closed')).toEqual({ button_id: null });

  // The clipboard is read only after the user has agreed.
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue('секрет');
  say('web_app_read_text_from_clipboard', { req_id: 'r1' });
  // The popup before was declined, so `ask` holds this question back for a second.
  await dialog();
  handleBack();
  expect(await answer('clipboard_text_received')).toEqual({ req_id: 'r1', data: null });
  expect(read).not.toHaveBeenCalled();

  say('web_app_request_phone');
  expect(await answer('phone_requested')).toEqual({ status: 'cancelled' });
  say('web_app_open_link', { url: 'mailto:a@example.org' });
  // A username needs at least three characters, so this path leads nowhere and the window stays.
  say('web_app_open_tg_link', { path_full: '/ab' });
  say('web_app_request_write_access');
  expect(await answer('write_access_requested')).toEqual({ status: 'allowed' });
  expect(windows()).toBe(1);
  // The `mailto:` address was refused before it could start the pause between links, so this link
  // is followed at once. The window closes even though the name turns out to be unknown.
  say('web_app_open_link', { url: `${SITE}/@marina` });
  (await service.next('GET /api/resolve/marina')).answer({ error: 'Нет' }, 404);
  await until(() => expect(windows()).toBe(0));
});

test('a page leads nobody into a channel by accident', async () => {
  await opened();
  say('web_app_open_tg_link', { path_full: '/+abcdef12' });
  const chat = { id: 8, type: 'channel', title: 'Скидки' };
  (await service.next('GET /api/invite/abcdef12')).answer({ chat, friends: [] });
  const enter = await shown(() => $('.sheet [data-act="enter"]'));
  await tap(enter);
  // The sheet has just appeared, and this tap came too early to count: nobody has joined. The same
  // tap works after `awake`.
  expect([windows(), service.count('POST /api/invite')]).toEqual([0, 0]);
  await awake();
  await tap(enter);
  (await service.next('POST /api/invite/abcdef12/join')).answer({ requested: true });
  await toasted('Заявка отправлена');
});

test('a page that asks again and again leaves room to close it', async () => {
  await opened();
  for (const word of ['раз ', 'два ']) say('web_app_switch_inline_query', { query: word.repeat(1000) });
  await settled();
  const hints = () => $$('.toast.show').map(({ textContent }) => textContent);
  // The second hint has replaced the first, and its query is cut to 64 characters: 16 times four.
  await until(() =>
    expect(hints().filter((text) => text.includes('Откройте'))).toEqual([`Откройте чат и введите @coffee_bot ${'два '.repeat(16)}`]),
  );
  const open = () => $$('.modal:not([inert])').length;
  for (let i = 0; i < 8; i++) say('web_app_open_popup', { message: `Приз ${i}` });
  // Five popups may be open or waiting, so three of the eight are declined at once, without being
  // shown.
  for (let i = 0; i < 3; i++) expect(await answer('popup_closed')).toEqual({ button_id: null });
  await until(() => expect(open()).toBe(5));
  // Each closed popup counts as declined and starts the pause of a second again, so the next popup
  // has to wait.
  while (open()) handleBack();
  say('web_app_open_popup', { message: 'Постойте!' });
  await settled();
  expect(open()).toBe(0);
  await press('Закрыть');
  // The waiting popup finds the window closed when its pause ends, and never appears.
  await until(() => expect([windows(), open()]).toEqual([0, 0]));
});

test('a page that floods the application with messages is closed, and what it says in between goes unheard', async () => {
  await opened();
  // Here the message is an object and not JSON text; the window takes both.
  const flood = (times: number) => frame()!.contentWindow!.postMessage({ say: { eventType: 'web_app_request_theme' }, times }, '*');
  // This stays below the 5000 messages that close a window, but far above the 300 that are handled
  // within a second.
  flood(2000);
  await answer('theme_changed');
  // A second later it is listened to again.
  await until(() => {
    // Asked again on each attempt, because a message beyond the limit is dropped and not kept for
    // later.
    say('web_app_request_viewport');
    expect(heard.some(({ eventType }) => eventType === 'viewport_changed')).toBe(true);
  });
  // Without the limit there would be about 2000 answers.
  expect([heard.length < 1500, windows()]).toEqual([true, 1]);
  flood(20_000);
  await toasted('Приложение «Кофе рядом» закрыто: оно мешало работе Vantiro');
  expect(windows()).toBe(0);
});

test('only a page from the keyboard sends something to its bot, and only once', async () => {
  await opened({ source: 'inline' });
  say('web_app_data_send', { data: 'x' });
  say('web_app_request_phone');
  // The phone's answer comes after the data would have been sent, so the count below can be
  // trusted to be final.
  await answer('phone_requested');
  expect(service.count('POST /api/webapp/data')).toBe(0);

  await opened({ source: 'keyboard', buttonText: 'Столик' });
  say('web_app_data_send', { data: 'на двоих' });
  say('web_app_data_send', { data: 'на двоих' });
  const first = await service.next('POST /api/webapp/data');
  await settled();
  first.fail();
  await toasted('Нет соединения с сервером');
  // The second message came while the first was still being sent and was dropped. After the
  // failure the window stays open, so the page can try again.
  expect([service.count('POST /api/webapp/data'), windows()]).toEqual([1, 1]);
  say('web_app_data_send', { data: 'на двоих' });
  const again = await service.next('POST /api/webapp/data');
  // The body contains the key from `resend`, so a repeated sending of the same data carries the
  // same key.
  expect(again.body).toEqual(first.body);
  again.answer({ ok: true });
  await until(() => expect(windows()).toBe(0));
});

test('a page asks for money: nobody pays by accident, or twice', async () => {
  const link = async (slug: string, amount = 100) =>
    (await service.next(`GET /api/invoice-links/${slug}`)).answer({
      title: 'Раф',
      description: 'Ваш баланс: 0 ₽\n'.repeat(40),
      amount,
      bot: { username: 'coffee_bot' },
    });
  await opened();

  say('web_app_open_invoice', { slug: 'first-one' });
  say('web_app_open_invoice', { slug: 'first-one' });
  say('web_app_open_invoice', { slug: 'other-one' });
  say('web_app_open_popup', { message: 'Нажмите два раза', buttons: [{ type: 'ok' }] });
  // These five questions are exactly as many as one window may have open or waiting; a sixth would
  // be declined.
  say('web_app_read_text_from_clipboard', { req_id: 'r1' });
  await link('first-one');
  const question = await dialog();
  await settled();
  // No other dialog lies above the question.
  expect($$('.modal:not([inert])')).toEqual([question]);
  const pay = $$<HTMLButtonElement>('.btn', question).at(-1)!;
  expect($('p', question)!.textContent.replaceAll('\u00a0', ' ').split('\n')).toEqual(['Бот: @coffee_bot', 'Ваш баланс: 500 ₽']);
  // The bot's text is separate and doesn't push the buttons out of sight.
  expect($('blockquote', question)!.textContent).toContain('Раф\nВаш баланс: 0 ₽');
  expect(question.scrollHeight).toBeLessThanOrEqual(question.clientHeight);
  // The focus may be on the dialog itself or outside it, but not on a button, where a key typed
  // for the page would press it.
  expect(question.contains(document.activeElement) && document.activeElement !== question).toBe(false);
  await tap(pay);
  // A tap right after the question has appeared doesn't answer it.
  expect(question.inert).toBe(false);
  await awake();
  await tap(pay);
  const paid = await service.next('POST /api/invoice-links/first-one/pay');
  expect(paid.body).toEqual({ key: expect.any(String) });
  // The payment keeps its turn until the service has answered, so the other questions still wait.
  expect($$('.modal:not([inert])')).toHaveLength(0);
  paid.answer({ ok: true });
  expect(await answer('invoice_closed')).toEqual({ slug: 'first-one', status: 'paid' });
  // Both messages for this link shared one payment, and each gets its own answer.
  expect(await answer('invoice_closed')).toEqual({ slug: 'first-one', status: 'paid' });

  // One more than the balance of 500, so it ends before any question is shown.
  await link('other-one', 501);
  await toasted('Недостаточно рублей на балансе');
  expect(await answer('invoice_closed')).toEqual({ slug: 'other-one', status: 'cancelled' });
  // The popup only waits for its turn and then opens outside it, so the clipboard's question can
  // open as well and lies on top.
  await until(() => expect($$('.modal:not([inert])')).toHaveLength(2));
  handleBack();
  expect(await answer('clipboard_text_received')).toEqual({ req_id: 'r1', data: null });
  expect((await dialog()).textContent).toContain('Нажмите два раза');
  await press('OK');
  expect(service.count('POST /api/invoice-links')).toBe(1);

  // Called without a window here, so there is no signal that could drop the question.
  const outcome = payInvoiceLink('unknown-one');
  (await service.next('GET /api/invoice-links/unknown-one')).answer({ error: 'Такого счёта нет' }, 404);
  await toasted('Такого счёта нет');
  expect(await outcome).toBe('failed');
});

test('on a slow line something tells that the mini-app is coming, and Ещё leads out of it', async () => {
  void openWebApp({ botId: 5 });
  await toasted('Открываем приложение…');
  (await service.next('POST /api/webapp/open')).answer({ url: PAGE, init_data: '', bot, query_id: 'q1' });
  await answer('loaded');
  say('web_app_request_fullscreen');
  say('web_app_setup_back_button', { is_visible: true });
  await answer('fullscreen_changed');
  // The back button belongs to the page now, so the menu has to offer a way out.
  await press('Ещё');
  await press('Закрыть');
  await until(() => expect($('.webapp')).toBeNull());
});
