import { begunNames } from '#core/messages/heldfiles';
import { opens } from '#kit/opens';
import type { OfficeSource, Place } from './types';

/** Whether there is an editor for a file with this name. */
export const canOpen = (name?: string | null): boolean => /\.(?:docx|xls[xm]|csv|pdf|txt|md|log|json)$/i.test(name ?? '');

/** Opens a document in its editor. */
export const openOffice = opens(async () => (await import('./page')).openOffice);

/** Opens the documents that were left unsaved in a conversation. */
export async function reopenDocuments(place: Place, onSend: OfficeSource['onSend']): Promise<void> {
  if (begunNames('document ').length) await (await import('./reopen')).reopenDocuments(place, onSend);
}

const NEW = { doc: 'Документ.docx', sheet: 'Таблица.xlsx' };

/** Opens a new document. `onSend` gets the finished file. */
export const newDocument = async (kind: keyof typeof NEW, onSend?: OfficeSource['onSend'], place?: Place): Promise<void> =>
  Object.hasOwn(NEW, kind) ? openOffice({ name: NEW[kind], blob: new Blob(), onSend, place }) : undefined;
