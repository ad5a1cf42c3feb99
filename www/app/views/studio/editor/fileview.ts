import { h, html } from '#kit/html';
import type { Editor, EditorTab } from '../studio';
import { type CodeView, codeView, type Place } from './code';
import { preview } from './preview';
import { WELCOME } from './welcome';

/** The current file, in the editor or as a preview. Without one, it shows an introduction. */
export interface FileView {
  el: HTMLElement;
  show(tab: EditorTab | null): void;
  /** Call this after a file's content was replaced. */
  renew(tab: EditorTab): void;
  /** Call this after a rename, since the colours depend on the file's ending. */
  renamed(): void;
  whileLocked: Editor['whileLocked'];
}

/** `onDirty` runs when a file gets unsaved changes or has none left. */
export function fileView(onDirty: () => void, signal: AbortSignal): FileView {
  const el = h(html`<div class="ds-place"></div>`);
  /** The caret and scroll position of open files that aren't shown. */
  const places = new WeakMap<EditorTab, Place>();
  let locks = 0;
  let shown: { tab: EditorTab; code?: CodeView; address?: string } | null = null;

  const leave = () => {
    if (shown?.code) places.set(shown.tab, shown.code.place());
    if (shown?.address) URL.revokeObjectURL(shown.address);
    shown = null;
  };
  signal.addEventListener('abort', leave);

  const show = (tab: EditorTab | null) => {
    if (tab && shown?.tab === tab && !!shown.code === (tab.text !== null)) return;
    leave();
    if (!tab) return void el.replaceChildren(h(WELCOME));
    if (tab.text === null) {
      const address = tab.bytes ? URL.createObjectURL(tab.bytes) : '';
      shown = { tab, address };
      return void el.replaceChildren(preview(tab, address));
    }
    const code = codeView(tab, () => {
      const dirty = tab.text !== tab.saved;
      if (dirty === tab.dirty) return;
      tab.dirty = dirty;
      onDirty();
    });
    shown = { tab, code };
    code.lock(locks > 0);
    el.replaceChildren(code.el);
    code.begin(places.get(tab));
  };

  return {
    el,
    show,
    renew(tab) {
      if (shown?.tab !== tab) return;
      if (shown.code && tab.text !== null) return shown.code.renew();
      leave();
      show(tab);
    },
    renamed: () => shown?.code?.renew(),
    async whileLocked(run) {
      locks++;
      shown?.code?.lock(true);
      try {
        return await run();
      } finally {
        locks--;
        shown?.code?.lock(locks > 0);
      }
    },
  };
}
