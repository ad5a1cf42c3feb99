import type { FileAnswer } from '#common/records/studio';
import { ApiError, api } from '#core/api';
import { showError } from '#kit/actions';
import { toast } from '#kit/toast';
import { base } from '../files/paths';
import type { EditorTab, Studio } from '../studio';
import { read } from './reading';
import { whoseText } from './whose';

/** The syntax error of a JSON file; null without one. */
function faultOf({ path, text }: EditorTab): string | null {
  if (!/\.json$/i.test(path)) return null;
  try {
    JSON.parse(text ?? '');
    return null;
  } catch (error) {
    return (error as Error).message;
  }
}

/** Returns the function that saves a file. `take` shows the text from another window, if the user prefers that one. */
export function saver(studio: Studio, take: (tab: EditorTab, content: Partial<EditorTab>) => void, onSaved: () => void) {
  /** Another window has changed the file: asks which text to keep. */
  const settle = async (tab: EditorTab): Promise<boolean> => {
    const choice = await whoseText(base(tab.path));
    if (choice === 'other') await read(studio, tab).then((content) => take(tab, content), showError);
    return choice === 'mine' && save(tab, true);
  };

  /** Sends the text as it is when the request's turn comes. Text typed during the request stays unsaved. */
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
