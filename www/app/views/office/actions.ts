import { shareToChats } from '#components/pickers';
import { postText } from '#core/messages/outbox';
import { upload } from '#core/net/upload';
import { busy, onActs } from '#kit/actions';
import { modal } from '#kit/dialog';
import { $, $$ } from '#kit/html';
import { letterOf } from '#kit/keys';
import { download } from '#kit/outside';
import { closePanels, overlayStack } from '#kit/overlays';
import { type PageEntry, stack } from '#kit/pages';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Unsaved } from '#kit/unsaved';
import { withExt } from './kinds';
import type { EditorHost, OfficeEditor, OfficeSource } from './types';

interface OpenDocument {
  editor: OfficeEditor;
  entry: PageEntry;
  /** The text field with the file's name. */
  field: HTMLInputElement;
  host: EditorHost;
  source: OfficeSource;
  unsaved: Unsaved;
  /** Losses that the user already knows about. */
  reported: Set<string>;
}

interface Saved {
  file: Blob;
  name: string;
  /** Removes the mark for unsaved changes, unless there are new ones. Returns whether it did. */
  settle(): boolean;
}

/** Asks once before saving drops content that the editor can't show. Returns the file's name, or null when the user cancels. */
async function nameFor({ editor, host, reported }: OpenDocument): Promise<string | null> {
  const name = withExt(host.name(), editor.ext());
  const lost = editor.lost?.().filter((words) => !reported.has(words)) ?? [];
  if (!lost.length) return name;
  const chosen = await modal({
    title: 'Сохранить копию?',
    text: `Вместе с удалённым из файла уйдёт то, чего здесь не видно: ${lost.join(', ')}. В копии их не будет, а исходный файл останется целым.`,
    buttons: [
      { label: 'Отмена', value: null, cls: 'secondary' },
      { label: 'Сохранить всё равно', value: name, cls: 'secondary' },
      { label: 'Сохранить копию', value: name.replace(/(?=\.[^.]*$)/, ' (копия)'), cls: 'primary' },
    ],
  });
  if (chosen) for (const words of lost) reported.add(words);
  return chosen;
}

/** Creates the file and corrects the ending of its name. Null when the user cancels. */
async function save(open: OpenDocument): Promise<Saved | null> {
  const { editor, field, host, unsaved } = open;
  try {
    const making = editor.save();
    // Called after `editor.save()`: that ends the edit of a cell, which counts as a change and is part of the file.
    const settle = unsaved.saving();
    const file = await making;
    const name = await nameFor(open);
    if (!name) return null;
    field.value = name;
    return { file, name, settle };
  } catch (error) {
    if (!host.signal.aborted) toast(`Не удалось сохранить: ${(error as Error).message}`);
    throw error;
  }
}

async function saveToDevice(open: OpenDocument): Promise<void> {
  const saved = await save(open);
  if (!saved) return;
  const { file, name, settle } = saved;
  download(file, name);
  settle();
  toast('Файл скачан');
}

/** Sends the file to the chat and closes the page, unless something was changed during the request. */
async function send(open: OpenDocument): Promise<void> {
  const saved = await save(open);
  if (!saved) return;
  const { file, name, settle } = saved;
  await open.source.onSend!(file, name);
  if (settle() && !open.entry.closed) {
    // The question whether to leave without saving may be open by now.
    closePanels();
    open.entry.close();
  }
  toast('Отправлено в чат');
}

async function share(open: OpenDocument): Promise<void> {
  const saved = await save(open);
  if (!saved) return;
  const { file, name } = saved;
  shareToChats(async ({ id }) => {
    const { url } = await upload(file, name);
    const media = { url, name, size: file.size, mime: file.type };
    return postText(id, { type: 'file', media }, { media });
  });
}

const print = ({ editor, field }: OpenDocument) => editor.print(field.value);

async function saveAsPdf(open: OpenDocument): Promise<void> {
  await print(open);
  toast('В окне печати выберите «Сохранить как PDF»', 5000);
}

const saveAsCsv = async ({ editor, field }: OpenDocument) => download(await editor.csv!(), `${field.value.replace(/\.[^.]*$/, '')}.csv`);

async function offerMore(open: OpenDocument): Promise<void> {
  const { editor, field } = open;
  const chosen = await actionSheet(
    [
      { label: 'Переслать в другой чат', icon: 'share', value: share },
      { label: 'Скачать', icon: 'download', value: saveToDevice },
      editor.ext() !== 'pdf' && { label: 'Сохранить как PDF', sub: 'Через окно печати', icon: 'file', value: saveAsPdf },
      editor.csv && { label: 'Скачать как CSV', icon: 'apps', value: saveAsCsv },
      { label: 'Печать', icon: 'print', value: print },
    ],
    field.value,
  );
  await chosen?.(open);
}

/** Adds the actions of the buttons and keys, once the document has loaded. */
export function offerActions(open: OpenDocument): void {
  const { entry, field, source } = open;
  const { el, signal } = entry;
  const button = (act: string) => $(`[data-act="${act}"]`, el);
  const acts = {
    print: () => busy(button('print'), async () => print(open)),
    download: () => busy(button('download'), () => saveToDevice(open)),
    send: () => busy(button('send'), () => send(open)),
    more: () => offerMore(open),
  };
  for (const waiting of $$<HTMLButtonElement>('.office-head > :disabled', el)) waiting.disabled = false;
  onActs(el, acts, { signal });
  field.addEventListener('keydown', (event) => event.key === 'Enter' && field.blur());

  const keys: Record<string, () => unknown> = { p: acts.print, s: source.onSend ? acts.send : acts.download };
  document.addEventListener(
    'keydown',
    (event) => {
      if (!(event.ctrlKey || event.metaKey) || event.altKey || stack.at(-1) !== entry) return;
      const act = keys[letterOf(event)];
      if (!act) return;
      event.preventDefault();
      if (!event.repeat && !overlayStack.length) act();
    },
    { capture: true, signal },
  );
}
