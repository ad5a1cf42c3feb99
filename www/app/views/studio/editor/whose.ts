import { quoted } from '#common/format';
import { modal } from '#kit/dialog';

/** Another window has saved a file since the user began to change it. Asks which text is to stay. */
export const whoseText = (name: string): Promise<'mine' | 'other' | null> =>
  modal<'mine' | 'other'>({
    // It may come up while somebody types on.
    unasked: true,
    title: 'Файл уже изменён',
    text: `Пока вы правили ${quoted(name)}, его сохранили в другом окне. Какой текст оставить?`,
    buttons: [
      { label: 'Сохранить мой', value: 'mine', cls: 'primary' },
      { label: 'Взять новый', value: 'other', cls: 'danger' },
      { label: 'Отмена', value: null },
    ],
  });
