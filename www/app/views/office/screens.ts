import { opens } from '#kit/opens';
import type { OfficeSource } from './types';

/** Whether the built-in editors open a file of this name. */
export const canOpen = (name?: string | null): boolean => /\.(?:docx|xls[xm]|csv|pdf|txt|md|log|json)$/i.test(name ?? '');

/** Opens a document in its editor, over everything else. */
export const openOffice = opens(async () => (await import('./page')).openOffice);

const NEW = { doc: 'Документ.docx', sheet: 'Таблица.xlsx' };

/** Begins an empty document. `onSend` gets the finished file. */
export const newDocument = async (kind: keyof typeof NEW, onSend?: OfficeSource['onSend']): Promise<void> =>
  Object.hasOwn(NEW, kind) ? openOffice({ name: NEW[kind], blob: new Blob(), onSend }) : undefined;
