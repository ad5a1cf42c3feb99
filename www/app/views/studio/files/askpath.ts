import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { tidy } from './paths';

interface Options {
  title: string;
  value: string;
  label: string;
  /** The path that stands for no answer. */
  none: string;
  /** Does what the path is for. What is refused can be mended in the dialog. */
  send(path: string): Promise<unknown>;
}

/** Asks for a path in the project, and answers it once `send` is through; null without one. */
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
