import { damaged } from './failures';

const [SPACE, EXCLAMATION, QUOTE, APOSTROPHE, SLASH, EQUALS, GREATER, QUESTION] = [32, 33, 34, 39, 47, 61, 62, 63];

const COMMENT = '<!--';
const CDATA = '<![CDATA[';
const REMARKS = [
  [COMMENT, '-->'],
  [CDATA, ']]>'],
  ['<?', '?>'],
];

/**
 * Reads an XML text tag by tag. A large sheet has millions of tags, and a DOM tree would take several times as long and fill the memory.
 */
export class XmlScanner {
  /** The name of the current tag, without its namespace prefix. */
  name = '';
  /** Whether the current tag closes its element. An empty element (`<v/>`) counts as two tags. */
  closes = false;
  /** The offset of the last opening tag. */
  start = 0;
  /** The text of the last comment. */
  comment = '';

  private at = 0;
  private empty = false;
  private readonly open: string[] = [];
  private readonly attributes: string[] = [];

  constructor(private readonly text: string) {}

  /** Goes to the next tag. Returns false after the last one, and fails if the XML is broken. */
  next(): boolean {
    if (this.empty) {
      this.empty = false;
      return this.close(this.name);
    }
    const start = this.nextTag();
    if (start < 0) {
      if (this.open.length || !this.name) throw damaged();
      return false;
    }
    if (this.text.charCodeAt(start + 1) !== SLASH) return this.readOpening(start + 1);
    const end = endOfName(this.text, start + 2);
    this.at = this.expect(GREATER, end) + 1;
    return this.close(localName(this.text, start + 2, end));
  }

  /** An attribute of the current tag, by its name with prefix. */
  attribute(name: string): string | undefined {
    const { attributes } = this;
    for (let i = 0; i < attributes.length; i += 2) if (attributes[i] === name) return plain(attributes[i + 1]);
  }

  /** The text between the current tag and the next one. */
  content(): string {
    if (this.empty) return '';
    let content = '';
    for (;;) {
      const end = this.text.indexOf('<', this.at);
      if (end < 0) throw damaged();
      content += plain(this.text.slice(this.at, end));
      this.at = end;
      if (!isRemark(this.text, end)) return alone(content);
      content += this.skipRemark(end);
    }
  }

  private nextTag(): number {
    for (;;) {
      const start = this.text.indexOf('<', this.at);
      if (start < 0 || !isRemark(this.text, start)) return start;
      this.skipRemark(start);
    }
  }

  /**
   * Skips a comment or instruction, or a CDATA section, and returns the text of the latter. DOCTYPEs are refused, since their entities
   * could grow endlessly.
   */
  private skipRemark(start: number): string {
    for (const [opening, closing] of REMARKS) {
      if (!this.text.startsWith(opening, start)) continue;
      const end = this.text.indexOf(closing, start + opening.length);
      if (end < 0) break;
      this.at = end + closing.length;
      if (opening === COMMENT) this.comment = this.text.slice(start + opening.length, end);
      return opening === CDATA ? this.text.slice(start + opening.length, end) : '';
    }
    throw damaged();
  }

  private readOpening(start: number): true {
    const { text } = this;
    let at = endOfName(text, start);
    this.start = start - 1;
    this.name = localName(text, start, at);
    this.closes = false;
    this.attributes.length = 0;
    for (at = skipSpace(text, at); !isEnd(text.charCodeAt(at)); at = skipSpace(text, at)) at = this.readAttribute(at);
    this.empty = text.charCodeAt(at) === SLASH;
    this.at = this.expect(GREATER, this.empty ? at + 1 : at) + 1;
    this.open.push(this.name);
    return true;
  }

  private readAttribute(start: number): number {
    const { text } = this;
    const end = endOfName(text, start);
    const from = skipSpace(text, this.expect(EQUALS, end) + 1);
    const quote = text.charCodeAt(from);
    const to = text.indexOf(quote === APOSTROPHE ? "'" : '"', from + 1);
    if ((quote !== QUOTE && quote !== APOSTROPHE) || to < 0) throw damaged();
    this.attributes.push(text.slice(start, end), text.slice(from + 1, to));
    return to + 1;
  }

  private close(name: string): true {
    if (this.open.pop() !== name) throw damaged();
    this.name = name;
    this.closes = true;
    return true;
  }

  private expect(sign: number, from: number): number {
    const at = skipSpace(this.text, from);
    if (this.text.charCodeAt(at) !== sign) throw damaged();
    return at;
  }
}

function isRemark(text: string, start: number): boolean {
  const sign = text.charCodeAt(start + 1);
  return sign === EXCLAMATION || sign === QUESTION;
}

const isEnd = (sign: number): boolean => sign === GREATER || sign === SLASH;

function skipSpace(text: string, from: number): number {
  let at = from;
  while (text.charCodeAt(at) <= SPACE) at++;
  return at;
}

function endOfName(text: string, start: number): number {
  let at = start;
  // Beyond the end of the text, the code is NaN and all comparisons are false.
  for (let sign = text.charCodeAt(at); sign > SPACE && sign !== EQUALS && !isEnd(sign); sign = text.charCodeAt(++at));
  if (at === start) throw damaged();
  return at;
}

function localName(text: string, start: number, end: number): string {
  const name = text.slice(start, end);
  return name.slice(name.indexOf(':') + 1);
}

/** Copies a piece of a long text. A plain slice would keep the whole text in memory. */
const alone = (piece: string): string => (piece.length > 12 ? ` ${piece}`.slice(1) : piece);

const ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);

/** Decodes entities and line breaks. */
function plain(text: string): string {
  const lines = text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
  if (!lines.includes('&')) return lines;
  return lines.replace(/&(?:#x([\da-f]+);|#(\d+);|(\w+);|)/gi, (_, hex, decimal, name) => {
    const sign = name ? ENTITIES.get(name) : fromCode(hex ? Number.parseInt(hex, 16) : Number(decimal));
    if (sign === undefined) throw damaged();
    return sign;
  });
}

const fromCode = (code: number): string | undefined => (code <= 0x10ffff ? String.fromCodePoint(code) : undefined);
