/*
 * Collects what the text of a new document refers to and zips it into the finished file. While the
 * blocks are turned into XML, the add methods record links, pictures and lists and hand back the
 * ids to write into the text. save puts those records into the relations, numbering and media
 * parts, so it must run after the content is complete; htmlToDocx gets this order by passing the
 * content as an argument.
 */
import { writeZip } from '#common/zip';
import { xmlEsc } from '../../xml';
import { RELATIONS } from './names';
import { type NumberedList, numberingXml } from './numbering';
import { CONTENT_TYPES, corePropertiesXml, DOCUMENT_RELATIONS, documentXml, PACKAGE_RELATIONS, relationsXml } from './parts';
import type { Picture } from './pictures';
import { STYLES_XML } from './styles';

export const MIME = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** Adds to the file what a text refers to. Each method returns the name to use in the text. */
export interface References {
  /** The pictures by element. Those that couldn't be loaded are missing. */
  readonly pictures: Map<Element, Picture>;
  /** The number of the list for all bullets. */
  readonly bullets: number;
  addLink(address: string): string;
  addPicture(picture: Picture): { id: string; number: number; name: string };
  addList(list: NumberedList): number;
}

/** The parts of a new file. */
export class Package implements References {
  readonly bullets = 1;
  private relations = '';
  /**
   * The first added relation is rId11, clear of rId1 and rId2 in DOCUMENT_RELATIONS.
   */
  private lastId = 10;
  private media: [path: string, bytes: Uint8Array<ArrayBuffer>][] = [];
  private lists: NumberedList[] = [];

  constructor(readonly pictures: Map<Element, Picture>) {}

  addLink(address: string): string {
    return this.relate('hyperlink', address, ' TargetMode="External"');
  }

  addPicture({ bytes, extension }: Picture): { id: string; number: number; name: string } {
    const number = this.media.length + 1;
    const name = `image${number}.${extension}`;
    this.media.push([`word/media/${name}`, bytes]);
    // The target is relative to the word folder, unlike the path in the archive.
    return { id: this.relate('image', `media/${name}`), number, name };
  }

  addList(list: NumberedList): number {
    // push returns the new length, so the first list is 1 + 1 = 2, as in numberingXml.
    return this.bullets + this.lists.push(list);
  }

  private relate(type: string, target: string, more = ''): string {
    const id = `rId${++this.lastId}`;
    this.relations += `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${xmlEsc(target)}"${more}/>`;
    return id;
  }

  /**
   * Escapes the title, but takes the content as finished XML.
   */
  save(content: string, title: string): Promise<Blob> {
    return writeZip(
      [
        ['[Content_Types].xml', CONTENT_TYPES],
        ['_rels/.rels', PACKAGE_RELATIONS],
        ['docProps/core.xml', corePropertiesXml(xmlEsc(title))],
        ['word/document.xml', documentXml(content)],
        ['word/styles.xml', STYLES_XML],
        ['word/numbering.xml', numberingXml(this.lists)],
        ['word/_rels/document.xml.rels', relationsXml(DOCUMENT_RELATIONS + this.relations)],
        ...this.media,
      ],
      MIME,
    );
  }
}
