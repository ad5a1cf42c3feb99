/*
 * Fills the project column with a header, the file tree and a footer on used space, and keeps them
 * up to date. Loading writes the list into the shared studio state, and painting reads it from
 * there, leaving out what lies in folded folders. Clicks, long presses and drops are turned into
 * the actions of the neighbouring modules, which load the list again when they are done.
 */
import { fsize } from '#common/format';
import type { ProjectFile, ProjectListing } from '#common/records/studio';
import { api } from '#core/api';
import { latest } from '#core/async';
import { busy, onActs, showError } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { longPress } from '#kit/longpress';
import { redraw } from '#kit/redraw';
import { emptyState, fault, skeletonList } from '#kit/states';
import { toast } from '#kit/toast';
import { listing } from '../answers';
import { fileIc } from '../editor/kinds';
import type { Files, Studio } from '../studio';
import { acceptDrops, newDir, newFile, uploadFiles } from './add';
import './files.css';
import { itemMenu } from './menu';
import { base, dirOf } from './paths';

const COLUMN = html`
  <div>
    <header>
      <span class="grow">Проект</span>
      <button class="icon-btn" data-act="newFile" title="Новый файл" aria-label="Новый файл">${icon('plus', 20)}</button>
      <button class="icon-btn" data-act="newDir" title="Новая папка" aria-label="Новая папка">${icon('folder', 20)}</button>
      <button class="icon-btn" data-act="upload" title="Загрузить файлы" aria-label="Загрузить файлы">${icon('upload', 20)}</button>
      <button class="icon-btn" data-act="reload" title="Обновить" aria-label="Обновить">${icon('refresh', 20)}</button>
    </header>
    <div class="ds-tree"><div>${skeletonList(4)}</div></div>
    <footer></footer>
  </div>`;

const EMPTY = emptyState('folder', 'Проект пуст', '', html`<button class="btn" data-act="templates">Начать с шаблона</button>`);

/**
 * The bar stops at 100% even if more than the quota is used, and a quota of 0 gives 0% instead of
 * a division by zero. Folders don't count as files.
 */
const space = ({ files, usage, quota }: ProjectListing): Html => html`
  <i class="ds-meter" style="--v:${quota ? Math.min(100, (usage / quota) * 100) : 0}%"></i>
  ${fsize(usage)} из ${fsize(quota)} · файлов ${files.filter(({ dir }) => !dir).length}`;

/** The file tree of the project. */
export function filesPanel(studio: Studio, column: HTMLElement): Files {
  const { state, signal } = studio;
  // Only the children are taken, so header, tree and footer lie directly in the column without the
  // outer `div`.
  column.append(...h(COLUMN).children);
  const tree = $('.ds-tree > div', column)!;
  // The paths of folded folders. They outlast a reload of the list, but a renamed folder appears
  // unfolded.
  const folded = new Set<string>();

  // Climbs through the parents: for "a/b/c.js" it checks "a/b", then "a", and ends at the empty
  // top level. The path itself isn't checked, so a folded folder keeps its own row.
  const isHidden = (path: string): boolean => {
    for (let folder = dirOf(path); folder; folder = dirOf(folder)) if (folded.has(folder)) return true;
    return false;
  };
  const folderRow = (path: string): Html => html`
    <button data-act="open" data-id="${path}" title="${base(path)}" aria-expanded="${!folded.has(path)}">
      ${icon('select', 16, folded.has(path) ? 'fold off' : 'fold')}${icon('folder', 18)}<span class="grow name">${base(path)}</span>
    </button>`;
  const fileRow = (path: string): Html => {
    const { label, colour } = fileIc(path);
    return html`
      <button data-act="open" data-id="${path}" title="${base(path)}" aria-current="${path === state.cur?.path}">
        <span class="ds-kind" style="--c:${colour}" aria-hidden="true">${label}</span><span class="grow name">${base(path)}</span>
        ${path === state.entry && html`<span class="tag" title="Главный файл">main</span>`}
        ${state.open.some((tab) => tab.path === path && tab.dirty) && html`<i class="ds-dirty" role="img" aria-label="Не сохранён"></i>`}
      </button>`;
  };
  const list = new LongList<ProjectFile>(tree, {
    key: ({ path }) => path,
    row: ({ path, dir }) => html`
      <div class="ds-file${path === state.cur?.path && ' active'}" style="--d:${path.split('/').length - 1}">
        ${dir ? folderRow(path) : fileRow(path)}
        <button class="icon-btn" data-act="menu" data-id="${path}" aria-label="Действия: ${base(path)}">${icon('more', 20)}</button>
      </div>`,
    acts: {
      open({ path, dir }) {
        if (!dir) return studio.openFile(path);
        // `delete` tells whether the folder was folded. If so, it is open now; if not, it gets
        // folded. Folders inside keep their own state.
        if (!folded.delete(path)) folded.add(path);
        paintTree();
      },
      menu: (file) => itemMenu(studio, file),
    },
    height: 44,
    signal,
  });
  const paintTree = () => {
    // Before the first answer there is no list, and the placeholder rows have to stay.
    if (!state.files) return;
    list.show(state.files.filter(({ path }) => !isHidden(path)));
    // Asks for the whole list, not the filtered one: the empty state is meant for a project
    // without files.
    if (!state.files.length) fill(tree, EMPTY);
  };

  // Requests may overlap, and only the most recently started one may write its answer into the
  // state.
  const begin = latest();
  // Resolves with whether the list could be loaded, and handles request errors itself. Creating a
  // file depends on this result: after false, it doesn't write.
  const loadFiles = async () => {
    const current = begin();
    try {
      const answer = await api.get(studio.of('files'), { as: listing, signal });
      // An outdated answer is dropped, yet counts as success, since a newer request is taking care
      // of the list.
      if (!current()) return true;
      const { files, entry, usage, quota } = answer;
      Object.assign(state, { files, entry });
      // `info` may not be there yet. It holds its own copies of these values, which would
      // otherwise become stale.
      if (state.info) Object.assign(state.info, { entry, usage, quota });
      redraw($('footer', column)!, space(answer));
      paintTree();
      // The hosting panel lists the scripts, too.
      if (studio.front() === 'host') studio.paintHost();
      return true;
    } catch (error) {
      // A list that is already shown stays, and the error is reported beside it. Only a failed
      // first load puts the error in place of the tree.
      if (state.files || signal.aborted) showError(error);
      else if (current()) fill(tree, fault(error));
      return false;
    }
  };

  onActs(
    column,
    {
      newFile: () => newFile(studio),
      newDir: () => newDir(studio),
      upload: () => uploadFiles(studio),
      // The message appears only after true, because a failed load doesn't reject.
      reload: (button) => void busy(button, async () => (await loadFiles()) && toast('Обновлено')),
      again: (button) => void busy(button, loadFiles),
      templates: () => studio.templates(),
    },
    { signal },
  );
  // The promise isn't handed to anyone here, so a failure has to be caught on the spot.
  longPress(tree, (_, row) => void itemMenu(studio, list.itemOf(row)!).catch(showError), { match: '.ds-file', signal });
  // Where no row is under the pointer, the drop goes to the top level.
  acceptDrops(studio, column, (target) => list.itemOf(target));

  return { loadFiles, paintTree, newFile: (folder) => newFile(studio, folder) };
}
