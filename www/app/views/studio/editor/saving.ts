import { ApiError, api } from '#core/api';
import { quoted } from '#core/format';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { toast } from '#kit/toast';
import { base } from '../files/paths';
import type { EditorTab, Studio } from '../studio';
import type { FileAnswer } from '../types';
import { read } from './reading';

/** What is wrong with a text that has to be JSON. */
function faultOf({ path, text }: EditorTab): string | null {
  if (!/\.json$/i.test(path)) return null;
  try {
    JSON.parse(text ?? '');
    return null;
  } catch (error) {
    return (error as Error).message;
  }
}

/**
 * Gives the function that saves a file and answers whether that went well. `take` shows a text of another window in place of the
 * user's own, when they choose it.
 */
export function saver(studio: Studio, take: (tab: EditorTab, content: Partial<EditorTab>) => void, onSaved: () => void) {
  /** A file that another window has changed isn't overwritten without a word. */
  const settle = async (tab: EditorTab): Promise<boolean> => {
    const choice = await modal<'mine' | 'other'>({
      // It may come up while somebody types on.
      unasked: true,
      title: 'Файл уже изменён',
      text: `Пока вы правили ${quoted(base(tab.path))}, его сохранили в другом окне. Какой текст оставить?`,
      buttons: [
        { label: 'Сохранить мой', value: 'mine', cls: 'primary' },
        { label: 'Взять новый', value: 'other', cls: 'danger' },
        { label: 'Отмена', value: null },
      ],
    });
    if (choice === 'other') await read(studio, tab).then((content) => take(tab, content), showError);
    return choice === 'mine' && save(tab, true);
  };

  /** Sends what the text is when its turn has come. Whoever types on meanwhile still has something to save. */
  const save = async (tab: EditorTab, overwrite = false): Promise<boolean> => {
    if (tab.text === null) return false;
    try {
      return await studio.inTurn(async () => {
        const { path, text } = tab;
        if (!studio.state.open.includes(tab)) return false;
        const fault = faultOf(tab);
        if (fault) {
          toast(`Ошибка в JSON: ${fault}`);
          return false;
        }
        const { version } = await api.put<FileAnswer>(studio.of('file'), { path, text, ...(!overwrite && { version: tab.version }) });
        tab.version = version;
        tab.saved = text;
        tab.dirty = tab.text !== text;
        onSaved();
        return true;
      });
    } catch (error) {
      if (error instanceof ApiError && error.status === 409) return settle(tab);
      showError(error);
      return false;
    }
  };

  return save;
}
