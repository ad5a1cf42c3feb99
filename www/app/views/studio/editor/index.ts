import './editor.css';
import type { Editor, Studio } from '../studio';

/** The open files: their tabs, and the editor or a preview of the current one. */
export function editorPanel(_studio: Studio, _el: HTMLElement): Editor {
  return {
    openFile: async () => {},
    saveFile: async () => false,
    saveAll: async () => 0,
    renameTabs() {},
    closeTabs() {},
    fileReplaced() {},
  };
}
