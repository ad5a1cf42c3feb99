/*
 * Opens a bot's page in a sandboxed iframe, inside a panel above the current screen. An opening
 * first closes the window that is still open, then asks the server and the feature lookup in
 * parallel, and builds the panel and frame once both have answered. One AppWindow object carries
 * the state: the menu and the bridge get the same object, and a reload changes it in place. The
 * panel's signal ties timers and late answers to the window's life.
 */
import type { AppOpening, AppWanted } from '#common/records/webapp';
import { api } from '#core/api';
import { after, ignore } from '#core/async';
import { isForeign } from '#core/net/foreign';
import { checkUser, record, text } from '#core/records';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { forgetVisited } from '#kit/backgesture';
import { confirmDlg } from '#kit/dialog';
import { during } from '#kit/during';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { vb } from '#kit/names';
import { stillWanted } from '#kit/pages';
import { openPanel } from '#kit/panel';
import { haptic } from '#kit/touch';
import { launchAddress } from './address';
import { listen } from './bridge';
import { type ButtonGiven, drawBtn, type Kind } from './buttons';
import { type Features, featuresOf } from './features';
import type { ThemeParams, ToPage } from './messages';
import { more } from './more';
import { themeParams } from './theme';
import type { AppOptions } from './types';
import './webapp.css';

/** The window of a mini-app, for `bridge.ts`. */
export interface AppWindow extends Pick<AppOpening, 'bot' | 'query_id' | 'url'>, Pick<Features, 'held'> {
  source: string;
  theme: ThemeParams;
  el: HTMLElement;
  signal: AbortSignal;
  /**
   * A reload puts another element here, so read it from the window at each use instead of keeping
   * a reference.
   */
  frame: HTMLIFrameElement;
  /** The user has to confirm before the window closes. */
  confirms: boolean;
  /** The page has its own settings, so the menu shows them. */
  hasSettings: boolean;
  send<Name extends keyof ToPage>(name: Name, ...data: ToPage[Name] extends Record<string, never> ? [] : [ToPage[Name]]): void;
  /** Reloads the page. */
  reload(): Promise<void>;
  /** Shows the page after it has loaded. */
  uncover(): void;
  setButton(kind: Kind, state: ButtonGiven): void;
  setBack(visible: boolean): void;
  setFullscreen(on: boolean): void;
  /** Closes the window without a question. */
  close(): void;
  /** Closes the window for the user, who may have to confirm. */
  leave(): void;
}

export interface AppHandle {
  /** Asks the user if the page wants that, unless `force` is set. */
  close(force?: boolean): void;
}

let current: AppHandle | null = null;

const checkOpening = record<AppOpening>({ url: text, init_data: text, bot: checkUser, query_id: text }, ['url', 'bot'], {
  init_data: '',
  query_id: '',
});

/** After so many ms without a reaction, a spinner shows. */
const SLOW = 200;

/** Opens a bot's mini-app above the current screen. An open one is closed. */
export async function openWebApp(options: AppOptions): Promise<AppHandle | undefined> {
  const { botId, url = null, chatId = null, source = 'link', buttonText = '', startParam = '' } = options;
  // Forced, so the old page's wish for a confirmation is ignored. It is closed before the request,
  // so it is gone even if the new opening fails.
  current?.close(true);
  // Has to be taken before the await. If it says no once the answers are in, they are dropped and
  // the caller gets undefined.
  const wanted = stillWanted();
  const asked: AppWanted = { bot_id: botId, url, chat_id: chatId, source, button_text: buttonText, start_param: startParam };
  const answers = Promise.all([api.post('/api/webapp/open', asked, { as: checkOpening }), featuresOf(botId)]);
  // The spinner follows the same promise, so nothing is requested twice. An answer after 150 ms
  // cancels the timer in the finally block, and no spinner shows. The rejection is ignored here
  // because the catch below already reports it.
  const soon = after(SLOW, () => void during('Открываем приложение…', () => answers).catch(ignore));
  try {
    const [opening, features] = await answers;
    if (wanted()) return (current = show(opening, features, source, startParam));
  } catch (error) {
    showError(error);
  } finally {
    soon();
  }
  return undefined;
}

/**
 * With scripts allowed, a page of the embedding origin that also had allow-same-origin could reach
 * its own iframe element and remove the sandbox. So newFrame adds that token only where
 * isForeign(url) holds.
 */
const SANDBOX = 'allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads';

function show({ url, init_data, bot, query_id }: AppOpening, features: Features, source: string, startParam: string): AppHandle {
  const theme = themeParams();
  // Computed once for the window, so a reload starts from the same address, with the same init
  // data and theme.
  const address = launchAddress({ url, init_data, theme, startParam });
  const newFrame = (allow: string): HTMLIFrameElement =>
    h<HTMLIFrameElement>(html`
      <iframe title="${bot.name}" sandbox="${SANDBOX}${isForeign(url) && ' allow-same-origin'}" allow="${allow}" referrerpolicy="strict-origin" src="${address}"></iframe>`);
  const el = h(html`
    <section class="webapp">
      <header class="webapp-head">
        <button class="icon-btn" data-act="close" aria-label="Закрыть">${icon('close')}</button>
        <button class="icon-btn" data-act="back" aria-label="Назад" hidden>${icon('back')}</button>
        <span class="grow">${avatar(bot, 30)}<span class="grow"><span class="line"><b class="name">${bot.name}</b>${vb(bot)}</span><small class="name">${URL.canParse(url) && new URL(url).host}</small></span></span>
        <button class="icon-btn" data-act="more" aria-label="Ещё">${icon('more')}</button>
      </header>
      <div class="webapp-body"><div class="webapp-cover"><i class="spin"></i>Загрузка приложения…</div></div>
      <footer class="webapp-foot" hidden><button class="btn" data-act="sec" hidden></button><button class="btn primary" data-act="main" hidden></button></footer>
    </section>`);
  el.ariaLabel = bot.name;
  const part = <E extends HTMLElement>(selector: string) => $<E>(selector, el)!;
  const cover = part('.webapp-cover');

  const panel = openPanel(el, {
    leave: 250,
    // Reads app, which is declared further down. That works because the panel asks only when the
    // user leaves, after show() has finished.
    mayLeave: () =>
      app.confirms
        ? confirmDlg('Закрыть приложение?', 'Изменения могут не сохраниться.', 'Закрыть', true).then((agreed) => !!agreed)
        : null,
    onClose: () => {
      // A newer window may be current by the time this one has closed, and its handle must stay.
      if (current === handle) current = null;
    },
  });
  const { signal, close } = panel;
  forgetVisited(signal);
  const handle: AppHandle = { close: (force) => (force ? close() : panel.dismiss()) };

  const app: AppWindow = {
    bot,
    query_id,
    url,
    source,
    theme,
    el,
    signal,
    close,
    leave: panel.dismiss,
    frame: newFrame(features.allow),
    held: features.held,
    confirms: false,
    hasSettings: false,
    // Data that is left out is sent as an empty object, so a press of the back button posts
    // {"eventType":"back_button_pressed","eventData":{}}. A frame sandboxed without
    // allow-same-origin has an opaque origin, which no target but the asterisk matches. While a
    // frame is detached it has no contentWindow, and the message is dropped.
    send: (eventType, eventData: object = {}) => app.frame.contentWindow?.postMessage(JSON.stringify({ eventType, eventData }), '*'),
    async reload() {
      const { allow, held } = await featuresOf(bot.id);
      // The window may have closed while the features were loading, and then no new frame may
      // start.
      if (signal.aborted) return;
      // Each reload gets a new frame: in the same one, every reload would add an entry to the browser's history.
      app.frame.remove();
      app.frame = newFrame(allow);
      app.held = held;
      // The reloaded page has to set these again.
      app.confirms = app.hasSettings = false;
      app.setBack(false);
      for (const kind of ['main', 'sec'] as const) app.setButton(kind, {});
      start();
    },
    // Several timers may call this. Removing a detached element does nothing, so later calls are
    // harmless, but a cover that is gone doesn't come back on a reload.
    uncover: () => cover.remove(),
    setButton(kind, state) {
      drawBtn(part<HTMLButtonElement>(`[data-act="${kind}"]`), state, kind, theme);
      // The footer shows as long as one of its buttons lacks the hidden attribute, so this has to
      // run after the button is drawn.
      part('.webapp-foot').hidden = !$('.webapp-foot > :not([hidden])', el);
    },
    setBack(visible) {
      // Back and close take turns: exactly one of them is visible after each call.
      part('[data-act="back"]').hidden = !visible;
      part('[data-act="close"]').hidden = visible;
    },
    setFullscreen: (on) => void el.classList.toggle('full', on),
  };

  // Used for the first frame and for each reloaded one. The listeners are attached before the
  // frame enters the document, because that is what starts the loading.
  const start = () => {
    app.frame.addEventListener('load', () => after(400, app.uncover, signal));
    app.frame.addEventListener('expelled', close);
    part('.webapp-body').prepend(app.frame);
  };
  start();
  // Uncovers a page whose load event is late or doesn't come. It counts from the opening and isn't
  // started again by a reload.
  after(6000, app.uncover, signal);

  const pressed = (name: 'main_button_pressed' | 'secondary_button_pressed') => () => {
    haptic(8);
    app.send(name);
  };
  onActs(el, {
    close: panel.dismiss,
    back: () => app.send('back_button_pressed'),
    main: pressed('main_button_pressed'),
    sec: pressed('secondary_button_pressed'),
    more: () => more(app),
  });

  // The frame loads asynchronously, so nothing from its page can arrive before this call, although
  // the frame is already in the document.
  listen(app);
  return handle;
}
