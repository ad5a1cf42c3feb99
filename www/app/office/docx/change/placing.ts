/** Puts elements into their home, one after another. Those that stay there have what stands around them stay too. */
export class Placing {
  last?: Element;

  /** `staying` are in their order. */
  constructor(
    private home: Element,
    private staying: Element[],
  ) {}

  /** The next one is in its place already. */
  pass(element: Element): void {
    this.staying.shift();
    this.last = element;
  }

  put(element: Element): void {
    const { home, last, staying } = this;
    if (last) outermost(last, 'nextElementSibling').after(element);
    else if (staying[0]) outermost(staying[0], 'previousElementSibling').before(element);
    else home.insertBefore(element, [...home.children].find(({ localName }) => !/Pr$|^tblGrid$/.test(localName)) ?? null);
    this.last = element;
  }
}

/** At the edge of a content control one is outside: some, as that of a table of contents, are filled anew by other programs. */
function outermost(element: Element, side: 'nextElementSibling' | 'previousElementSibling'): Element {
  const parent = element.parentElement;
  return parent?.localName === 'sdtContent' && !element[side] ? outermost(parent.parentElement!, side) : element;
}
