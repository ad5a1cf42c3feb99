import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { tidy } from './paths';

interface Options {
  title: string;
  value: string;
  label: string;
  /** A path that counts as no answer. */
  none: string;
  /** Uses the path. If it rejects, the dialog stays open for a correction. */
  send(path: string): Promise<unknown>;
}

/** Asks for a path in the project. Resolves with it after `send` has succeeded; null when the user cancels. */
export function askPath({ title, value, label, none, send }: Options): Promise<string | null> {
  return modal({
    title,
    html: field('path', label, { value, plain: true }),
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Готово',
        cls: 'primary',
        collect(dialog) {
          const path = tidy($<HTMLInputElement>('input', dialog)!.value);
          return path && path !== none ? path : null;
        },
        send,
      },
    ],
  });
}
