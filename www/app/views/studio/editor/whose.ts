import { quoted } from '#common/format';
import { modal } from '#kit/dialog';

/** Asks which text to keep, after another window has saved the same file. */
export const whoseText = (name: string): Promise<'mine' | 'other' | null> =>
  modal<'mine' | 'other'>({
    // The dialog may appear while the user is typing.
    unasked: true,
    title: 'Файл уже изменён',
    text: `Пока вы правили ${quoted(name)}, его сохранили в другом окне. Какой текст оставить?`,
    buttons: [
      { label: 'Сохранить мой', value: 'mine', cls: 'primary' },
      { label: 'Взять новый', value: 'other', cls: 'danger' },
      { label: 'Отмена', value: null },
    ],
  });
