/*
 * Opens a dialog prefilled with the start of a message and resolves to the part that the user
 * leaves there, or to null when nothing is left or the dialog is dismissed.
 */
import { LENGTHS } from '#common/limits';
import { standsIn } from '#common/messages/letters';
import type { Message } from '#common/types';
import { ApiError } from '#core/api';
import { modal } from '#kit/dialog';
import { $, html } from '#kit/html';

/** Lets the user choose a part of a message to quote; null when the dialog is closed. */
export const pickQuote = async ({ text = '' }: Message): Promise<string | null> =>
  (await modal({
    title: 'Цитировать',
    text: 'Оставьте только ту часть текста, которую хотите процитировать',
    html: html`<label class="field"><textarea rows="5" maxlength="${LENGTHS.quote}" placeholder=" ">${text.slice(0, LENGTHS.quote)}</textarea><span class="field-name">Цитата</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Ответить',
        cls: 'primary',
        // A field of nothing but spaces is trimmed to an empty string, which the final || turns
        // into null.
        collect: (dialog) => $<HTMLTextAreaElement>('textarea', dialog)!.value.trim(),
        async send(quote) {
          // Compares with the whole text, not only with the prefilled beginning. The throw keeps
          // the dialog open and shows the message.
          if (!standsIn(quote, text)) throw new ApiError('Таких слов в сообщении нет');
        },
      },
    ],
  })) || null;
