import type { FileAnswer } from '#common/records/studio';
import { api } from '#core/api';
import { fetchBytes } from '#core/net/rawfile';
import type { EditorTab, Studio } from '../studio';
import { isText } from './kinds';

type Content = Pick<EditorTab, 'text' | 'saved' | 'dirty' | 'version' | 'size' | 'bytes'>;

const binary = (size: number, bytes?: Blob): Content => ({ text: null, saved: null, dirty: false, size, bytes });

/** Loads the file of a tab. If it is renamed meanwhile, it loads under its new name. */
export async function read(studio: Studio, tab: EditorTab): Promise<Content> {
  const { path } = tab;
  const query = `path=${encodeURIComponent(path)}`;
  try {
    if (isText(path)) {
      const answer = await api.get<FileAnswer>(`${studio.of('file')}?${query}`, { signal: studio.signal });
      if (answer.binary) return binary(answer.size ?? 0);
      // Text fields only have "
      // " as a line break.
      const text = (answer.text ?? '').replace(/\r\n?/g, '\n');
      return { text, saved: text, dirty: false, version: answer.version };
    }
    const bytes = await fetchBytes(`${studio.of('file')}?raw=1&${query}`, 'Не удалось открыть', studio.signal);
    return binary(bytes.size, bytes);
  } catch (error) {
    if (tab.path !== path) return read(studio, tab);
    throw error;
  }
}
