import { confirmDlg } from './dialog';
import { wouldLose } from './loss';
import { type Sheet, type SheetOptions, sheet } from './sheet';
import { begin, changesIn, sending } from './touched';

/** What of somebody's work is saved nowhere yet. */
export interface Unsaved {
  /** Says that there are changes, or that the last one was taken back. */
  note(dirty: boolean): void;
  /** Says whether a text is being written that will be a change only when it is done. */
  draft(writing: boolean): void;
  /** To be called when a saving begins. The returned function ends it; false when there are changes since. */
  saving(): () => boolean;
  /** Asks before the work is lost; null when there is none. For `mayLeave` of a page. */
  mayLeave(): Promise<boolean> | null;
}

interface Options {
  /** What the user is asked before the work is lost: title, text, and the button that gives it up. */
  question: [title: string, text: string, leave: string];
  /** Gets every turn of the mark. */
  show?(unsaved: boolean): void;
  signal: AbortSignal;
}

/** Watches over work that isn't saved: neither a step back nor a closed window takes it without a question. */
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

/** For `mayLeave` of what is sent in one piece: asks before changes are lost. `stand` tells them from how all stands now. */
export function whenChanged(stand: () => string): () => Promise<boolean> | null {
  const before = stand();
  return () =>
    stand() === before ? null : confirmDlg('Закрыть без сохранения?', 'Изменения пропадут.', 'Закрыть', true).then((agreed) => !!agreed);
}

/** For `mayLeave` of a form: asks before what the user has changed there is lost. */
export function whenTouched(form: ParentNode): () => Promise<boolean> | null {
  begin(form);
  return whenChanged(() => changesIn(form));
}

/** Watches the form of a page that stays open when it is saved. */
export function watchForm() {
  let form: ParentNode | undefined;
  let mayLeave: () => Promise<boolean> | null = () => null;
  return {
    mayLeave: () => mayLeave(),
    /** The form is there. */
    begin(element: ParentNode): void {
      form = element;
      mayLeave = whenTouched(element);
    },
    /** What goes out now is saved with the answer, and not what was changed meanwhile. */
    async save(send: () => Promise<unknown>): Promise<void> {
      const saved = form && sending(form);
      await send();
      saved?.();
    },
  };
}

interface FormSheetOptions extends Omit<SheetOptions, 'mayLeave'> {
  /** Tells how all stands, where the fields don't. */
  stand?(): string;
}

/** A sheet whose fields and switches are sent together: asks before what was changed there is lost. */
export function formSheet({ stand, ...options }: FormSheetOptions): Sheet {
  const opened = sheet({ ...options, mayLeave: () => mayLeave() });
  const mayLeave = stand ? whenChanged(stand) : whenTouched(opened.el);
  return opened;
}
