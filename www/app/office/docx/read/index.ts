import { blocksHtml } from './blocks';
import { readSource } from './source';

/** A Word document as the markup that the editor shows. What that can't carry is left out. */
export async function docxToHtml(file: Uint8Array<ArrayBuffer> | ArrayBuffer): Promise<string> {
  const source = await readSource(file);
  return blocksHtml(source.body, source) || '<p><br></p>';
}
