/*
 * Turns the button parameters of a bot's call into the markup that a message carries.
 * `keyboardFrom` picks between inline buttons, a keyboard and its removal, then hands the rows to
 * `inlineRows` or `keyboardRows`. Both go through `rowsFrom`, which checks the row limits and
 * builds each button from its text, look and action. Undefined means that the call leaves buttons
 * alone, which differs from an empty list.
 */
import { quoted } from '#common/format';
import type { InlineButton, ReplyMarkup } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { webAddress } from '../bots/mine';
import { textOf } from './values';

/** Buttons below messages, and keyboards below the text field. */

const STYLES = ['primary', 'success', 'danger', 'warning', 'secondary', 'dark', 'light'];
const EFFECTS = ['pulse', 'shine', 'glow', 'bounce', 'shake', 'rainbow'];

const MOST_ROWS = 50;
const MOST_IN_ROW = 8;

const oneOf = (value: unknown, known: string[]): string | undefined => known.find((one) => one === value);
/**
 * Takes six hex digits only: `#1a2B3c` passes, `#fff` and `red` become undefined.
 */
const colour = (value: unknown): string | undefined => (typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value : undefined);

/** The look of a button. Unknown values are ignored. */
const lookOf = ({ style, color, color2, effect, icon }: Body): Partial<InlineButton> => ({
  style: oneOf(style, STYLES),
  color: colour(color),
  color2: colour(color2),
  effect: oneOf(effect, EFFECTS),
  icon: check.text(icon, 'Значок кнопки', 16) || undefined,
});

/**
 * Accepts both `{ text: 'x' }` and a plain `'x'`. Falsy values come back as they are, so the
 * caller's truth test skips them.
 */
const fieldOf = (value: unknown, name: string): unknown => (value && typeof value === 'object' ? (value as Body)[name] : value);

/** The action of a button, in the short form or in that of bot libraries. Only the first one counts. */
function actionOf(sent: Body): Partial<InlineButton> {
  const data = sent.callback_data ?? sent.data;
  const copied = fieldOf(sent.copy_text ?? sent.copy, 'text');
  const app = fieldOf(sent.web_app ?? sent.webApp, 'url');
  if (sent.url) return { url: webAddress(sent.url, 'Ссылка кнопки') };
  if (app) return { web_app: { url: webAddress(app, 'Мини-приложение') } };
  if (copied) return { copy_text: { text: check.text(copied, 'Текст для копирования', 256, 1) } };
  if (sent.pay === true) return { pay: true };
  // Only the type is tested, so an empty query still counts as an action here.
  for (const name of ['switch_inline_query', 'switch_inline_query_current_chat'] as const)
    if (typeof sent[name] === 'string') return { [name]: check.text(sent[name], 'Запрос кнопки', 256) };
  // Only undefined means no data, so a `data` of 0 still makes a button. The empty object is what
  // `inlineRows` tests for.
  return data === undefined ? {} : { callback_data: check.text(textOf(data), 'Данные кнопки', 256, 1) };
}

function rowsFrom(value: unknown, make: (button: Body, text: string) => InlineButton): InlineButton[][] {
  const rows = check.list(value, 'Ряды кнопок', MOST_ROWS).map((row) =>
    // A single button counts as a row.
    check.list(Array.isArray(row) ? row : [row], 'Кнопки в ряду', MOST_IN_ROW).map((button) => {
      const sent = typeof button === 'string' ? { text: button } : check.fields(button, 'Кнопка');
      return make(sent, check.text(sent.text, 'Текст кнопки', 100, 1));
    }),
  );
  // Empty rows vanish, so `[[]]` gives `[]`, which `keyboardFrom` takes as removal of a keyboard.
  return rows.filter((row) => row.length);
}

const inlineRows = (value: unknown): InlineButton[][] =>
  rowsFrom(value, (sent, text) => {
    const action = actionOf(sent);
    if (!Object.keys(action).length) refuse(400, `Кнопка ${quoted(text)} ничего не делает: нужны data, url, copy, webApp или pay`);
    return { text, ...lookOf(sent), ...action };
  });

/** Buttons of a keyboard send their text or open a mini-app. */
const keyboardRows = (value: unknown): InlineButton[][] =>
  rowsFrom(value, (sent, text) => {
    // Passes on nothing but the mini-app, so a `url` or `data` on such a button is ignored instead
    // of refused.
    const { web_app } = actionOf({ web_app: sent.web_app ?? sent.webApp });
    return { text, ...lookOf(sent), ...(web_app && { web_app }) };
  });

/** The buttons in a call. Undefined if it doesn't mention any. */
export function keyboardFrom(params: Body): ReplyMarkup | undefined {
  const { buttons, keyboard } = params;
  const sent = typeof params.reply_markup === 'string' ? parsed(params.reply_markup) : params.reply_markup;
  const markup = sent ? check.fields(sent, 'Кнопки') : {};
  const inline = markup.inline_keyboard ?? buttons;
  const rows = markup.keyboard ?? keyboard;
  // Inline buttons win over a keyboard. An empty array is truthy and gives `{ inline_keyboard: []
  // }`, which is how an edit clears buttons.
  if (inline) return { inline_keyboard: inlineRows(inline) };
  // Has to come before the test of `rows`: null and false would otherwise look like a call without
  // a keyboard.
  if (markup.remove_keyboard === true || keyboard === null || keyboard === false) return { remove_keyboard: true };
  if (!rows) return undefined;
  const keys = keyboardRows(rows);
  return keys.length ? { keyboard: keys, one_time_keyboard: markup.one_time_keyboard === true || undefined } : { remove_keyboard: true };
}

/** In forms, the markup is a JSON text. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return refuse(400, 'Кнопки: неверные данные');
  }
}
