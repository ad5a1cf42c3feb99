/** A change of a node. `before` is the old value, and after undoing the new one. */
type Change =
  | { type: 'text'; node: CharacterData; before: string }
  | { type: 'attribute'; node: Element; name: string; before: string | null }
  | { type: 'children'; node: Node; added: Node[]; removed: Node[]; next: Node | null; inside?: [Element, Node[]][] };

type Caret = Pick<Selection, 'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset'>;

interface Step {
  changes: Change[];
  before: Caret | null;
  after: Caret | null;
  /** Steps of the same kind that follow each other quickly are merged. */
  kind: string;
  at: number;
}

const STEPS = 500;
const PAUSE_MS = 1000;

/**
 * Undo and redo for the document. The browser drops its own undo steps when a script changes the text, so this class
 * records all changes with a `MutationObserver`, whoever makes them.
 */
export class History {
  private steps: Step[] = [];
  private undone: Step[] = [];
  private before: Caret | null = null;
  private kind = '';
  private observer = new MutationObserver((records) => this.add(records));

  constructor(
    private surface: HTMLElement,
    private onChange: () => void,
    signal: AbortSignal,
  ) {
    this.observer.observe(surface, {
      subtree: true,
      childList: true,
      characterData: true,
      characterDataOldValue: true,
      attributes: true,
      attributeOldValue: true,
    });
    signal.addEventListener('abort', () => this.observer.disconnect());
  }

  /** Call this before a change: undoing it returns the caret to its present place. */
  begin(kind = ''): void {
    this.before = this.caret();
    this.kind = kind;
  }

  undo(): void {
    this.move(this.steps, this.undone, true);
  }

  redo(): void {
    this.move(this.undone, this.steps, false);
  }

  private add(records: MutationRecord[]): void {
    // Attributes on the surface and on placeholders come from browser extensions, and `data-label` is computed from the content.
    const isOwn = ({ type, target, attributeName }: MutationRecord) =>
      type !== 'attributes' || (target !== this.surface && attributeName !== 'data-label' && !(target as HTMLElement).dataset.for);
    const changes = records.filter(isOwn).map(changeOf);
    if (!changes.length) return;
    const now = Date.now();
    const last = this.steps.at(-1);
    this.undone = [];
    if (last?.kind && last.kind === this.kind && now - last.at < PAUSE_MS) {
      last.changes.push(...changes);
      Object.assign(last, { after: this.caret(), at: now });
    } else {
      this.steps.push({ changes, before: this.before, after: this.caret(), kind: this.kind, at: now });
      if (this.steps.length > STEPS) this.steps.shift();
    }
    this.kind = '';
    this.onChange();
  }

  private move(from: Step[], to: Step[], back: boolean): void {
    const rest = this.observer.takeRecords();
    if (rest.length) this.add(rest);
    const step = from.pop();
    if (!step) return;
    for (const change of back ? step.changes.toReversed() : step.changes) swap(change, back);
    this.observer.takeRecords();
    to.push({ ...step, kind: '' });
    putBack(back ? step.before : step.after);
    this.onChange();
  }

  private caret(): Caret | null {
    const selection = getSelection();
    if (!this.surface.contains(selection?.anchorNode ?? null)) return null;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection!;
    return { anchorNode, anchorOffset, focusNode, focusOffset };
  }
}

/** Restores the caret. Its text node may have been split or joined since. */
function putBack(caret: Caret | null): void {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = caret ?? {};
  if (!anchorNode?.isConnected || !focusNode?.isConnected) return;
  const within = (node: Node, offset = 0) => Math.min(offset, node instanceof CharacterData ? node.length : node.childNodes.length);
  getSelection()?.setBaseAndExtent(anchorNode, within(anchorNode, anchorOffset), focusNode, within(focusNode, focusOffset));
}

function changeOf({ type, target, attributeName, oldValue, addedNodes, removedNodes, nextSibling }: MutationRecord): Change {
  if (type === 'characterData') return { type: 'text', node: target as CharacterData, before: oldValue ?? '' };
  if (type === 'attributes') return { type: 'attribute', node: target as Element, name: attributeName!, before: oldValue };
  return { type: 'children', node: target, added: [...addedNodes], removed: [...removedNodes], next: nextSibling };
}

/** Undoes a change or repeats it. */
function swap(change: Change, back: boolean): void {
  if (change.type === 'children') {
    const { node, added, removed, next } = change;
    // Added nodes may have taken their children from elsewhere. Undoing returns the children there, and redoing needs them here again.
    if (back) change.inside = added.flatMap(insideOf);
    else for (const [parent, children] of change.inside ?? []) refill(parent, children);
    for (const gone of back ? added : removed) gone.parentNode?.removeChild(gone);
    for (const again of back ? removed : added) node.insertBefore(again, next);
    return;
  }
  const { before } = change;
  if (change.type === 'text') {
    change.before = change.node.data;
    change.node.data = before ?? '';
    return;
  }
  change.before = change.node.getAttribute(change.name);
  if (before === null) change.node.removeAttribute(change.name);
  else change.node.setAttribute(change.name, before);
}

const insideOf = (node: Node): [Element, Node[]][] =>
  node instanceof Element ? [[node, [...node.childNodes]], ...[...node.childNodes].flatMap(insideOf)] : [];

function refill(parent: Element, children: readonly Node[]): void {
  const now = parent.childNodes;
  if (now.length !== children.length || children.some((child, i) => child !== now[i])) parent.replaceChildren(...children);
}
