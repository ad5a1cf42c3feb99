/*
 * Holds the files that wait above the text field until they are sent, and draws them. Files from a
 * drop, the picker or a failed send pass through `add`, which checks them, and then `put`, which
 * gives them an id and a preview address. The list and its options live in `view.writing`, and the
 * DOM is derived from them. Code that changes either one calls `changed` afterwards, which redraws
 * the tray and the send button. Presses come back through `trayActs`, which finds the file by the
 * id on its tile.
 */
import { fsize, plural, quoted } from '#common/format';
import { coins } from '#common/money';
import { type Act, busy } from '#kit/actions';
import { asSeen, isReadable, pickFiles } from '#kit/files';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { wouldLose } from '#kit/loss';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { editPhoto, editVideo, openViewer } from '#screens';
import { isVisual } from '../sending/batches';
import type { ChatView } from '../view';
import { focusComposer, setText, updateBtn } from './field';
import './tray.css';

/** One file in the tray above the text field. */
export interface Attachment {
  /**
   * Also stands in `data-file` of the tile. An edited file gets a new one, so its old tile no
   * longer counts as its own.
   */
  id: number;
  file: File;
  /** A picture or video. */
  visual: boolean;
  /** The `blob:` address of the preview, for visual files. */
  url?: string;
}

/** How the files of the tray are sent. */
export interface TrayOptions {
  /** Pictures and videos are sent as plain files, without compression. */
  asFile?: boolean;
  spoiler?: boolean;
  /** View-once media. */
  once?: boolean;
  /** The price of a paid post in rubles. */
  price?: number;
}

/**
 * Counts the files already in the tray: with 28 there, only the first 2 of 5 new ones are added.
 */
const MOST = 30;
/**
 * Shared by all conversations of the page. Ids start at 1, because `renderTray` takes a falsy id
 * for something that isn't a file.
 */
let lastId = 0;

/** Puts files into the tray, where they wait for a caption and the send button. */
export function addAttachments(view: ChatView, files: Iterable<File>, options: TrayOptions = {}): void {
  // The browser empties the `FileList` of a drop after the event, so it is copied first.
  void add(view, [...files], options);
}

interface Picker {
  multiple?: boolean;
  capture?: 'environment';
}

export async function pickInto(view: ChatView, accept: string, { multiple, capture }: Picker = {}, options?: TrayOptions): Promise<void> {
  addAttachments(view, await pickFiles(accept, multiple, capture), options);
}

/**
 * `refused` is the reason why an earlier send failed; it is only handed on to the tray's state.
 */
async function add(view: ChatView, files: File[], options: TrayOptions, refused?: string): Promise<void> {
  // The results keep the order of `files`, so the filter below can match them by index.
  const faults = await Promise.all(files.map(faultOf));
  // An `asFile` given by the caller wins, even when false; otherwise the present choice of the
  // tray counts.
  const sound = await asSeen(
    files.filter((_, i) => !faults[i]),
    options.asFile ?? view.writing.options.asFile,
  );
  // The checks take time, and the conversation may be gone by now. Stopping here also avoids
  // creating preview addresses that no tray would release.
  if (sound.length && !view.signal.aborted) put(view, sound, options, refused);
  // One bad file doesn't hold back the others, and only the first fault is told, however many
  // there are.
  const fault = faults.find((one) => one);
  if (fault) toast(fault, 4000);
}

function put(view: ChatView, files: File[], options: TrayOptions, refused?: string): void {
  const { writing } = view;
  const room = MOST - writing.files.length;
  const added = files.slice(0, room).map((file) => {
    const visual = isVisual(file);
    // The address keeps the file's data alive until it is revoked, so `clearTray`, `drop` and
    // `edit` each do that for the files they take out.
    return { id: ++lastId, file, visual, url: visual ? URL.createObjectURL(file) : undefined };
  });
  writing.setOptions(options);
  writing.addFiles(added, refused);
  haptic(8);
  changed(view);
  if (files.length > room) toast(`Не больше ${MOST} вложений за раз`);
  focusComposer(view);
}

/** Why a file can't be sent. */
async function faultOf(file: File): Promise<string | null> {
  if (!file.size) return `Файл ${quoted(file.name)} пустой`;
  return (await isReadable(file)) ? null : `${quoted(file.name)} не читается. Папку можно отправить архивом`;
}

/** Puts files back that could not be sent, with the reason, unless the user has begun something else. Returns whether they are back. */
export function returnFiles(view: ChatView, files: readonly File[], options: TrayOptions, caption: string, reason: string): boolean {
  // Nothing is touched when this returns false. Otherwise the checks in `add` go on after the
  // return, so the caption is in the field before the tiles appear.
  const { writing } = view;
  if (!(files.length || caption) || view.signal.aborted || writing.files.length || writing.editing || writing.draft.trim()) return false;
  void add(view, [...files], options, reason);
  setText(view, caption);
  return true;
}

export function clearTray(view: ChatView): void {
  // Must come before `clearFiles`, since the addresses are known only from the list.
  for (const { url } of view.writing.files) if (url) URL.revokeObjectURL(url);
  view.writing.clearFiles();
  changed(view);
}

function changed(view: ChatView): void {
  // Files stay in memory when the conversation closes, but not when the page does: the browser has to ask before that.
  wouldLose(`files ${view.id} ${view.topicId}`, !!view.writing.files.length);
  renderTray(view);
  updateBtn(view);
}

/**
 * Needs at least one file; `renderTray` returns before the heading when there are none.
 */
const titleOf = ([first, ...more]: readonly Attachment[]): string => {
  if (more.length) return plural(more.length + 1, 'вложение', 'вложения', 'вложений');
  return first.file.type.startsWith('video/') ? '1 видео' : first.visual ? '1 фото' : '1 файл';
};

/**
 * `word` is what the user sees, while screen readers get the constant `label` with its pressed
 * state: "Как файл" is announced as "Сжать", not pressed.
 */
const chip = (act: string, label: string, on: boolean, word = label): Html =>
  html`<button class="${on ? 'chip active' : 'chip'}" data-act="${act}" aria-pressed="${on}" aria-label="${label}">${word}</button>`;

function headHtml({ writing, isSecret }: ChatView): Html {
  const { files } = writing;
  const { asFile, once, price, spoiler } = writing.options;
  const visual = files.some((one) => one.visual);
  // The spoiler is offered only for ordinary compressed media: not for view-once, paid or plain
  // files, nor in a secret chat.
  const hides = visual && !once && !asFile && !price && !isSecret;
  return html`<span class="grow">${titleOf(files)}</span>
    ${once && html`<span class="tag">Один просмотр</span>`}${!!price && html`<span class="tag">${coins(price)}</span>`}
    ${hides && chip('spoiler', 'Спойлер', !!spoiler)}
    ${visual && !once && chip('asFile', 'Сжать', !asFile, asFile ? 'Как файл' : 'Сжать')}
    <button class="icon-btn" data-act="clear" aria-label="Убрать все">${icon('close', 20)}</button>`;
}

function tileHtml({ id, file, visual, url }: Attachment): Html {
  const video = file.type.startsWith('video/');
  // The `#t=0.1` makes the browser show a frame from just after the start as the still picture of
  // a video.
  const look = !visual
    ? html`${icon('file')}<span class="grow"><span class="name">${file.name}</span>${fsize(file.size)}</span>`
    : video
      ? html`<video src="${url}#t=0.1" muted playsinline preload="metadata"></video><span class="m-play">${icon('play', 20)}</span>`
      : html`<img src="${url}" alt="${file.name}">`;
  return html`<div data-file="${id}" ${!visual && html`class="doc"`} ${visual && html`data-act="preview"`}>${look}
    <button class="icon-btn" data-act="drop" aria-label="Убрать ${file.name}">${icon('close', 14)}</button>
    ${visual && file.type !== 'image/gif' && html`<button class="icon-btn edit" data-act="edit" aria-label="Обрезать ${file.name}">${icon(video ? 'cut' : 'crop', 14)}</button>`}</div>`;
}

/** Opens the editor for a picture or video. The new file replaces the old one, unless that was removed meanwhile. */
async function edit(view: ChatView, one: Attachment): Promise<void> {
  const video = one.file.type.startsWith('video/');
  const file = await (video ? editVideo : editPhoto)(one.file);
  // The editor may have been left without a result, or the file dropped or sent meanwhile. The
  // list is searched for the object itself, not for its id.
  if (!file || !view.writing.files.includes(one)) return;
  if (one.url) URL.revokeObjectURL(one.url);
  const edited = { ...one, id: ++lastId, file, url: URL.createObjectURL(file) };
  view.writing.replaceFile(one, edited);
  // Swapped before `changed`, so that `renderTray` already finds a tile with the new id. Otherwise
  // it would add one at the end, and the picture would lose its place in the row.
  view.$(`[data-file="${one.id}"]`)?.replaceWith(h(tileHtml(edited)));
  changed(view);
  toast(video ? 'Видео обрезано ✂️' : 'Фото обрезано ✂️');
}

/** Draws the tray. Unchanged tiles stay as they are: their pictures would flicker. */
export function renderTray(view: ChatView): void {
  const area = view.$('.c-files');
  if (!area) return;
  const { files, options } = view.writing;
  area.hidden = !files.length;
  // Emptying the area makes the next file build the frame below afresh.
  if (!files.length) return area.replaceChildren();
  if (!area.childElementCount) {
    const more = html`<button class="icon-btn fill" data-act="more" aria-label="Добавить">${icon('plus')}</button>`;
    fill(area, html`<header></header><div class="c-tray">${more}</div><p></p>`);
  }
  const hint = $('p', area)!;
  const { fault } = view.writing;
  const words = fault ? `Не отправлено: ${fault}` : 'Добавьте подпись и нажмите «Отправить»';
  // Writing the same words again would replace the text node, and a screen reader might repeat the
  // alert.
  if (hint.textContent !== words) hint.textContent = words;
  hint.classList.toggle('fault', !!fault);
  hint.role = fault ? 'alert' : null;
  fill($('header', area)!, headHtml(view));
  const tray = $('.c-tray', area)!;
  const more = $('[data-act="more"]', tray)!;
  more.hidden = !!options.once;
  // The button for adding has no `data-file`, so its key is `NaN`.
  const tiles = new Map([...tray.children].map((tile) => [Number((tile as HTMLElement).dataset.file), tile]));
  // `delete` tells whether a tile exists and leaves in the map only tiles without a file. With
  // tiles 4 and 5 and files 5 and 6, tile 5 stays, 6 goes in before the button, and 4 is removed
  // below. The falsy `NaN` spares the button.
  for (const one of files) if (!tiles.delete(one.id)) more.before(h(tileHtml(one)));
  for (const [id, tile] of tiles) if (id) tile.remove();
}

export function trayActs(view: ChatView): Record<string, Act> {
  const { writing } = view;
  // Gives undefined when the file has left the list or the press was outside a tile.
  const fileOf = (pressed: HTMLElement) => {
    const tile = pressed.closest<HTMLElement>('[data-file]');
    return writing.files.find(({ id }) => id === Number(tile?.dataset.file));
  };
  return {
    clear: () => clearTray(view),
    drop: (pressed) => {
      const gone = fileOf(pressed);
      if (!gone) return;
      if (writing.files.length === 1) return clearTray(view);
      if (gone.url) URL.revokeObjectURL(gone.url);
      writing.dropFile(gone);
      changed(view);
    },
    asFile: () => {
      const asFile = !writing.options.asFile;
      // Plain files have no spoiler, and its chip is hidden for them, so it is switched off too.
      // Going back to compression doesn't restore it.
      writing.setOptions({ asFile, ...(asFile && { spoiler: false }) });
      changed(view);
    },
    spoiler: () => {
      writing.setOptions({ spoiler: !writing.options.spoiler });
      changed(view);
    },
    more: () => {
      const accept = writing.options.asFile ? '*/*' : 'image/*,video/*';
      void pickInto(view, accept, { multiple: true });
    },
    edit: (pressed) => {
      const one = fileOf(pressed);
      if (one) void busy(pressed, () => edit(view, one));
    },
    preview: (pressed) => {
      // The viewer gets only pictures and videos, so the index is counted among those: in a tray
      // of photo, document and video, pressing the video opens item 1, not 2.
      const shown = writing.files.filter(({ visual }) => visual);
      const items = shown.map(({ file, url }) => ({ type: file.type.startsWith('video/') ? 'video' : 'image', url, name: file.name }));
      openViewer(items, shown.indexOf(fileOf(pressed)!));
    },
  };
}
