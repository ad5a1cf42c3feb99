/*
 * Runs the script in real frames and checks both of its sides: the messages that it posts to this
 * window, and the objects that it gives to the page. A test opens a page from a blob address with
 * the launch data in its fragment, and one listener gathers what that page posts into `messages`.
 * The tests then take messages from that list, or post answers into the page and look at its
 * callbacks. `current` and `messages` are shared, so just the page opened last is heard, and
 * opening another discards what has been gathered.
 */
import { beforeEach, expect, test } from 'vitest';
import { until } from '#core/standin';
import script from './web-app.ts?program';

/** The script in the form that pages include. */
const plain = script.replace(/export \{\s*\};\s*$/, '');

/**
 * A frame has its own globals. To replace `console.error` or `Storage.prototype.setItem` for the
 * script, a test must go through this window, since the test's own globals are different objects.
 */
interface Page extends Window {
  console: Console;
  Storage: typeof Storage;
  // biome-ignore lint/suspicious/noExplicitAny: pages use it without types
  Telegram: any;
  // biome-ignore lint/suspicious/noExplicitAny: pages use it without types
  Vantiro: any;
}

/** The last page, and the messages that it has posted. */
let current: Window | null = null;
let messages: [name: string, data: unknown][] = [];
addEventListener('message', ({ source, data }) => {
  // Frames opened earlier in the same test stay in the document and may still post. Their windows
  // are no longer `current`, so they can't mix into the list.
  if (source !== current) return;
  const { eventType, eventData } = JSON.parse(data);
  messages.push([eventType, eventData]);
});
/** Waits for messages of the page, and takes them. */
const posted = () =>
  until(() => {
    expect(messages).not.toEqual([]);
    // The splice empties the shared array and returns what was in it, so the next call sees later
    // messages only.
    return messages.splice(0);
  });

// Blob pages have the origin of this window and share its storages. Without clearing them, launch
// data and cloud values of one test would turn up in the next.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  document.body.replaceChildren();
});

/**
 * It has neither a header colour nor a button text colour, so the script must fall back for both:
 * to `bg_color` for the header, to `#ffffff` for the text.
 */
const THEME = { bg_color: '#1c1c1e', button_color: '#3366ff', secondary_bg_color: '#2c2c2e' };
/**
 * `receiver` is not JSON and must come through as plain text. The space and the plus sign check
 * the decoding: here they become `+` and `%2B`, and one decoding too many would turn the plus into
 * a space.
 */
const DATA = new URLSearchParams({
  user: '{"id":7,"first_name":"Аня + Ко"}',
  receiver: 'oops',
  auth_date: '1700000000',
  start: 'a b',
}).toString();
/**
 * The data are a query string themselves, so they are encoded once more. Otherwise their own `&`
 * would split them into separate parameters of the fragment.
 */
const LAUNCH = `tgWebAppData=${encodeURIComponent(DATA)}&tgWebAppVersion=8.0&tgWebAppPlatform=weba&tgWebAppThemeParams=${encodeURIComponent(JSON.stringify(THEME))}`;

/** Opens a page with this script and others. */
async function open(fragment = LAUNCH, { before = '', after = '', sandbox = '' } = {}): Promise<Page> {
  // Each text gets its own script element, so an error in one doesn't keep the next from running.
  const parts = [before, plain, after].map((text) => `<script>${text}</script>`);
  const address = URL.createObjectURL(new Blob(['<meta charset="utf-8">', ...parts], { type: 'text/html' }));
  const frame = document.createElement('iframe');
  // Sandbox flags take effect when the frame navigates, so the attribute must be there before the
  // frame is appended. Without `allow-same-origin` the page has no usable origin.
  if (sandbox) frame.setAttribute('sandbox', sandbox);
  frame.src = `${address}#${fragment}`;
  const loaded = new Promise((done) => frame.addEventListener('load', done));
  document.body.append(frame);
  // A frame has a window only once it is in the document. Nothing is awaited between appending and
  // this line, so no message of the new page can arrive while `current` still names the old one.
  current = frame.contentWindow;
  messages = [];
  await loaded;
  // For a sandboxed page this window belongs to another origin and its properties can't be read.
  // Tests with a sandbox therefore ignore the result and go by the messages.
  return frame.contentWindow as unknown as Page;
}

/** Opens a page and takes its first messages. */
async function ready() {
  const page = await open();
  // The script ends its start with three messages. Clearing the list before all of them are in
  // would leave a late one for the test to stumble over.
  await until(() => expect(messages).toHaveLength(3));
  messages = [];
  const post = (eventType: string, eventData?: unknown) => page.postMessage(JSON.stringify({ eventType, eventData }), '*');
  return { page, app: page.Telegram.WebApp, post };
}

test('a page knows who has opened it and how the application looks, also on its next address', async () => {
  // The script runs twice here, and the second run must stop at its own mark, or the three first
  // messages would come twice. `Login` must survive while the foreign `WebApp` is replaced. In the
  // fragment, `/menu` has no `=` and `%` can't be decoded, and neither may spoil the other
  // parameters.
  const page = await open(`/menu&${LAUNCH}&broken=%`, { before: 'Telegram = { Login: 1 }; Telegram.WebApp = {}', after: plain });
  const { WebApp: app, WebView: view, Login } = page.Telegram;
  expect(await posted()).toEqual([
    ['iframe_ready', { reload_supported: true }],
    ['web_app_request_theme', {}],
    ['web_app_request_viewport', {}],
  ]);
  expect([Login, page.Vantiro.WebApp === app, view.initParams.tgWebAppVersion]).toEqual([1, true, '8.0']);
  expect([app.initData, app.platform, app.colorScheme, app.headerColor]).toEqual([DATA, 'weba', 'dark', '#1c1c1e']);
  expect(app.initDataUnsafe).toEqual({
    user: { id: 7, first_name: 'Аня + Ко' },
    receiver: 'oops',
    auth_date: 1_700_000_000,
    start: 'a b',
  });
  const style = page.document.documentElement.style;
  expect(['--tg-theme-bg-color', '--tg-color-scheme', '--tg-viewport-height'].map((name) => style.getPropertyValue(name))).toEqual([
    ...['#1c1c1e', 'dark', `${page.innerHeight}px`],
  ]);
  expect(app.MainButton).toMatchObject({ text: 'Продолжить', color: '#3366ff', textColor: '#ffffff', isVisible: false, isActive: true });

  // This address has no parameters, so the data and the theme can only come from the session
  // storage that the first page filled. The version isn't kept there: `8.0` is the default.
  const next = (await open('')).Telegram.WebApp;
  expect([next.initData, next.themeParams, next.version]).toEqual([DATA, THEME, '8.0']);
});

test('what a page asks for goes out as its window knows it', async () => {
  const { app, page } = await ready();
  const state = { is_visible: false, is_active: true, text: 'Продолжить', color: '#3366ff', text_color: '#ffffff' };
  const main = { ...state, is_progress_visible: false, has_shine_effect: false, position: 'left' };
  const link = 'web_app_open_invoice';
  const popup = 'web_app_open_popup';
  // The rows run in order on one page. A button posts its whole state each time, so the text set
  // in the first row is still there in the second. Popup buttons without an id get their index as
  // one, as with `0` for the first.
  const asks: [run: () => unknown, name: string, data: unknown][] = [
    [() => app.MainButton.setParams({ text: 'Оплатить' }), 'web_app_setup_main_button', { ...main, text: 'Оплатить' }],
    [() => app.MainButton.show().onClick(() => {}), 'web_app_setup_main_button', { ...main, text: 'Оплатить', is_visible: true }],
    [() => (app.BackButton.isVisible = 1), 'web_app_setup_back_button', { is_visible: true }],
    [() => app.openInvoice('https://a.example/invoice/$slug-1?from=chat'), link, { slug: 'slug-1' }],
    [() => app.openTelegramLink('https://t.example/+abc?x'), 'web_app_open_tg_link', { path_full: '/+abc?x' }],
    [() => app.openLink(new URL('https://a.example/')), 'web_app_open_link', { url: 'https://a.example/', try_instant_view: false }],
    [() => app.setHeaderColor('secondary_bg_color'), 'web_app_set_header_color', { color_key: 'secondary_bg_color' }],
    [() => app.HapticFeedback.impactOccurred(), 'web_app_trigger_haptic_feedback', { type: 'impact', impact_style: 'medium' }],
    [() => app.sendData(5), 'web_app_data_send', { data: '5' }],
    [() => app.enableClosingConfirmation(), 'web_app_setup_closing_behavior', { need_confirmation: true }],
    [() => app.showPopup({}), popup, { title: '', message: '', buttons: [{ id: '0', type: 'close', text: '' }] }],
    [
      () => app.showPopup({ message: 'Да?', buttons: [{ text: 'Да' }, { id: 'n', type: 'cancel' }] }),
      popup,
      {
        title: '',
        message: 'Да?',
        buttons: [
          { id: '0', type: 'default', text: 'Да' },
          { id: 'n', type: 'cancel', text: '' },
        ],
      },
    ],
    [() => page.Telegram.WebView.postEvent('anything', null, { a: 1 }), 'anything', { a: 1 }],
  ];
  for (const [run, name, data] of asks) {
    run();
    // Comparing the whole list also proves that one call posts exactly one message.
    expect(await posted()).toEqual([[name, data]]);
  }
});

test('answers reach who has asked, once; a fault of the page stops nobody else', async () => {
  const { app, post, page } = await ready();
  const calls: unknown[] = [];
  const note =
    (name: string) =>
    (...given: unknown[]) =>
      void calls.push([name, ...given]);
  const expectCalls = async (name: string, data: unknown, expected: unknown[]) => {
    post(name, data);
    // Looking empties `calls`, so a result that came in halves would be lost. It can't: all
    // handlers of one message run in a single turn.
    await until(() => expect(calls.splice(0, calls.length || 0)).toEqual(expected));
  };

  page.console.error = () => {};
  app.MainButton.onClick(() => {
    throw new Error('a fault of the page');
  });
  // Removes itself while the script is still going through the handlers. The one added after it
  // must be called in the same round all the same.
  const once = () => {
    note('once')();
    app.MainButton.offClick(once);
  };
  app.MainButton.onClick(once).onClick(note('click'));
  await expectCalls('main_button_pressed', null, [['once'], ['click']]);
  await expectCalls('main_button_pressed', null, [['click']]);

  app.openInvoice('/invoice/a-1', note('first'));
  // Both addresses come down to the slug `a-1`, so this callback takes the place of the first,
  // which is never called.
  app.openInvoice('a-1', note('second'));
  app.onEvent('invoiceClosed', note('closed'));
  const closed = ['closed', { url: 'a-1', status: 'paid' }];
  await expectCalls('invoice_closed', { slug: 'a-1', status: 'paid' }, [['second', 'paid'], closed]);
  // The callback was used up by the first answer, while the event handler stays.
  await expectCalls('invoice_closed', { slug: 'a-1', status: 'paid' }, [closed]);

  app.showConfirm('Точно?', note('sure'));
  await expectCalls('popup_closed', { button_id: null }, [['sure', false]]);
  app.showConfirm('Точно?', note('sure'));
  await expectCalls('popup_closed', { button_id: 'ok' }, [['sure', true]]);
  app.showPopup({}, note('popup'));
  await expectCalls('popup_closed', { button_id: '' }, [['popup', null]]);

  // The invoices and popups above have posted messages that nobody took. The first of them would
  // be mistaken for the clipboard request.
  messages = [];
  app.readTextFromClipboard(note('copied'));
  const [[, asked]] = await posted();
  expect(asked).toEqual({ req_id: expect.stringMatching(/^\d+$/) });
  // The answer repeats the `req_id` but has no text, which the callback sees as null.
  await expectCalls('clipboard_text_received', asked, [['copied', null]]);
  app.requestWriteAccess(note('access'));
  await expectCalls('write_access_requested', { status: 'allowed' }, [['access', true]]);

  app.onEvent('themeChanged', note('theme'));
  await expectCalls('theme_changed', { theme_params: { bg_color: '#f2f2f7' } }, [['theme']]);
  // The new ground has a brightness of about 243, well above the limit of 128. The background
  // colour stays, because a new theme changes only `themeParams` and the scheme.
  expect([app.colorScheme, app.backgroundColor]).toEqual(['light', '#1c1c1e']);
  app.onEvent('viewportChanged', note('viewport'));
  await expectCalls('viewport_changed', { height: 555, is_state_stable: 1 }, [['viewport', { isStateStable: true }]]);
  expect([app.viewportHeight, app.isExpanded]).toEqual([555, false]);

  // The message comes from another frame, not from the parent window.
  const stranger = document.body.appendChild(document.createElement('iframe')).contentWindow as Window & { eval: typeof eval };
  // Code evaluated in the other frame makes that frame the `source` of the message, which a call
  // from here could not do.
  Object.assign(stranger, { page });
  stranger.eval(`page.postMessage('{"eventType":"theme_changed"}', '*')`);
  // The `theme` handler is still attached, so a theme message that got through would show as one
  // more call.
  await expectCalls('viewport_changed', {}, [['viewport', { isStateStable: false }]]);
});

test('what a page keeps is there again, in memory where the browser refuses', async () => {
  const read = (app: Page['Telegram'], key: string) => {
    const found: unknown[] = [];
    app.CloudStorage.getItem(key, (...given: unknown[]) => found.push(...given));
    return found;
  };
  const { app, page } = await ready();
  // `__proto__` would be lost if the script assigned it to a plain object. The number must come
  // back as text.
  app.CloudStorage.setItem('город', 1).setItem('__proto__', 'x');
  expect([read(app, 'город'), read(app, 'нет'), read(app, '__proto__')]).toEqual([
    [null, '1'],
    [null, ''],
    [null, 'x'],
  ]);
  const { app: later, page: full } = await ready();
  expect(read(later, 'город')).toEqual([null, '1']);
  // One write fails for lack of room.
  const { setItem } = full.Storage.prototype;
  // The failure is in the prototype of this frame, so the other page's storage goes on working.
  full.Storage.prototype.setItem = () => {
    throw new DOMException('', 'QuotaExceededError');
  };
  later.CloudStorage.setItem('город', '2');
  full.Storage.prototype.setItem = setItem;
  // The browser's storage works again but still holds `1`. The script must stay with its memory
  // after one refusal, or the older value would come back.
  expect(read(later, 'город')).toEqual([null, '2']);
  let keys: unknown;
  later.CloudStorage.removeItems(['город'], () => {}).getKeys((_: null, found: unknown) => (keys = found));
  expect(keys).toEqual(['__proto__']);
  expect(page.localStorage.getItem('__wy_cloud')).toContain('"город":"1"');

  // In a sandbox without an origin, every access to a storage throws.
  const after = `Telegram.WebApp.CloudStorage.setItem('a', 'b').getItem('a', (_, value) => Telegram.WebApp.sendData(value + Telegram.WebApp.initDataUnsafe.user.id))`;
  await open(LAUNCH, { after, sandbox: 'allow-scripts' });
  // The `b` has been read back from memory, and the 7 is the visitor's id from the fragment.
  await until(() => expect(messages.at(-1)).toEqual(['web_app_data_send', { data: 'b7' }]));
});

test('where no storage lasts, the next page knows its visitor, too, and strangers learn nothing', async () => {
  // The page can't be read from outside, so it reports each resulting address itself. The script's
  // listeners were added first and the events run at once, so the address is already changed when
  // it is posted. Preventing the default keeps the page from leaving.
  const after = `
    const follow = (href) => {
      const link = Object.assign(document.createElement('a'), { href });
      document.documentElement.append(link);
      link.click();
      parent.postMessage(JSON.stringify({ eventType: 'followed', eventData: link.hash }), '*');
    };
    for (const what of ['click', 'submit']) addEventListener(what, (event) => event.preventDefault());
    for (const href of ['https://stranger.example/', location.origin + '/next.html#part']) follow(href);
    const form = document.createElement('form');
    form.setAttribute('action', location.origin + '/next.html#form');
    document.documentElement.append(form);
    form.requestSubmit();
    parent.postMessage(JSON.stringify({ eventType: 'followed', eventData: form.action.replace(/.*#/, '#') }), '*');
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));`;
  await open(LAUNCH, { after, sandbox: 'allow-scripts allow-forms' });
  // The key press comes last, so its message shows that the reports before it have arrived.
  await until(() => expect(messages.at(-1)?.[0]).toBe('web_app_escape'));
  const followed = messages.flatMap(([name, hash]) => (name === 'followed' ? [String(hash)] : []));
  // Leaves the part before the first `&` or `=`, and the launch data behind it, if there are some.
  const shown = followed.map((hash) => [hash.split('&')[0].split('=')[0], new URLSearchParams(hash.slice(1)).get('tgWebAppData')]);
  expect(shown).toEqual([
    ['', null],
    ['#part', DATA],
    ['#form', DATA],
  ]);
});
