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
 * For the few places that build text by hand; `html` escapes by itself. Signs that turn the reading direction are left out:
 * with them, "fdp.exe" reads as "exe.pdf".
 */
export const esc = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"'\u202A-\u202E\u2066-\u2069]/g, (sign) => ENTITIES[sign] ?? '');

const piece = (value: Piece): string => {
  if (value === null || value === undefined || value === false) return '';
  if (value instanceof Html) return value.toString();
  return Array.isArray(value) ? value.map(piece).join('') : esc(value);
};

/** Builds markup. Texts are escaped, `Html` and lists of it go in as they are, null, undefined and false leave nothing. */
export function html(strings: TemplateStringsArray, ...values: Piece[]): Html {
  let out = strings[0];
  for (let i = 0; i < values.length; i++) {
    // `aria-…` attributes need their "false"; anywhere else `false` leaves nothing.
    const off = values[i] === false && /\baria-[a-z]+="$/.test(strings[i]);
    out += (off ? 'false' : piece(values[i])) + strings[i + 1];
  }
  return new Html(out);
}

/** Takes markup that this program wrote itself. Never pass it a value from outside. */
export const trusted = (markup: string): Html => new Html(markup);

export const none = trusted('');

/** One drawing that fails, for a record that is odd, leaves the others beside it alone. */
export function drawAlone(draw: () => Html): Html {
  try {
    return draw();
  } catch (error) {
    console.error('This could not be drawn:', error);
    return none;
  }
}

/** The markup of each item; one that can't be drawn is left out. */
export const each = <T>(items: readonly T[], draw: (item: T, index: number) => Html): Html[] =>
  items.map((item, i) => drawAlone(() => draw(item, i)));

const workshop = document.createElement('template');

/** The first element of the markup. */
export function h<E extends HTMLElement = HTMLElement>(markup: Html): E {
  workshop.innerHTML = markup.toString().trim();
  // The element moves into this document at once: later, pictures and videos in it would begin anew.
  return document.adoptNode(workshop.content.firstElementChild as E);
}

/** Takes a layer out of the page. A caret left in it would have the browser look for its place with every frame. */
export function discard(layer: Element): void {
  const selection = getSelection();
  // For a caret in an inert part the browser names no node, though it is there: it is removed as well.
  if (!selection?.anchorNode || layer.contains(selection.anchorNode)) selection?.removeAllRanges();
  layer.remove();
}

/** Replaces what the element holds. */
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

/** `#rrggbb`, or nothing: the only colours from outside that may reach a style. */
export const colour = (value: unknown): string | null => (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : null);
