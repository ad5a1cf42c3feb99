import type { ZipEntry } from '#common/zip';
import { markedElements } from './marks';
import { Numbering } from './numbering';
import { readPictures } from './pictures';
import { attribute, child, descendants, parseXml, property, toggle } from './xml';

/** Longer texts aren't opened: they are read in one go, which would stop the page for seconds. */
const LONGEST = 32 * 1024 * 1024;
const MOST_TAGS = 1_500_000;

/** What the conversion looks up while it goes through the text. */
export interface Source {
  body: Element;
  /** What the elements of the text are called on the sheet. Others than those of any other document. */
  marks: Map<Element, string>;
  /** Targets of links and pictures by relationship id. */
  targets: Map<string, string>;
  /** Styles of paragraphs and letters by id. */
  styles: Map<string, Style>;
  numbering: Numbering;
  /** Addresses of the pictures, with the data in them, by relationship id. */
  pictures: Map<string, string>;
}

export interface Style {
  /** In lower case. */
  name: string;
  /** Some styles make their paragraphs entries of a list. */
  numbering?: Element;
  /** Some make their text invisible. */
  hidden: boolean;
}

/** `toAddress` makes the pictures' addresses. */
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
    pictures: await readPictures(body, targets, files, toAddress),
  };
}

const optional = async (file: ZipEntry | undefined): Promise<Document | undefined> => file && parseXml(await file.text());

const readTargets = (relations: Document | undefined): Map<string, string> =>
  new Map(descendants(relations, 'Relationship').map((one) => [one.getAttribute('Id') ?? '', one.getAttribute('Target') ?? '']));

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
