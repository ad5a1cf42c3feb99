import type { EditorFactory } from './types';

export interface Kind {
  label: string;
  /** The letters and the colour of its badge. */
  badge: string;
  color: string;
  load(): Promise<EditorFactory>;
}

/** The editors, each in its folder. */
const editors = import.meta.glob<Record<string, EditorFactory>>('./*/index.ts');

const editor = (folder: string) => async () => {
  const load = editors[`./${folder}/index.ts`];
  if (!load) throw new Error('Такие файлы пока не открываются');
  return (await load())[`${folder}Editor`];
};

const doc: Kind = {
  label: 'Документ Word',
  badge: 'W',
  color: '#2b579a',
  load: editor('doc'),
};
const sheet: Kind = {
  label: 'Таблица Excel',
  badge: 'X',
  color: '#217346',
  load: editor('sheet'),
};
const pdf: Kind = {
  label: 'PDF',
  badge: 'PDF',
  color: '#d93025',
  load: editor('pdf'),
};
const text: Kind = {
  label: 'Текст',
  badge: 'TXT',
  color: '#607d8b',
  load: editor('text'),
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

/** The ending of a name in small letters, without its dot. */
export const extOf = (name: string): string => /\.([a-z\d]+)$/i.exec(name)?.[1].toLowerCase() ?? '';

export const kindOf = (name: string): Kind | undefined => KINDS.get(extOf(name));

/** The name with the ending that the file has now. */
export const withExt = (name: string, ext: string): string => (extOf(name) === ext ? name : `${name.replace(/\.[a-z\d]+$/i, '')}.${ext}`);
