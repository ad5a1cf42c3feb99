/*
 * Keeps the open tabs in `state.open` and the current one in `state.cur`, and redraws the strip
 * and the file view when they change. A file being opened waits in `coming` and joins the list
 * only once its content has loaded. Tabs are renamed in place, so the object identifies a file
 * across an `await` while its path may change. Code that resumes after loading or a dialog
 * therefore checks that the tab is still wanted.
 */
import { quoted } from '#common/format';
import type { ServerFrames } from '#common/types';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { type Act, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { h, html } from '#kit/html';
import { isDesk } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import { base, isWithin } from '../files/paths';
import type { Editor, EditorTab, Studio } from '../studio';
import './editor.css';
import './marks.css';
import { fileView } from './fileview';
import { read } from './reading';
import { saver } from './saving';
import { tabsHtml } from './tabs';

/** The tabs of the open files, and the editor or preview of the current one. */
export function editorPanel(studio: Studio, el: HTMLElement): Editor {
  const { state, signal } = studio;
  const strip = h(html`<div class="ds-strip"></div>`);
  /** Files that are still loading. They have no tab yet, but may already be renamed or deleted. */
  const coming = new Map<EditorTab, Promise<boolean>>();
  // Each opening takes a new turn, and `current()` later tells whether it is still the latest.
  const begin = latest();

  const tabOf = (path?: string) => state.open.find((tab) => tab.path === path);

  const paintTabs = () => {
    redraw(strip, tabsHtml(state));
    studio.tabsChanged();
  };

  const view = fileView(paintTabs, signal);
  el.append(strip, view.el);
  const paint = () => {
    paintTabs();
    view.show(state.cur);
  };

  // `stay` keeps a small screen on its present view instead of switching to the code.
  const show = (tab: EditorTab, stay = false) => {
    state.cur = tab;
    paint();
    strip.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    if (!stay && !isDesk()) studio.setMobile('code');
  };

  /** Loads a file into a new tab. Returns false when it can't be read, or was closed or deleted meanwhile. */
  const fetchTab = async (tab: EditorTab): Promise<boolean> => {
    try {
      Object.assign(tab, await read(studio, tab));
      // `closeTabs` cancels a loading file by removing it from `coming`, so a missing entry means
      // the content must be dropped.
      if (!coming.has(tab) || signal.aborted) return false;
      state.open.push(tab);
      return true;
    } catch (error) {
      if (coming.has(tab)) showError(error);
      return false;
    } finally {
      coming.delete(tab);
    }
  };
  const openFile = async (path: string, stay?: boolean) => {
    const current = begin();
    let tab = tabOf(path);
    if (!tab) {
      tab = [...coming.keys()].find((one) => one.path === path) ?? { path, text: null, saved: null, dirty: false };
      // Opening the same path again while it loads awaits the same promise, so the file is read
      // once and gets one tab.
      if (!coming.has(tab)) coming.set(tab, fetchTab(tab));
      if (!(await coming.get(tab))) return;
    }
    // If the user has chosen another file meanwhile, this one only gets its tab.
    if (current()) show(tab, stay);
    else paintTabs();
  };

  // If the current tab goes, the next remaining one to its right takes over, else the nearest to
  // its left. With a, b, c, d open and b current, dropping b and c shows d; dropping b, c and d
  // shows a. An empty list just repaints.
  const drop = (tabs: readonly EditorTab[]) => {
    const at = state.open.indexOf(state.cur as EditorTab);
    const left = state.open.filter((tab) => !tabs.includes(tab));
    const next =
      state.open.slice(at + 1).find((tab) => left.includes(tab)) ??
      state.open.slice(0, Math.max(at, 0)).findLast((tab) => left.includes(tab));
    if (tabs.includes(state.cur as EditorTab)) state.cur = next ?? null;
    state.open = left;
    paint();
  };
  const closeTab = async (tab: EditorTab) => {
    const text = `Изменения в ${quoted(base(tab.path))} будут потеряны.`;
    if (tab.dirty && !(await confirmDlg('Закрыть без сохранения?', text, 'Закрыть', true))) return;
    // The tab may have been closed while the dialog was open.
    if (state.open.includes(tab)) drop([tab]);
  };

  /** Replaces the text of a tab with the one from the service. */
  const take = (tab: EditorTab, content: Partial<EditorTab>) => {
    if (!state.open.includes(tab)) return;
    Object.assign(tab, content);
    paintTabs();
    // Has to follow the assignment, since the view decides by the new `tab.text` between editor
    // and preview.
    view.renew(tab);
  };
  const save = saver(studio, take, paintTabs);

  onActs(
    el,
    {
      tab: ({ dataset }) => show(tabOf(dataset.id)!),
      close: ({ dataset }) => closeTab(tabOf(dataset.id)!),
      newFile: () => studio.newFile(),
      templates: () => studio.templates(),
      docs: () => studio.docs(),
    } satisfies Record<string, Act>,
    { signal },
  );
  view.show(state.cur);
  const fileReplaced = (path: string) => {
    const tab = tabOf(path);
    // Unsaved changes win over the service's text. `dirty` is tested again after reading, because
    // the user may have typed meanwhile.
    if (tab && !tab.dirty) read(studio, tab).then((content) => tab.dirty || take(tab, content), showError);
  };
  const follow = ({ bot_id, path, version }: ServerFrames['bothost:file']) => {
    // A frame with the version the tab already holds needs no reload.
    if (bot_id === studio.bot.id && tabOf(path)?.version !== version) fileReplaced(path);
  };
  bus.on('ws:bothost:file', follow, { signal });

  return {
    openFile,
    saveFile: async () => !!state.cur && save(state.cur),
    async saveAll() {
      let saved = 0;
      // Saves one after another; a file that fails isn't counted and doesn't stop the rest.
      for (const tab of state.open.filter(({ dirty }) => dirty)) if (await save(tab)) saved++;
      if (saved) toast(saved > 1 ? `Сохранено файлов: ${saved}` : 'Сохранено');
      await studio.loadFiles();
      return saved;
    },
    renameTabs(from, to) {
      const moved = [...state.open, ...coming.keys()].filter(({ path }) => isWithin(path, from));
      // Swaps the leading part of the path: moving `lib` to `src` turns `lib/a.js` into
      // `src/a.js`. The overwritten tabs must be found before the new paths are assigned, while
      // old and new can still be told apart.
      const paths = moved.map(({ path }) => to + path.slice(from.length));
      // Files that were overwritten by the move.
      const gone = state.open.filter((tab) => !moved.includes(tab) && paths.includes(tab.path));
      for (const [at, tab] of moved.entries()) tab.path = paths[at];
      // Moved tabs go to the end, with the order inside both groups kept.
      state.open = [...state.open.filter((tab) => !moved.includes(tab)), ...state.open.filter((tab) => moved.includes(tab))];
      drop(gone);
      view.renamed();
    },
    closeTabs(which) {
      // Loading files are cancelled first, so none of them can still add a tab. Unlike `closeTab`,
      // this doesn't ask about unsaved changes.
      for (const tab of coming.keys()) if (which(tab.path)) coming.delete(tab);
      drop(state.open.filter(({ path }) => which(path)));
    },
    whileLocked: view.whileLocked,
    fileReplaced,
  };
}
