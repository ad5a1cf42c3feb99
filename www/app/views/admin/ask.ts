import { LENGTHS } from '#common/limits';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';

interface Question {
  title: string;
  text?: string;
  /** What the button says that goes on. */
  button: string;
  /** Between the text and the field, or beneath it. */
  before?: Html;
  after?: Html;
  label?: string;
  /** What stands in the field already. */
  value?: string;
}

/** Asks for the reason of something that hurts. None given is an empty one; only who doesn't go on gives null. */
export const askReason = ({ title, text, button, before, after, label = 'Причина', value }: Question): Promise<string | null> =>
  modal({
    title,
    text,
    html: html`${before}${field('reason', label, { max: LENGTHS.reason, value })}${after}`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: button, cls: 'danger', collect: (dialog) => $<HTMLInputElement>('[name="reason"]', dialog)!.value.trim() },
    ],
  });
