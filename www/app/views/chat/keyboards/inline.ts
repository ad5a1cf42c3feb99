import { isKind } from '#common/messages/content';
import type { InlineButton, Message } from '#common/types';
import { openLink } from '#components/links';
import { api, requestKey } from '#core/api';
import { after } from '#core/async';
import { copyText } from '#kit/clipboard';
import { drawAlone, type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openWebApp, payInvoice } from '#screens';
import { askBot } from '../composer/askbot';
import type { ChatView } from '../view';
import { keyHtml } from './button';

/** The inline query that a button writes into the text field. An empty string is one, too. */
const queryOf = (key: InlineButton): string | undefined => key.switch_inline_query_current_chat ?? key.switch_inline_query;

function markOf(key: InlineButton): IconName | undefined {
  if (key.url) return 'link';
  if (key.web_app) return 'globe';
  if (key.copy_text) return 'copy';
  return queryOf(key) === undefined ? undefined : 'reply';
}

/** A key that pays, or leads somewhere, isn't the one that was there before, whatever both say. */
const leadsTo = ({ pay, url, web_app }: InlineButton): Html | false =>
  !!(pay || url || web_app) && html`data-does="${pay ? 'pay' : url ? 'url' : 'app'}"`;

/** The inline keyboard below a bot's message. */
export function keyboardHtml(message: Message): Html | null {
  const rows = message.reply_markup?.inline_keyboard;
  if (!rows?.length) return null;
  const row = (keys: InlineButton[], y: number) => {
    const shown = keys.map((key, x) => keyHtml(key, html`data-act="botKey" data-at="${y},${x}" ${leadsTo(key)}`, markOf(key)));
    return !!keys.length && html`<div>${shown}</div>`;
  };
  return drawAlone(() => html`<div class="ikb">${rows.map(row)}</div>`);
}

/** Runs the action of a pressed button. A button with several gets the first that matches here. */
export async function pressKey(view: ChatView, message: Message, pressed: HTMLElement): Promise<void> {
  const { id, sender, via_bot: via, reply_markup: markup } = message;
  const [y, x] = pressed.dataset.at!.split(',').map(Number);
  const key = markup?.inline_keyboard?.[y]?.[x];
  if (!key) return;
  const { url, web_app: app, copy_text: copy, pay, callback_data: data } = key;
  const bot = sender?.is_bot ? sender : via;
  const query = queryOf(key);
  haptic(8);
  // The bot may have changed the key under the finger.
  if (url) return openLink(url, true);
  if (app)
    return void openWebApp({
      // Through a forwarded or inline message, these buttons may belong to another bot than the sender.
      botId: markup._bot ?? via?.id ?? sender?.id ?? 0,
      url: app.url,
      chatId: view.id,
      source: 'inline',
    });
  if (copy) return void copyText(copy.text);
  if (pay && isKind(message, 'invoice') && message.media) {
    if (message.media.status === 'paid') return void toast('Счёт уже оплачен');
    return payInvoice(message.media.invoice_id ?? 0, message.media);
  }
  if (query !== undefined) return bot?.username ? askBot(view, bot.username, query) : undefined;
  if (!data) return;
  pressed.classList.add('busy');
  try {
    // The bot may sell something on this press, so it must not count twice: `once` keeps the client from repeating the
    // request, and the key makes a repetition by the browser harmless.
    await api.post(`/api/messages/${id}/callback`, { data, key: requestKey() }, { once: true });
  } finally {
    after(600, () => pressed.classList.remove('busy'));
  }
}
