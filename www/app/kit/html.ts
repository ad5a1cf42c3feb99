/** Markup that is safe to insert. Only `html` and `trusted` make it, so no outside text gets in unescaped. */
export class Html {
  constructor(private readonly markup: string) {}
  toString(): string {
    return this.markup;
  }
}

type Piece = Html | string | number | boolean | null | undefined | readonly Piece[];

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/**
 * Escapes text, for the few places that build markup by hand. Characters that turn the reading direction are removed: with them,
 * "fdp.exe" reads as "exe.pdf".
 */
export const esc = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"'\u202A-\u202E\u2066-\u2069]/g, (sign) => ENTITIES[sign] ?? '');

const piece = (value: Piece): string => {
  if (value === null || value === undefined || value === false) return '';
  if (value instanceof Html) return value.toString();
  return Array.isArray(value) ? value.map(piece).join('') : esc(value);
};

/** Builds markup. Strings are escaped; `Html` and lists of it go in as they are; null, undefined and false leave nothing. */
export function html(strings: TemplateStringsArray, ...values: Piece[]): Html {
  let out = strings[0];
  for (let i = 0; i < values.length; i++) {
    // `aria-…` attributes need the word "false".
    const off = values[i] === false && /\baria-[a-z]+="$/.test(strings[i]);
    out += (off ? 'false' : piece(values[i])) + strings[i + 1];
  }
  return new Html(out);
}

/** Takes markup that is written in this program. Never pass it a value from outside. */
export const trusted = (markup: string): Html => new Html(markup);

export const none = trusted('');

/** Draws a part alone: if an odd record makes it fail, the parts beside it still show. */
export function drawAlone(draw: () => Html): Html {
  try {
    return draw();
  } catch (error) {
    console.error('This could not be drawn:', error);
    return none;
  }
}

/** The markup of each item. Items that can't be drawn are left out. */
export const each = <T>(items: readonly T[], draw: (item: T, index: number) => Html): Html[] =>
  items.map((item, i) => drawAlone(() => draw(item, i)));

const workshop = document.createElement('template');

/** The first element of the markup. */
export function h<E extends HTMLElement = HTMLElement>(markup: Html): E {
  workshop.innerHTML = markup.toString().trim();
  // Elements of a template belong to another document. Adopted only on insertion, their pictures and videos would load again.
  return document.adoptNode(workshop.content.firstElementChild as E);
}

/** Removes a layer from the page. If the caret stayed in it, the browser would search its place in every frame. */
export function discard(layer: Element): void {
  const selection = getSelection();
  // For a caret in an inert part, `anchorNode` is null.
  if (!selection?.anchorNode || layer.contains(selection.anchorNode)) selection?.removeAllRanges();
  layer.remove();
}

export function fill(element: Element, content: Html | Element): void {
  if (content instanceof Html) element.innerHTML = content.toString();
  else element.replaceChildren(content);
}

type Root = ParentNode;

export const $ = <E extends HTMLElement = HTMLElement>(selector: string, root: Root = document): E | null =>
  root.querySelector<E>(selector);

export const $$ = <E extends HTMLElement = HTMLElement>(selector: string, root: Root = document): E[] => [
  ...root.querySelectorAll<E>(selector),
];

/** A colour from outside that may go into a style: `#rrggbb`, or null. */
export const colour = (value: unknown): string | null => (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : null);
