import { ApiError, api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { quoted } from '#core/format';
import type { ServerFrames } from '#core/types';
import { type Act, onActs, showError } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { isDesk } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import { base, isWithin } from '../files/paths';
import type { Editor, EditorTab, Studio } from '../studio';
import type { FileAnswer } from '../types';
import { type CodeView, codeView, type Place } from './code';
import './editor.css';
import './marks.css';
import { fileIc } from './kinds';
import { preview } from './preview';
import { read } from './reading';
import { WELCOME } from './welcome';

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

/** The open files: their tabs, and the editor or a preview of the current one. */
export function editorPanel(studio: Studio, el: HTMLElement): Editor {
  const { state, signal } = studio;
  const strip = h(html`<div class="ds-strip"></div>`);
  const place = h(html`<div class="ds-place"></div>`);
  el.append(strip, place);

  /** Where one was in the files that are open but not shown. */
  const places = new WeakMap<EditorTab, Place>();
  /** Files that are on their way. They have no tab yet, but may be renamed or deleted all the same. */
  const coming = new Map<EditorTab, Promise<boolean>>();
  const begin = latest();
  let locks = 0;
  let shown: { tab: EditorTab; code?: CodeView; address?: string } | null = null;

  const tabOf = (path?: string) => state.open.find((tab) => tab.path === path);

  const paintTabs = () => {
    redraw(
      strip,
      html`${state.open.map((tab) => {
        const { label, colour } = fileIc(tab.path);
        const name = base(tab.path);
        return html`
          <span class="${tab === state.cur && 'active'}" data-id="${tab.path}">
            <button type="button" data-act="tab" data-id="${tab.path}" title="${tab.path}" aria-current="${tab === state.cur}">
              <span class="ds-kind" style="--c:${colour}" aria-hidden="true">${label}</span><b>${name}</b>
              ${tab.dirty && html`<i class="ds-dirty" role="img" aria-label="Не сохранён"></i>`}
            </button>
            <button type="button" class="icon-btn" data-act="close" data-id="${tab.path}" aria-label="Закрыть ${name}">${icon('close', 16)}</button>
          </span>`;
      })}`,
    );
    studio.tabsChanged();
  };

  const leaveView = () => {
    if (shown?.code) places.set(shown.tab, shown.code.place());
    if (shown?.address) URL.revokeObjectURL(shown.address);
    shown = null;
  };
  signal.addEventListener('abort', leaveView);

  /** Shows the current file, or what one can do while there is none. */
  const render = () => {
    const tab = state.cur;
    if (tab && shown?.tab === tab && !!shown.code === (tab.text !== null)) return;
    leaveView();
    if (!tab) return void place.replaceChildren(h(WELCOME));
    if (tab.text === null) {
      const address = tab.bytes ? URL.createObjectURL(tab.bytes) : '';
      shown = { tab, address };
      return void place.replaceChildren(preview(tab, address));
    }
    const code = codeView(tab, () => {
      const dirty = tab.text !== tab.saved;
      if (dirty === tab.dirty) return;
      tab.dirty = dirty;
      paintTabs();
    });
    shown = { tab, code };
    code.lock(locks > 0);
    place.replaceChildren(code.el);
    code.begin(places.get(tab));
  };
  const paint = () => {
    paintTabs();
    render();
  };

  const show = (tab: EditorTab, stay = false) => {
    state.cur = tab;
    paint();
    strip.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    if (!stay && !isDesk()) studio.setMobile('code');
  };

  /** Reads a file into a tab of its own; false when it was closed or deleted meanwhile, or can't be read. */
  const fetchTab = async (tab: EditorTab): Promise<boolean> => {
    try {
      Object.assign(tab, await read(studio, tab));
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
      if (!coming.has(tab)) coming.set(tab, fetchTab(tab));
      if (!(await coming.get(tab))) return;
    }
    // If another file was tapped meanwhile, that one shows, and this one only gets its tab.
    if (current()) show(tab, stay);
    else paintTabs();
  };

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
    if (state.open.includes(tab)) drop([tab]);
  };

  /** Shows what the service has of a file by now, in place of what stands there. */
  const take = (tab: EditorTab, content: Partial<EditorTab>) => {
    if (!state.open.includes(tab)) return;
    Object.assign(tab, content);
    paintTabs();
    if (shown?.tab !== tab) return;
    if (shown.code && tab.text !== null) return shown.code.renew();
    leaveView();
    render();
  };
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
        if (!state.open.includes(tab)) return false;
        const fault = faultOf(tab);
        if (fault) {
          toast(`Ошибка в JSON: ${fault}`);
          return false;
        }
        const { version } = await api.put<FileAnswer>(studio.of('file'), { path, text, ...(!overwrite && { version: tab.version }) });
        tab.version = version;
        tab.saved = text;
        tab.dirty = tab.text !== text;
        paintTabs();
        return true;
      });
    } catch (error) {
      if (error instanceof ApiError && error.status === 409) return settle(tab);
      showError(error);
      return false;
    }
  };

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
  render();
  const fileReplaced = (path: string) => {
    const tab = tabOf(path);
    if (tab && !tab.dirty) read(studio, tab).then((content) => tab.dirty || take(tab, content), showError);
  };
  const follow = ({ bot_id, path, version }: ServerFrames['bothost:file']) => {
    if (bot_id === studio.bot.id && tabOf(path)?.version !== version) fileReplaced(path);
  };
  bus.on('ws:bothost:file', follow, { signal });

  return {
    openFile,
    saveFile: async () => !!state.cur && save(state.cur),
    async saveAll() {
      let saved = 0;
      for (const tab of state.open.filter(({ dirty }) => dirty)) if (await save(tab)) saved++;
      if (saved) toast(saved > 1 ? `Сохранено файлов: ${saved}` : 'Сохранено');
      await studio.loadFiles();
      return saved;
    },
    renameTabs(from, to) {
      const moved = [...state.open, ...coming.keys()].filter(({ path }) => isWithin(path, from));
      const paths = moved.map(({ path }) => to + path.slice(from.length));
      // Files that stood at the new paths before are gone.
      const gone = state.open.filter((tab) => !moved.includes(tab) && paths.includes(tab.path));
      for (const [at, tab] of moved.entries()) tab.path = paths[at];
      state.open = [...state.open.filter((tab) => !moved.includes(tab)), ...state.open.filter((tab) => moved.includes(tab))];
      drop(gone);
      shown?.code?.renew();
    },
    closeTabs(which) {
      for (const tab of coming.keys()) if (which(tab.path)) coming.delete(tab);
      drop(state.open.filter(({ path }) => which(path)));
    },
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
    fileReplaced,
  };
}
