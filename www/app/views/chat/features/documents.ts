/*
 * Leads from the attach menu to the document editors, and asks for a place's documents to be
 * reopened when its conversation opens. Each path hands over the place and the `sendBack`
 * callback, which is undefined where the user can't post.
 */
import { pickFiles } from '#kit/files';
import { actionSheet } from '#kit/sheet';
import { newDocument, openOffice, reopenDocuments } from '#screens';
import type { Feature } from '../feature';
import type { ChatView } from '../view';
import { sendBack } from './files';

const placeOf = ({ id, topicId }: ChatView) => ({ chat: id, topic: topicId });

/** Starts a new document, which is sent to the chat when it is finished, or opens one from the device. */
async function begin(view: ChatView): Promise<void> {
  const choice = await actionSheet<'doc' | 'sheet' | 'open'>(
    [
      { label: 'Документ Word', sub: 'Текст с форматированием, таблицы, картинки', icon: 'file', value: 'doc' },
      { label: 'Таблица Excel', sub: 'Ячейки, формулы, несколько листов', icon: 'apps', value: 'sheet' },
      { label: 'Открыть файл с устройства', sub: 'docx, xlsx, csv, pdf — изменить и отправить', icon: 'upload', value: 'open' },
    ],
    'Новый документ',
  );
  if (choice === 'doc' || choice === 'sheet') return newDocument(choice, sendBack(view), placeOf(view));
  // A dismissed menu gives an empty list, and so does a dismissed file picker; `file` is then
  // undefined and nothing opens.
  const [file] = choice ? await pickFiles('.docx,.xlsx,.csv,.pdf,.txt,.md') : [];
  if (file) await openOffice({ name: file.name, blob: file, onSend: sendBack(view), place: placeOf(view) });
}

export const feature: Feature = {
  // Not awaited, so the conversation opens without waiting for the documents.
  onOpen: (view) => void reopenDocuments(placeOf(view), sendBack(view)),
  attachMenu: [{ key: 'document', icon: 'edit', label: 'Документ', run: begin }],
};
