import type { InlineButton, Message } from '#common/types';
import { state } from '#core/state';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { passPress } from '#kit/press';
import { actionSheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { openWebApp } from '#screens';
import { keyHtml } from '../keyboards/button';
import { sendText } from '../sending/send';
import type { ChatView } from '../view';

/** The actions of the bot's menu button and of its reply keyboard. */
export const botActs = (view: ChatView) => ({
  menu: () => void openMenu(view),
  keys: () => toggleKeys(view),
  key: (pressed: HTMLElement) => pressKey(view, pressed),
});

const menuOf = ({ chat }: ChatView) => {
  const bot = chat.type === 'private' && chat.peer?.is_bot ? chat.peer : null;
  return {
    app: bot?.bot_menu?.type === 'web_app' ? { ...bot.bot_menu, botId: bot.id } : null,
    commands: bot?.bot_commands ?? [],
  };
};

/** Draws the menu button, which opens the bot's application, or else its commands. */
export function renderMenu(view: ChatView): void {
  const { app, commands } = menuOf(view);
  const label = app ? app.text || 'Открыть' : 'Меню';
  const pictured = /\p{Extended_Pictographic}/u.test(label);
  const content = html`${!pictured && icon(app ? 'globe' : 'cmd', 18)}<span class="name">${label}</span>`;
  fill(view.$('.c-menu')!, app || commands.length ? content : html``);
  makeRoom(view);
}

/** Hides the menu button while the field has a text. */
export function makeRoom(view: ChatView): void {
  const menu = view.$('.c-menu')!;
  menu.hidden = !menu.childNodes.length || !!view.ta?.value.trim();
}

async function openMenu(view: ChatView): Promise<void> {
  const { app, commands } = menuOf(view);
  haptic(8);
  if (app) return void openWebApp({ botId: app.botId, chatId: view.id, source: 'menu' });
  const items = commands.map(({ command, description }) => ({ label: `/${command}`, sub: description, icon: 'cmd' as const }));
  const picked = await actionSheet(items, 'Команды бота');
  if (picked) await sendText(view, picked);
}

/** The newest message that brings a reply keyboard, unless a later one has removed it. */
export function keyboardOf(chatId: number): Message | null {
  const decides = ({ sender, reply_markup: markup }: Message) => sender?.is_bot && (markup?.keyboard || markup?.remove_keyboard);
  const message = state.msgs.get(chatId)?.findLast(decides);
  return message?.reply_markup?.remove_keyboard ? null : (message ?? null);
}

const keysOf = (message: Message | null | undefined): InlineButton[][] =>
  (message?.reply_markup?.keyboard ?? []).filter((row) => row.length);

/** The message whose reply keyboard is drawn. */
const shown = new WeakMap<ChatView, Message | null>();

/** Draws the reply keyboard. A new keyboard opens by itself; one that the user has closed stays closed. */
export function renderKeys(view: ChatView): void {
  const area = view.$('.c-keys');
  // The loaded messages end before the newest one, so the current keyboard isn't known.
  if (!area || state.partial.has(view.id)) return;
  const message = keyboardOf(view.id);
  shown.set(view, message);
  const rows = keysOf(message);
  view.$('[data-act="keys"]')!.hidden = !rows.length;
  const mark = rows.length ? String(message?.id) : '';
  if ((area.dataset.of ?? '') === mark) return;
  area.dataset.of = mark;
  area.hidden = !rows.length;
  const key = (one: InlineButton, row: number, at: number) =>
    keyHtml(one, html`data-act="key" data-at="${row},${at}"`, one.web_app && 'globe');
  const before = $(':scope > .ikb', area);
  fill(area, html`<div class="ikb">${rows.map((keys, row) => html`<div>${keys.map((one, at) => key(one, row, at))}</div>`)}</div>`);
  // Many bots send the same keyboard with every message: a press in progress goes on with the new button.
  passPress(before, $(':scope > .ikb', area));
}

export function toggleKeys(view: ChatView, open = !!view.$('.c-keys')?.hidden): void {
  view.$('.c-keys')!.hidden = !open;
}

function pressKey(view: ChatView, pressed: HTMLElement): void {
  const message = shown.get(view);
  const [row, at] = pressed.dataset.at!.split(',').map(Number);
  const key = keysOf(message)[row]?.[at];
  if (!message || !key) return;
  if (key.web_app) {
    const { url } = key.web_app;
    return void openWebApp({ botId: message.sender!.id, url, chatId: view.id, source: 'keyboard', buttonText: key.text });
  }
  void sendText(view, key.text);
  if (message.reply_markup?.one_time_keyboard) toggleKeys(view, false);
}
