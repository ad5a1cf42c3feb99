/** Puts elements into their parent, one after another. Those that stay in place aren't touched, nor are invisible elements beside them. */
export class Placing {
  last?: Element;

  /** `staying` are the elements that stay, in their order. */
  constructor(
    private home: Element,
    private staying: Element[],
  ) {}

  /** Goes on behind an element that stays. */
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

/** Moves out of a content control at its edge: other programs replace the content of some, such as a table of contents. */
function outermost(element: Element, side: 'nextElementSibling' | 'previousElementSibling'): Element {
  const parent = element.parentElement;
  return parent?.localName === 'sdtContent' && !element[side] ? outermost(parent.parentElement!, side) : element;
}
