import type { PDFContext, PDFDict, PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import type { PagePicture } from './write';

type Library = typeof import('@cantoo/pdf-lib');

/** Thrown when a file is too damaged to be changed. Its pages can still be drawn. */
export class Undivided extends Error {}

/**
 * Replaces some pages of a file by pictures, by their numbers from 0. The other pages keep their text, links and fields. Everything that
 * only the replaced pages had is removed from the file.
 */
export async function pagesToPictures(file: Blob, pictures: ReadonlyMap<number, PagePicture>, password = ''): Promise<Blob> {
  const library = await loadLibrary();
  const bytes = await file.arrayBuffer();
  const ready = await Promise.all(
    [...pictures].map(async ([index, { jpeg, ...size }]) => ({
      index,
      ...size,
      jpeg: new Uint8Array(await new Blob([jpeg]).arrayBuffer()),
    })),
  );
  try {
    const options = { password, updateMetadata: false, parseSpeed: library.ParseSpeeds.Fast };
    const document = await library.PDFDocument.load(bytes, options);
    const pages = ready.map(({ index }) => document.getPage(index));
    const traces = new Traces(library, document, pages);
    traces.remove();
    for (const [i, { node }] of pages.entries()) {
      for (const key of node.keys()) if (!['/Type', '/Parent'].includes(key.asString())) node.delete(key);
      fillPage(document.context, node, ready[i], library);
    }
    dropUnused(document.context, library);
    const saved = await document.save({ addDefaultPage: false, updateFieldAppearances: false });
    return new Blob([saved as Uint8Array<ArrayBuffer>], { type: 'application/pdf' });
  } catch (cause) {
    throw new Undivided('The pages could not be taken apart', { cause });
  }
}

const loadLibrary = (): Promise<Library> =>
  import('@cantoo/pdf-lib').catch((cause) => {
    throw new Error('Не удалось загрузить всё, что нужно для сохранения. Проверьте подключение к интернету', { cause });
  });

/** Encrypts a file with a password. */
export async function locked(file: Blob, password: string): Promise<Blob> {
  const { PDFDocument } = await loadLibrary();
  const document = await PDFDocument.load(await file.arrayBuffer(), { updateMetadata: false });
  document.encrypt({ userPassword: password, ownerPassword: password });
  const saved = await document.save({ addDefaultPage: false, updateFieldAppearances: false });
  return new Blob([saved as Uint8Array<ArrayBuffer>], { type: 'application/pdf' });
}

/** The page must not inherit a rotation: its picture is upright. */
function fillPage(context: PDFContext, page: PDFDict, { jpeg, w, h, wPt, hPt }: PagePicture, { PDFName }: Library): void {
  const kind = {
    Type: 'XObject',
    Subtype: 'Image',
    Width: w,
    Height: h,
    ColorSpace: 'DeviceRGB',
    BitsPerComponent: 8,
    Filter: 'DCTDecode',
  };
  const picture = context.register(context.stream(jpeg as Uint8Array, kind));
  const content = context.register(context.stream(`q ${wPt} 0 0 ${hPt} 0 0 cm /Picture Do Q`));
  const box = [0, 0, wPt, hPt];
  const entries = { MediaBox: box, CropBox: box, Rotate: 0, Resources: { XObject: { Picture: picture } }, Contents: content };
  for (const [key, value] of Object.entries(entries)) page.set(PDFName.of(key), context.obj(value as never));
}

/** Removes what a file has about its pages elsewhere: form fields with their values, and descriptions for screen readers. */
class Traces {
  private readonly context: PDFContext;
  private readonly pages: Set<PDFRef>;
  private readonly gone = new Set<PDFObject>();
  private readonly seen = new Set<PDFObject>();

  constructor(
    private readonly library: Library,
    private readonly document: PDFDocument,
    pages: { ref: PDFRef; node: PDFDict }[],
  ) {
    this.context = document.context;
    this.pages = new Set(pages.map(({ ref }) => ref));
    for (const { node } of pages) for (const mark of this.list(node, 'Annots')) this.drop(mark);
  }

  remove(): void {
    const { catalog } = this.document;
    const form = this.dict(this.entry(catalog, 'AcroForm'));
    if (form) {
      this.keep(form, 'Fields', (field) => this.keepsField(field));
      // XFA is a second copy of the form, with its values.
      form.delete(this.library.PDFName.of('XFA'));
    }
    const tags = this.dict(this.entry(catalog, 'StructTreeRoot'));
    if (tags) this.keep(tags, 'K', (tag) => this.keepsTag(tag));
  }

  private entry(dict: PDFDict, name: string): PDFObject | undefined {
    return dict.get(this.library.PDFName.of(name));
  }

  private dict(object: PDFObject | undefined): PDFDict | undefined {
    const found = this.context.lookup(object);
    return found instanceof this.library.PDFDict ? found : undefined;
  }

  /** The values of an entry, which may be a list or a single one. */
  private list(dict: PDFDict, name: string): PDFObject[] {
    const value = this.entry(dict, name);
    const found = this.context.lookup(value);
    return found instanceof this.library.PDFArray ? found.asArray() : value && found ? [value] : [];
  }

  /** Removes an object from the file. The format allows references to missing objects. */
  private drop(object: PDFObject): void {
    this.gone.add(object);
    if (object instanceof this.library.PDFRef) this.context.delete(object);
  }

  /** Filters a list. Returns whether everything has stayed. */
  private keep(dict: PDFDict, name: string, passes: (one: PDFObject) => boolean): boolean {
    const all = this.list(dict, name);
    const kept = all.filter((one) => {
      // In a damaged file, entries may form a cycle.
      if (this.gone.has(one) || (this.dict(one) && this.seen.has(one))) return false;
      this.seen.add(one);
      const stays = passes(one);
      if (!stays) this.drop(one);
      return stays;
    });
    if (kept.length < all.length) dict.set(this.library.PDFName.of(name), this.context.obj(kept as never));
    return kept.length === all.length;
  }

  private keepsField(object: PDFObject): boolean {
    const field = this.dict(object);
    if (!field) return false;
    return this.keep(field, 'Kids', (kid) => this.keepsField(kid)) || this.list(field, 'Kids').length > 0;
  }

  private keepsTag(object: PDFObject, above?: PDFObject): boolean {
    const tag = this.dict(object);
    const page = (tag && this.entry(tag, 'Pg')) ?? above;
    const isThere = !this.pages.has(page as PDFRef);
    if (!tag || !this.list(tag, 'K').length) return isThere;
    const isWhole = this.keep(tag, 'K', (kid) => this.keepsTag(kid, page));
    if (!isWhole) for (const words of ['ActualText', 'Alt', 'E', 'T']) tag.delete(this.library.PDFName.of(words));
    return this.list(tag, 'K').length > 0;
  }
}

/** Removes all objects that can't be reached from the root of the file. */
function dropUnused(context: PDFContext, { PDFArray, PDFDict, PDFRef, PDFStream }: Library): void {
  const used = new Set<PDFObject>();
  const { Root, Info } = context.trailerInfo;
  const open = [Root, Info];
  const follow = (object: PDFObject | undefined) => {
    if (object instanceof PDFRef && !used.has(object)) {
      used.add(object);
      open.push(context.lookup(object));
    } else if (object instanceof PDFArray || object instanceof PDFDict || object instanceof PDFStream) open.push(object);
  };
  while (open.length) {
    const object = open.pop();
    if (object instanceof PDFRef) follow(object);
    else if (object instanceof PDFArray) object.asArray().forEach(follow);
    else if (object instanceof PDFStream) follow(object.dict);
    else if (object instanceof PDFDict) object.values().forEach(follow);
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!used.has(ref)) context.delete(ref);
}
