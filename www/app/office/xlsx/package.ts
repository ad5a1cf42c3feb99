import type { ZipEntry } from '#common/zip';
import { elements, parseXml } from './read/xml';

export const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** The path of a related part: "../drawings/drawing1.xml" from a sheet. */
export const targetOf = (path: string, target: string): string => decodeURI(new URL(target, `file:///${path}`).pathname).slice(1);

const relationsOf = (path: string): string => path.replace(/[^/]*$/, (name) => `_rels/${name}.rels`);

/** The parts of a file while it is changed. Parts that aren't read stay as they are. */
export class Package {
  private readonly parts: Map<string, string | Document | ZipEntry>;

  constructor(...layers: ReadonlyMap<string, string | ZipEntry>[]) {
    this.parts = new Map(layers.flatMap((parts) => [...parts]));
  }

  has(path: string): boolean {
    return this.parts.has(path);
  }

  put(path: string, content: string | Document): void {
    this.parts.set(path, content);
  }

  async text(path: string): Promise<string> {
    const part = this.parts.get(path) ?? '';
    if (typeof part === 'string') return part;
    return part instanceof Document ? serialized(part) : part.text();
  }

  /** The parsed XML of a part. Changes to it are saved. */
  async tree(path: string): Promise<Document> {
    const part = this.parts.get(path);
    if (part instanceof Document) return part;
    const tree = parseXml(await this.text(path));
    this.parts.set(path, tree);
    return tree;
  }

  /** The relations of a part to others. */
  async relations(path: string): Promise<{ element: Element; id: string; type: string; target: string }[]> {
    const list = relationsOf(path);
    if (!this.has(list)) return [];
    return elements(await this.tree(list), 'Relationship')
      .filter((element) => element.getAttribute('TargetMode') !== 'External')
      .map((element) => ({
        element,
        id: element.getAttribute('Id') ?? '',
        type: (element.getAttribute('Type') ?? '').replace(/.*\//, ''),
        target: targetOf(path, element.getAttribute('Target') ?? ''),
      }));
  }

  /** Adds a part with a relation from another one, and returns the relation's id. */
  async add(from: string, part: { path: string; content: string; type: string; kind: string }): Promise<string> {
    const list = elements(await this.tree(relationsOf(from)), 'Relationships')[0];
    const taken = new Set(elements(list, 'Relationship').map((relation) => relation.getAttribute('Id')));
    let n = taken.size + 1;
    while (taken.has(`rId${n}`)) n++;
    append(list, 'Relationship', {
      Id: `rId${n}`,
      Type: `http://schemas.openxmlformats.org/officeDocument/2006/relationships/${part.type}`,
      Target: `/${part.path}`,
    });
    const types = await this.tree('[Content_Types].xml');
    append(types.documentElement, 'Override', { PartName: `/${part.path}`, ContentType: part.kind });
    this.put(part.path, part.content);
    return `rId${n}`;
  }

  /** All parts that can be reached from a part, including itself. */
  async reached(from: string, found = new Set<string>()): Promise<Set<string>> {
    if (found.has(from) || !this.has(from)) return found;
    found.add(from);
    for (const { target } of await this.relations(from)) await this.reached(target, found);
    return found;
  }

  /** Removes parts and their content types. */
  async drop(paths: Iterable<string>): Promise<void> {
    const types = elements(await this.tree('[Content_Types].xml'), 'Override');
    for (const path of paths) {
      this.parts.delete(path);
      this.parts.delete(relationsOf(path));
      for (const type of types) if (type.getAttribute('PartName') === `/${path}`) type.remove();
    }
  }

  async contents(): Promise<[path: string, content: string | Uint8Array<ArrayBuffer>][]> {
    const list: [string, string | Uint8Array<ArrayBuffer>][] = [];
    for (const [path, part] of this.parts) {
      // Folders have entries of their own in a ZIP file.
      if (path.endsWith('/')) continue;
      list.push([path, typeof part === 'string' || part instanceof Document ? await this.text(path) : await part.bytes()]);
    }
    return list;
  }
}

const serialized = (tree: Document): string => DECLARATION + new XMLSerializer().serializeToString(tree.documentElement);

/** Creates an element in the namespace of its parent, since the format has two sets of namespaces. */
export function create(parent: Element, name: string, attributes: Record<string, string | number> = {}): Element {
  const element = parent.ownerDocument.createElementNS(parent.namespaceURI, name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
  return element;
}

export function append(parent: Element, name: string, attributes: Record<string, string | number> = {}): Element {
  const element = create(parent, name, attributes);
  parent.append(element);
  return element;
}
