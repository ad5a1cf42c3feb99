import { bus } from '#core/bus';
import { confirmDlg } from '#kit/dialog';

/** What of a document no file holds yet. */
export interface Unsaved {
  /** An editor's word: there are changes, or the last one was taken back. */
  note(dirty: boolean): void;
  /** To be called when a saving begins. The returned function ends it; false when there are changes since. */
  saving(): () => boolean;
  /** Asks before the work is lost; null when there is none. */
  mayLeave(): Promise<boolean> | null;
}

const askToStay = (event: Event): void => event.preventDefault();

/** `show` gets every turn of the mark. */
export function watchUnsaved(show: (dirty: boolean) => void, signal: AbortSignal): Unsaved {
  let dirty = false;
  let changes = 0;
  let signedIn = true;

  const mark = (now: boolean) => {
    if (now === dirty) return;
    dirty = now;
    show(dirty);
    if (dirty && signedIn && !signal.aborted) addEventListener('beforeunload', askToStay);
    else removeEventListener('beforeunload', askToStay);
  };
  // Signing out loads the page anew, and nothing may hold that up.
  const release = () => {
    signedIn = false;
    removeEventListener('beforeunload', askToStay);
  };
  bus.on('logout', release, { signal });
  signal.addEventListener('abort', release);

  return {
    note(now) {
      changes++;
      mark(now);
    },
    saving() {
      const before = changes;
      return () => {
        if (changes === before) mark(false);
        return changes === before;
      };
    },
    mayLeave() {
      if (!dirty) return null;
      const text = 'Изменения не сохранены. Нажмите «Скачать» или «Отправить», чтобы сохранить.';
      return confirmDlg('Закрыть без сохранения?', text, 'Закрыть', true).then((agreed) => !!agreed);
    },
  };
}
