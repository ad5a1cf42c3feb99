import type { ZipEntry } from '#common/zip';
import { markedElements } from './marks';
import { Numbering } from './numbering';
import { readPictures } from './pictures';
import { attribute, child, descendants, parseXml, property, toggle } from './xml';

/** Longer texts aren't opened: parsing them would freeze the page for seconds. */
const LONGEST = 32 * 1024 * 1024;
const MOST_TAGS = 1_500_000;

/** What the conversion looks up. */
export interface Source {
  body: Element;
  /** The marks of elements. They differ from those of all other documents. */
  marks: Map<Element, string>;
  /** The targets of links and pictures, by relationship id. */
  targets: Map<string, string>;
  /** The styles of paragraphs and characters, by id. */
  styles: Map<string, Style>;
  numbering: Numbering;
  /** The texts of footnotes and endnotes, by kind and id. */
  notes: Map<string, string>;
  /** The data addresses of pictures, by relationship id. */
  pictures: Map<string, string>;
}

export interface Style {
  name: string;
  /** For styles that make their paragraphs list entries. */
  numbering?: Element;
  /** For styles that hide their text. */
  hidden: boolean;
}

/** `toAddress` makes the addresses of pictures. */
export async function readSource(
  files: Map<string, ZipEntry>,
  toAddress?: (file: ZipEntry, type: string) => Promise<string>,
): Promise<Source> {
  const main = files.get('word/document.xml');
  if (!main) throw new Error('Это не документ Word (.docx)');
  const text = await main.text();
  let tags = 0;
  for (let at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at + 1)) tags++;
  if (text.length > LONGEST || tags > MOST_TAGS) throw new Error('Документ слишком большой');
  const body = descendants(parseXml(text), 'body')[0];
  if (!body) throw new Error('Файл повреждён или это не документ Office');

  const targets = readTargets(await optional(files.get('word/_rels/document.xml.rels')));
  const key = Math.random().toString(36).slice(2, 8);
  return {
    body,
    marks: new Map([...markedElements(body)].map(([name, element]) => [element, `${key}-${name}`])),
    targets,
    styles: readStyles(await optional(files.get('word/styles.xml'))),
    numbering: new Numbering(await optional(files.get('word/numbering.xml'))),
    notes: new Map([
      ...readNotes('footnote', await optional(files.get('word/footnotes.xml'))),
      ...readNotes('endnote', await optional(files.get('word/endnotes.xml'))),
    ]),
    pictures: await readPictures(body, targets, files, toAddress),
  };
}

const optional = async (file: ZipEntry | undefined): Promise<Document | undefined> => file && parseXml(await file.text());

const readTargets = (relations: Document | undefined): Map<string, string> =>
  new Map(descendants(relations, 'Relationship').map((one) => [one.getAttribute('Id') ?? '', one.getAttribute('Target') ?? '']));

const readNotes = (kind: string, notes: Document | undefined): [string, string][] =>
  descendants(notes, kind).map((note) => [`${kind} ${attribute(note, 'id')}`, note.textContent!.trim()]);

function readStyles(styles: Document | undefined): Map<string, Style> {
  return new Map(
    descendants(styles, 'style').map((style) => {
      const id = attribute(style, 'styleId') ?? '';
      return [
        id,
        {
          name: (property(style, 'name') ?? id).toLowerCase(),
          numbering: child(child(style, 'pPr'), 'numPr'),
          hidden: toggle(child(style, 'rPr'), 'vanish'),
        },
      ];
    }),
  );
}
