/*
 * Turns a page's calls into messages to the parent window, and the parent's messages into changed
 * fields, callbacks and events. At the start it takes the launch data from the address or the
 * session storage, builds `WebApp` from them, attaches its listeners and puts the result on the
 * window. Calls leave through `post` and `send`. Messages come in through `received`, whose
 * functions update `WebApp`, call whoever is in `waiting` and then the `handlers` of the event.
 * The first requests go out at the very end, when the listeners for their answers are in place.
 */
import type { ButtonState, FromPage, PopupButton, ThemeParams, ToPage } from './app/views/webapp/messages';

/**
 * The script that pages of mini-apps include. It talks to the window around them, and gives them `Telegram.WebApp`, the interface that such
 * pages know. It runs inside strangers' pages, which may have no origin: then every access to a storage throws. So all of it is in one
 * function, and it loads nothing.
 */

interface Host {
  /**
   * `__vantiro` marks a `WebApp` made by this script. The rest is optional, because other scripts
   * may have set up these objects before, in part or not at all.
   */
  Telegram?: { WebApp?: { __vantiro?: boolean }; WebView?: unknown };
  Vantiro?: { WebApp?: unknown };
}

// biome-ignore lint/suspicious/noExplicitAny: pages pass what they like
type Callback = ((...given: any[]) => unknown) | null | undefined;
type Given<T> = Partial<T> | null | undefined;

(() => {
  const host = window as Host;
  // A second run would attach every listener again and replace the object on which the page may
  // have set its handlers. A `WebApp` without the mark is replaced further down.
  if (host.Telegram?.WebApp?.__vantiro) return;

  /* Storage */

  /** A storage of the browser. If that isn't available, the values last as long as the page. */
  const store = (find: () => Storage) => {
    const memory = new Map<string, string>();
    /** After the first failed write, the values in memory are newer than the browser's. */
    let refused = false;
    return {
      get(name: string): string | null {
        try {
          // `find` runs inside the `try` each time, because merely naming the storage can throw.
          if (!refused) return find().getItem(name);
        } catch {}
        return memory.get(name) ?? null;
      },
      set(name: string, value: string): void {
        // Memory comes first, so the value is there even if the next step throws.
        memory.set(name, value);
        try {
          if (!refused) find().setItem(name, value);
        } catch {
          // This is never taken back. If the browser holds `1` and refuses `2`, reading must give
          // `2` for as long as the page lives, even when the storage works again.
          refused = true;
        }
      },
      // Tells about writes only: it stays true until one has failed, and a failed read doesn't
      // change it.
      lasts: () => !refused,
    };
  };
  const session = store(() => sessionStorage);
  const local = store(() => localStorage);

  // Null becomes an empty text, which is no JSON, so a missing value and a broken one both give
  // undefined.
  const parsed = (text: string | null): unknown => {
    try {
      return JSON.parse(text ?? '');
    } catch {
      return undefined;
    }
  };
  // Whatever isn't an object becomes an empty one, so callers can take fields from the result
  // without a check. That the fields are strings is only claimed to the compiler.
  const record = (value: unknown): Record<string, string> => (value && typeof value === 'object' ? (value as Record<string, string>) : {});

  /* How the page was opened */

  const params: Record<string, string> = {};
  for (const piece of location.hash.slice(1).split('&')) {
    const at = piece.indexOf('=');
    // Skips pieces without `=`, such as the page's own `/menu`, and pieces without a name.
    if (at < 1) continue;
    try {
      // Only the first `=` separates, and of two equal names the last one counts. A plus sign
      // stays as it is, which the launch data need: they are a query string in which it stands for
      // a space. A piece that can't be decoded is lost alone, since each has its own `try`.
      params[decodeURIComponent(piece.slice(0, at))] = decodeURIComponent(piece.slice(at + 1));
    } catch {}
  }
  // The next page of the same mini-app doesn't have these parameters in its address.
  const keep = (name: string, key: string, otherwise: string) => {
    // What the address says wins and replaces what was kept. An empty value counts as missing.
    if (params[name]) session.set(key, params[name]);
    else params[name] = session.get(key) ?? otherwise;
  };
  keep('tgWebAppData', '__wy_init', '');
  keep('tgWebAppThemeParams', '__wy_theme', '{}');

  const initData = params.tgWebAppData;
  const initDataUnsafe: Record<string, unknown> = {};
  for (const [name, value] of new URLSearchParams(initData)) {
    const isRecord = name === 'user' || name === 'receiver' || name === 'chat';
    // This is the second decoding, of the query string inside the parameter. A record that isn't
    // valid JSON stays text: `receiver=oops` gives `oops`.
    initDataUnsafe[name] = name === 'auth_date' ? Number(value) : isRecord ? (parsed(value) ?? value) : value;
  }
  const launchTheme: Partial<ThemeParams> = record(parsed(params.tgWebAppThemeParams));

  /* Messages and events */

  const send = (eventType: string, eventData: unknown = {}): void => {
    // `JSON.stringify` throws on cycles, for example, and pages can pass such objects to
    // `postEvent`. The message is then dropped, and the page's code goes on.
    try {
      parent.postMessage(JSON.stringify({ eventType, eventData }), '*');
    } catch {}
  };
  // The type of the rest parameter demands data exactly where a message has fields. Without data,
  // undefined reaches `send`, whose default makes it an empty object.
  const post = <Name extends keyof FromPage>(
    name: Name,
    ...[data]: FromPage[Name] extends Record<string, never> ? [] : [FromPage[Name]]
  ): void => send(name, data);

  const handlers = new Map<string, NonNullable<Callback>[]>();
  const on = (event: string, handler: Callback): void => {
    // Makes a new list instead of extending the old one, so a handler added during `emit` is first
    // called by the next event. Adding the same function twice makes it run twice.
    if (typeof handler === 'function') handlers.set(event, [...(handlers.get(event) ?? []), handler]);
  };
  const off = (event: string, handler: Callback): void => {
    // Takes out all copies of the handler, again in a new list. A handler that removes itself
    // during `emit` therefore doesn't make the loop skip its neighbour.
    const known = handlers.get(event);
    if (known)
      handlers.set(
        event,
        known.filter((one) => one !== handler),
      );
  };
  /** Runs a callback of the page. Its errors must not stop this script. */
  const call = (callback: Callback, ...given: unknown[]): unknown => {
    try {
      // Pages get `WebApp` as `this`. The returned value matters to the QR scanner only, and is
      // undefined if the callback is missing or throws.
      return callback?.apply(WebApp, given);
    } catch (error) {
      console.error(error);
      return undefined;
    }
  };
  const emit = (event: string, ...given: unknown[]): void => {
    for (const handler of handlers.get(event) ?? []) call(handler, ...given);
  };

  /** Callbacks that wait for an answer, by their question. */
  const waiting = new Map<string, Callback>();
  const answer = (what: string, ...given: unknown[]): void => {
    const callback = waiting.get(what);
    // The entry goes before the call. Otherwise a callback that asks the same question again would
    // have its new entry deleted.
    waiting.delete(what);
    call(callback, ...given);
  };

  /* Buttons around the page */

  type Message = 'web_app_setup_main_button' | 'web_app_setup_secondary_button';

  /** The fields of a button in the page's interface, and in the messages. */
  const FIELDS = {
    text: 'text',
    color: 'color',
    textColor: 'text_color',
    isVisible: 'is_visible',
    isActive: 'is_active',
    isProgressVisible: 'is_progress_visible',
    hasShineEffect: 'has_shine_effect',
    position: 'position',
  } as const;

  // `clicked` is the event that `onClick` and `offClick` listen to. The state is held under the
  // names of the messages, and the button's properties only translate to them.
  const bottomButton = (message: Message, clicked: string, text: string) => {
    // The colours come from the theme at launch. A later theme doesn't change them.
    const state: ButtonState = {
      is_visible: false,
      is_active: true,
      text,
      color: launchTheme.button_color || '#ff6a00',
      text_color: launchTheme.button_text_color || '#ffffff',
      is_progress_visible: false,
      has_shine_effect: false,
      position: 'left',
    };
    // Posts the whole state after each change, even an empty one, so the window never has to merge
    // pieces. It returns the button for chaining.
    const change = (changes: Partial<ButtonState> = {}) => {
      Object.assign(state, changes);
      post(message, state);
      return button;
    };
    const button = {
      setText: (value: unknown) => change({ text: String(value) }),
      show: () => change({ is_visible: true }),
      hide: () => change({ is_visible: false }),
      enable: () => change({ is_active: true }),
      disable: () => change({ is_active: false }),
      showProgress: () => change({ is_progress_visible: true }),
      hideProgress: () => change({ is_progress_visible: false }),
      setParams(given: Given<ButtonState>) {
        const { text, color, text_color, position, is_visible, is_active, has_shine_effect } = given ?? {};
        // One message covers all the changes. Text and switches are checked for null, so an empty
        // text and `false` count as given, while an empty colour or position is ignored: `{ text:
        // '', color: '' }` clears the text and keeps the colour.
        return change({
          ...(text != null && { text: String(text) }),
          ...(color && { color }),
          ...(text_color && { text_color }),
          ...(position && { position }),
          ...(is_visible != null && { is_visible: !!is_visible }),
          ...(is_active != null && { is_active: !!is_active }),
          ...(has_shine_effect != null && { has_shine_effect: !!has_shine_effect }),
        });
      },
      onClick(handler: Callback) {
        on(clicked, handler);
        return button;
      },
      offClick(handler: Callback) {
        off(clicked, handler);
        return button;
      },
    };
    for (const [name, field] of Object.entries(FIELDS))
      Object.defineProperty(button, name, {
        enumerable: true,
        get: () => state[field],
        // The type of the present value decides the conversion: `isVisible = 1` stores true, `text
        // = 5` stores `5` as text.
        set: (value) => void change({ [field]: typeof state[field] === 'boolean' ? !!value : String(value) }),
      });
    return button;
  };

  const headerButton = (message: 'web_app_setup_back_button' | 'web_app_setup_settings_button', clicked: string) => {
    let visible = false;
    const button = {
      get isVisible() {
        return visible;
      },
      // Assigning posts a message even if nothing changes. `show` and `hide` assign too, so there
      // is one way to the window.
      set isVisible(value: boolean) {
        visible = !!value;
        post(message, { is_visible: visible });
      },
      show() {
        button.isVisible = true;
        return button;
      },
      hide() {
        button.isVisible = false;
        return button;
      },
      onClick(handler: Callback) {
        on(clicked, handler);
        return button;
      },
      offClick(handler: Callback) {
        off(clicked, handler);
        return button;
      },
    };
    return button;
  };

  // Returns an object that is declared below, which works because nothing calls this before the
  // page does. The return types written there keep the compiler from going in a circle.
  const vibrate = (data: FromPage['web_app_trigger_haptic_feedback']) => {
    post('web_app_trigger_haptic_feedback', data);
    return HapticFeedback;
  };
  const HapticFeedback = {
    impactOccurred: (style?: string): object => vibrate({ type: 'impact', impact_style: style || 'medium' }),
    notificationOccurred: (kind?: string): object => vibrate({ type: 'notification', notification_type: kind || 'success' }),
    selectionChanged: (): object => vibrate({ type: 'selection_change' }),
  };

  /* Storage on the device */

  const kept = () => new Map(Object.entries(record(parsed(local.get('__wy_cloud')))));
  // Reads the storage anew on each call, since another page of the same origin may have written
  // meanwhile. The callback runs before the method returns, with null in the place of an error.
  const cloud = (callback: Callback, change: (all: Map<string, string>) => unknown): object => {
    const all = kept();
    const result = change(all);
    call(callback, null, result);
    return CloudStorage;
  };
  const write = (callback: Callback, change: (all: Map<string, string>) => void): object =>
    cloud(callback, (all) => {
      change(all);
      // All keys share one entry, so each change rewrites the whole of it. `Object.fromEntries`
      // makes even `__proto__` an ordinary field, which survives writing and reading.
      local.set('__wy_cloud', JSON.stringify(Object.fromEntries(all)));
      // The callback hears true even if the browser refused the write, as the value is then held
      // in memory.
      return true;
    });
  const CloudStorage = {
    setItem: (key: string, value: unknown, callback?: Callback) => write(callback, (all) => all.set(String(key), String(value))),
    getItem: (key: string, callback?: Callback) => cloud(callback, (all) => all.get(String(key)) ?? ''),
    getItems: (keys: string[], callback?: Callback) =>
      cloud(callback, (all) => Object.fromEntries((keys ?? []).map((key) => [key, all.get(String(key)) ?? '']))),
    removeItem: (key: string, callback?: Callback) => write(callback, (all) => all.delete(String(key))),
    removeItems: (keys: string[], callback?: Callback) =>
      write(callback, (all) => {
        for (const key of keys ?? []) all.delete(String(key));
      }),
    getKeys: (callback?: Callback) => cloud(callback, (all) => [...all.keys()]),
  };

  /* Requests of the page */

  const inset = () => ({ top: 0, bottom: 0, left: 0, right: 0 });
  const nothing = () => {};

  // The fields are plain values that messages overwrite in place, so a page sees changes only by
  // reading them from this object again. The methods name `WebApp` instead of using `this`, so
  // pages may also call them detached.
  const WebApp = {
    __vantiro: true,
    initData,
    initDataUnsafe,
    version: params.tgWebAppVersion || '8.0',
    platform: params.tgWebAppPlatform || 'vantiro',
    colorScheme: 'dark',
    themeParams: launchTheme,
    isExpanded: true,
    isFullscreen: false,
    isActive: true,
    isClosingConfirmationEnabled: false,
    isVerticalSwipesEnabled: true,
    viewportHeight: innerHeight,
    viewportStableHeight: innerHeight,
    headerColor: launchTheme.header_bg_color || launchTheme.bg_color || '#000000',
    backgroundColor: launchTheme.bg_color || '#000000',
    bottomBarColor: launchTheme.secondary_bg_color || '#000000',
    safeAreaInset: inset(),
    contentSafeAreaInset: inset(),
    MainButton: bottomButton('web_app_setup_main_button', 'mainButtonClicked', 'Продолжить'),
    SecondaryButton: bottomButton('web_app_setup_secondary_button', 'secondaryButtonClicked', 'Отмена'),
    BackButton: headerButton('web_app_setup_back_button', 'backButtonClicked'),
    SettingsButton: headerButton('web_app_setup_settings_button', 'settingsButtonClicked'),
    HapticFeedback,
    CloudStorage,

    isVersionAtLeast: () => true,
    onEvent: on,
    offEvent: off,
    ready: () => post('web_app_ready'),
    expand() {
      post('web_app_expand');
      // Set at once, without waiting for the window. The next `viewport_changed` decides anew.
      WebApp.isExpanded = true;
    },
    close: () => post('web_app_close'),
    requestFullscreen: () => post('web_app_request_fullscreen'),
    exitFullscreen: () => post('web_app_exit_fullscreen'),
    sendData: (data: unknown) => post('web_app_data_send', { data: String(data) }),
    openLink: (url: unknown, options?: Given<{ try_instant_view: boolean }>) =>
      post('web_app_open_link', { url: String(url), try_instant_view: !!options?.try_instant_view }),
    openTelegramLink: (url: unknown) => post('web_app_open_tg_link', { path_full: String(url).replace(/^https?:\/\/[^/]*/i, '') }),
    openInvoice(url: unknown, callback?: Callback) {
      const [address] = String(url).split(/[?#]/);
      const slug = address.slice(address.lastIndexOf('/') + 1).replace(/^\$/, '');
      // The slug is part of the key, so different invoices can wait side by side.
      if (callback) waiting.set(`invoice ${slug}`, callback);
      post('web_app_open_invoice', { slug });
    },
    showPopup(given: Given<{ title: string; message: string; buttons: Partial<PopupButton>[] }>, callback?: Callback) {
      // Set even without a callback, so that the answer to this popup can't reach the callback of
      // an earlier one.
      waiting.set('popup', callback);
      // A missing or empty list still gives one button, so the popup can be closed.
      const buttons = given?.buttons?.length ? given.buttons : [{ type: 'close' }];
      post('web_app_open_popup', {
        title: given?.title || '',
        message: given?.message || '',
        buttons: buttons.map(({ id, type, text }, at) => ({ id: String(id ?? at), type: type || 'default', text: text || '' })),
      });
    },
    showAlert: (message: string, callback?: Callback) =>
      WebApp.showPopup({ message, buttons: [{ type: 'ok', id: 'ok' }] }, () => callback?.()),
    showConfirm(message: string, callback?: Callback) {
      const buttons = [
        { type: 'cancel', id: 'no' },
        { type: 'ok', id: 'ok' },
      ];
      // Only the id `ok` gives true. The other button and a popup closed without a choice give
      // false.
      WebApp.showPopup({ message, buttons }, (id: string | null) => callback?.(id === 'ok'));
    },
    readTextFromClipboard(callback?: Callback) {
      // The slice cuts off `0.` and leaves sixteen digits. The window repeats them in its answer,
      // which leads each text to the call that asked for it.
      const req_id = Math.random().toFixed(16).slice(2);
      waiting.set(`clipboard ${req_id}`, callback);
      post('web_app_read_text_from_clipboard', { req_id });
    },
    requestContact(callback?: Callback) {
      waiting.set('contact', callback);
      post('web_app_request_phone');
    },
    requestWriteAccess(callback?: Callback) {
      waiting.set('write access', callback);
      post('web_app_request_write_access');
    },
    showScanQrPopup(given: Given<{ text: string }>, callback?: Callback) {
      waiting.set('qr', callback);
      post('web_app_open_scan_qr_popup', { text: given?.text || '' });
    },
    closeScanQrPopup: () => post('web_app_close_scan_qr_popup'),
    switchInlineQuery: (query?: string, chat_types?: string[]) =>
      post('web_app_switch_inline_query', { query: query || '', chat_types: chat_types || [] }),
    shareToStory: nothing,
    shareMessage: nothing,
    setHeaderColor(color: string) {
      // A value with `#` is a colour. Anything else is sent as the name of a theme colour, such as
      // `secondary_bg_color`.
      post('web_app_set_header_color', String(color).startsWith('#') ? { color } : { color_key: color });
      WebApp.headerColor = color;
    },
    setBackgroundColor(color: string) {
      post('web_app_set_background_color', { color });
      WebApp.backgroundColor = color;
    },
    setBottomBarColor(color: string) {
      post('web_app_set_bottom_bar_color', { color });
      WebApp.bottomBarColor = color;
    },
    enableClosingConfirmation() {
      post('web_app_setup_closing_behavior', { need_confirmation: true });
      WebApp.isClosingConfirmationEnabled = true;
    },
    disableClosingConfirmation() {
      post('web_app_setup_closing_behavior', { need_confirmation: false });
      WebApp.isClosingConfirmationEnabled = false;
    },
    enableVerticalSwipes() {
      WebApp.isVerticalSwipesEnabled = true;
    },
    disableVerticalSwipes() {
      WebApp.isVerticalSwipesEnabled = false;
    },
    lockOrientation: nothing,
    unlockOrientation: nothing,
  };

  /* Messages from the window */

  const setStyle = (name: string, value: string): void => document.documentElement.style.setProperty(name, value);

  const takeTheme = (theme: Partial<ThemeParams>): void => {
    WebApp.themeParams = theme;
    // A missing colour counts as white. One that can't be read as a hexadecimal number gives
    // `NaN`, which becomes 0, so black.
    const ground = Number.parseInt(String(theme.bg_color || '#ffffff').replace('#', ''), 16) || 0;
    // The shifts take red, green and blue out of one number, and the weights follow how bright
    // each looks. For `#1c1c1e` these are 28, 28 and 30, which makes about 28 and so a dark
    // scheme.
    const brightness = 0.299 * (ground >> 16) + 0.587 * ((ground >> 8) & 255) + 0.114 * (ground & 255);
    WebApp.colorScheme = brightness < 128 ? 'dark' : 'light';
    // `bg_color` becomes `--tg-theme-bg-color`, which the page's styles can use.
    for (const [name, value] of Object.entries(theme)) setStyle(`--tg-theme-${name.replaceAll('_', '-')}`, value);
    setStyle('--tg-color-scheme', WebApp.colorScheme);
  };

  const takeHeight = (): void => {
    WebApp.viewportHeight = WebApp.viewportStableHeight = innerHeight;
    for (const name of ['--tg-viewport-height', '--tg-viewport-stable-height']) setStyle(name, `${innerHeight}px`);
  };

  // The keys are the messages that are understood. Any field may be missing, so the functions
  // supply defaults. They change `WebApp` first and call the page afterwards, so that its code
  // already finds the new values.
  const received: { [Name in keyof ToPage]: (data: Partial<ToPage[Name]>) => void } = {
    main_button_pressed: () => emit('mainButtonClicked'),
    secondary_button_pressed: () => emit('secondaryButtonClicked'),
    back_button_pressed: () => emit('backButtonClicked'),
    settings_button_pressed: () => emit('settingsButtonClicked'),
    theme_changed({ theme_params }) {
      takeTheme(theme_params ?? {});
      emit('themeChanged');
    },
    viewport_changed({ height, is_expanded, is_state_stable }) {
      // A height of 0 counts as missing, and the frame's own height is used.
      WebApp.viewportHeight = WebApp.viewportStableHeight = height || innerHeight;
      WebApp.isExpanded = !!is_expanded;
      emit('viewportChanged', { isStateStable: !!is_state_stable });
    },
    fullscreen_changed({ is_fullscreen }) {
      WebApp.isFullscreen = !!is_fullscreen;
      emit('fullscreenChanged');
    },
    invoice_closed({ slug, status }) {
      // Whoever opened the invoice hears first, then the listeners of the event.
      answer(`invoice ${slug}`, status);
      emit('invoiceClosed', { url: slug, status });
    },
    popup_closed({ button_id }) {
      // An empty id means the same as none: the popup was closed without a button.
      const id = button_id || null;
      answer('popup', id);
      emit('popupClosed', { button_id: id });
    },
    clipboard_text_received({ req_id, data = null }) {
      answer(`clipboard ${req_id}`, data);
      emit('clipboardTextReceived', { data });
    },
    phone_requested(data) {
      answer('contact', data.status === 'sent', data);
      emit('contactRequested', data);
    },
    write_access_requested(data) {
      answer('write access', data.status === 'allowed');
      emit('writeAccessRequested', data);
    },
    qr_text_received({ data }) {
      // The callback is only looked up, not removed, since one scanner can read several codes. It
      // ends the scan by returning exactly true.
      if (call(waiting.get('qr'), data) === true) WebApp.closeScanQrPopup();
      emit('qrTextReceived', { data });
    },
    scan_qr_popup_closed() {
      // Only now is the callback let go, without a call.
      waiting.delete('qr');
      emit('scanQrPopupClosed');
    },
  };

  addEventListener('message', ({ source, data }) => {
    if (source !== parent) return;
    // Takes JSON text as well as objects. Anything else gives an empty record, whose missing type
    // matches no entry below.
    const { eventType, eventData } = record(typeof data === 'string' ? parsed(data) : data);
    // Only own keys count, so a type like `toString` finds nothing. Null data become an empty
    // object, because the functions take fields from it.
    if (Object.hasOwn(received, eventType)) received[eventType as keyof ToPage]((eventData ?? {}) as never);
  });
  addEventListener('resize', takeHeight);

  // Keys pressed in the frame don't reach the window.
  addEventListener('keydown', ({ key, defaultPrevented }) => {
    // A page that has used the key itself, say to close its own dialog, prevents the default, and
    // the window then isn't told.
    if (key === 'Escape' && !defaultPrevented) post('web_app_escape');
  });

  /** The folder of this mini-app. Other bots' sites may be on the same host. */
  const home = /^\/b\/[^/]+\//.exec(location.pathname)?.[0] ?? '/';
  // If no storage outlives the page, the launch data are added to links and forms, but only to those of the mini-app's own pages.
  const takeAlong = (link: HTMLAnchorElement): void => {
    // On `/b/one/index.html` the folder is `/b/one/`, so a link to `/b/two/` is left alone. Asking
    // whether the session lasts is meaningful here, because launch data from the address have been
    // written to it at the start.
    if (!initData || session.lasts() || link.origin !== location.origin || !link.pathname?.startsWith(home)) return;
    // Such a link only scrolls within the open page, and more text behind its `#` would miss the
    // target. The same address without `#` loads the page again and does need the data.
    const isPart = link.href.includes('#') && link.pathname + link.search === location.pathname + location.search;
    if (isPart) return;
    // Names already in the link are skipped, so a second click doesn't add them twice. Parameters
    // of the page's own are not passed on.
    const known = Object.entries(params).filter(([name]) => name.startsWith('tgWebApp') && !link.hash.includes(name));
    const launch = known.map((pair) => pair.map(encodeURIComponent).join('='));
    // The link's own part stays in front: `#part` becomes `#part&tgWebAppData=…`, and the next
    // page skips the piece without `=`. The filter prevents a leading `&` where there was no part.
    link.hash = [link.hash.slice(1), ...launch].filter(Boolean).join('&');
  };
  addEventListener('click', ({ target }) => {
    // The click may hit an element inside the link. The browser follows the link after the
    // listeners have run, so it uses the changed address.
    const link = target instanceof Element && target.closest<HTMLAnchorElement>('a[href]');
    if (link) takeAlong(link);
  });
  addEventListener('submit', ({ target }) => {
    const form = target as HTMLFormElement;
    // Reads the attribute, because a field named `action` would hide the form's property of that
    // name.
    const href = form.getAttribute('action');
    if (!href) return;
    // A link that is never shown resolves the relative address and offers the origin, path and
    // hash that `takeAlong` works with.
    const link = Object.assign(document.createElement('a'), { href });
    takeAlong(link);
    form.setAttribute('action', link.href);
  });
  // For the developer of the page.
  if (!initData && parent !== window)
    console.warn(
      "WebApp.initData пуст. Если сюда ведёт код страницы, передайте данные запуска: location.href = 'next.html' + location.hash",
    );

  // Sets the scheme and the style variables from the launch data, so the page has its colours
  // before the window answers.
  takeTheme(launchTheme);
  takeHeight();
  const WebView = {
    initParams: params,
    // Pages may post any name here, past the typed `post`. The callback is accepted but not used.
    postEvent: (name: string, _callback?: Callback, data?: unknown) => send(name, data),
    onEvent: on,
    offEvent: off,
    receiveEvent: nothing,
  };
  // Extends an existing object, so what other scripts have put there stays, except `WebApp` and
  // `WebView`.
  host.Telegram = Object.assign(host.Telegram ?? {}, { WebApp, WebView });
  host.Vantiro = Object.assign(host.Vantiro ?? {}, { WebApp });
  post('iframe_ready', { reload_supported: true });
  post('web_app_request_theme');
  post('web_app_request_viewport');
})();
