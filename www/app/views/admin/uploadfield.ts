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
  /** What to know before picking a file. */
  hint: string;
  accept: string;
  /** Why a file can't be taken. */
  refuse?(file: File): string | false;
  /** Makes it ready to be sent: a picture smaller, for example. */
  prepare?(file: File): Promise<Blob>;
  /** Another one was picked: whatever was known of the one before doesn't hold any more. */
  onPick?(file: File): void;
  onDone?(result: UploadResult, file: File): void;
  /** Shows the picture that was picked, in the place of a sign that it is there. */
  picture?: boolean;
  /** Beneath its name, once it is there. */
  done?(result: UploadResult, file: File): string;
  failed?: string;
  signal: AbortSignal;
}

export interface UploadField {
  readonly el: HTMLElement;
  /**
   * The file that was picked last, once it is there; nothing without one. Whatever waits for it stops, without a word, when
   * it fails on the way or its place is left: it wasn't meant to go without.
   */
  result(): Promise<UploadResult | undefined>;
  /** Tells something beneath the name. */
  tell(text: string): void;
  /** No file counts any more, not even one that is on its way. */
  clear(): void;
}

const NOTHING = Promise.resolve(undefined);

/** A place for one file, sent as soon as it is picked. Only the latest pick counts. */
export function uploadField({ title, hint, signal, ...options }: Options): UploadField {
  const look = (sign: IconName | Html, label: string, text: string, more?: Html) =>
    html`${sign instanceof Html ? sign : icon(sign, 24)}<span class="grow">${label}<small>${text}</small></span>${more}`;
  const el = h(html`<button type="button" class="adm-drop">${look('upload', title, hint)}</button>`);
  const tell = (text: string) => {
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
        tell(`Загрузка… ${Math.round(part * 100)}%`);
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
    // Trying once more is a decision to go without it.
    sending.catch(() => {
      if (coming === sending) coming = NOTHING;
    });
  });

  return {
    el,
    tell,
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
        // Another one may have been picked meanwhile.
        if (waited === coming) return result;
      }
    },
  };
}
