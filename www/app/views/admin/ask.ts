import { LENGTHS } from '#common/limits';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';

interface Question {
  title: string;
  text?: string;
  /** The label of the button that confirms. */
  button: string;
  /** Content between the text and the field, and below the field. */
  before?: Html;
  after?: Html;
  label?: string;
  /** The initial text of the field. */
  value?: string;
}

/** Asks for a reason before a sanction. Without one it resolves with an empty text, and with null only when the staff member cancels. */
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
