/*
 * Opens one document on a page of its own. The file name selects a kind, the page is pushed at
 * once with a spinner, and only then is the file loaded and handed to the editor of that kind. The
 * editor reports back through `host`, which passes unsaved changes on to `unsaved` and, if there
 * is one, to `keeper`. The page entry's signal ties all this together: results that arrive after
 * it has aborted are dropped.
 */
import { mediaBlobUrl, mediaUrl } from '#core/address';
import { NO_CONNECTION } from '#core/api';
import { onActs } from '#kit/actions';
import { againButton } from '#kit/again';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { push } from '#kit/pages';
import { emptyState } from '#kit/states';
import { toast } from '#kit/toast';
import { watchUnsaved } from '#kit/unsaved';
import { offerActions } from './actions';
import { Keeper } from './kept';
import { type Kind, kindOf } from './kinds';
import './office.css';
import type { EditorHost, OfficeSource } from './types';

/**
 * Selects only the wording of the refusal, after `kindOf` has found nothing. The `$` matters:
 * `.doc` matches, `.docx` doesn't.
 */
const FOREIGN = /\.(?:doc|xls|pptx?|rtf|od[ts])$/i;

/**
 * The action buttons start disabled, because the page is on screen before an editor exists that
 * could serve them.
 */
const pageOf = (name: string, { label, badge, color }: Kind, sends: boolean): HTMLElement =>
  h(html`
    <section class="page office">
      <header class="page-head office-head">
        <button class="icon-btn" data-back title="Закрыть" aria-label="Закрыть">${icon('back')}</button>
        <span class="office-kind ${badge.length > 1 && 'long'}" style="--c:${color}" aria-hidden="true">${badge}</span>
        <label class="office-name">
          <input value="${name}" spellcheck="false" autocomplete="off" enterkeyhint="done" aria-label="Имя файла">
          <small>${label}<b hidden> · изменён</b></small>
        </label>
        <button class="btn print" data-act="print" title="Печать (Ctrl+P)" aria-label="Печать" disabled>
          ${icon('print', 22)}<span>Печать</span>
        </button>
        <button class="btn" data-act="download" title="Скачать" aria-label="Скачать" disabled>${icon('download', 22)}<span>Скачать</span></button>
        ${
          sends &&
          html`
            <button class="btn primary" data-act="send" title="Сохранить и отправить в чат" aria-label="Отправить" disabled>
              ${icon('send', 20)}<span>Отправить</span>
            </button>`
        }
        <button class="icon-btn" data-act="more" title="Ещё" aria-label="Ещё" disabled>${icon('more')}</button>
      </header>
      <div class="office-tools"></div>
      <div class="office-body"></div>
      <footer class="office-foot"></footer>
    </section>`);

async function read(address: string, signal: AbortSignal): Promise<Blob> {
  // A network error becomes null here, so that it leads to the second way below just like an
  // answer with an error status.
  const answer = await fetch(address, { signal }).catch(() => null);
  if (answer?.ok) return answer.blob();
  // The catch above has also swallowed an abort. Without this line, a closed page would still
  // start the second request.
  signal.throwIfAborted();
  return (await fetch(await mediaBlobUrl(address), { signal })).blob();
}

/** Loads the file. A new document is an empty one. */
async function load({ url, blob }: OfficeSource, most: number, signal: AbortSignal): Promise<Blob> {
  // A blob at hand wins over the address, so nothing is fetched for it.
  const file = blob ?? (url ? await read(mediaUrl(url), signal) : new Blob());
  // `most` counts units of 1024 × 1024 bytes: with 20, a file of exactly 20,971,520 bytes still
  // opens. The size is known only after loading.
  if (file.size > most * 1024 ** 2) throw new Error(`Здесь открываются файлы до ${most} МБ. Скачайте его и откройте в другой программе`);
  return file;
}

const LOADING = html`<i class="spin" role="status" aria-label="Загрузка"></i>`;

const wordsOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

export async function openOffice(source: OfficeSource): Promise<void> {
  const kind = kindOf(source.name);
  if (!kind) {
    toast(
      FOREIGN.test(source.name)
        ? 'Этот формат открывается только для просмотра в других программах. Сохраните файл как .docx, .xlsx или .pdf'
        : 'Этот тип файла не открывается во встроенном редакторе',
      5000,
    );
    return;
  }
  const { name, place, left } = source;
  const el = pageOf(left?.name ?? name, kind, !!source.onSend);
  el.ariaLabel = name;
  let keeper: Keeper | undefined;
  // Runs with the user's answer to the question about leaving. The kept draft is dropped only on a
  // yes; after a no, it stays along with the page.
  const giveUp = (agreed: boolean) => {
    if (agreed) keeper?.drop();
    return agreed;
  };
  // `unsaved` is declared further down, which works because this function runs only when the user
  // wants to leave. The result is null when there is nothing to ask.
  const entry = push(el, { overList: true, mayLeave: () => unsaved.mayLeave()?.then(giveUp) ?? null });
  const { signal } = entry;
  if (left) signal.addEventListener('abort', left.release);
  const mark = $('.office-name b', el)!;
  const unsaved = watchUnsaved({
    question: ['Закрыть без сохранения?', 'Изменения не сохранены. Нажмите «Скачать» или «Отправить», чтобы сохранить.', 'Закрыть'],
    show(dirty) {
      el.classList.toggle('changed', dirty);
      mark.hidden = !dirty;
      // Once everything is saved or undone, a kept draft would only bring back old work.
      if (!dirty) keeper?.drop();
    },
    signal,
  });
  const field = $<HTMLInputElement>('.office-name input', el)!;
  const host: EditorHost = {
    body: $('.office-body', el)!,
    tool: $('.office-tools', el)!,
    foot: $('.office-foot', el)!,
    // While the editor is still being created, `keeper` is undefined, so changes reported that
    // early reach only `unsaved`.
    setDirty(dirty) {
      unsaved.note(dirty);
      if (dirty) keeper?.note();
    },
    setDraft(writing) {
      unsaved.draft(writing);
      if (writing) keeper?.note();
    },
    // A field that is empty or holds only spaces falls back to the name the file came with.
    name: () => field.value.trim() || name,
    draft: left?.draft,
    signal,
  };

  // Failures here come from the editor or the file's content, so unlike in `open` no button for
  // another try is offered.
  const show = async (file: Blob) => {
    try {
      const create = await kind.load();
      const editor = await create(host, new Uint8Array(await file.arrayBuffer()));
      if (signal.aborted) return;
      // Comes after the editor, because the callback asks it for the draft. Without a `place`
      // nothing is kept.
      if (place) keeper = new Keeper({ name, place, file }, async () => ({ name: host.name(), draft: await editor.draft() }), signal, left);
      // Restored work was never saved, so it counts as unsaved even if the editor hasn't reported
      // it.
      if (left) unsaved.note(true);
      offerActions({ editor, entry, field, host, source, unsaved, reported: new Set() });
    } catch (error) {
      if (signal.aborted) return;
      // The editor may have filled the tools and the foot before it failed, so all three parts are
      // reset.
      fill(host.body, emptyState('file', 'Не удалось открыть', wordsOf(error)));
      host.tool.replaceChildren();
      host.foot.replaceChildren();
    }
  };
  const open = async () => {
    fill(host.body, LOADING);
    const loaded = await load(source, kind.most, signal).catch((error: unknown) => {
      // `fetch` rejects with a TypeError when the network fails, and its own message would tell
      // the user nothing.
      const words = error instanceof TypeError ? NO_CONNECTION : wordsOf(error);
      if (!signal.aborted) fill(host.body, emptyState('info', 'Не удалось загрузить файл', words, againButton(error)));
      return null;
    });
    // A new document passes this check too, since a Blob without content is still an object.
    if (loaded && !signal.aborted) await show(loaded);
  };
  // Registered once on the body itself, so it outlives each `fill` and also serves the button of a
  // later failure.
  onActs(host.body, { again: () => void open() }, { signal });
  await open();
}
