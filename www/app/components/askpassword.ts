import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';

interface AskPasswordOptions {
  text?: string;
  label?: string;
  /** What the password allows. */
  button?: string;
  danger?: boolean;
  /** What the password is for. The dialog stays while it is refused. */
  send?(password: string): Promise<unknown>;
}

/** Has the user prove once more who they are; null when they'd rather not. */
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
