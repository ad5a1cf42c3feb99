import { confirmDlg } from './dialog';
import { wouldLose } from './loss';
import { type Sheet, type SheetOptions, sheet } from './sheet';
import { begin, changesIn, sending } from './touched';

/** Keeps track of unsaved work. */
export interface Unsaved {
  /** Call this after each change, with false when nothing unsaved is left. */
  note(dirty: boolean): void;
  /** Call this when the user begins or ends writing a text that becomes a change only when it is finished. */
  draft(writing: boolean): void;
  /** Call this when saving begins, and the returned function after the answer. That returns false if there are changes since. */
  saving(): () => boolean;
  /** For `mayLeave` of a page. */
  mayLeave(): Promise<boolean> | null;
}

interface Options {
  /** The title, text and button of the question before the work is lost. */
  question: [title: string, text: string, leave: string];
  /** Called when the state changes. */
  show?(unsaved: boolean): void;
  signal: AbortSignal;
}

/** Asks before unsaved work is lost, whether the user goes back or closes the window. */
export function watchUnsaved({ question: [title, text, leave], show, signal }: Options): Unsaved {
  let dirty = false;
  let writing = false;
  let shown = false;
  let changes = 0;

  const mark = () => {
    const now = dirty || writing;
    if (now === shown) return;
    shown = now;
    show?.(now);
    wouldLose(signal, now && !signal.aborted);
  };
  signal.addEventListener('abort', () => wouldLose(signal, false));

  return {
    note(now) {
      changes++;
      dirty = now;
      mark();
    },
    draft(now) {
      writing = now;
      mark();
    },
    saving() {
      const before = changes;
      return () => {
        if (changes === before) dirty = false;
        mark();
        return !shown;
      };
    },
    mayLeave: () => (shown ? confirmDlg(title, text, leave, true).then((agreed) => !!agreed) : null),
  };
}

/** For `mayLeave` of a sheet that is sent as a whole: asks when `stand` returns something else than at the beginning. */
export function whenChanged(stand: () => string): () => Promise<boolean> | null {
  const before = stand();
  return () =>
    stand() === before ? null : confirmDlg('Закрыть без сохранения?', 'Изменения пропадут.', 'Закрыть', true).then((agreed) => !!agreed);
}

/** For `mayLeave` of a form: asks when the user has changed something. */
export function whenTouched(form: ParentNode): () => Promise<boolean> | null {
  begin(form);
  return whenChanged(() => changesIn(form));
}

/** For the form of a page that stays open after saving. */
export function watchForm() {
  let form: ParentNode | undefined;
  let mayLeave: () => Promise<boolean> | null = () => null;
  return {
    mayLeave: () => mayLeave(),
    begin(element: ParentNode): void {
      form = element;
      mayLeave = whenTouched(element);
    },
    /** Sends the form. Changes made before the answer stay unsaved. */
    async save(send: () => Promise<unknown>): Promise<void> {
      const saved = form && sending(form);
      await send();
      saved?.();
    },
  };
}

interface FormSheetOptions extends Omit<SheetOptions, 'mayLeave'> {
  /** The state of the sheet, where it isn't in its fields. */
  stand?(): string;
}

/** A sheet with a form. Asks before changes are lost. */
export function formSheet({ stand, ...options }: FormSheetOptions): Sheet {
  const opened = sheet({ ...options, mayLeave: () => mayLeave() });
  const mayLeave = stand ? whenChanged(stand) : whenTouched(opened.el);
  return opened;
}
