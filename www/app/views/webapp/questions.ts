import { quoted } from '#common/format';
import { own } from '#common/own';
import { sleep } from '#core/async';
import { confirmDlg, type DialogButton, modal } from '#kit/dialog';
import { askAlone, payInvoiceLink } from './invoice';
import { type Given, words } from './messages';
import type { Outcome } from './types';
import type { AppWindow } from './window';

/** Dialogs that a mini-app's page opens. However often it asks, the user must be able to close its window. */

/** After the user has declined, the page has to wait so many ms: the user may want to close the window. */
const ROOM = 1000;
/** With so many dialogs open or waiting, further ones count as declined. */
const MOST = 5;

const asked = new WeakMap<AppWindow, { open: number; until: number }>();

async function ask<T>(app: AppWindow, question: () => Promise<T>, away: T): Promise<T> {
  const now = asked.get(app) ?? { open: 0, until: 0 };
  asked.set(app, now);
  if (now.open >= MOST) return away;
  now.open++;
  try {
    while (now.until > Date.now()) await sleep(now.until - Date.now());
    const answer = app.signal.aborted ? away : await question();
    if (answer === away) now.until = Date.now() + ROOM;
    return answer;
  } finally {
    now.open--;
  }
}

const CAPTIONS: Record<string, string> = { ok: 'OK', close: 'Закрыть', cancel: 'Отмена' };
const LOOKS: Record<string, DialogButton['cls']> = { destructive: 'danger', ok: 'primary', default: 'primary' };

function popupButton(given: unknown): DialogButton {
  const { id, type, text } = Object(given) as Given;
  return { value: words(id), label: words(text) || (own(CAPTIONS, type) ?? 'OK'), cls: own(LOOKS, type) ?? 'secondary' };
}

/** Shows a popup of the page with up to three buttons. */
export async function popup(app: AppWindow, { title, message, buttons }: Given): Promise<void> {
  const shown = Array.isArray(buttons) ? buttons.slice(0, 3).map(popupButton) : [];
  const show = async () => {
    // Waits until no important question is open: a popup above it could make the user press twice at the same place.
    await askAlone(async () => {});
    if (app.signal.aborted) return null;
    return modal({
      title: (words(title) || app.bot.name).slice(0, 64),
      text: words(message).slice(0, 256),
      buttons: shown.length ? shown : [{ label: 'Закрыть', value: '', cls: 'secondary' }],
      // Only the page itself hears the answer, so a hasty one does no harm.
      unasked: false,
    });
  };
  app.send('popup_closed', { button_id: await ask(app, show, null) });
}

/** Reads the clipboard for the page, after asking the user: it may contain a password. */
export async function clipboard(app: AppWindow, { req_id }: Given): Promise<void> {
  const read = async () => {
    if (app.signal.aborted) return null;
    const words = `Приложение ${quoted(app.bot.name)} получит текст, который вы скопировали.`;
    const agreed = await confirmDlg('Вставить из буфера обмена?', words, 'Вставить', false, true);
    return agreed ? await navigator.clipboard.readText().catch(() => null) : null;
  };
  app.send('clipboard_text_received', { req_id, data: await ask(app, () => askAlone(read), null) });
}

/** Lets the user pay an invoice link of the bot. */
export const pay = (app: AppWindow, slug: string): Promise<Outcome> => ask(app, () => payInvoiceLink(slug, app.signal), 'cancelled');
