import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';

interface AskPasswordOptions {
  text?: string;
  label?: string;
  button?: string;
  danger?: boolean;
  /** Uses the password. If it fails, the dialog stays open. */
  send?(password: string): Promise<unknown>;
}

/** Asks for the user's password. Null when they cancel. */
export const askPassword = (
  title: string,
  { text, label = 'Пароль', button = 'Далее', danger, send }: AskPasswordOptions = {},
): Promise<string | null> =>
  modal({
    title,
    text,
    html: field('password', label, { type: 'password', autocomplete: 'current-password' }),
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: button,
        cls: danger ? 'danger' : 'primary',
        collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value || null,
        send,
      },
    ],
  });
