import type { EditorFactory } from './types';

export interface Kind {
  label: string;
  /** Letters and colour of the icon. */
  badge: string;
  color: string;
  load(): Promise<EditorFactory>;
  /** Larger files (megabytes) would freeze the page. */
  most: number;
}

const doc: Kind = {
  label: 'Документ Word',
  badge: 'W',
  color: '#2b579a',
  load: async () => (await import('./doc')).docEditor,
  most: 200,
};
const sheet: Kind = {
  label: 'Таблица Excel',
  badge: 'X',
  color: '#217346',
  load: async () => (await import('./sheet')).sheetEditor,
  most: 100,
};
const pdf: Kind = {
  label: 'PDF',
  badge: 'PDF',
  color: '#d93025',
  load: async () => (await import('./pdf')).pdfEditor,
  most: 500,
};
const text: Kind = {
  label: 'Текст',
  badge: 'TXT',
  color: '#607d8b',
  load: async () => (await import('./text')).textEditor,
  most: 5,
};

const KINDS = new Map<string, Kind>([
  ['docx', doc],
  ['xlsx', sheet],
  ['xlsm', sheet],
  ['csv', sheet],
  ['pdf', pdf],
  ['txt', text],
  ['md', text],
  ['log', text],
  ['json', text],
]);

/** The ending of a file name in lower case, without the dot. */
export const extOf = (name: string): string => /\.([a-z\d]+)$/i.exec(name)?.[1].toLowerCase() ?? '';

export const kindOf = (name: string): Kind | undefined => KINDS.get(extOf(name));

/** The file name with another ending. */
export const withExt = (name: string, ext: string): string => (extOf(name) === ext ? name : `${name.replace(/\.[a-z\d]+$/i, '')}.${ext}`);
