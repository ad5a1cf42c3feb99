/*
 * Holds the actions on a server's channel categories: creating, renaming, moving, deleting and
 * copying rights to channels, plus the menu that offers them. A category has no id here: it is
 * known by its name, and channels refer to it by that name. Most changes go through `saveLayout`,
 * with a callback that derives the new layout from the data it is given. Rights are the exception,
 * with a request of their own followed by a reload. The menu runs the chosen action after its
 * sheet has been answered and shows the errors that reach it.
 */
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { type ServerBase, saveLayout } from '../base';
import { createChannel } from './editor';
import { categoryMoved } from './grouping';
import { categoryTarget, openOverwrites } from './overwrites';

/** Asks for the name of a category. */
function askName(
  title: string,
  button: string,
  value: string,
  check: (name: string) => string | false,
  done: (name: string) => void,
): void {
  // The button sits in the foot, outside the form element, so `bindForm` below is told about it
  // explicitly.
  const { el, close } = sheet({
    title,
    body: html`<form class="form">${field('name', 'Название категории', { value, max: LENGTHS.category })}</form>`,
    foot: html`<button type="button" class="btn primary wide">${button}</button>`,
  });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: $('.btn.primary', el),
    check: ({ name }) => ({ name: check(name) }),
    async submit({ name }) {
      // The sheet closes before `done` runs and does not wait for it, so the outcome of a save is
      // reported without the sheet.
      close();
      done(name);
    },
  });
  readyToType($('input', el));
}

export function createCategory(server: ServerBase): void {
  // While the server's data is not loaded no name counts as taken, and the form lets it through.
  const isTaken = (name: string) => !!server.data?.categories.includes(name);
  // `check` gives the first message that applies, or false when the name is fine.
  const check = (name: string) => (!name && 'Введите название') || (isTaken(name) && 'Такая категория уже есть');
  askName('Новая категория', 'Создать', '', check, async (name) => {
    // The new name is appended to the categories passed in at saving time, not to those seen when
    // the sheet opened. The toast depends on the result of the save.
    const saved = await saveLayout(server, ({ categories }) => ({ categories: [...categories, name] }));
    if (saved) toast('Категория создана');
  });
}

export function renameCategory(server: ServerBase, old: string): void {
  askName(
    'Категория',
    'Сохранить',
    old,
    () => false,
    (name) => {
      // An empty or unchanged name just closes the sheet without a request.
      if (!name || name === old) return;
      // The name is replaced in place, so the order stays: renaming B to X turns A, B, C into A,
      // X, C. Since channels point to a category by name, those of the old one are sent along with
      // the new name and their present positions.
      void saveLayout(server, ({ categories, channels }) => ({
        categories: categories.map((one) => (one === old ? name : one)),
        channels: channels.filter(({ category }) => category === old).map(({ id, position }) => ({ id, position, category: name })),
      }));
    },
  );
}

/**
 * `step` is -1 for up and 1 for down; `categoryMoved` works out the layout and the result tells
 * whether it was saved.
 */
export const moveCategory = (server: ServerBase, name: string, step: -1 | 1): Promise<boolean> =>
  saveLayout(server, (data) => categoryMoved(data, name, step));

export async function deleteCategory(server: ServerBase, name: string): Promise<void> {
  const sure = await confirmDlg(`Удалить категорию ${quoted(name)}?`, 'Каналы останутся, просто без категории.', 'Удалить', true);
  // Only the shortened list of categories is passed on; the channels are not touched here.
  if (sure) await saveLayout(server, ({ categories }) => ({ categories: categories.filter((one) => one !== name) }));
}

/**
 * Overwrites that channels have of their own are lost, hence the question first. If the request
 * fails, neither the toast nor the reload happens, and the error goes to the caller.
 */
async function syncChannels(server: ServerBase, name: string): Promise<void> {
  const text = `Свои права каналов категории ${quoted(name)} будут удалены.`;
  if (!(await confirmDlg('Синхронизировать каналы?', text, 'Синхронизировать'))) return;
  await api.post(`/api/servers/${server.chat.id}/categories/overwrites`, { category: name, sync: true });
  toast('Готово');
  await server.reload();
}

/**
 * The ends of the list lose the move that would lead nowhere: in A, B, C the first has no «Выше»
 * and the last no «Ниже». A single category has neither.
 */
export async function categoryMenu(server: ServerBase, name: string): Promise<void> {
  const { categories = [] } = server.data ?? {};
  // Each entry's value is a function, so nothing starts until the sheet has been answered; closing
  // it without a choice gives nothing to run.
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Создать канал', icon: 'plus', value: () => createChannel(server, name) },
      { label: 'Переименовать', icon: 'edit', value: () => renameCategory(server, name) },
      {
        label: 'Права категории',
        sub: 'Разрешить или запретить ролям и людям',
        icon: 'key',
        value: () => openOverwrites(server, categoryTarget(server, name)),
      },
      {
        label: 'Синхронизировать каналы',
        sub: 'Каналы категории получат её права',
        icon: 'refresh',
        value: () => syncChannels(server, name),
      },
      categories[0] !== name && { label: 'Выше', icon: 'arrowUp', value: () => moveCategory(server, name, -1) },
      categories.at(-1) !== name && { label: 'Ниже', icon: 'down', value: () => moveCategory(server, name, 1) },
      { label: 'Удалить категорию', sub: 'Каналы останутся', icon: 'trash', danger: true, value: () => deleteCategory(server, name) },
    ],
    name,
  );
  try {
    // Awaited inside the try so that a rejected promise from the action is caught as well as a
    // direct throw.
    await run?.();
  } catch (error) {
    showError(error);
  }
}
