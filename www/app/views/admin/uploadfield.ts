import type { UploadResult } from '#common/types';
import { mediaUrl } from '#core/address';
import { upload } from '#core/net/upload';
import { showError } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { $, fill, Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';

interface Options {
  title: string;
  /** The text before a file is chosen. */
  hint: string;
  accept: string;
  /** The reason why a file can't be used; false when it can. */
  refuse?(file: File): string | false;
  /** Prepares the file for the upload, for example by compressing a picture. */
  prepare?(file: File): Promise<Blob>;
  /** Called when another file was chosen: what was known about the previous one is outdated. */
  onPick?(file: File): void;
  onDone?(result: UploadResult, file: File): void;
  /** Shows the chosen picture, not just an icon. */
  picture?: boolean;
  /** The text below the file's name after the upload. */
  done?(result: UploadResult, file: File): string;
  failed?: string;
  signal: AbortSignal;
}

export interface UploadField {
  readonly el: HTMLElement;
  /**
   * Waits for the upload of the chosen file; undefined without one. If the upload fails or the page closes, it rejects
   * with an `AbortError`, which shows no message: the form must not be sent without its file.
   */
  result(): Promise<UploadResult | undefined>;
  /** Shows a text below the file's name. */
  showHint(text: string): void;
  /** Removes the file, also during its upload. */
  clear(): void;
}

const NOTHING = Promise.resolve(undefined);

/** A field for one file, which is uploaded as soon as it is chosen. A new choice replaces the old one. */
export function uploadField({ title, hint, signal, ...options }: Options): UploadField {
  const look = (sign: IconName | Html, label: string, text: string, more?: Html) =>
    html`${sign instanceof Html ? sign : icon(sign, 24)}<span class="grow">${label}<small>${text}</small></span>${more}`;
  const el = h(html`<button type="button" class="adm-drop">${look('upload', title, hint)}</button>`);
  const showHint = (text: string) => {
    $('small', el)!.textContent = text;
  };
  let life = new AbortController();
  let coming: Promise<UploadResult | undefined> = NOTHING;
  signal.addEventListener('abort', () => life.abort());

  const send = async (file: File, { signal: own }: AbortController): Promise<UploadResult | undefined> => {
    el.classList.remove('done');
    fill(el, look('upload', file.name, 'Загрузка… 0%', html`<span class="progress"></span>`));
    try {
      const ready = options.prepare ? await options.prepare(file) : file;
      const progress = (part: number) => {
        if (own.aborted) return;
        $('.progress', el)!.style.setProperty('--p', String(part));
        showHint(`Загрузка… ${Math.round(part * 100)}%`);
      };
      const result = await upload(ready, file.name, progress, own);
      if (own.aborted) return undefined;
      el.classList.add('done');
      const sign = options.picture ? html`<img src="${mediaUrl(result.url)}" alt="">` : 'check';
      fill(el, look(sign, file.name, options.done?.(result, file) ?? 'Загружено · нажмите, чтобы заменить'));
      options.onDone?.(result, file);
      return result;
    } catch (error) {
      if (own.aborted) return undefined;
      fill(el, look('upload', title, options.failed ?? 'Ошибка, попробуйте ещё раз'));
      showError(error);
      throw new DOMException('The file could not be sent', 'AbortError');
    }
  };

  el.addEventListener('click', async () => {
    const [file] = await pickFiles(options.accept);
    if (!file || signal.aborted) return;
    const wrong = options.refuse?.(file);
    if (wrong) return void toast(wrong);
    life.abort();
    life = new AbortController();
    options.onPick?.(file);
    const sending = (coming = send(file, life));
    // After a failure the field counts as empty: pressing the form's button again means to go on without the file.
    sending.catch(() => {
      if (coming === sending) coming = NOTHING;
    });
  });

  return {
    el,
    showHint,
    clear() {
      life.abort();
      coming = NOTHING;
      el.classList.remove('done');
      fill(el, look('upload', title, hint));
    },
    async result() {
      for (;;) {
        const waited = coming;
        const result = await waited;
        signal.throwIfAborted();
        // Another file may have been chosen meanwhile.
        if (waited === coming) return result;
      }
    },
  };
}
