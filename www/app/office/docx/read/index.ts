import { readZip } from '#common/zip';
import { blocksHtml } from './blocks';
import { readSource } from './source';

/** A book of a thousand pages has half of these elements. With many more, the page would freeze or crash. */
const MOST_ELEMENTS = 150_000;
const LONGEST = 128 * 1024 * 1024;

const tooLarge = () => new Error('Документ слишком большой');

/** Converts a Word document to markup for the editor. Elements that the editor can't show are left out. */
export async function docxToHtml(file: Uint8Array<ArrayBuffer> | ArrayBuffer): Promise<string> {
  const source = await readSource(readZip(file));
  let markup = '';
  try {
    markup = blocksHtml(source.body, source) || '<p><br></p>';
  } catch (error) {
    // A picture that is shown a thousand times exceeds the longest possible string.
    throw error instanceof RangeError ? tooLarge() : error;
  }
  let elements = 0;
  for (let at = markup.indexOf('<'); at >= 0; at = markup.indexOf('<', at + 1)) elements++;
  if (elements > 2 * MOST_ELEMENTS || markup.length > LONGEST) throw tooLarge();
  return markup;
}
