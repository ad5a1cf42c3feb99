/** A page as a picture, with its size in pixels and the page's size in points (1/72 inch). */
export interface PagePicture {
  /** With blobs, the browser can keep the pictures of a long document out of the memory. */
  jpeg: Uint8Array<ArrayBuffer> | Blob;
  w: number;
  h: number;
  wPt: number;
  hPt: number;
}

/** Each page takes three objects, after the catalog (1) and the page tree (2). */
const pageObject = (index: number): number => 3 + 3 * index;

/** Writes a PDF file with a picture on each page. */
export function imagesToPdf(pages: PagePicture[]): Blob {
  const file = new PdfFile();
  file.object('<< /Type /Catalog /Pages 2 0 R >>');
  const kids = pages.map((_, index) => `${pageObject(index)} 0 R`).join(' ');
  file.object(`<< /Type /Pages /Count ${pages.length} /Kids [${kids}] >>`);
  pages.forEach((page, index) => {
    writePage(file, page, index);
  });
  return file.finish();
}

function writePage(file: PdfFile, { jpeg, w, h, wPt, hPt }: PagePicture, index: number): void {
  const [width, height] = [wPt.toFixed(2), hPt.toFixed(2)];
  const [content, picture] = [pageObject(index) + 1, pageObject(index) + 2];
  const resources = `<< /XObject << /Im${index} ${picture} 0 R >> /ProcSet [/PDF /ImageC] >>`;
  const box = `[0 0 ${width} ${height}]`;
  file.object(`<< /Type /Page /Parent 2 0 R /MediaBox ${box} /Resources ${resources} /Contents ${content} 0 R >>`);

  const drawing = `q ${width} 0 0 ${height} 0 0 cm /Im${index} Do Q`;
  file.object(`<< /Length ${drawing.length} >>\nstream\n`, drawing, '\nendstream');

  const kind = `/Type /XObject /Subtype /Image /Width ${w} /Height ${h} /ColorSpace /DeviceRGB /BitsPerComponent 8`;
  file.object(`<< ${kind} /Filter /DCTDecode /Length ${sizeOf(jpeg)} >>\nstream\n`, jpeg, '\nendstream');
}

/** A piece of the file. Texts must be ASCII, so that their length is their size. */
type Part = string | Uint8Array<ArrayBuffer> | Blob;

const sizeOf = (part: Part): number => (part instanceof Blob ? part.size : part.length);

/** Writes a PDF 1.4 file and notes the offset of each object. */
class PdfFile {
  private readonly parts: Part[] = [];
  private readonly offsets: number[] = [];
  private size = 0;

  constructor() {
    // Four bytes above 127 mark the file as binary for other programs.
    this.add('%PDF-1.4\n', new Uint8Array([0x25, 0xe2, 0xe3, 0xcf, 0xd3, 0x0a]));
  }

  private add(...parts: Part[]): void {
    for (const part of parts) this.size += sizeOf(part);
    this.parts.push(...parts);
  }

  object(...body: Part[]): void {
    this.offsets.push(this.size);
    this.add(`${this.offsets.length} 0 obj\n`, ...body, '\nendobj\n');
  }

  finish(): Blob {
    const table = this.size;
    const count = this.offsets.length + 1;
    // Each entry must have exactly 20 bytes.
    const entries = this.offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`);
    this.add(`xref\n0 ${count}\n0000000000 65535 f \n`, ...entries);
    this.add(`trailer\n<< /Size ${count} /Root 1 0 R /Producer (Vantiro) >>\nstartxref\n${table}\n%%EOF\n`);
    return new Blob(this.parts, { type: 'application/pdf' });
  }
}
