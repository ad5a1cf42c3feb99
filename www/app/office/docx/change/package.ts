/*
 * Keeps the parts of an opened file next to the document text, and extends them while new text is
 * written. Each addition goes into a parsed part, marks that part as changed and gives back the id
 * or number that the text must refer to. New ids continue from the highest ones found in the file.
 * Saving comes last: it registers parts that didn't exist before, then writes the changed parts
 * and new pictures over the old entries.
 */
import { writeZip, type ZipEntry } from '#common/zip';
import { xmlEsc } from '../../xml';
import { attribute, descendants, parseXml, property } from '../read/xml';
import { DECLARATION, RELATIONS, WORD } from '../write/names';
import { definitionXml, type ListKind, listXml, type NumberedList } from '../write/numbering';
import { MIME, type References } from '../write/package';
import { OFFICE_TYPE, PACKAGE } from '../write/parts';
import type { Picture } from '../write/pictures';
import { NAMED_STYLES } from '../write/styles';
import { elementsOf } from './xml';

const RELATIONS_PART = 'word/_rels/document.xml.rels';
const TYPES_PART = '[Content_Types].xml';

/** The highest number at the end of a name. */
const highest = (names: Iterable<string | undefined>): number =>
  [...names].reduce((most, name) => Math.max(most, Number(/\d+$/.exec(name ?? '')?.[0] ?? 0)), 0);

/** The opened file while it is changed. All its parts stay; this adds links, pictures, lists and styles that the new text needs. */
export class OpenedPackage implements References {
  /**
   * New pictures wait here until `save` adds them to the archive.
   */
  private media: [path: string, bytes: Uint8Array<ArrayBuffer>][] = [];
  /**
   * The number of the definition added for each kind. Lists of one kind share it.
   */
  private definitions = new Map<ListKind, number>();
  /**
   * Our style ids, with the ids that the file uses for them.
   */
  private styleIds = new Map<string, string>();
  private bulletList = 0;
  /** The changed parts. All others are saved byte for byte. */
  private touched = new Set<Document>();
  private lastRelation: number;
  private lastPicture: number;

  private constructor(
    readonly pictures: Map<Element, Picture>,
    private files: Map<string, ZipEntry>,
    private parts: { relations: Document; types: Document; numbering: Document; styles: Document },
    body: Element,
  ) {
    const ids = descendants(parts.relations, 'Relationship').map((one) => one.getAttribute('Id') ?? '');
    // With `rId3`, `rId12` and `link99` this gives 12, so the next id is `rId13`. Ids of another
    // form can't clash with new ones and don't count.
    this.lastRelation = highest(ids.filter((id) => /^rId\d{1,9}$/.test(id)));
    this.lastPicture = highest(descendants(body, 'docPr').map((one) => one.getAttribute('id') ?? ''));
  }

  static async open(files: Map<string, ZipEntry>, body: Element, pictures: Map<Element, Picture>): Promise<OpenedPackage> {
    // A part that is absent or can't be parsed starts as an empty root, so the other methods
    // needn't check for it.
    const part = async (name: string, root: string) => parseXml((await files.get(name)?.text()) ?? root) ?? parseXml(root)!;
    const parts = {
      relations: await part(RELATIONS_PART, `<Relationships xmlns="${PACKAGE}/relationships"></Relationships>`),
      types: await part(TYPES_PART, `<Types xmlns="${PACKAGE}/content-types"></Types>`),
      numbering: await part('word/numbering.xml', `<w:numbering xmlns:w="${WORD}"></w:numbering>`),
      styles: await part('word/styles.xml', `<w:styles xmlns:w="${WORD}"></w:styles>`),
    };
    return new OpenedPackage(pictures, files, parts, body);
  }

  get bullets(): number {
    // The first read adds a list to the numbering, and later reads return the same one. Zero can
    // stand for "none yet" because new list ids start at 1.
    return (this.bulletList ||= this.addInstance('bullet', { level: 0, start: 1, multilevel: false }));
  }

  addList(list: NumberedList): number {
    // Every call makes a list of its own, even for a kind that already has a definition.
    return this.addInstance(list.multilevel ? 'multilevel' : 'number', list);
  }

  addLink(address: string): string {
    // Without this mode, the address would be taken for the path of a part inside the package.
    return this.relate('hyperlink', address, ' TargetMode="External"');
  }

  /** A number that no drawing has yet. */
  nextPicture = (): number => ++this.lastPicture;

  addPicture({ bytes, extension }: Picture): { id: string; number: number; name: string } {
    const number = this.nextPicture();
    let name = `image${number}.${extension}`;
    // The number comes from the drawings in the text, not from file names, so `image5.png` may
    // exist already. The new one is then `new-image5.png`.
    while (this.files.has(`word/media/${name}`)) name = `new-${name}`;
    this.media.push([`word/media/${name}`, bytes]);
    const { documentElement: types } = this.parts.types;
    // An extension is declared once for the whole package, and `PNG` in the file covers `png`.
    const known = descendants(types, 'Default').some((one) => one.getAttribute('Extension')?.toLowerCase() === extension);
    const type = extension === 'jpg' ? 'jpeg' : extension;
    if (!known) this.add(types, 'first', `<Default Extension="${extension}" ContentType="image/${type}"/>`);
    return { id: this.relate('image', `media/${name}`), number, name };
  }

  /** The file's id for one of our styles. A missing style is added. */
  style(id: string): string {
    const known = this.styleIds.get(id) ?? this.findStyle(id);
    this.styleIds.set(id, known);
    return known;
  }

  private findStyle(id: string): string {
    const [name, xml] = NAMED_STYLES.get(id)!;
    const { documentElement: root } = this.parts.styles;
    const styles = descendants(root, 'style');
    // Looks for the name, since the id of the same style can differ from file to file.
    const there = styles.find((one) => property(one, 'name')?.toLowerCase() === name.toLowerCase());
    if (there) return attribute(there, 'styleId')!;
    const added = this.add(root, 'last', xml);
    const taken = new Set(styles.map((one) => attribute(one, 'styleId')));
    let free = id;
    // If `Quote` is taken, this tries `Quote1`, then `Quote11`.
    while (taken.has(free)) free += '1';
    added.setAttributeNS(root.namespaceURI, 'w:styleId', free);
    const usual = styles.find((one) => attribute(one, 'type') === 'paragraph' && attribute(one, 'default') === '1');
    // The added style refers to ids that may not exist in this file. The references go to the
    // file's default paragraph style, or are dropped if it has none.
    for (const based of [...descendants(added, 'basedOn'), ...descendants(added, 'next')])
      if (usual) based.setAttributeNS(root.namespaceURI, 'w:val', attribute(usual, 'styleId')!);
      else based.remove();
    return free;
  }

  save(text: Document): Promise<Blob> {
    const { relations, types, numbering, styles } = this.parts;
    for (const [name, part] of Object.entries({ numbering, styles })) {
      // A part that is new and still empty is left out. A new one with content needs both a
      // relationship and a content type, and adding these marks their parts as changed, so this
      // must come before the changed parts are collected.
      if (this.files.has(`word/${name}.xml`) || !part.documentElement.childElementCount) continue;
      this.relate(name, `${name}.xml`);
      this.add(types.documentElement, 'last', `<Override PartName="/word/${name}.xml" ContentType="${OFFICE_TYPE}.${name}+xml"/>`);
    }
    this.touched.add(text);
    const parts: [string, Document][] = [
      ['word/document.xml', text],
      [TYPES_PART, types],
      ['word/styles.xml', styles],
      ['word/numbering.xml', numbering],
      [RELATIONS_PART, relations],
    ];
    const written = parts
      .filter(([, part]) => this.touched.has(part))
      .map(([name, part]): [string, string] => [name, DECLARATION + new XMLSerializer().serializeToString(part.documentElement)]);
    // For equal paths the later entry wins, so written parts replace those from the file.
    return writeZip([...new Map<string, ZipEntry | string | Uint8Array<ArrayBuffer>>([...this.files, ...written, ...this.media])], MIME);
  }

  private relate(type: string, target: string, more = ''): string {
    const id = `rId${++this.lastRelation}`;
    const { documentElement: root } = this.parts.relations;
    this.add(root, 'last', `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${xmlEsc(target)}"${more}/>`);
    return id;
  }

  private addInstance(kind: ListKind, list: NumberedList): number {
    const { documentElement: root } = this.parts.numbering;
    const instances = descendants(root, 'num');
    let definition = this.definitions.get(kind);
    if (definition === undefined) {
      // Definitions 0 and 3 in the file make this one 4.
      definition = highest(descendants(root, 'abstractNum').map((one) => attribute(one, 'abstractNumId'))) + 1;
      this.definitions.set(kind, definition);
      // Word needs all definitions before the lists that use them.
      this.add(root, instances[0] ?? 'last', definitionXml(kind, definition));
    }
    const id = highest(instances.map((one) => attribute(one, 'numId'))) + 1;
    // The list goes right behind the last one, ahead of elements that may have to follow all
    // lists. If there are none, it goes to the end, behind the definition just added.
    this.add(root, instances.at(-1)?.nextElementSibling ?? 'last', listXml(id, definition, list));
    return id;
  }

  private add(root: Element, place: 'first' | 'last' | Element, xml: string): Element {
    const [added] = elementsOf(xml, root);
    root.insertBefore(added, place === 'last' ? null : place === 'first' ? root.firstChild : place);
    // `save` writes a part anew only if it is in this set, so changes that bypass this method
    // would be lost.
    this.touched.add(root.ownerDocument);
    return added;
  }
}
