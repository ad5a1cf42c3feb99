/*
 * Ties the controls of bots around the field and under messages to the modules that draw and run
 * them, and handles two events of the service. Those listeners are registered once for the module
 * and not for a view, so the menu handler finds the affected conversations itself through
 * `openPages`.
 */
import { openLink } from '#components/links';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { modal } from '#kit/dialog';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { askBot, bringBack } from '../composer/askbot';
import { botActs, makeRoom, renderKeys, renderMenu } from '../composer/botkeys';
import type { Feature } from '../feature';
import { pressKey } from '../keyboards/inline';
import { openPages } from '../view';

/** The menu button, the reply keyboard and the buttons under messages of bots. */
export const feature: Feature = {
  fieldParts: [
    { key: 'botMenu', at: 'before', markup: html`<button class="c-menu" data-act="menu" hidden></button>`, draw: renderMenu },
    {
      key: 'keysToggle',
      at: 'after',
      markup: html`<button class="icon-btn" data-act="keys" aria-label="Клавиатура бота" hidden>${icon('keyboard')}</button>`,
    },
    { key: 'keys', at: 'under', markup: html`<div class="c-keys" data-moves hidden></div>`, draw: renderKeys },
  ],
  fieldActs: botActs,
  messageActs: {
    botKey: pressKey,
    viaBot: (view, { via_bot: bot }) => bot && askBot(view, bot.username),
  },
  onField: (view, field) =>
    field.addEventListener('input', () => {
      makeRoom(view);
      bringBack(view);
    }),
};

bus.on('ws:bot_answer', ({ bot = 'Бот', game, url, text, show_alert }) => {
  // `features/games.ts` opens these.
  if (game && url) return;
  // A link and a text may come together: the link opens first and the text is still shown. With a
  // link alone, the next check ends the handler.
  if (url) openLink(url, true);
  if (!text) return;
  if (show_alert) void modal({ title: bot, text, buttons: [{ label: 'OK', cls: 'primary' }] });
  else toast(text);
});

bus.on('ws:bot_menu', ({ bot_id, menu }) => {
  // The chats are copied into an array first, so the loop doesn't depend on what `upsertChat` does
  // to the map meanwhile.
  for (const { id, peer } of [...state.chats.values()]) if (peer?.id === bot_id) upsertChat({ id, peer: { ...peer, bot_menu: menu } });
  for (const view of openPages.values()) {
    const { peer } = view.chat;
    if (peer?.id !== bot_id) continue;
    // The open view refers to a chat object of its own, which needs the new menu before
    // `renderMenu` draws from the view.
    view.chat = { ...view.chat, peer: { ...peer, bot_menu: menu } };
    renderMenu(view);
  }
});
