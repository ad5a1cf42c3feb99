import { quoted } from '#common/format';
import { own } from '#common/own';
import { openLink, openMention, routeOf } from '#components/links';
import { api, parseJson } from '#core/api';
import { resender } from '#core/net/resend';
import { showError } from '#kit/actions';
import { $ } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openInvite } from '#screens';
import { type FromPage, type Given, words } from './messages';
import { clipboard, pay, popup } from './questions';
import { toHex } from './theme';
import type { AppWindow } from './window';

type Answer = (app: AppWindow, given: Given) => unknown;

const IMPACTS: Record<string, number> = { light: 8, medium: 15, heavy: 30, rigid: 20, soft: 10 };

function vibration({ type, impact_style, notification_type }: Given): number | number[] {
  if (type === 'impact') return own(IMPACTS, impact_style) ?? 15;
  if (type === 'notification') return notification_type === 'error' ? [20, 60, 20] : 25;
  return 5;
}

/** Colours a part of the window. Its text gets a colour that stays readable. */
function paint({ el }: AppWindow, part: string, colour: unknown): void {
  if (typeof colour !== 'string' || !/^#[\da-f]{3,8}$/i.test(colour)) return;
  const painted = $(part, el)!;
  painted.style.background = colour;
  const ground = Number.parseInt(toHex(getComputedStyle(painted).backgroundColor, '#000000').slice(1), 16);
  const bright = 0.299 * (ground >> 16) + 0.587 * ((ground >> 8) & 255) + 0.114 * (ground & 255) > 140;
  painted.dataset.theme = bright ? 'light' : 'dark';
}

/** Opens a person or chat by username and closes the window. */
function toName({ close }: AppWindow, name: string): void {
  void openMention(name);
  close();
}

function insideLink(app: AppWindow, { path_full }: Given): void {
  const path = words(path_full).replace(/^\/+/, '');
  if (path.startsWith('+')) {
    void openInvite(path.slice(1), true);
    return app.close();
  }
  const name = /^[a-z]\w{2,31}$/i.exec(path.split(/[/?#]/, 1)[0])?.[0];
  if (name) toName(app, name);
}

/** A page can open a link only every so many ms: the user needs time to close its window. */
const BETWEEN_LINKS = 1000;
const linked = new WeakMap<AppWindow, number>();

function webLink(app: AppWindow, { url }: Given): unknown {
  const address = words(url);
  if (!/^https?:\/\//i.test(address) || Date.now() - (linked.get(app) ?? 0) < BETWEEN_LINKS) return;
  linked.set(app, Date.now());
  const route = routeOf(address);
  if (route.to === 'name') return toName(app, route.code);
  if (route.to === 'invoice') return pay(app, route.code);
  openLink(address, true);
}

const sending = new WeakSet<AppWindow>();
const resend = resender();

/** Sends the page's data to the bot, only once. */
async function sendData(app: AppWindow, given: Given): Promise<void> {
  if (app.source !== 'keyboard' || sending.has(app)) return;
  sending.add(app);
  const sent = { query_id: app.query_id, data: words(given.data) };
  try {
    await resend(sent, (key) => api.post('/api/webapp/data', { ...sent, key }, { once: true }));
    app.close();
  } finally {
    sending.delete(app);
  }
}

/** So many characters of a query fit into the toast. */
const SHOWN = 64;
let hint: (() => void) | undefined;

/**
 * Explains how to use the bot in other chats. Further calls replace the toast, and long queries are cut, so that a
 * page can't cover the screen with it.
 */
function hintInline({ bot }: AppWindow, { query }: Given): void {
  hint?.();
  hint = toast(`Откройте чат и введите @${bot.username} ${words(query).slice(0, SHOWN)}`);
}

const theme: Answer = (app) => app.send('theme_changed', { theme_params: app.theme });
const fullscreen =
  (is_fullscreen: boolean): Answer =>
  (app) => {
    app.setFullscreen(is_fullscreen);
    app.send('fullscreen_changed', { is_fullscreen });
  };

/** The handlers for the page's messages. Messages without one are ignored. */
const ANSWERS: { [Name in keyof FromPage]?: Answer } = {
  iframe_ready: theme,
  web_app_request_theme: theme,
  web_app_request_viewport: ({ send, frame }) =>
    send('viewport_changed', { height: frame.clientHeight, is_state_stable: true, is_expanded: true }),
  web_app_ready: ({ uncover }) => uncover(),
  web_app_close: ({ close }) => close(),
  web_app_escape: ({ leave }) => leave(),
  web_app_request_fullscreen: fullscreen(true),
  web_app_exit_fullscreen: fullscreen(false),
  web_app_setup_main_button: (app, state) => app.setButton('main', state),
  web_app_setup_secondary_button: (app, state) => app.setButton('sec', state),
  web_app_setup_back_button: (app, { is_visible }) => app.setBack(!!is_visible),
  web_app_setup_settings_button(app, { is_visible }) {
    app.hasSettings = !!is_visible;
  },
  web_app_setup_closing_behavior(app, { need_confirmation }) {
    app.confirms = !!need_confirmation;
  },
  web_app_set_header_color: (app, { color, color_key }) =>
    paint(app, '.webapp-head', color || app.theme[color_key === 'secondary_bg_color' ? color_key : 'bg_color']),
  web_app_set_background_color: (app, { color }) => paint(app, '.webapp-body', color),
  web_app_set_bottom_bar_color: (app, { color }) => paint(app, '.webapp-foot', color),
  web_app_trigger_haptic_feedback: (_, given) => haptic(vibration(given)),
  web_app_open_link: webLink,
  web_app_open_tg_link: insideLink,
  async web_app_open_invoice(app, given) {
    const slug = words(given.slug);
    app.send('invoice_closed', { slug, status: await pay(app, slug) });
  },
  web_app_data_send: sendData,
  web_app_open_popup: popup,
  web_app_read_text_from_clipboard: clipboard,
  web_app_request_write_access: ({ send }) => send('write_access_requested', { status: 'allowed' }),
  web_app_request_phone: ({ send }) => send('phone_requested', { status: 'cancelled' }),
  web_app_switch_inline_query: hintInline,
};

/** How many messages of a page are handled in a second, and for how many ms of it. Games send a few with each frame. */
const MOST = 300;
const LONGEST = 200;
/** A page that sends so many in a second slows down everything else, even if nobody reads them. */
const FLOOD = 5000;

/** Handles messages from the mini-app's page until its window closes. Messages from other windows are ignored. */
export function listen(app: AppWindow): void {
  const receive = async (data: unknown): Promise<void> => {
    const { eventType, eventData } = Object(typeof data === 'string' ? parseJson(data) : data) as Given;
    try {
      await own<Answer | undefined>(ANSWERS, eventType)?.(app, Object(eventData ?? {}));
    } catch (error) {
      showError(error);
    }
  };
  let second = { since: 0, messages: 0, spent: 0 };
  const take = (event: MessageEvent): void => {
    if (!event.source || event.source !== app.frame.contentWindow) return;
    const now = performance.now();
    if (now - second.since > 1000) second = { since: now, messages: 0, spent: 0 };
    if (++second.messages > FLOOD) {
      app.close();
      toast(`Приложение ${quoted(app.bot.name)} закрыто: оно мешало работе Vantiro`, 4000);
    } else if (second.messages <= MOST && second.spent < LONGEST) {
      // The browser unpacks a message when its data are read, so a large one takes its time here, too.
      void receive(event.data);
      second.spent += performance.now() - now;
    }
  };
  addEventListener('message', take, { signal: app.signal });
}
