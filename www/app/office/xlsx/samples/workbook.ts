import { readZip, writeZip } from '#common/zip';
import { addr, type BookSheet } from '../../book';

const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PARTS = {
  'xl/workbook.xml': `<workbook xmlns:r="${RELATIONS}"><sheets><sheet name="Один" r:id="rId1"/></sheets></workbook>`,
  'xl/_rels/workbook.xml.rels': '<Relationships><Relationship Id="rId1" Target="./worksheets/sheet1.xml"/></Relationships>',
};

/** A workbook with one sheet. `parts` replace its own or are added to them. */
export async function workbook(parts: Record<string, string>): Promise<Uint8Array<ArrayBuffer>> {
  const file = await writeZip(Object.entries({ ...parts, ...PARTS, ...parts }), '');
  return new Uint8Array(await file.arrayBuffer());
}

export const load = async (url: string): Promise<Uint8Array<ArrayBuffer>> => new Uint8Array(await (await fetch(url)).arrayBuffer());

/** The texts of a file's parts. */
export async function partsOf(file: Blob): Promise<Record<string, string>> {
  const parts = [...readZip(await file.arrayBuffer())].map(async ([path, part]) => [path, await part.text()] as const);
  return Object.fromEntries(await Promise.all(parts));
}

/** The cells of a sheet. Formulas begin with "=". */
export function cellsOf({ cells }: BookSheet): Record<string, number | string | undefined> {
  const list = cells
    .rows()
    .flatMap((row) => row.cells.map((cell, i) => [addr(row.cols[i], row.r), cell.f ? `=${cell.f}` : cell.v] as const));
  return Object.fromEntries(list);
}
